/*
 * Tests reading and writing of pictures: device-independent bitmaps, bitmap files, PNG, TIFF and
 * JPEG. Small files are built byte by byte from two helpers, read, and compared as text with one
 * letter for a pixel and a line for a row. Damaged headers must be refused, and written bitmaps
 * must read back the same. The last test turns a photo through the orientations a camera can
 * record.
 */
#include <new>

#include "drawing.h"
#include "platform/draw/turned_jpeg.h"
#include "support/folder.h"
#include "support/turned_photo.h"

using namespace vr;
using namespace std::literals;

namespace {

// Little-endian numbers, their sizes in bytes given before each row of them.
std::string numbers(int size, std::initializer_list<uint32_t> values) {
  // The low byte comes first: 0x7C00 in two bytes is 00 7C. Bytes above the given size are
  // dropped.
  std::string result;
  for (uint32_t v : values)
    for (int i = 0; i < size; ++i) result += char(v >> (8 * i));
  return result;
}
std::string header(int32_t width, int32_t height, uint32_t bits, uint32_t compression = 0,
                   uint32_t colors = 0) {
  // Makes the 40 bytes that its first number announces: 12 + 4 + 24. A negative height passes
  // through as its two's complement and means that the top row comes first.
  return numbers(4, {40, uint32_t(width), uint32_t(height)}) + numbers(2, {1, bits}) +
         numbers(4, {compression, 0, 0, 0, colors, 0});
}
const std::string kFour = numbers(4, {0x000000, 0xFF0000, 0x00FF00, 0xFFFFFF});  // black, red, green, white

}  // namespace

// Rows are stored from the bottom up and padded to 4 bytes, so the first data belong to the last
// line of text. In the runs, a count and an index repeat a colour; 0 0 ends a row, 0 1 the
// picture, and 0 2 steps right and up, leaving skipped pixels at colour 0. The suffix on the
// literals keeps their zero bytes, which would otherwise end the string.
TEST_CASE("device-independent bitmaps of every kind are read") {
  struct {
    const char* what;
    std::string bytes;
    const char* picture;
  } cases[] = {
      {"1 bit", header(3, 2, 1) + numbers(4, {0x0000FF, 0xFFFF00}) + "\x40\0\0\0\xA0\0\0\0"s, "yby\nbyb\n"},
      {"4 bits", header(3, 2, 4, 0, 4) + kFour + "\x01\x20\0\0\x32\x10\0\0"s, ".gr\n#rg\n"},
      {"8 bits", header(2, 2, 8, 0, 4) + kFour + "\0\1\0\0\2\3\0\0"s, "g.\n#r\n"},
      {"16 bits", header(2, 1, 16) + numbers(2, {0x7C00, 0x001F}), "rb\n"},
      {"16 bits with masks",
       header(2, 1, 16, 3) + numbers(4, {0xF800, 0x07E0, 0x001F}) + numbers(2, {0xF800, 0x07E0}), "rg\n"},
      {"24 bits", header(1, 1, 24) + "\0\0\xFF\0"s, "r\n"},
      {"32 bits", header(1, 2, 32) + numbers(4, {0x0000FF, 0x00FF00}), "g\nb\n"},
      {"the top row first", header(1, -2, 32) + numbers(4, {0x0000FF, 0x00FF00}), "b\ng\n"},
      {"old header", numbers(4, {12}) + numbers(2, {2, 1, 1, 1}) + "\0\0\xFF\0\xFF\0"s + "\x40\0\0\0"s,
       "rg\n"},
      {"runs", header(4, 2, 8, 1, 4) + kFour + "\4\1\0\0\0\3\1\2\3\0\1\0\0\1"s, "rg.#\nrrrr\n"},
      {"a step within runs", header(4, 2, 8, 1, 4) + kFour + "\1\1\0\2\1\1\2\2\0\1"s, "##gg\nr###\n"},
      {"runs of 4 bits", header(4, 1, 4, 2, 4) + kFour + "\4\x12\0\1"s, "rgrg\n"},
      {"runs that leave the picture", header(2, 1, 8, 1, 4) + kFour + "\xFF\1\0\0\xFF\2"s, "rr\n"},
  };
  for (auto& c : cases) {
    INFO(c.what);
    auto bitmap = readDib(c.bytes);
    // Stops this test when reading failed, as the next line follows the pointer.
    REQUIRE(bitmap);
    CHECK(asText(*bitmap) == c.picture);
  }
}

// The sizes claimed are chosen to break careless arithmetic. INT32_MIN has no positive
// counterpart, and 0x40000000 colours of 4 bytes make 2^32, which is 0 in 32 bits. In the case
// with runs, 1024 of the 1100 bytes are the palette, so 76 remain for 900 million pixels.
TEST_CASE("forged bitmaps are refused before anything is allocated") {
  struct {
    const char* what;
    std::string bytes;
  } cases[] = {
      {"nothing", ""},
      {"half a header", header(1, 1, 24).substr(0, 30)},
      {"a longer header than there is", numbers(4, {400, 1, 1}) + std::string(40, '\1')},
      {"no width", header(0, 1, 24) + "aaaa"},
      {"no height", header(1, 0, 24) + "aaaa"},
      {"the lowest height", header(1, INT32_MIN, 24) + "aaaa"},
      {"more rows than bytes", header(30000, 30000, 24) + "aaaa"},
      {"more runs than bytes", header(30000, 30000, 8, 1) + std::string(1100, '\1')},
      {"more colours than bytes", header(1, 1, 8, 0, 0x40000000) + "aaaa"},
      {"unknown depth", header(1, 1, 7) + "aaaa"},
      {"runs of 1 bit", header(1, 1, 1, 1, 0) + std::string(20, '\1')},
  };
  for (auto& c : cases) {
    INFO(c.what);
    CHECK(!readDib(c.bytes));
  }
  // At 4 bytes a pixel this would take 6.4 thousand million bytes; a negative side is refused in
  // the same way.
  CHECK_THROWS_AS(Bitmap(40000, 40000), std::bad_alloc);
  CHECK_THROWS_AS(Bitmap(-1, 5), std::bad_alloc);
}

TEST_CASE("bitmaps are written so that they read the same") {
  // An odd width makes the rows need padding at 4, 8, 16 and 24 bits, where a wrong row length
  // would shift the picture.
  Bitmap bitmap(5, 3);
  bitmap.dpiX = 300;
  bitmap.dpiY = 150;
  const uint32_t colors[] = {0xFF000000, 0xFFFFFFFF, 0xFFFF0000, 0xFF0000FF};
  // Pixel 7, for example, lies in row 1, column 2 and gets colour 3, blue.
  for (int i = 0; i < 15; ++i) bitmap.row(i / 5)[i % 5] = colors[i % 4];
  for (int bits : {4, 8, 16, 24, 32}) {
    CAPTURE(bits);
    auto dib = readDib(writeDib(bitmap, bits));
    REQUIRE(dib);
    CHECK(asText(*dib) == asText(bitmap));
    // The format stores pixels per metre: 300 per inch becomes 11811, which is 299.9994 on the way
    // back and must be rounded.
    CHECK(dib->dpiX == 300);
    CHECK(dib->dpiY == 150);
    auto file = readBitmapFile(writeBitmapFile(bitmap, bits));
    REQUIRE(file);
    CHECK(asText(*file) == asText(bitmap));
  }
  // Red and blue both lie nearer to black, so only every fourth pixel stays white.
  CHECK(asText(*readDib(writeDib(bitmap, 1))) == "#.###\n.###.\n###.#\n");  // the nearer of black and white
}

TEST_CASE("a scanned page is read however little stands on it") {
  constexpr uint32_t kWidth = 60'000, kHeight = 80, kDirectory = 8, kTags = 7;
  // Where the image data start: 8 bytes of file header, 2 for the number of tags, 12 for each of
  // the 7 tags and 4 for the end mark, 98 in all.
  constexpr uint32_t kRows = kDirectory + 2 + kTags * 12 + 4;
  const auto tag = [](uint32_t id, uint32_t value) {
    return numbers(2, {id, 4}) + numbers(4, {1, value});
  };
  // With compression 4 a single 1 bit says that a row equals the one above, and the row above the
  // first counts as white. Ten bytes of ones therefore hold 80 white rows of 60000 pixels. A limit
  // on pixels per byte of data must let this through.
  const std::string fax = "II*\0"s + numbers(4, {kDirectory}) + numbers(2, {kTags}) + tag(256, kWidth) +
                          tag(257, kHeight) + tag(259, 4) + tag(262, 0) + tag(273, kRows) +
                          tag(278, kHeight) + tag(279, kHeight / 8) + numbers(4, {0}) +
                          std::string(kHeight / 8, '\xFF');
  const auto page = readPicture(fax);
  REQUIRE(page);
  // The end pointer is one row past the last, which relies on the rows lying one after another in
  // memory.
  CHECK(std::all_of(page->row(0), page->row(kHeight), [](uint32_t pixel) { return pixel == 0xFFFFFFFF; }));
}

TEST_CASE("picture files are known by their first bytes") {
  Bitmap bitmap(3, 2);
  bitmap.row(0)[1] = 0xFFFF0000;
  bitmap.row(1)[2] = 0xFF0000FF;
  CHECK(asText(*readPicture(writePng(bitmap))) == ".r.\n..b\n");
  CHECK(asText(*readPicture(writeBitmapFile(bitmap))) == ".r.\n..b\n");
  std::string tiff = readFile(sourceFolder() + "/tests/fuzz/metafile.seeds/small.tif");
  CHECK(asText(*readPicture(tiff)) == "rbr\nrrr\n");
  CHECK(readPicture(tiff)->dpiX == 200);
  // A wrapper around the TIFF: 4 bytes of signature, 16 of zeros, then position and length in 8
  // more, which puts the picture at byte 28.
  std::string preview =
      "\xC5\xD0\xD3\xC6" + std::string(16, '\0') + numbers(4, {28, uint32_t(tiff.size())}) + tiff;
  CHECK(asText(*readPicture(preview)) == "rbr\nrrr\n");
  std::string jpeg = readFile(sourceFolder() + "/tests/fuzz/metafile.seeds/small.jpg");
  auto photo = readPicture(jpeg);
  REQUIRE(photo);
  CHECK(photo->dpiX == 300);
  // JPEG loses a little, so the mask compares only alpha and the upper four bits of each colour.
  CHECK((photo->row(0)[0] & 0xFFF0F0F0) == 0xFFF00000);  // red, nearly
  // The picture keeps the bytes of its file beside the pixels.
  CHECK(*photo->jpeg == jpeg);
  // Being known depends on the beginning alone, so stumps count as well. The wrapper is known only
  // if it announces a preview with a length above 0.
  struct {
    std::string bytes;
    bool known;
  } cases[] = {{"BM", true},
               {"II*\0"s, true},
               {"MM\0*"s, true},
               {"\xFF\xD8\xFF", true},
               {"\x89PNG", true},
               {"GIF89a", false},
               {"", false},
               {"\xC5\xD0\xD3\xC6" + std::string(16, '\0') + numbers(4, {30, 10}), true},
               {"\xC5\xD0\xD3\xC6" + std::string(16, '\0') + numbers(4, {30, 0}), false}};
  for (auto& c : cases) {
    CHECK(isPicture(c.bytes) == c.known);
    CHECK(!readPicture(c.bytes));  // damaged all
  }
}

TEST_CASE("a photo is upright however the camera was held") {
  constexpr uint32_t kRed = 0xFFFF0000, kGreen = 0xFF00FF00, kBlue = 0xFF0000FF, kWhite = 0xFFFFFFFF;
  // Four quarters of different colours, taller than wide, so that each turn or mirroring gives its
  // own order of corners.
  Bitmap seen(32, 64);
  for (int y = 0; y < 64; ++y)
    for (int x = 0; x < 32; ++x) seen.row(y)[x] = y < 32 ? (x < 16 ? kRed : kGreen) : x < 16 ? kBlue : kWhite;
  const std::string jpeg = writeJpeg(seen);
  // Reads the corners from left to right, the upper two first, 4 pixels inside the edge. The top
  // bit of red and of green is enough to tell the four colours apart despite JPEG's losses.
  const auto cornersOf = [](const Bitmap& picture) {
    std::string corners;
    for (const int y : {4, picture.height() - 5})
      for (const int x : {4, picture.width() - 5}) {
        const uint32_t pixel = picture.row(y)[x];
        const bool red = pixel & 0x800000, green = pixel & 0x8000;
        corners += red && green ? 'w' : red ? 'r' : green ? 'g' : 'b';
      }
    return corners;
  };
  // Orientation 6 is a quarter turn clockwise: the blue corner from the lower left comes to the
  // upper left, giving "brwg". From 5 to 8 the sides change places; 0 and 9 are out of range and
  // leave the picture as it is.
  constexpr struct {
    int orientation;
    const char* corners;
    bool isWide;
  } kCases[] = {{1, "rgbw", false}, {2, "grwb", false}, {3, "wbgr", false}, {4, "bwrg", false},
                {5, "rbgw", true},  {6, "brwg", true},  {7, "wgbr", true},  {8, "gwrb", true},
                {0, "rgbw", false}, {9, "rgbw", false}};  // no orientations
  for (const auto& c : kCases)
    for (const bool highByteFirst : {false, true}) {
      CAPTURE(c.orientation);
      const auto photo = readPicture(turnedPhoto(jpeg, c.orientation, highByteFirst));
      REQUIRE(photo);
      CHECK(cornersOf(*photo) == c.corners);
      CHECK((photo->width() > photo->height()) == c.isWide);
      // Who gets the file sees the same, whether or not it turns pictures.
      CHECK(orientationOfJpeg(*photo->jpeg) == kNotTurned);
      CHECK(cornersOf(*readPicture(*photo->jpeg)) == c.corners);
    }
  const std::string turned = turnedPhoto(jpeg, 6);
  // A file cut short anywhere in its first 60 bytes may give the real 6 or no turn, but not some
  // other orientation: the remainder lets 0, 1, 6 and 7 pass.
  for (size_t length = 0; length < 60; ++length) CHECK(orientationOfJpeg(turned.substr(0, length)) % 6 <= 1);
}
