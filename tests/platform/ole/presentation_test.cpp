/*
 * Builds cached presentation streams and picture files in memory and checks how they are read,
 * drawn and written again. A picture that is read is decoded and drawn onto a small bitmap, where
 * one pixel tells whether it was understood. It is then written both as a stream and as a file,
 * and both are read back. Damaged input has to give an empty result.
 */
#include "platform/ole/presentation.h"

#include "old_bytes.h"
#include "platform/draw/dc.h"

using namespace vr;

namespace {
uint32_t middleOf(const Presentation& p) {
  auto picture = DecodedPresentation::of(p);
  REQUIRE(picture);
  auto surface = std::make_shared<Bitmap>(20, 20);
  {
    CDC dc = CDC::onBitmap(surface);
    picture->Draw(dc, {0, 0, 20, 20});
  }
  return surface->row(10)[5] & 0xFFFFFF;
}
}  // namespace

TEST_CASE("pictures are read from cache streams and files of every kind") {
  std::string dib = smallDib(), metafile = smallMetafile();
  Bytes cachedDib, cachedMetafile, bitmapFile;
  cachedDib.u32(0xFFFFFFFF).u32(8).u32(4).u32(1).u32(0xFFFFFFFF).u32(2).u32(0).u32(100).u32(50).counted(dib);
  // The device length counts its own four bytes: 4 + 6 for "device" is 10, so the 4 in the stream
  // above means no device.
  cachedMetafile.u32(0xFFFFFFFF).u32(3).u32(10).raw("device").u32(1).u32(0xFFFFFFFF).u32(2).u32(0);
  cachedMetafile.u32(2540).u32(uint32_t(-1270)).counted(metafile);
  bitmapFile.raw("BM").u32(uint32_t(14 + dib.size())).u32(0).u32(54).raw(dib);
  // At 2540 units and 96 dots an inch a pixel is 26.46 units, so 53 by 26 is two pixels by one.
  struct {
    std::string name;
    std::optional<Presentation> picture;
    ClipFormat format;
    Size extent;
  } cases[] = {
      {"cached bitmap", readPresentation(cachedDib), CF_DIB, {100, 50}},
      {"cached metafile", readPresentation(cachedMetafile), CF_METAFILEPICT, {2540, 1270}},
      {"bitmap file", readPictureFile(bitmapFile), CF_DIB, {53, 26}},  // 96 dots an inch
      {"bare bitmap", readPictureFile(dib), CF_DIB, {53, 26}},
      {"placeable metafile",
       readPictureFile(placeable(metafile, {2540, 1270})),
       CF_METAFILEPICT,
       {2540, 1270}},
  };
  for (auto& c : cases) {
    CAPTURE(c.name);
    REQUIRE(c.picture);
    CHECK(c.picture->format == c.format);
    CHECK(c.picture->extent == c.extent);
    CHECK(middleOf(*c.picture) == 0xFF0000);
    auto again = readPresentation(writePresentation(*c.picture));
    REQUIRE(again);
    CHECK(again->data == c.picture->data);
    CHECK(again->extent == c.extent);
    auto file = readPictureFile(writePictureFile(*c.picture));
    REQUIRE(file);
    CHECK(middleOf(*file) == 0xFF0000);
  }
}

TEST_CASE("damaged pictures are none") {
  for (std::string_view bytes :
       {"", "BM", "BMxxxxxxxxxxxxxxxxxxxxxxxxxxxxxxxxxxxxxxxxxx", "\xD7\xCD\xC6\x9A"})
    CHECK(!readPictureFile(bytes));
  Bytes forged;
  // The third field claims 0xFFFFFFFF bytes of device, but only four bytes follow.
  forged.u32(0xFFFFFFFF).u32(8).u32(0xFFFFFFFF).u32(1);
  CHECK(!readPresentation(forged));
  CHECK(!readPresentation(Bytes().u32(0)));
  Bytes huge;
  // The header is complete, 16 + 24 = 40 bytes, but no pixels follow, and the size it claims is
  // more than 63 bits can count.
  huge.u32(40).u32(0x7FFFFFFF).u32(0x7FFFFFFF).u16(1).u16(32).raw(std::string(24, '\0'));
  CHECK(!DecodedPresentation::of({CF_DIB, DVASPECT_CONTENT, {1, 1}, huge}));
}
