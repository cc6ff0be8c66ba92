/*
 * Checks the DIB held in a memory block: which blocks are valid, how large they measure, how they
 * are drawn, and how they are made from bitmaps, compressed and loaded from files. Most inputs are
 * built by hand from a header and a number of zero bytes, so that one byte more or less decides
 * the answer. Results are read back from the block with the platform's own DIB reader. Changes
 * must not reach a block that somebody else still holds, which two of the cases check.
 */
#include "framework/picture/global_dib.h"

#include <random>

#include "framework/base/error.h"
#include "platform/draw/dc.h"
#include "samples.h"

using namespace vr;
using namespace std::literals;

namespace {

GlobalDib dibOf(std::string_view bytes) {
  GlobalDib dib;
  dib.Attach(makeBlock(bytes));
  return dib;
}
DibLayout layoutOf(const GlobalDib& dib) {
  return ReadDibLayout(bytesOf(dib.GetBlock())).value();
}
// Decodes the block and writes it out anew, so that two DIBs can be compared by their pixels
// though they are compressed differently.
std::string pixelsOf(const GlobalDib& dib) {
  return writeDib(readDib(bytesOf(dib.GetBlock())).value());
}
std::string greyRamp() {
  std::string table;
  for (uint32_t i = 0; i < 256; ++i) table += littleEndian(4, {i * 0x010101});
  return table;
}

}  // namespace

TEST_CASE("A valid DIB has a known form and lies within its block") {
  // A row fills up to four bytes: two pixels of 24 bits take 6 and occupy 8, so two rows have 16
  // bytes, of which the last two may be missing. The 0x40000000 colours would take four bytes
  // each, which wraps to 0 in 32 bits. Runs are measured as decoded at four bytes a pixel, so
  // 12000 by 12000 is too large. The short header has colours of three bytes, hence 6 for two of
  // them.
  struct {
    const char* what;
    std::string bytes;
    bool valid;
  } cases[] = {
      {"24 bits", Header{2, 2} + zeros(16), true},
      {"without the last padding", Header{2, 2} + zeros(14), true},
      {"without the last byte", Header{2, 2} + zeros(13), false},
      {"from the top", Header{1, -10, 1} + zeros(8 + 40), true},
      {"a short colour table", Header{1, 1, 8, BI_RGB, 2} + zeros(8 + 4), true},
      {"more colours than bytes", Header{1, 1, 8, BI_RGB, 0x40000000} + zeros(2000), false},
      {"masks", Header{1, 1, 32, BI_BITFIELDS} + zeros(12 + 4), true},
      {"masks without rows", Header{1, 1, 32, BI_BITFIELDS} + zeros(12), false},
      {"masks at 24 bits", Header{1, 1, 24, BI_BITFIELDS} + zeros(99), false},
      {"masks with alpha", Header{1, 1, 32, BI_ALPHABITFIELDS} + zeros(99), false},
      {"runs that leave all out", Header{100, 100, 8, BI_RLE8, 1} + zeros(4) + "\0\1"s, true},
      {"runs that are cut", Header{9, 9, 8, BI_RLE8, 1, 20} + zeros(4 + 19), false},
      {"runs of 4 bits", Header{1, 1, 4, BI_RLE4} + zeros(99), true},
      {"runs of 1 bit", Header{1, 1, 1, BI_RLE8} + zeros(99), false},
      {"runs too wide", Header{65536, 1, 8, BI_RLE8, 1} + zeros(999), false},
      {"runs of more than 512 MB", Header{12000, 12000, 8, BI_RLE8, 1} + zeros(2000000), false},
      {"no width", Header{0, 1} + zeros(99), false},
      {"a negative width", Header{-1, 1} + zeros(99), false},
      {"no height", Header{1, 0} + zeros(99), false},
      {"two planes", Header{.planes = 2} + zeros(99), false},
      {"2 bits", Header{1, 1, 2} + zeros(99), false},
      {"the short header", coreHeader(1, 1, 1) + zeros(6 + 4), true},
      {"the short header at 16 bits", coreHeader(1, 1, 16) + zeros(99), false},
      {"a longer header", "\x6C" + (Header{} + zeros(99)).substr(1), false},
      {"nothing", "", false},
  };
  for (auto& c : cases) CHECK_MESSAGE(IsValidDib(makeBlock(c.bytes)) == c.valid, std::string(c.what));
  CHECK(!IsValidDib(nullptr));
}

TEST_CASE("A DIB measures by its resolution, below 72 dots an inch by the screen's") {
  struct {
    Header header;
    Size twips;
    // The resolution in the block after Attach(), which replaces one that is too low or missing by
    // the screen's 3779, or 96 dots an inch.
    std::array<int32_t, 2> attached;
  } cases[] = {
      {{.width = 96, .height = 300, .across = 3780, .down = 11811}, {1440, 1440}, {3780, 11811}},
      {{.width = 96, .height = -48}, {1440, 720}, {3779, 3779}},
      {{.width = 72, .height = 72, .across = 2815, .down = 2814}, {1440, 1080}, {2815, 3779}},  // 72 and 71
      {{.width = 1, .height = 1, .across = -5000, .down = INT32_MAX}, {15, 0}, {3779, INT32_MAX}},
  };
  for (auto& c : cases) {
    const Block shared = makeBlock(c.header + "");
    GlobalDib dib;
    dib.Attach(shared);
    CHECK(dib.GetSize() == c.twips);
    CHECK(ReadDibHeader(bytesOf(dib.Detach()))->pixelsPerMetre == c.attached);
    // Attach() must correct the resolution in a copy, as the block given to it may have other
    // users.
    CHECK(bytesOf(shared) == c.header + "");
    CHECK(dib.GetSize() == Size{});
  }
  // The short header is no error here, it just gives no size.
  CHECK(dibOf(coreHeader(1, 1, 24) + zeros(4)).GetSize() == Size{});
}

TEST_CASE("A DIB is drawn stretched") {
  struct {
    const char* what;
    std::string bytes;
    // A left edge greater than the right one mirrors the picture.
    Rect to;
    // Having nothing to draw, for want of pixels or of room, counts as success. A DIB that lacks
    // its rows or has the short header does not.
    bool answer;
    std::string page;
  } cases[] = {
      {"a palette", sample("palette.dib"), {0, 0, 80, 80}, true, kColours},
      {"mirrored", sample("masks.dib"), {80, 0, 0, 80}, true, "0F0 F00 000 00F"},
      {"an empty rectangle", sample("palette.dib"), {0, 0, 0, 80}, true, kWhite},
      {"no pixels", Header{0, 0} + "", {0, 0, 80, 80}, true, kWhite},
      {"no rows", Header{9, 9} + "", {0, 0, 80, 80}, false, kWhite},
      {"the short header", coreHeader(1, 1, 24) + zeros(4), {0, 0, 80, 80}, false, kWhite},
  };
  for (auto& c : cases) {
    INFO(std::string(c.what));
    auto page = std::make_shared<Bitmap>(80, 80);
    CDC dc = CDC::onBitmap(page);
    CHECK(dibOf(c.bytes).Draw(dc, c.to) == c.answer);
    CHECK(quartersOf(*page) == c.page);
  }
}

TEST_CASE("A DIB is made from a bitmap, also with given colours") {
  const Bitmap bitmap = readDib(sample("palette.dib")).value();
  GlobalDib dib;
  CHECK(dib.CreateFromBitmap(Bitmap(0, 5)) == error::notSupported);
  CHECK(dib.CreateFromBitmap(bitmap, std::span<const uint32_t>()) == error::notSupported);
  // Both refusals above have left the DIB empty, so there is nothing to copy.
  CHECK(!dib.Duplicate());

  REQUIRE(dib.CreateFromBitmap(bitmap) == 0);
  CHECK(pixelsOf(dib) == writeDib(bitmap));
  // Three colours for a picture of four: the last two quarters both end as 0x000080.
  const uint32_t table[] = {0xFF8000, 0x00FF80, 0x000080};
  REQUIRE(dib.CreateFromBitmap(bitmap, table) == 0);
  CHECK(layoutOf(dib).bits == 8);
  CHECK(quartersOf(*readDib(bytesOf(dib.Duplicate()))) == "F80 0F8 008 008");
}

TEST_CASE("Rows of 8 bits become runs when those are shorter") {
  const std::string row = "abc" + std::string(300, 'x') + "yyz";
  GlobalDib dib = dibOf(Header{306, 1, 8} + greyRamp() + row);
  const Block before = dib.GetBlock();
  REQUIRE(dib.CompressRle8() == 0);
  // The 40 bytes of the header and 1024 of colours are skipped. "abc" is kept literally behind 0
  // and its length, with a zero to make it even. The 300 x become runs of 255 and 45 (0x2D). Two y
  // are not worth a run and stay with the z. 0 0 ends the row and 0 1 the picture, which makes 20
  // bytes.
  CHECK(bytesOf(dib.GetBlock()).substr(40 + 1024) == "\0\3abc\0\xFFx\x2Dx\0\3yyz\0\0\0\0\1"sv);
  CHECK(layoutOf(dib).compression == BI_RLE8);
  CHECK(layoutOf(dib).imageSize == 20);
  // The earlier block still has its plain row, so compression makes a new one.
  CHECK(bytesOf(before).ends_with(row));

  // A fixed seed, so that a failure can be repeated.
  std::mt19937 random(1);
  // Twenty rows of 601 bytes, each filled up to 604. A run may be longer than a row, and must then
  // be split at its end.
  auto rows = [&](size_t longestRun) {
    std::string bytes;
    while (bytes.size() < 604 * 20) bytes.append(1 + random() % longestRun, char(random()));
    return greyRamp() + bytes;
  };
  struct {
    const char* what;
    std::string bytes;
    bool shrinks;
  } cases[] = {
      {"long runs", Header{601, 20, 8} + rows(700), true},
      {"short runs", Header{601, 20, 8} + rows(6), true},
      {"noise", Header{601, 20, 8} + rows(1), false},
      {"from the top", Header{601, -20, 8} + rows(700), false},
      {"4 bits", Header{601, 20, 4} + rows(700), false},
      {"runs already", sample("runs.dib"), false},
  };
  for (auto& c : cases) {
    INFO(std::string(c.what));
    dib = dibOf(c.bytes);
    const std::string pixels = pixelsOf(dib);
    // Leaving the DIB as it was is no error: noise would grow, and rows from the top or of 4 bits
    // are not turned into runs. The pixels must be the same in each case.
    CHECK(dib.CompressRle8() == 0);
    CHECK((dib.GetBlock()->size() < c.bytes.size()) == c.shrinks);
    CHECK((pixelsOf(dib) == pixels));
  }
  // Only a DIB without a block fails.
  CHECK(GlobalDib().CompressRle8() == error::invalidFileHandle);
}

TEST_CASE("A picture file is loaded at 15 twips a pixel, or tells why not") {
  TestFolder folder;
  writeFile(folder / "text", "no picture");
  writeFile(folder / "empty", "");
  writeFile(folder / "cut", sample("colour.jpg").substr(0, 300));
  struct {
    std::string path;
    ErrorCode error;
  } cases[] = {
      {samplePath("colour.jpg"), 0}, {folder / "missing.bmp", 14531},
      {folder.path, 14531},          {folder / "nowhere/missing.bmp", 14532},
      {folder / "text", 14849},      {folder / "empty", 14849},
      {folder / "cut", 14849},
  };
  // One DIB for all files, and the first must load: the others fail, and the size checked after
  // each is that of the picture still held from the first.
  GlobalDib dib;
  for (auto& c : cases) {
    INFO(c.path);
    CHECK(dib.LoadFromFile(c.path) == c.error);
    // The code is also left as the current error, for callers that ask later.
    if (c.error) CHECK(QMGetCurrentError().code() == c.error);
    CHECK(dib.GetSize() == Size{480, 240});
  }
}
