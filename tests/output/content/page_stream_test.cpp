// A page's stream, byte by byte and by its records.
#include "output/content/page_content_stream.h"
#include "output/formatting/book.h"
#include "support/hex.h"

using namespace vr;

TEST_CASE("A small page, byte by byte") {
  Book book({"a1"});
  book.options(book.footer()).suppress = true;
  QMMemFile file;
  PFPageContentStream stream(&file);
  must(book.page(1)->Save(stream));
  must(stream.Flush());

  const auto text = [](std::string_view characters) {
    return hexOf(std::string(characters) + '\0') + " ";
  };
  const std::string format = "8010 8015 000A 0000 0000 0000 00000000 0011 ";       // starts, indents, ends
  const std::string field = "801A 001E 0000 0000 0578 00F0 0000 0000 0000 0000 ";  // at 0, 0: 1400 by 240
  const std::string expected =
      "0001 "
      "4052 03 01 FFFF "  // with a group tree; fit the page
      "8051 0012 00 " +
      text("DISPLAY") +
      "00 0001 0001 0000 0000 "  // no printer: portrait, Letter
      "800E 0003 01 00 00 "      // an object format: shown
      "800D 0028 A800000F " +
      text("Courier New") +
      "00 00 00 00000000 00C8 00E3 00000000 00000190 00000000 00 "
      "0010 8015 000A 0000 0000 0000 00000000 0011 "  // two field formats
      "0010 8015 000A 0000 0000 0000 00000000 0011 "
      "800F 001F 00 00 00 00 00 00000000 FFFFFFFF 0014 01 00 0014 0014 0014 0028 003C 0000 0000 "
      "0002 "
      "4003 02 00 00 "  // no pictures
      "0007 " +
      field + text("@F1") + "0B 05 00 " + text("Field1") +  // a formula of type text
      field + text("@F2") + "0B 05 00 " + text("Field2") +
      "0008 "
      "004A 804C 0005 01 0000 " +
      text("A") +
      "004B "  // the first group
      "0059 C05B 00000009 " +
      text("Section6") + "C05B 00000009 " + text("Section5") +
      "005A "
      "8009 0016 2D00 3B10 0168 0168 0168 0168 0001 0001 03 00 2D00 3B10 "
      "802E 000F 0000 0000 2D00 00F0 FFFFFFFF 01 00 00 "  // the group header
      "8030 000D 08 00 00 00 00 00 0001 00 " +
      text("A") +
      "00 00 "
      "002F "
      "802E 000E 0000 00F0 2D00 00F0 FFFFFFFF 40 01 "  // the details, below it
      "8030 000E 08 00 00 01 01 00 0001 00 " +
      text("a1") +
      "00 00 "
      "002F 000A 0004 "
      "4046 01 00 0047 "
      "0000";
  CHECK(hexOf(file.GetBytes()) == hexOf(bytesOfHex(expected)));
}
