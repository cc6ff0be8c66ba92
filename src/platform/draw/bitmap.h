// Pixels with their resolution, and the device-independent form in which they are stored.
#pragma once
#include <cstdint>
#include <memory>
#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "platform/base/types.h"

namespace vr {

class Bitmap {
 public:
  Bitmap(int width, int height);  // white; throws bad_alloc beyond 1 GB
  int width() const { return width_; }
  int height() const { return height_; }
  uint32_t* row(int y) { return pixels_.data() + size_t(y) * width_; }  // 0xAARRGGBB, the top row first
  const uint32_t* row(int y) const { return pixels_.data() + size_t(y) * width_; }
  int dpiX = 96, dpiY = 96;
  // It was read from a palette or from greys, without transparency: 8 bits a pixel are enough to store it.
  bool indexed = false;
  // The JPEG file that these very pixels came from, if any: a PDF carries it as it is. Whoever changes pixels
  // drops it.
  std::shared_ptr<const std::string> jpeg;

 private:
  int width_, height_;
  std::vector<uint32_t> pixels_;
};

Bitmap partOf(const Bitmap&, Rect);  // The rectangle must lie within the bitmap.

// Readers refuse anything else before they allocate: 1 to 65,535 pixels a side, 512 MB when decoded.
constexpr bool isAcceptablePictureSize(int64_t width, int64_t height) {
  constexpr int64_t kLongestSide = 65535, kMostPixels = (512 << 20) / 4;
  return width > 0 && height > 0 && width <= kLongestSide && height <= kLongestSide &&
         width * height <= kMostPixels;
}

// A DIB: header, colours, rows from the bottom. A file has 14 bytes before it.
std::optional<Bitmap> readDib(std::string_view bytes);
// Reads a DIB whose header and rows lie apart. With `keepAlpha` the fourth byte of 32 bits counts.
std::optional<Bitmap> readDib(std::string_view header, std::string_view rows, bool keepAlpha = false);
std::string writeDib(const Bitmap&,
                     int bitsPerPixel = 24);  // 1, 4, 8: exact when there are no more colours than that
// 8 bits a pixel, each the nearest of up to 256 colours.
std::string writeDib(const Bitmap&, std::span<const uint32_t> colors);
std::optional<Bitmap> readBitmapFile(std::string_view bytes);
std::string writeBitmapFile(const Bitmap&, int bitsPerPixel = 24);
std::string writePng(const Bitmap&);

// Picture files: BMP, TIFF, JPEG, PNG, and EPS files with a TIFF preview.
bool isPicture(std::string_view file);  // by the first bytes
// Answers nothing if the file is damaged, or cut short.
std::optional<Bitmap> readPicture(std::string_view file);
// Like readPicture, but what is transparent comes out as if it lay on white paper.
std::optional<Bitmap> readPictureOnWhite(std::string_view file);

}  // namespace vr
