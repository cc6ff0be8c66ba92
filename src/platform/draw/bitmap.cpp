/*
 * Makes bitmaps of white pixels, cuts rectangles out of them and encodes them as PNG through
 * libpng. Before encoding, the alpha bytes are searched, so that a wholly opaque bitmap is stored
 * with three bytes a pixel instead of four. The encoder keeps the library's structures, the output
 * and the row buffer in one object, whose destructor frees them whether writing ends or the
 * library jumps out.
 */
#include "platform/draw/bitmap.h"

#include <png.h>

#include <new>

namespace vr {

Bitmap::Bitmap(int width, int height) : width_(width), height_(height) {
  constexpr int64_t kMostPixels = (1 << 30) / sizeof(uint32_t);
  // The product is taken in 64 bits. 2^30 / 4 = 268,435,456 pixels are the most: 16384 x 16384
  // just passes, one more column throws.
  if (width < 0 || height < 0 || int64_t(width) * height > kMostPixels) throw std::bad_alloc();
  pixels_.assign(size_t(width) * size_t(height), 0xFFFFFFFF);
}

Bitmap partOf(const Bitmap& whole, Rect part) {
  Bitmap result(part.width(), part.height());
  result.dpiX = whole.dpiX;
  result.dpiY = whole.dpiY;
  result.indexed = whole.indexed;
  // A part must lie within the whole, so one of the same size is the whole and its pixels still
  // match the JPEG file.
  if (result.width() == whole.width() && result.height() == whole.height()) result.jpeg = whole.jpeg;
  for (int y = 0; y < result.height(); ++y)
    std::copy_n(whole.row(part.top + y) + part.left, result.width(), result.row(y));
  return result;
}

static bool isTransparent(const Bitmap& bitmap) {
  auto lets = [](uint32_t c) {
    return c >> 24 != 0xFF;
  };
  for (int y = 0; y < bitmap.height(); ++y)
    if (std::any_of(bitmap.row(y), bitmap.row(y) + bitmap.width(), lets)) return true;
  return false;
}

namespace {

// What a jump out of the library must find again.
struct PngWriter {
  png_structp png = png_create_write_struct(PNG_LIBPNG_VER_STRING, nullptr, nullptr, nullptr);
  png_infop info = png ? png_create_info_struct(png) : nullptr;
  std::string result;
  // A member, because a jump out of png_write_row would skip the destructor of a local vector.
  std::vector<uint8_t> row;
  ~PngWriter() { png_destroy_write_struct(&png, &info); }

  bool write(const Bitmap& bitmap, bool transparent) {
    if (!info || setjmp(png_jmpbuf(png))) return false;  // it gives up only when it has no memory
    png_set_write_fn(
        png, &result,
        [](png_structp p, png_bytep data, size_t size) {
          static_cast<std::string*>(png_get_io_ptr(p))->append(reinterpret_cast<char*>(data), size);
        },
        [](png_structp) {});
    png_set_IHDR(png, info, uint32_t(bitmap.width()), uint32_t(bitmap.height()), 8,
                 transparent ? PNG_COLOR_TYPE_RGB_ALPHA : PNG_COLOR_TYPE_RGB, PNG_INTERLACE_NONE,
                 PNG_COMPRESSION_TYPE_DEFAULT, PNG_FILTER_TYPE_DEFAULT);
    // PNG counts pixels a metre: 96 / 0.0254 + 0.5 gives 3780.
    png_set_pHYs(png, info, uint32_t(bitmap.dpiX / 0.0254 + 0.5), uint32_t(bitmap.dpiY / 0.0254 + 0.5),
                 PNG_RESOLUTION_METER);
    png_write_info(png, info);
    for (int y = 0; y < bitmap.height(); ++y) writeRow(bitmap.row(y), bitmap.width(), transparent);
    png_write_end(png, info);
    return true;
  }
  void writeRow(const uint32_t* colors, int width, bool transparent) {
    row.resize(size_t(width) * 4);
    uint8_t* to = row.data();
    for (uint32_t c : std::span(colors, size_t(width))) {
      for (int shift : {16, 8, 0}) *to++ = uint8_t(c >> shift);
      if (transparent) *to++ = uint8_t(c >> 24);
    }
    png_write_row(png, row.data());
  }
};

}  // namespace

std::string writePng(const Bitmap& bitmap) {
  PngWriter writer;
  if (!writer.write(bitmap, isTransparent(bitmap))) throw std::bad_alloc();
  return std::move(writer.result);
}

}  // namespace vr
