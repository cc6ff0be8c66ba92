// Where the parts of a device-independent bitmap lie. Numbers are little-endian and not aligned.
//
//   header    12 bytes   size, width and height (16 bits each), planes, bits a pixel; or
//             40 bytes   size, width, height (negative: the top row comes first), planes, bits a pixel,
//                        compression, bytes of the rows, pixels a metre across and down, colours,
//                        important colours
//             longer     the same, then masks for red, green, blue and alpha
//   masks     12 bytes   after a header of 40 with BI_BITFIELDS: red, green, blue; 16 with alpha
//   colours              3 bytes each after the short header, else 4: blue, green, red
//   rows                 from the bottom, each filled up to a multiple of 4 bytes
#pragma once
#include <array>
#include <cstdint>
#include <optional>
#include <string_view>

namespace vr {

enum : uint32_t { BI_RGB = 0, BI_RLE8 = 1, BI_RLE4 = 2, BI_BITFIELDS = 3, BI_ALPHABITFIELDS = 6 };

struct DibLayout {
  static constexpr size_t kCoreHeader = 12, kInfoHeader = 40;
  // In all headers but the short one. Each has 4 bytes; the resolution down follows that across.
  static constexpr size_t kCompressionAt = 16, kImageSizeAt = 20, kResolutionAt = 24;

  size_t headerSize = 0;
  int32_t width = 0, height = 0;  // the height without its sign
  bool topDown = false;
  int planes = 0, bits = 0;
  uint32_t compression = BI_RGB;
  uint32_t imageSize = 0;                   // may be 0
  std::array<int32_t, 2> pixelsPerMetre{};  // across, down
  std::array<uint32_t, 4> masks{};          // red, green, blue, alpha; of 16 and 32 bits a pixel
  size_t colours = 0, rows = 0;             // where they begin
  size_t colourCount = 0, colourSize = 0, stride = 0;

  bool hasRuns() const { return compression == BI_RLE8 || compression == BI_RLE4; }
  bool hasKnownForm() const;  // its depth, and the compression with it
  // True if it has a known form and an acceptable size, and so many bytes can hold its rows. Only the filling
  // of the last row may be missing.
  bool isReadable(size_t bytesOfRows) const;
};

// Header, masks and colours lie within the bytes; what they say may still be nonsense.
std::optional<DibLayout> ReadDibHeader(std::string_view bytes);
// Answers nothing unless the bitmap is readable, with its rows right behind the colours.
std::optional<DibLayout> ReadDibLayout(std::string_view packed);

}  // namespace vr
