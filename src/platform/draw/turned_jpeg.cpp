// Segments of a JPEG file: FF, a kind, a length (u16 with the high byte first, with itself). That with the
// orientation has kind E1 and begins with "Exif\0\0". Then comes the head of a TIFF file:
//
//   0     "II" or "MM"   the low or the high byte of a number comes first
//   4     u32            where the entries begin: their count (u16), then 12 bytes each
//
//   entry   u16 tag, u16 type, u32 count, and the value: for the orientation a u16
#include "platform/draw/turned_jpeg.h"

#include <jpeglib.h>

#include <csetjmp>
#include <cstdlib>

namespace vr {
namespace {

using namespace std::literals;

// Reading beyond the end gives 0.
uint32_t numberAt(std::string_view bytes, size_t at, size_t size, bool highFirst) {
  uint32_t number = 0;
  for (size_t i = 0; i < size; ++i) {
    const size_t place = at + (highFirst ? i : size - 1 - i);
    number = number << 8 | (place < bytes.size() ? uint8_t(bytes[place]) : 0);
  }
  return number;
}

int orientationIn(std::string_view tiff) {
  constexpr uint32_t kOrientation = 0x112;
  const bool highFirst = tiff.starts_with("MM");
  const size_t entries = numberAt(tiff, 4, 4, highFirst), count = numberAt(tiff, entries, 2, highFirst);
  for (size_t at = entries + 2, i = 0; i < count && at < tiff.size(); ++i, at += 12) {
    if (numberAt(tiff, at, 2, highFirst) != kOrientation) continue;
    const uint32_t value = numberAt(tiff, at + 8, 2, highFirst);
    return value >= 1 && value <= 8 ? int(value) : kNotTurned;
  }
  return kNotTurned;
}

}  // namespace

int orientationOfJpeg(std::string_view file) {
  if (!file.starts_with("\xFF\xD8")) return kNotTurned;
  constexpr uint32_t kExif = 0xFFE1, kPixels = 0xFFDA, kPadding = 0xFFFF;
  for (size_t at = 2; numberAt(file, at, 1, true) == 0xFF;) {
    const uint32_t kind = numberAt(file, at, 2, true), length = numberAt(file, at + 2, 2, true);
    if (kind == kPadding) {
      ++at;
      continue;
    }
    if (kind == kPixels || length < 2 || at + 4 > file.size()) break;
    const std::string_view content = file.substr(at + 4, length - 2);
    constexpr std::string_view kName = "Exif\0\0"sv;
    if (kind == kExif && content.starts_with(kName)) return orientationIn(content.substr(kName.size()));
    at += 2 + length;
  }
  return kNotTurned;
}

Bitmap turnedUpright(const Bitmap& stored, int orientation) {
  // Whether the stored rows become columns, and from which end its columns and rows are taken.
  constexpr struct {
    bool rowsStand, fromRight, fromBottom;
  } kTurns[] = {{false, false, false}, {false, true, false}, {false, true, true}, {false, false, true},
                {true, false, false},  {true, false, true},  {true, true, true},  {true, true, false}};
  const auto [rowsStand, fromRight, fromBottom] = kTurns[orientation - 1];
  const int width = stored.width(), height = stored.height();
  Bitmap turned = rowsStand ? Bitmap(height, width) : Bitmap(width, height);
  turned.dpiX = rowsStand ? stored.dpiY : stored.dpiX;
  turned.dpiY = rowsStand ? stored.dpiX : stored.dpiY;
  turned.indexed = stored.indexed;
  for (int y = 0; y < turned.height(); ++y)
    for (int x = 0; x < turned.width(); ++x) {
      const int column = rowsStand ? y : x, row = rowsStand ? x : y;
      turned.row(y)[x] =
          stored.row(fromBottom ? height - 1 - row : row)[fromRight ? width - 1 - column : column];
    }
  return turned;
}

std::string writeJpeg(const Bitmap& picture) {
  constexpr int kQuality = 92;
  struct Writer {
    jpeg_compress_struct jpeg{};
    jpeg_error_mgr errors{};
    std::jmp_buf failed;
    unsigned char* bytes = nullptr;
    unsigned long size = 0;
    ~Writer() {
      jpeg_destroy_compress(&jpeg);
      std::free(bytes);
    }
  } writer;
  jpeg_compress_struct& jpeg = writer.jpeg;
  jpeg.err = jpeg_std_error(&writer.errors);
  jpeg.client_data = &writer;
  // It must not return.
  writer.errors.error_exit = [](j_common_ptr p) {
    std::longjmp(static_cast<Writer*>(p->client_data)->failed, 1);
  };
  if (setjmp(writer.failed)) return {};
  jpeg_create_compress(&jpeg);
  jpeg_mem_dest(&jpeg, &writer.bytes, &writer.size);
  jpeg.image_width = JDIMENSION(picture.width());
  jpeg.image_height = JDIMENSION(picture.height());
  jpeg.input_components = 4;
  jpeg.in_color_space = JCS_EXT_BGRX;
  jpeg_set_defaults(&jpeg);
  jpeg_set_quality(&jpeg, kQuality, TRUE);
  jpeg_start_compress(&jpeg, TRUE);
  while (jpeg.next_scanline < jpeg.image_height) {
    auto* row = reinterpret_cast<JSAMPROW>(const_cast<uint32_t*>(picture.row(int(jpeg.next_scanline))));
    jpeg_write_scanlines(&jpeg, &row, 1);
  }
  jpeg_finish_compress(&jpeg);
  return std::string(reinterpret_cast<const char*>(writer.bytes), writer.size);
}

}  // namespace vr
