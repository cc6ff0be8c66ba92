/*
 * Turns the header of a device-independent bitmap into offsets, counts and colour masks, and
 * judges whether the bytes can hold the picture. ReadDibHeader picks the reader by the header's
 * size, then finds colours and rows by adding up what lies before them, so masks must be read
 * before either offset is known. ReadDibLayout goes on to demand a known form and enough bytes for
 * the rows.
 */
#include "platform/draw/dib_layout.h"

#include "platform/draw/bitmap.h"
#include "platform/draw/bytes.h"

namespace vr {
namespace {

constexpr struct {
  int bits;
  uint32_t compression;
} kForms[] = {
    {1, BI_RGB},
    {4, BI_RGB},
    {8, BI_RGB},
    {16, BI_RGB},
    {24, BI_RGB},
    {32, BI_RGB},
    {8, BI_RLE8},
    {4, BI_RLE4},
    {16, BI_BITFIELDS},
    {32, BI_BITFIELDS},
    {16, BI_ALPHABITFIELDS},
    {32, BI_ALPHABITFIELDS},
};
constexpr std::array<uint32_t, 4> kMasks16 = {0x7C00, 0x03E0, 0x001F}, kMasks32 = {0xFF0000, 0xFF00, 0xFF};

void readCoreHeader(Bytes in, DibLayout& dib) {
  dib.width = in.u16(4);
  dib.height = in.u16(6);
  dib.planes = in.u16(8);
  dib.bits = in.u16(10);
  dib.colourSize = 3;
}

void readInfoHeader(Bytes in, DibLayout& dib) {
  dib.width = in.i32(4);
  dib.topDown = in.i32(8) < 0;
  // The lowest 32-bit number has no positive counterpart, so it is raised by one before the sign
  // is dropped.
  dib.height = std::abs(std::max(in.i32(8), -INT32_MAX));
  dib.planes = in.u16(12);
  dib.bits = in.u16(14);
  dib.compression = in.u32(DibLayout::kCompressionAt);
  dib.imageSize = in.u32(DibLayout::kImageSizeAt);
  dib.pixelsPerMetre = {in.i32(DibLayout::kResolutionAt), in.i32(DibLayout::kResolutionAt + 4)};
  dib.colourCount = in.u32(32);
  dib.colourSize = 4;
}

// Answers how many bytes they take behind the header.
size_t readMasks(Bytes in, DibLayout& dib) {
  if (dib.compression != BI_BITFIELDS && dib.compression != BI_ALPHABITFIELDS) {
    dib.masks = dib.bits == 16 ? kMasks16 : kMasks32;
    return 0;
  }
  // The masks start at byte 40 either way: inside a longer header or right behind one of 40. A
  // header of 56 bytes has room for the fourth.
  const bool withAlpha =
      dib.compression == BI_ALPHABITFIELDS || dib.headerSize >= DibLayout::kInfoHeader + 16;
  const size_t count = withAlpha ? 4 : 3;
  for (size_t i = 0; i < count; ++i) dib.masks[i] = in.u32(DibLayout::kInfoHeader + 4 * i);
  return dib.headerSize == DibLayout::kInfoHeader ? 4 * count : 0;
}

}  // namespace

bool DibLayout::hasKnownForm() const {
  return std::ranges::any_of(
      kForms, [this](auto& form) { return form.bits == bits && form.compression == compression; });
}

bool DibLayout::isReadable(size_t bytesOfRows) const {
  if (!hasKnownForm() || !isAcceptablePictureSize(width, height)) return false;
  // The last row counts without its filling: two rows of 3 pixels at 24 bits need 12 + 9 = 21
  // bytes, not 24.
  if (!hasRuns()) return stride * size_t(height - 1) + (size_t(width) * size_t(bits) + 7) / 8 <= bytesOfRows;
  // Two bytes give at most 255 pixels. Runs may leave pixels out, but a huge picture of few bytes is forged.
  constexpr size_t kPixelsPerByte = 128, kLeftOut = 1 << 22;
  return imageSize <= bytesOfRows &&
         size_t(width) * size_t(height) <= bytesOfRows * kPixelsPerByte + kLeftOut;
}

std::optional<DibLayout> ReadDibHeader(std::string_view bytes) {
  Bytes in(bytes);
  DibLayout dib;
  dib.headerSize = in.u32(0);
  if (dib.headerSize == DibLayout::kCoreHeader)
    readCoreHeader(in, dib);
  else if (dib.headerSize >= DibLayout::kInfoHeader)
    readInfoHeader(in, dib);
  else
    return {};
  // A count of 0 means a full table at these depths, so 8 bits give 256 colours.
  if (!dib.colourCount && dib.bits <= 8) dib.colourCount = size_t(1) << dib.bits;
  dib.colours = dib.headerSize + readMasks(in, dib);
  dib.rows = dib.colours + dib.colourCount * dib.colourSize;
  dib.stride = (size_t(std::max(dib.width, 0)) * size_t(dib.bits) + 31) / 32 * 4;
  // ReadDibLayout subtracts rows from the size, which would wrap around without this check.
  if (dib.rows > bytes.size()) return {};
  return dib;
}

std::optional<DibLayout> ReadDibLayout(std::string_view packed) {
  auto dib = ReadDibHeader(packed);
  if (!dib || !dib->isReadable(packed.size() - dib->rows)) return {};
  return dib;
}

}  // namespace vr
