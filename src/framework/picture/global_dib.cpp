/*
 * Holds a packed bitmap in a block that others may share, and measures, compresses and draws it.
 * Bitmaps built from pixels or read from a file pass through Attach, which raises too low a
 * resolution; CompressRle8 replaces the block directly. A new block is completed before it takes
 * the old one's place, so a failure on the way leaves the old bitmap.
 */
#include "framework/picture/global_dib.h"

#include "framework/base/error.h"
#include "framework/files/file.h"
#include "framework/picture/picture_file.h"
#include "framework/picture/rle8.h"
#include "platform/base/units.h"
#include "platform/draw/bytes.h"
#include "platform/draw/dc.h"
#include "platform/draw/dib_layout.h"

namespace vr {
namespace {

constexpr double kMetresPerInch = 0.025403;  // not quite, but stored sizes were reckoned with it
constexpr int32_t kLeastDpi = 72;

// Rounds to the nearest: 3780 dots a metre give 96.02, so 96, and 2835 give 72.02, which just
// reaches kLeastDpi.
int32_t dotsPerInch(int32_t pixelsPerMetre) {
  return int32_t(pixelsPerMetre * kMetresPerInch + 0.5);
}

int32_t twipsOf(int32_t pixels, int32_t pixelsPerMetre) {
  // A resolution under 72, zero included, counts as the screen's. At 96 dots an inch 100 pixels
  // make 100 * 1440 / 96 = 1500 twips; the product is 64 bits wide, since a large pixel count
  // would overflow 32.
  const int32_t dpi = dotsPerInch(pixelsPerMetre);
  return limited(int64_t(pixels) * kTwipsPerInch / (dpi < kLeastDpi ? kScreenDpi : dpi));
}

std::optional<DibLayout> infoHeaderOf(const Block& block) {
  auto dib = ReadDibHeader(bytesOf(block));
  return dib && dib->headerSize == DibLayout::kInfoHeader ? dib : std::nullopt;
}

// Others who share the block keep it as it is.
void setField(Block& block, size_t at, uint32_t value) {
  if (block.use_count() > 1) block = makeBlock(bytesOf(block));
  for (size_t i = 0; i < sizeof value; ++i) (*block)[at + i] = uint8_t(value >> 8 * i);
}

ErrorCode readPictureBytes(const std::string& path, std::string& bytes) {
  constexpr uint64_t kLongestFile = 1 << 30;  // Enough for the largest picture, with room to spare.
  QMFile file;
  if (auto e = file.Open(path, CFile::modeRead | CFile::shareDenyNone))
    return QMSetError(e == error::invalidDirectory ? e : ErrorCode(error::fileNotFound));
  uint64_t length = 0;
  if (file.GetLength(length)) return QMSetError(error::fileNotFound);
  // Checked before the buffer is sized, so an enormous file costs no memory.
  if (length > kLongestFile) return QMSetError(error::unrecognizedBitmapFormat);
  bytes.resize(length);
  return file.ReadAll(bytes.data(), bytes.size()) ? QMSetError(error::fileNotFound) : 0;
}

}  // namespace

bool IsValidDib(const Block& block) {
  auto dib = ReadDibLayout(bytesOf(block));
  if (!dib || dib->planes != 1) return false;
  if (dib->headerSize == DibLayout::kCoreHeader) return dib->bits != 16 && dib->bits != 32;
  return dib->headerSize == DibLayout::kInfoHeader && dib->compression != BI_ALPHABITFIELDS;
}

void GlobalDib::Attach(Block block) {
  // Rounded so that it reads back as the same figure: 96 dots an inch become 3779 a metre, and
  // dotsPerInch makes 96 of that again.
  constexpr auto kScreenResolution = uint32_t(kScreenDpi / kMetresPerInch + 0.5);
  if (auto dib = infoHeaderOf(block))
    for (size_t axis : {0, 1})
      if (dotsPerInch(dib->pixelsPerMetre[axis]) < kLeastDpi)
        setField(block, DibLayout::kResolutionAt + 4 * axis, kScreenResolution);
  block_ = std::move(block);
}

Block GlobalDib::Duplicate() const {
  return block_ ? makeBlock(bytesOf(block_)) : nullptr;
}

ErrorCode GlobalDib::CreateFromBitmap(const Bitmap& bitmap, int bitsPerPixel) {
  if (!isAcceptablePictureSize(bitmap.width(), bitmap.height()) || bitsPerPixel > 32)
    return QMSetError(error::notSupported);
  return guarded([&] { Attach(makeBlock(writeDib(bitmap, bitsPerPixel))); });
}

ErrorCode GlobalDib::CreateFromBitmap(const Bitmap& bitmap, std::span<const uint32_t> colourTable) {
  if (!isAcceptablePictureSize(bitmap.width(), bitmap.height()) || colourTable.empty() ||
      colourTable.size() > 256)
    return QMSetError(error::notSupported);
  return guarded([&] { Attach(makeBlock(writeDib(bitmap, colourTable))); });
}

ErrorCode GlobalDib::LoadFromFile(const std::string& path) {
  return guarded([&]() -> ErrorCode {
    std::string bytes;
    if (auto e = readPictureBytes(path, bytes)) return e;
    auto picture = PictureFile::Decode(bytes);
    if (!picture) return QMSetError(error::unrecognizedBitmapFormat);
    Attach(picture->MakeDib());
    return 0;
  });
}

ErrorCode GlobalDib::CompressRle8() {
  // This is a view into block_, which therefore must not be replaced before the runs are packed.
  const std::string_view bytes = bytesOf(block_);
  auto dib = ReadDibLayout(bytes);
  if (!dib) return QMSetError(error::invalidFileHandle);
  // BI_RLE8 exists only for 8 bits and for rows that run from the bottom; whatever else comes is
  // left alone, and that is no error.
  if (dib->headerSize != DibLayout::kInfoHeader || dib->bits != 8 || dib->compression != BI_RGB ||
      dib->topDown)
    return 0;
  return guarded([&] {
    const std::string runs = encodeRle8(*dib, bytes.substr(dib->rows));
    if (runs.size() >= dib->stride * size_t(dib->height)) return;
    Block packed = makeBlock(std::string(bytes.substr(0, dib->rows)) + runs);
    // Plain rows may leave the image size at 0, but runs need it, as their length does not follow
    // from width and height.
    setField(packed, DibLayout::kCompressionAt, BI_RLE8);
    setField(packed, DibLayout::kImageSizeAt, uint32_t(runs.size()));
    block_ = std::move(packed);
  });
}

Size GlobalDib::GetSize() const {
  auto dib = infoHeaderOf(block_);
  if (!dib) return {};
  return {twipsOf(dib->width, dib->pixelsPerMetre[0]), twipsOf(dib->height, dib->pixelsPerMetre[1])};
}

bool GlobalDib::Draw(CDC& dc, const Rect& to) const {
  auto dib = infoHeaderOf(block_);
  if (!dib) return false;
  // Nothing to paint counts as success. Only equal edges are caught here; a rectangle with its
  // edges swapped goes on to DrawBitmap.
  if (to.left == to.right || to.top == to.bottom || !dib->width || !dib->height) return true;
  auto bitmap = readDib(bytesOf(block_));
  if (!bitmap) return false;
  dc.DrawBitmap(*bitmap, to, {0, 0, bitmap->width(), bitmap->height()});
  return true;
}

}  // namespace vr
