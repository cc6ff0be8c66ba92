/*
 * Takes pictures in many formats from a block of bytes to their size, their drawing and their copy
 * as a DIB. A table of samples says what each must give, with the picture itself described by the
 * colours of its four quarters, so that one string checks both the page and the copy. The same
 * samples are then cut at each length and patched at chosen offsets, which must give no picture or
 * a whole one. The last cases cover an object with nothing to show and a JPEG that is printed.
 */
#include "framework/picture/block_picture.h"

#include "framework/draw/draw_context.h"
#include "platform/draw/dc.h"
#include "platform/print/printer.h"
#include "samples.h"

using namespace vr;
using namespace std::literals;

namespace {

// Three hexadecimal digits for each quarter, one for each of red, green and blue.
const std::string kGreys = "000 888 FFF 000", kBlended = "F00 FFF 88F 000";
// The samples have 32 by 16 pixels. Decoded pictures count 15 twips a pixel whatever resolution
// they state, which gives 480 by 240. DIBs go by their own: 32 * 1440 / 300 = 153.6, cut to 153.
constexpr Size kDecoded{480, 240}, kAt300Dpi{153, 76};  // all samples say that they have 200 or 300

const struct Sample {
  std::string name, quarters;
  // Bits a pixel in the copied DIB, not in the file: 16-bit grey and fax pages both come out with
  // 8.
  int bits;
  Size twips = kDecoded;
} kSamples[] = {
    {"colour.bmp", kColours, 32},
    {"runs.bmp", kColours, 8},
    {"colour.png", kColours, 32},
    {"interlaced.png", kColours, 32},
    {"palette.png", kColours, 8},
    {"palette_clear.png", "F00 FFF 00F 000", 32},
    {"grey.png", kGreys, 8},
    {"grey16.png", kGreys, 8},
    {"alpha.png", kBlended, 32},
    {"colour.jpg", kColours, 32},
    {"progressive.jpg", kColours, 32},
    {"grey.jpg", kGreys, 8},
    {"cmyk.jpg", kColours, 32},
    {"cmyk_unmarked.jpg", kColours, 32},
    {"colour.tif", kColours, 32},
    {"palette.tif", kColours, 8},
    {"alpha.tif", kBlended, 32},
    {"fax.tif", "000 FFF FFF 000", 8},
    {"preview.eps", kColours, 32},
    {"palette.dib", kColours, 8, kAt300Dpi},
    {"masks.dib", kColours, 16, kAt300Dpi},
    {"runs.dib", kColours, 8, kAt300Dpi},
    {"object.ole", kColours, 8, {1134, 567}},
    {"painting.ole", kColours, 8, {154, 77}},
};

std::unique_ptr<BlockPicture> pictureOf(std::string_view bytes) {
  return CreatePictureFromBlock(makeBlock(bytes));
}

// On the middle of a page, which alone is looked at.
std::string drawn(const BlockPicture& picture) {
  auto page = std::make_shared<Bitmap>(192, 192);
  CDC dc = CDC::onBitmap(page);
  QMDrawContext context(dc);
  // At 15 twips a pixel this is the square from pixel 48 up to, but not including, 144. The pixels
  // at 47 and 144 lie just outside it and must stay white.
  CHECK(picture.Draw(context, {720, 720, 2160, 2160}));
  CHECK(page->row(47)[47] == 0xFFFFFFFF);
  CHECK(page->row(144)[144] == 0xFFFFFFFF);
  return quartersOf(partOf(*page, {48, 48, 144, 144}));
}

// Replaces as many bytes as it puts in, so the offsets behind them still hold.
std::string changed(const std::string& name, size_t at, const std::string& bytes) {
  return sample(name).replace(at, bytes.size(), bytes);
}
std::string bigEndian(uint32_t value) {
  const std::string bytes = littleEndian(4, {value});
  return {bytes.rbegin(), bytes.rend()};
}
// A PNG has its width at byte 16, its height at 20 and the checksum of the header's chunk at 29.
// The checksum is made anew so that a picture is refused for its size and not for a damaged
// header.
std::string pngOfSize(uint32_t width, uint32_t height) {
  std::string png = changed("colour.png", 16, bigEndian(width) + bigEndian(height));
  uint32_t checksum = ~0u;  // It covers the header's chunk.
  for (uint8_t byte : png.substr(12, 17)) {
    checksum ^= byte;
    for (int bit = 0; bit < 8; ++bit) checksum = checksum >> 1 ^ (checksum & 1 ? 0xEDB88320 : 0);
  }
  return png.replace(29, 4, bigEndian(~checksum));
}

}  // namespace

TEST_CASE("Pictures of every kind are measured, drawn and copied") {
  for (auto& s : kSamples) {
    INFO(s.name);
    CHECK(IsSupportedPicture(makeBlock(sample(s.name))));
    auto picture = pictureOf(sample(s.name));
    REQUIRE(picture);
    Size twips;
    CHECK(picture->GetSize(twips));
    CHECK(twips == s.twips);
    CHECK(drawn(*picture) == s.quarters);

    const Block copy = picture->CopyDib();
    const DibLayout dib = ReadDibLayout(bytesOf(copy)).value();
    CHECK(dib.bits == s.bits);
    CHECK(quartersOf(*readDib(bytesOf(copy))) == s.quarters);
    // What follows holds for decoded pictures only. A DIB that was in the block keeps the
    // resolution and colour table it came with.
    if (s.twips != kDecoded) continue;
    CHECK(dib.pixelsPerMetre == std::array{0, 0});
    CHECK(dib.colourCount == (s.bits == 8 ? 256 : 0));
  }
}

TEST_CASE("A picture that is cut at any byte is none, or still whole, or blank") {
  for (auto& s : kSamples) {
    const std::string whole = sample(s.name);
    for (size_t size = 0; size < whole.size(); ++size) {
      INFO(s.name, " ", size);
      auto picture = pictureOf(whole.substr(0, size));
      // Losing the last bytes may do no harm, but a copy that is given must show all four
      // quarters, not a half-decoded picture.
      if (Block copy = picture ? picture->CopyDib() : nullptr)
        CHECK(quartersOf(readDib(bytesOf(copy)).value()) == s.quarters);
    }
  }
}

TEST_CASE("Forged blocks give no picture") {
  // Behind the marker come two bytes of length and one of precision, then height and width.
  const size_t jpegSize = sample("colour.jpg").find("\xFF\xC0") + 5;
  // Byte 4 of a TIFF says where its directory is. Two bytes of count and eight of the first entry
  // precede the width, and entries are 12 bytes apart.
  const size_t tiffWidth = Bytes(sample("colour.tif")).u32(4) + 10, tiffHeight = tiffWidth + 12;
  const std::string ballast = zeros(1 << 20);  // so that the file is long enough for its claim
  // The test for a supported picture may say yes where creation still refuses. At four bytes a
  // pixel, 11000 by 11000 stays below 512 MB and fails because the file is too short for it, while
  // 12000 by 12000 needs 576,000,000 bytes and is too large even with the ballast.
  struct {
    const char* what;
    std::string bytes;
    bool looksLikeOne;
  } cases[] = {
      {"nothing", "", false},
      {"another format", "GIF89a" + zeros(99), false},
      {"a huge BMP", changed("runs.bmp", 18, littleEndian(4, {30000, 30000})), true},
      {"a huge PNG", pngOfSize(11000, 11000), true},
      {"a PNG of more than 512 MB", pngOfSize(12000, 12000) + ballast, true},
      {"a PNG that is too wide", writePng(Bitmap(65536, 1)), true},
      {"a huge JPEG", changed("colour.jpg", jpegSize, "\xF0\0\xF0\0"s) + ballast, true},
      {"a huge TIFF",
       changed("colour.tif", tiffWidth, "\xFF\xFF").replace(tiffHeight, 2, "\xFF\xFF") + ballast, true},
      {"EPS without a preview", changed("preview.eps", 20, zeros(4)), false},
      {"EPS with an empty preview", changed("preview.eps", 24, zeros(4)), false},
      {"EPS with its preview outside", changed("preview.eps", 20, "\xF0\xFF\xFF\xFF"), true},
      {"an object that begins at 0", changed("object.ole", 10, zeros(6)), true},
      {"an object that begins outside", changed("object.ole", 14, "\xFF\xFF"), true},
      {"an object's first bytes", "\x15\x1C", true},
  };
  for (auto& c : cases) {
    INFO(std::string(c.what));
    CHECK(IsSupportedPicture(makeBlock(c.bytes)) == c.looksLikeOne);
    CHECK(!pictureOf(c.bytes));
  }
  CHECK(!IsSupportedPicture(nullptr));
  CHECK(!CreatePictureFromBlock(nullptr));
  // The counterpart to the huge ones: with its true size the patched PNG is accepted, so the new
  // checksum is right.
  CHECK(pictureOf(pngOfSize(32, 16)));
}

TEST_CASE("An object without a stored picture has no size, and counts as drawn") {
  auto picture = pictureOf(sample("blank.ole"));
  REQUIRE(picture);
  // Begins with other values, to show that a failing GetSize() sets them to zero.
  Size twips{1, 1};
  CHECK(!picture->GetSize(twips));
  CHECK(twips == Size{});
  CHECK(drawn(*picture) == kWhite);
  CHECK(!picture->CopyDib());
  // Without a device even a blank object cannot count as drawn.
  QMDrawContext detached;
  CHECK(!picture->Draw(detached, {0, 0, 100, 100}));
}

TEST_CASE("A printed JPEG keeps its own compression") {
  TestFolder folder;
  PrintJob job("PDF", folder / "pictures.pdf", {});
  REQUIRE(job.StartDoc("Pictures") == 0);
  {
    // The context lives in a block of its own, so that it is gone before the page ends.
    QMDrawContext context(job.StartPage());
    CHECK(pictureOf(sample("cmyk.jpg"))->Draw(context, {0, 0, 1440, 1440}));
  }
  REQUIRE(job.EndPage() == 0);
  REQUIRE(job.EndDoc() == 0);
  // The file's bytes are found unchanged in the PDF, so the JPEG was neither decoded nor
  // compressed again.
  CHECK(readFile(job.path()).find(sample("cmyk.jpg")) != std::string::npos);
}
