/*
 * Checks the two-byte length, low byte first, that stands before a string's bytes.
 */
#include "framework/base/counted_string.h"

#include "support/hex.h"

using namespace vr;

TEST_CASE("A counted string has its length before it, and keeps its bytes when that changes") {
  QMCountedString text;
  auto block = [&] {
    return hexOf({text.GetData() - 2, text.GetLength() + 2u});
  };
  REQUIRE(text.Resize(3));
  memcpy(text.GetData(), "abc", 3);
  CHECK((text.Resize(5) && block() == "05 00 61 62 63 00 00"));
  CHECK((text.Resize(1) && text.Resize(2) && block() == "02 00 61 00"));
  // 65532 is the greatest length. A refused Resize keeps the text, a refused Alloc leaves none.
  CHECK((!text.Resize(65533) && block() == "02 00 61 00"));
  CHECK((text.Alloc(65532) && text.GetData()[0] == 0));
  CHECK((!text.Alloc(65533) && !text.GetData() && text.GetLength() == 0));
}
