/*
 * Feeds bitmaps to an OctreeQuantizer, as packed bytes or as Bitmap objects, and compares its
 * colour table with one worked out by hand. The constructor takes the largest number of colours
 * and the bits of each channel that tell colours apart; AddBitmap then fills the tree, and
 * GetCount and FillColourTable read it.
 */
#include "framework/picture/octree_quantizer.h"

#include "samples.h"

using namespace vr;
using Colours = std::vector<uint32_t>;

namespace {

Colours tableOf(const OctreeQuantizer& quantizer) {
  Colours table(quantizer.GetCount());
  quantizer.FillColourTable(table);
  return table;
}

// One pixel of each colour, all of which are looked at.
std::string rowOf(std::initializer_list<uint32_t> colours) {
  std::string pixels;
  // Pixel i is the palette index i, so each colour counts once.
  for (size_t i = 0; i < colours.size(); ++i) pixels += char(i);
  return Header{int32_t(colours.size()), 1, 8, BI_RGB, uint32_t(colours.size())} + littleEndian(4, colours) +
         pixels;
}

}  // namespace

TEST_CASE("The quantizer's table holds the averages of its leaves, in the order of the tree") {
  // With 6 bits, 0x10 and 0x13 share a leaf, whose red is (16 + 19) / 2 = 17, rounded down.
  // Folding three pixels into the root gives red 510 / 3 = 0xAA and green 255 / 3 = 0x55.
  struct {
    const char* what;
    uint32_t most;
    std::string dib;
    Colours table;
  } cases[] = {
      {"few colours", 236, rowOf({0xFF0000, 0x0000FF, 0x00FF00}), {0x0000FF, 0x00FF00, 0xFF0000}},
      {"the two lowest bits", 236, rowOf({0x101010, 0x131211}), {0x111110}},
      {"the newest inner nodes go first", 3, rowOf({0x00, 0x04, 0xF0, 0xF4}), {0x00, 0x04, 0xF2}},
      {"down to the root", 1, rowOf({0x000000, 0xFFFFFF, 0xFF0000}), {0xAA5555}},
      {"one pixel of four",
       236,
       Header{2, 2} + littleEndian(3, {0x102030, 0xFFFFFF}) + zeros(10),
       {0x102030}},
      {"5-5-5", 236, Header{1, 1, 16} + littleEndian(2, {0x7FFF}), {0xF8F8F8}},
      {"5-6-5",
       236,
       Header{1, 1, 16, BI_BITFIELDS} + littleEndian(4, {0xF800, 0x7E0, 0x1F, 0xFFFF}),
       {0xF8FCF8}},
      {"32 bits, red first, no green",
       236,
       Header{1, 1, 32, BI_BITFIELDS} + littleEndian(4, {0xFF, 0, 0xFF000000, 0x11223344}),
       {0x440011}},
      {"no height", 236, Header{5, 0} + "", {}},
      {"from the top", 236, Header{1, -1} + zeros(4), {}},
  };
  for (auto& c : cases) {
    INFO(std::string(c.what));
    OctreeQuantizer quantizer(c.most, 6);
    CHECK(quantizer.AddBitmap(c.dib));
    CHECK(tableOf(quantizer) == c.table);
  }
}

TEST_CASE("The quantizer refuses unknown depths and missing rows") {
  OctreeQuantizer quantizer(236, 6);
  CHECK(!quantizer.AddBitmap(Header{1, 1, 2} + zeros(99)));
  // Nine pixels of 3 bytes are padded to 28 bytes a row, so nine rows need 252.
  CHECK(!quantizer.AddBitmap(Header{9, 9} + zeros(99)));
  CHECK(quantizer.GetCount() == 0);
}

TEST_CASE("Deep packed bitmaps are sampled from the bottom, staggered") {
  Bitmap bitmap(5, 10);
  for (int row = 0; row < 10; ++row)
    for (int x = 0; x < 5; ++x) bitmap.row(9 - row)[x] = 0xFF000000 | uint32_t(row << 4 | x);
  // Of the ten rows, 0, 3, 6 and 9 are read, starting at columns 0, 1, 2 and 0, and then each
  // third pixel.
  const Colours sampled = {0x00, 0x03, 0x31, 0x34, 0x62, 0x90, 0x93};  // row and column
  OctreeQuantizer packed(236, 8);
  packed.AddBitmap(writeDib(bitmap));
  CHECK(tableOf(packed) == sampled);
}

TEST_CASE("A line keeps its colour, however thin it is and wherever it stands") {
  for (int at = 0; at < 9; ++at) {
    CAPTURE(at);
    Bitmap bitmap(9, 9);
    for (int i = 0; i < 9; ++i) bitmap.row(at)[i] = 0xFFFF0000;
    for (int i = 0; i < 9; ++i) bitmap.row(i)[at] = 0xFF0000FF;
    OctreeQuantizer quantizer(236, 6);
    quantizer.AddBitmap(bitmap);
    CHECK(tableOf(quantizer) == Colours{0x0000FF, 0xFF0000, 0xFFFFFF});
  }
}

TEST_CASE("Many colours come down to the wanted number") {
  Bitmap bitmap(256, 256);
  for (uint32_t i = 0; i < 256 * 256; ++i) bitmap.row(0)[i] = i * 2654435761u;
  OctreeQuantizer quantizer(236, 6);
  quantizer.AddBitmap(bitmap);
  CHECK(quantizer.GetCount() <= 236);
  // Folding a node turns at most eight leaves into one, so a step from 237 leaves at least 230.
  CHECK(quantizer.GetCount() > 236 - 8);
}

TEST_CASE("More white than 32 bits can sum stays white") {
  OctreeQuantizer quantizer(236, 1);
  // The red sum is 4096 * 4200 * 255 = 4386816000, above 2^32 = 4294967296.
  const std::string white = Header{4096, 4200, 1} + littleEndian(4, {0xFFFFFF, 0}) + zeros(512 * 4200);
  CHECK(quantizer.AddBitmap(white));
  CHECK(tableOf(quantizer) == Colours{0xFFFFFF});
}
