// Picture files: BMP, PNG, JPEG, TIFF, and the TIFF preview of an EPS file. The first bytes tell which.
#include <jpeglib.h>
// after the header that configures it
#include <jerror.h>
#include <png.h>
#include <tiffio.h>

#include <algorithm>
#include <csetjmp>

#include "platform/draw/bitmap.h"
#include "platform/draw/bytes.h"
#include "platform/draw/turned_jpeg.h"

namespace vr {
namespace {

using namespace std::literals;

// Only faxes pack more pixels into a byte. A size beyond that is forged, and nothing is allocated for it.
constexpr uint64_t kPixelsPerByte = 8256;
bool isPlausible(uint32_t width, uint32_t height, std::string_view file,
                 uint64_t pixelsPerByte = kPixelsPerByte) {
  return isAcceptablePictureSize(width, height) && uint64_t(width) * height / pixelsPerByte <= file.size();
}

// The library's simple interface does not tell the resolution. After the signature, each chunk is its length,
// its type, its data and a checksum; "pHYs" holds the pixels a unit across and down, and 1 for the metre.
void takePngResolution(std::string_view file, Bitmap& bitmap) {
  constexpr size_t kSignatureSize = 8, kChunkFrame = 12, kResolutionSize = 9;
  const Bytes bytes(file);
  auto number = [&](size_t at) {
    return __builtin_bswap32(bytes.u32(at));
  };
  auto dpi = [&](size_t at) {
    return int(number(at) * 0.0254 + 0.5);
  };
  for (size_t at = kSignatureSize; at < file.size(); at += kChunkFrame + number(at)) {
    if (bytes.part(at + 4, 4) != "pHYs") continue;
    if (number(at) != kResolutionSize || bytes.u8(at + 16) != 1 || !dpi(at + 8) || !dpi(at + 12)) return;
    bitmap.dpiX = dpi(at + 8);
    bitmap.dpiY = dpi(at + 12);
    return;
  }
}

std::optional<Bitmap> readPng(std::string_view file) {
  png_image image{};
  image.version = PNG_IMAGE_VERSION;
  std::unique_ptr<png_image, void (*)(png_image*)> reading(&image, png_image_free);
  if (!png_image_begin_read_from_memory(&image, file.data(), file.size()) ||
      !isPlausible(image.width, image.height, file))
    return {};
  Bitmap result{int(image.width), int(image.height)};
  result.indexed = !(image.format & PNG_FORMAT_FLAG_ALPHA) &&
                   (image.format & PNG_FORMAT_FLAG_COLORMAP || !(image.format & PNG_FORMAT_FLAG_COLOR));
  image.format = PNG_FORMAT_BGRA;            // a pixel as a little-endian number: 0xAARRGGBB
  image.flags |= PNG_IMAGE_FLAG_16BIT_sRGB;  // or samples of 16 bits would come out too light
  if (!png_image_finish_read(&image, nullptr, result.row(0), 0, nullptr)) return {};
  takePngResolution(file, result);
  return result;
}

// The library reports an error by a function that must not return.
struct JpegReader {
  jpeg_decompress_struct jpeg{};
  jpeg_error_mgr errors{};
  jpeg_progress_mgr progress{};
  std::jmp_buf failed;
  std::optional<Bitmap> result;

  JpegReader() {
    jpeg.err = jpeg_std_error(&errors);
    jpeg.client_data = this;
    errors.error_exit = giveUp;
    errors.emit_message = [](j_common_ptr p, int) {
      if (p->err->msg_code == JWRN_JPEG_EOF) giveUp(p);  // it would make up the rest
    };
    progress.progress_monitor = [](j_common_ptr p) {
      constexpr int kMostScans = 100;  // each goes over the whole picture, and may cost only a few bytes
      if (reinterpret_cast<j_decompress_ptr>(p)->input_scan_number > kMostScans) giveUp(p);
    };
  }
  static void giveUp(j_common_ptr p) { std::longjmp(static_cast<JpegReader*>(p->client_data)->failed, 1); }
  ~JpegReader() { jpeg_destroy_decompress(&jpeg); }

  bool read(std::string_view file) {
    if (setjmp(failed)) return false;
    jpeg_create_decompress(&jpeg);
    jpeg.progress = &progress;
    jpeg_mem_src(&jpeg, reinterpret_cast<const unsigned char*>(file.data()), file.size());
    jpeg_read_header(&jpeg, TRUE);
    if (!isPlausible(jpeg.image_width, jpeg.image_height, file)) return false;
    bool fourColors = jpeg.jpeg_color_space == JCS_CMYK || jpeg.jpeg_color_space == JCS_YCCK;
    jpeg.out_color_space = fourColors ? JCS_CMYK : JCS_EXT_BGRX;
    result.emplace(int(jpeg.image_width), int(jpeg.image_height));
    result->indexed = jpeg.jpeg_color_space == JCS_GRAYSCALE;
    const uint32_t inversion = jpeg.saw_Adobe_marker ? 0 : ~0u;
    jpeg_start_decompress(&jpeg);
    while (jpeg.output_scanline < jpeg.output_height) {
      uint32_t* row = result->row(int(jpeg.output_scanline));
      JSAMPROW samples = reinterpret_cast<JSAMPROW>(row);
      jpeg_read_scanlines(&jpeg, &samples, 1);
      for (int x = 0; x < result->width(); ++x)
        row[x] = fourColors ? fromInks(row[x] ^ inversion) : row[x] | 0xFF000000;
    }
    jpeg_finish_decompress(&jpeg);
    if (jpeg.density_unit) {  // 1 an inch, 2 a centimetre
      double inches = jpeg.density_unit == 2 ? 2.54 : 1;
      result->dpiX = std::max(1, int(jpeg.X_density * inches + 0.5));
      result->dpiY = std::max(1, int(jpeg.Y_density * inches + 0.5));
    }
    return true;
  }
  // 255 is no ink. Files with the marker that tells their colour space store it so, others inverted.
  static uint32_t fromInks(uint32_t inks) {
    uint32_t black = inks >> 24;
    auto light = [&](int shift) {
      return (inks >> shift & 0xFF) * black / 255;
    };
    return 0xFF000000 | light(0) << 16 | light(8) << 8 | light(16);
  }
};

std::optional<Bitmap> readJpeg(std::string_view file) {
  JpegReader reader;
  if (!reader.read(file)) return {};
  Bitmap& picture = *reader.result;
  std::string upright(file);
  // Not all programs that get the file would turn it.
  if (const int orientation = orientationOfJpeg(file); orientation != kNotTurned) {
    picture = turnedUpright(picture, orientation);
    upright = writeJpeg(picture);
  }
  if (!upright.empty()) picture.jpeg = std::make_shared<const std::string>(std::move(upright));
  return std::move(reader.result);
}

struct TiffSource {
  std::string_view file;
  uint64_t at = 0;
  bool isCut = false;  // the library would go on without what is missing, even the palette
};

// The library's pixels begin with red, and their colours are multiplied by their alpha.
uint32_t fromTiffPixel(uint32_t pixel) {
  const uint32_t alpha = TIFFGetA(pixel);
  auto whole = [alpha](uint32_t part) {
    return alpha == 0 || alpha == 255 ? part : std::min(255u, (part * 255 + alpha / 2) / alpha);
  };
  return alpha << 24 | whole(TIFFGetR(pixel)) << 16 | whole(TIFFGetG(pixel)) << 8 | whole(TIFFGetB(pixel));
}

bool isIndexed(TIFF* tiff) {
  uint16_t samples = 1, meaning = PHOTOMETRIC_MINISBLACK;
  TIFFGetField(tiff, TIFFTAG_SAMPLESPERPIXEL, &samples);
  TIFFGetField(tiff, TIFFTAG_PHOTOMETRIC, &meaning);
  return samples == 1 && (meaning == PHOTOMETRIC_MINISBLACK || meaning == PHOTOMETRIC_MINISWHITE ||
                          meaning == PHOTOMETRIC_PALETTE);
}

// A fax has a single bit for a row that is like the one above it, such as most of a page with a signature.
uint64_t pixelsPerByteOf(TIFF* tiff, uint32_t width) {
  uint16_t compression = COMPRESSION_NONE;
  TIFFGetField(tiff, TIFFTAG_COMPRESSION, &compression);
  return compression == COMPRESSION_CCITTFAX4 ? std::max(kPixelsPerByte, uint64_t(width) * 8)
                                              : kPixelsPerByte;
}

std::optional<Bitmap> readTiff(std::string_view file) {
  constexpr tmsize_t kMostMemory = 512 << 20;
  TiffSource source{file};
  auto read = [](thandle_t h, void* to, tmsize_t size) -> tmsize_t {
    auto* s = static_cast<TiffSource*>(h);
    size_t count = s->at < s->file.size() ? std::min(size_t(size), s->file.size() - size_t(s->at)) : 0;
    if (count) std::memcpy(to, s->file.data() + s->at, count);
    s->at += count;
    s->isCut |= count < size_t(size);
    return tmsize_t(count);
  };
  auto seek = [](thandle_t h, toff_t offset, int whence) -> toff_t {
    auto* s = static_cast<TiffSource*>(h);
    return s->at = offset + (whence == SEEK_CUR ? s->at : whence == SEEK_END ? s->file.size() : 0);
  };
  std::unique_ptr<TIFFOpenOptions, void (*)(TIFFOpenOptions*)> options(TIFFOpenOptionsAlloc(),
                                                                       TIFFOpenOptionsFree);
  auto silent = [](TIFF*, void*, const char*, const char*, va_list) {
    return 1;
  };
  TIFFOpenOptionsSetMaxSingleMemAlloc(options.get(), kMostMemory);
  TIFFOpenOptionsSetErrorHandlerExtR(options.get(), silent, nullptr);
  TIFFOpenOptionsSetWarningHandlerExtR(options.get(), silent, nullptr);
  std::unique_ptr<TIFF, void (*)(TIFF*)> tiff(
      TIFFClientOpenExt(
          "picture", "rm", &source, read, [](thandle_t, void*, tmsize_t) -> tmsize_t { return 0; }, seek,
          [](thandle_t) { return 0; },
          [](thandle_t h) -> toff_t { return static_cast<TiffSource*>(h)->file.size(); }, nullptr, nullptr,
          options.get()),
      TIFFClose);
  uint32_t width = 0, height = 0;
  if (!tiff || source.isCut || !TIFFGetField(tiff.get(), TIFFTAG_IMAGEWIDTH, &width) ||
      !TIFFGetField(tiff.get(), TIFFTAG_IMAGELENGTH, &height) ||
      !isPlausible(width, height, file, pixelsPerByteOf(tiff.get(), width)))
    return {};
  Bitmap result{int(width), int(height)};
  constexpr int kStopOnError = 1;
  if (!TIFFReadRGBAImageOriented(tiff.get(), width, height, result.row(0), ORIENTATION_TOPLEFT, kStopOnError))
    return {};
  std::transform(result.row(0), result.row(result.height()), result.row(0), fromTiffPixel);
  result.indexed = isIndexed(tiff.get());
  float x = 0, y = 0;
  uint16_t unit = RESUNIT_INCH;
  TIFFGetFieldDefaulted(tiff.get(), TIFFTAG_RESOLUTIONUNIT, &unit);
  if (TIFFGetField(tiff.get(), TIFFTAG_XRESOLUTION, &x) &&
      TIFFGetField(tiff.get(), TIFFTAG_YRESOLUTION, &y)) {
    double inches = unit == RESUNIT_CENTIMETER ? 2.54 : 1;
    if (x >= 1 && x < 1e5 && y >= 1 && y < 1e5) {
      result.dpiX = int(x * inches + 0.5);
      result.dpiY = int(y * inches + 0.5);
    }
  }
  return result;
}

// The header of an EPS file with a preview has the place of the TIFF at 20, and its length at 24.
std::optional<Bitmap> readPreview(std::string_view file) {
  Bytes header(file);
  return readTiff(header.part(header.u32(20), header.u32(24)));
}

constexpr struct {
  std::string_view start;
  std::optional<Bitmap> (*read)(std::string_view);
} kFormats[] = {
    {"BM"sv, readBitmapFile},
    {"II*\0"sv, readTiff},
    {"MM\0*"sv, readTiff},
    {"\xFF\xD8\xFF"sv, readJpeg},
    {"\x89PNG"sv, readPng},
    {"\xC5\xD0\xD3\xC6"sv, readPreview},
    {"\xC6\xD3\xD0\xC5"sv, readPreview},
};

uint32_t onWhite(uint32_t pixel) {
  const uint32_t alpha = pixel >> 24;
  if (alpha == 255) return pixel;
  auto blended = [&](int shift) {
    return (255 - ((255 - (pixel >> shift & 255)) * alpha + 127) / 255) << shift;
  };
  return 0xFF000000 | blended(16) | blended(8) | blended(0);
}

}  // namespace

bool isPicture(std::string_view file) {
  for (auto& format : kFormats)
    if (file.starts_with(format.start))
      return format.read != readPreview || (Bytes(file).u32(20) && Bytes(file).u32(24));
  return false;
}

std::optional<Bitmap> readPicture(std::string_view file) {
  for (auto& format : kFormats)
    if (file.starts_with(format.start)) return format.read(file);
  return {};
}

std::optional<Bitmap> readPictureOnWhite(std::string_view file) {
  auto bitmap = readPicture(file);
  if (bitmap) std::transform(bitmap->row(0), bitmap->row(bitmap->height()), bitmap->row(0), onWhite);
  return bitmap;
}

}  // namespace vr
