// What pictures give in formulas stands in conversions.cases.
#include "formula/builtins/picture.h"

#include "support/test_pch.h"

using namespace vr;

TEST_CASE("the longest text of a picture") {
  const struct {
    const char* picture;
    bool dates, times;
    uint32_t length;
  } cases[] = {
      {"dddd, MMMM d", true, false, 44},
      {"ddd MMM yy", true, true, 33},
      {"h:mm t tt", false, true, 15},
      {"yyyy", false, true, 4},
      {"'ein längerer Text als ein Wort'", true, true, 30},
      {"", true, true, 0},
      {"yyy", true, false, 255},
      {"'open", true, true, 255},
  };
  for (auto& c : cases) CHECK(FLEstimatePictureLength(c.picture, 7, c.dates, c.times) == c.length);
}
