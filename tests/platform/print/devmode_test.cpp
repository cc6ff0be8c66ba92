// Settings, names and paper sizes: what reports store.
#include <doctest/doctest.h>

#include "platform/print/printer.h"

using namespace vr;

static std::string hex(std::string_view bytes) {
  std::string text;
  // Taking each char as uint8_t keeps bytes from 0x80 up positive, so that b >> 4 is a valid
  // index: 0xFC gives "fc".
  for (uint8_t b : bytes) {
    text += "0123456789abcdef"[b >> 4];
    text += "0123456789abcdef"[b & 15];
  }
  return text;
}

TEST_CASE("settings are stored byte for byte") {
  DEVMODE mode;
  mode.deviceName = "Büro";
  mode.fields = DM_ORIENTATION | DM_PAPERSIZE | DM_FORMNAME;
  mode.orientation = DMORIENT_LANDSCAPE;
  mode.paperSize = 9;
  mode.formName = "A4";
  mode.printQuality = -4;
  mode.ditherType = 0x01020304;
  mode.driverExtra = std::string("\0own", 4);
  std::string bytes = mode.toBytes();
  // 148 bytes of fixed part and the 4 bytes of driverExtra.
  REQUIRE(bytes.size() == 152);
  struct Row {
    size_t offset, length;
    const char* value;
  };
  // Numbers stand with the low byte first. In the second row 9400 is the size 148, 0400 the four
  // extra bytes, and 03000100 is 0x00010003, the three field flags. The print quality -4 is 0xFFFC
  // and so reads fcff.
  constexpr Row rows[] = {
      {0, 6, "42fc726f0000"},                // the name, in code page 1252
      {32, 12, "010400009400040003000100"},  // versions, sizes, fields
      {44, 6, "020009000000"},               // orientation, paper size
      {58, 2, "fcff"},                       // print quality
      {70, 4, "41340000"},                   // form name
      {136, 4, "04030201"},                  // dither type
      {148, 4, "006f776e"},                  // the driver's own
  };
  for (auto& row : rows) CHECK(hex(std::string_view(bytes).substr(row.offset, row.length)) == row.value);
  CHECK(DEVMODE::fromBytes(bytes) == mode);
  // The length of the extra part has 16 bits. 65,537 bytes are cut to 65,535 instead of wrapping
  // round to 1.
  mode.driverExtra.resize(65'537);
  CHECK(DEVMODE::fromBytes(mode.toBytes()).value().driverExtra.size() == 65'535);
}

TEST_CASE("settings of any age come back as they were") {
  for (size_t size : {44, 68, 124, 148, 156, 220}) {
    std::string bytes(size, '\1');
    bytes[31] = bytes[20] = 0;  // names end somewhere
    // What follows the end of a name is zero here, since writing the settings again could not
    // bring back stray bytes behind it. The form name gets the same below, if the size reaches
    // that far.
    std::fill(bytes.begin() + 20, bytes.begin() + 32, 0);
    if (size > 102) std::fill(bytes.begin() + 90, bytes.begin() + 102, 0);
    // The size is a 16-bit number at offset 36 and the extra length one at 38. All sizes here are
    // below 256, so the high byte is 0. The extra length 3 is that of "xyz".
    bytes[36] = char(size);
    bytes[37] = 0;
    bytes[38] = 3;
    bytes[39] = 0;
    bytes += "xyz";
    auto mode = DEVMODE::fromBytes(bytes);
    REQUIRE(mode);
    CHECK(mode->toBytes() == bytes);
    bytes.pop_back();
    CHECK_FALSE(DEVMODE::fromBytes(bytes));  // less than it says
  }
  CHECK_FALSE(DEVMODE::fromBytes(""));
  // Long enough, but the size field inside says 0.
  CHECK_FALSE(DEVMODE::fromBytes(std::string(148, '\0')));
}

TEST_CASE("settings take over what others say they have") {
  DEVMODE mode, other;
  mode.fields = DM_COPIES;
  mode.copies = 2;
  other.fields = DM_DUPLEX | DM_FORMNAME | DM_ICMINTENT;
  // DM_COPIES is not among the fields of other, so this 5 must not replace the 2.
  other.copies = 5;
  other.duplex = DMDUP_HORIZONTAL;
  other.formName = "A5";
  other.icmIntent = 7;
  mode.take(other);
  CHECK(mode.fields == (DM_COPIES | DM_DUPLEX | DM_FORMNAME | DM_ICMINTENT));
  CHECK(mode.copies == 2);
  CHECK(mode.duplex == DMDUP_HORIZONTAL);
  CHECK(mode.formName == "A5");
  CHECK(mode.icmIntent == 7);
}

TEST_CASE("names of a printer") {
  DEVNAMES names{"driver", "Büro 2", "/tmp/a.pdf", true};
  std::string bytes = names.toBytes();
  // The printer's name counts as 6 because "ü" takes two bytes in UTF-8 but one when stored.
  CHECK(bytes.size() == names.driver.size() + 6 + names.port.size() + 43);
  // Three offsets and the default flag: 8 for the driver, 8 + 6 + 1 = 15 for the printer, 15 + 6 +
  // 1 = 22 for the port.
  CHECK(hex(bytes.substr(0, 8)) == "08000f0016000100");
  CHECK(DEVNAMES::fromBytes(bytes) == names);
  // Nothing, a header one byte short, a header without names, and a cut within the printer's name.
  for (size_t length : {0, 7, 8, 20})  // cut off
    CHECK_FALSE(DEVNAMES::fromBytes(std::string_view(bytes).substr(0, length)));
}

TEST_CASE("paper sizes in twips") {
  struct Row {
    int16_t id;
    Size twips;
  };
  // Metric sizes are tenths of a millimetre times 5.67, rounded down: 210 mm gives 2100 * 5.67 =
  // 11907. Sizes in inches are multiplied by 1440: 8.5 gives 12240.
  constexpr Row rows[] = {
      {1, {12240, 15840}},  {3, {15840, 24480}},  {4, {24480, 15840}},  {8, {16839, 23814}},
      {9, {11907, 16839}},  {12, {14175, 20071}}, {15, {12190, 15592}}, {27, {6237, 12474}},
      {35, {9979, 7087}},   {43, {5670, 8391}},   {48, {12240, 15840}},  // nobody's number: letter
      {52, {16833, 25920}}, {53, {13348, 18273}}, {66, {23814, 33679}}, {68, {18257, 25231}},
  };
  for (auto& row : rows) {
    DEVMODE mode;
    mode.fields = DM_PAPERSIZE;
    mode.paperSize = row.id;
    CAPTURE(row.id);
    CHECK(paperTwips(mode) == row.twips);
  }
  DEVMODE own;
  own.fields = DM_PAPERSIZE | DM_PAPERLENGTH | DM_PAPERWIDTH | DM_ORIENTATION;
  own.paperSize = DMPAPER_USER;
  own.paperWidth = 1000;
  own.paperLength = 2000;
  CHECK(paperTwips(own) == Size{5670, 11340});
  // Landscape swaps the two sides, also for a size of one's own.
  own.orientation = DMORIENT_LANDSCAPE;
  CHECK(paperTwips(own) == Size{11340, 5670});
}
