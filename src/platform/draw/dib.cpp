// Device-independent bitmaps. Numbers are little-endian.
//
//   header     12 bytes   size, width and height (16 bits each), planes, bits a pixel; or
//              40 bytes   size, width, height (negative: the top row comes first), planes, bits a pixel,
//              compression,
//                         bytes of the rows, pixels a metre across and down, colours, important colours
//              longer     the same, then masks for red, green, blue and alpha
//   masks      12 bytes   after a 40 byte header with compression 3: red, green, blue; with 6 alpha too
//   colours    3 bytes each after the short header, else 4: blue, green, red
//   rows       from the bottom, each filled up to a multiple of 4 bytes
//
// Compression: 0 none, 1 runs of 8 bits, 2 runs of 4 bits, 3 masks, 6 masks with alpha.
#include <new>

#include "platform/draw/bitmap.h"
#include "platform/draw/bytes.h"

namespace vr {
namespace {

enum Compression : uint32_t { Plain = 0, Runs8 = 1, Runs4 = 2, Masks = 3, MasksWithAlpha = 6 };
constexpr size_t kShortHeader = 12, kHeader = 40, kFileHeader = 14;
constexpr double kMetresPerInch = 0.0254;
constexpr uint32_t kOpaque = 0xFF000000;

uint32_t number(std::string_view bytes, size_t at, int size) {
  return Bytes(bytes).u(at, size);
}

// One colour's bits within a pixel, stretched to 8.
class Channel {
 public:
  explicit Channel(uint32_t mask) : mask_(mask) {
    while (mask && !(mask & 1)) mask >>= 1, ++shift_;
    largest_ = mask;
  }
  uint32_t of(uint32_t pixel) const {
    return largest_ ? uint32_t((uint64_t(pixel & mask_) >> shift_) * 255 / largest_) : 0;
  }

 private:
  uint32_t mask_, largest_ = 0;
  int shift_ = 0;
};

struct Dib {
  int32_t width = 0, height = 0;
  bool topDown = false;
  uint32_t bits = 0, compression = Plain;
  uint32_t masks[4] = {};  // red, green, blue, alpha
  uint32_t pixelsPerMetre[2] = {};
  std::vector<uint32_t> colors;  // 0xFFRRGGBB
  size_t size = 0;               // of header, masks and colours

  bool readHeader(std::string_view bytes) {
    uint32_t headerSize = number(bytes, 0, 4), colorCount = 0;
    if (headerSize > bytes.size()) return false;
    size = headerSize;
    if (headerSize == kShortHeader) {
      width = int32_t(number(bytes, 4, 2)), height = int32_t(number(bytes, 6, 2)),
      bits = number(bytes, 10, 2);
    } else if (headerSize >= kHeader) {
      width = int32_t(number(bytes, 4, 4));
      int64_t rows = int32_t(number(bytes, 8, 4));
      topDown = rows < 0;
      if (std::abs(rows) > INT32_MAX) return false;
      height = int32_t(std::abs(rows));
      bits = number(bytes, 14, 2), compression = number(bytes, 16, 4), colorCount = number(bytes, 32, 4);
      for (int i = 0; i < 2; ++i) pixelsPerMetre[i] = number(bytes, size_t(24 + 4 * i), 4);
      readMasks(bytes, headerSize);
    } else {
      return false;
    }
    return width > 0 && height > 0 && isKnown() &&
           readColors(bytes, headerSize == kShortHeader ? 3 : 4, colorCount);
  }

  size_t stride() const { return (size_t(width) * bits + 31) / 32 * 4; }

 private:
  void readMasks(std::string_view bytes, uint32_t headerSize) {
    constexpr uint32_t kRgb16[] = {0x7C00, 0x3E0, 0x1F}, kRgb32[] = {0xFF0000, 0xFF00, 0xFF};
    if (compression == Masks || compression == MasksWithAlpha) {
      int count = compression == MasksWithAlpha || headerSize >= kHeader + 16 ? 4 : 3;
      for (int i = 0; i < count; ++i) masks[i] = number(bytes, kHeader + size_t(4 * i), 4);
      if (headerSize == kHeader) size += size_t(4 * count);
      compression = Masks;
    } else {
      std::copy_n(bits == 16 ? kRgb16 : kRgb32, 3, masks);
    }
  }
  bool isKnown() const {
    constexpr struct {
      uint32_t bits, compression;
    } kForms[] = {{1, Plain},  {4, Plain}, {8, Plain}, {16, Plain}, {24, Plain},
                  {32, Plain}, {8, Runs8}, {4, Runs4}, {16, Masks}, {32, Masks}};
    return std::any_of(std::begin(kForms), std::end(kForms),
                       [this](auto& form) { return form.bits == bits && form.compression == compression; });
  }
  bool readColors(std::string_view bytes, size_t colorSize, uint32_t count) {
    uint32_t most = bits <= 8 ? 1u << bits : 0;
    if (!count) count = most;
    if (size > bytes.size() || count > (bytes.size() - size) / colorSize) return false;
    colors.assign(most, kOpaque);
    for (uint32_t i = 0; i < std::min(count, most); ++i)
      colors[i] = kOpaque | number(bytes, size + i * colorSize, 3);
    size += count * colorSize;
    return true;
  }
};

void readPlainRow(const Dib& dib, std::string_view bytes, uint32_t* to) {
  uint32_t perByte = 8 / std::min(dib.bits, 8u);
  for (int32_t x = 0; x < dib.width; ++x) {
    if (dib.bits == 24) {
      to[x] = kOpaque | number(bytes, size_t(x) * 3, 3);
    } else {
      uint32_t shift = 8 - dib.bits * (uint32_t(x) % perByte + 1);
      to[x] = dib.colors[uint8_t(bytes[uint32_t(x) / perByte]) >> shift & ((1u << dib.bits) - 1)];
    }
  }
}

void readMaskedRow(const Dib& dib, std::string_view bytes, uint32_t* to) {
  const Channel red(dib.masks[0]), green(dib.masks[1]), blue(dib.masks[2]), alpha(dib.masks[3]);
  int size = int(dib.bits / 8);
  for (int32_t x = 0; x < dib.width; ++x) {
    uint32_t c = number(bytes, size_t(x) * size_t(size), size);
    to[x] = (dib.masks[3] ? alpha.of(c) << 24 : kOpaque) | red.of(c) << 16 | green.of(c) << 8 | blue.of(c);
  }
}

// Pairs of bytes: a count and a colour (with 4 bits a pixel two colours in turn); or 0 and
//   0 the end of the row, 1 the end, 2 a step by the next two bytes, 3 and more: so many pixels as they are,
//   filled up to an even number of bytes.
void readRuns(const Dib& dib, std::string_view bytes, Bitmap& to) {
  int32_t x = 0, y = 0;
  auto put = [&](uint8_t color) {
    int32_t row = dib.topDown ? y : dib.height - 1 - y;
    if (x < dib.width && y < dib.height) to.row(row)[x] = dib.colors[color];
    ++x;
  };
  auto half = [&](uint8_t pair, int i) {
    return uint8_t(i % 2 ? pair & 15 : pair >> 4);
  };
  bool small = dib.bits == 4;
  for (size_t at = 0; at + 1 < bytes.size() && y < dib.height;) {
    uint8_t count = uint8_t(bytes[at]), value = uint8_t(bytes[at + 1]);
    at += 2;
    if (count) {
      for (int i = 0; i < count; ++i) put(small ? half(value, i) : value);
    } else if (value == 0) {
      x = 0, ++y;
    } else if (value == 1) {
      return;
    } else if (value == 2) {
      x = std::min(dib.width, x + int32_t(number(bytes, at, 1)));
      y += int32_t(number(bytes, at + 1, 1));
      at += 2;
    } else {
      size_t length = small ? (value + 1u) / 2 : value;
      if (length > bytes.size() - at) return;
      for (int i = 0; i < value; ++i)
        put(small ? half(uint8_t(bytes[at + size_t(i / 2)]), i) : uint8_t(bytes[at + size_t(i)]));
      at += (length + 1) / 2 * 2;
    }
  }
}

std::optional<Bitmap> readRows(const Dib& dib, std::string_view rows) {
  // Two bytes give at most 255 pixels. A size beyond that is forged.
  constexpr uint64_t kPixelsPerByte = 128;
  bool runs = dib.compression == Runs8 || dib.compression == Runs4;
  uint64_t pixels = uint64_t(dib.width) * uint64_t(dib.height);
  uint64_t needed =
      runs ? pixels / kPixelsPerByte  // the last row may lack what it is filled up with
           : uint64_t(dib.stride()) * uint64_t(dib.height - 1) + (uint64_t(dib.width) * dib.bits + 7) / 8;
  if (needed > rows.size()) return {};
  std::optional<Bitmap> result;
  try {
    result.emplace(dib.width, dib.height);
  } catch (const std::bad_alloc&) {
    return {};
  }
  for (int i = 0; i < 2; ++i) {
    double dpi = dib.pixelsPerMetre[i] * kMetresPerInch + 0.5;
    if (dpi >= 1 && dpi < 1e5) (i ? result->dpiY : result->dpiX) = int(dpi);
  }
  if (runs) {
    for (int32_t y = 0; y < dib.height; ++y) std::fill_n(result->row(y), dib.width, dib.colors[0]);
    readRuns(dib, rows, *result);
    return result;
  }
  for (int32_t y = 0; y < dib.height; ++y) {
    std::string_view row = rows.substr(size_t(y) * dib.stride(), dib.stride());
    uint32_t* to = result->row(dib.topDown ? y : dib.height - 1 - y);
    if (dib.bits == 16 || dib.bits == 32)
      readMaskedRow(dib, row, to);
    else
      readPlainRow(dib, row, to);
  }
  return result;
}

// Writing

// The colours of a picture, or ones that come close when there are too many.
class Palette {
 public:
  Palette(const Bitmap& bitmap, size_t most) {
    for (int y = 0; y < bitmap.height(); ++y)
      for (int x = 0; x < bitmap.width(); ++x) {
        uint32_t c = bitmap.row(y)[x] | kOpaque;
        if (index_.size() <= most) index_.try_emplace(c, uint8_t(index_.size()));
      }
    if (index_.size() <= most) {
      colors_.resize(most, kOpaque);
      for (auto& [color, i] : index_) colors_[i] = color;
      return;
    }
    index_.clear();
    int steps = most == 256 ? 6 : 2;  // of each of the three colours
    if (most == 2) {
      colors_ = {kOpaque, 0xFFFFFFFF};
    } else {
      for (int i = 0; i < steps * steps * steps; ++i) {
        auto level = [&](int n) {
          return uint32_t(n % steps * 255 / (steps - 1));
        };
        colors_.push_back(kOpaque | level(i / steps / steps) << 16 | level(i / steps) << 8 | level(i));
      }
      for (uint32_t grey = 1; colors_.size() < most; ++grey)
        colors_.push_back(kOpaque | grey * 255 / uint32_t(most == 256 ? 41 : 9) * 0x10101);
    }
  }
  const std::vector<uint32_t>& colors() const { return colors_; }
  uint8_t indexOf(uint32_t color) {
    auto [found, isNew] = index_.try_emplace(color | kOpaque);
    if (isNew) found->second = nearest(color);
    return found->second;
  }

 private:
  uint8_t nearest(uint32_t color) const {
    auto distance = [color](uint32_t other) {
      int sum = 0;
      for (int i = 0; i < 24; i += 8) {
        int d = int(color >> i & 255) - int(other >> i & 255);
        sum += d * d;
      }
      return sum;
    };
    return uint8_t(std::min_element(colors_.begin(), colors_.end(),
                                    [&](uint32_t a, uint32_t b) { return distance(a) < distance(b); }) -
                   colors_.begin());
  }
  std::unordered_map<uint32_t, uint8_t> index_;
  std::vector<uint32_t> colors_;
};

}  // namespace

std::optional<Bitmap> readDib(std::string_view bytes) {
  Dib dib;
  if (!dib.readHeader(bytes)) return {};
  return readRows(dib, bytes.substr(dib.size));
}

std::optional<Bitmap> readDib(std::string_view header, std::string_view rows, bool keepAlpha) {
  Dib dib;
  if (!dib.readHeader(header)) return {};
  if (keepAlpha && dib.bits == 32) dib.masks[3] = kOpaque;
  return readRows(dib, rows);
}

std::optional<Bitmap> readBitmapFile(std::string_view bytes) {
  if (bytes.size() < kFileHeader || !bytes.starts_with("BM")) return {};
  Dib dib;
  if (!dib.readHeader(bytes.substr(kFileHeader))) return {};
  size_t rows = number(bytes, 10, 4);  // some writers leave it at 0
  if (rows < kFileHeader + dib.size) rows = kFileHeader + dib.size;
  if (rows > bytes.size()) return {};
  return readRows(dib, bytes.substr(rows));
}

std::string writeDib(const Bitmap& bitmap, int bitsPerPixel) {
  int bits = bitsPerPixel;
  for (int known : {32, 24, 16, 8, 4, 1})
    if (bitsPerPixel <= known) bits = known;
  std::optional<Palette> palette;
  if (bits <= 8) palette.emplace(bitmap, size_t(1) << bits);
  size_t stride = (size_t(bitmap.width()) * size_t(bits) + 31) / 32 * 4;
  std::string result;
  append(result, kHeader, 4);
  append(result, uint32_t(bitmap.width()), 4);
  append(result, uint32_t(bitmap.height()), 4);
  append(result, 1, 2);
  append(result, uint32_t(bits), 2);
  append(result, Plain, 4);
  append(result, uint32_t(stride * size_t(bitmap.height())), 4);
  append(result, uint32_t(bitmap.dpiX / kMetresPerInch + 0.5), 4);
  append(result, uint32_t(bitmap.dpiY / kMetresPerInch + 0.5), 4);
  append(result, 0, 4);
  append(result, 0, 4);
  if (palette)
    for (uint32_t color : palette->colors()) append(result, color & ~kOpaque, 4);
  for (int y = bitmap.height(); y-- > 0;) {
    size_t end = result.size() + stride;
    const uint32_t* row = bitmap.row(y);
    uint32_t gathered = 0;
    for (int x = 0, held = 0; x < bitmap.width(); ++x) {
      uint32_t c = row[x];
      if (bits == 16) {
        append(result, (c >> 9 & 0x7C00) | (c >> 6 & 0x3E0) | (c >> 3 & 0x1F), 2);
      } else if (bits > 16) {
        append(result, c, bits / 8);
      } else {
        gathered = gathered << bits | palette->indexOf(c);
        held += bits;
        if (held == 8 || x + 1 == bitmap.width()) {
          result += char(gathered << (8 - held));
          gathered = 0, held = 0;
        }
      }
    }
    result.resize(end);
  }
  return result;
}

std::string writeBitmapFile(const Bitmap& bitmap, int bitsPerPixel) {
  std::string dib = writeDib(bitmap, bitsPerPixel), result = "BM";
  uint32_t bits = number(dib, 14, 2);
  append(result, uint32_t(kFileHeader + dib.size()), 4);
  append(result, 0, 4);
  append(result, uint32_t(kFileHeader + kHeader + (bits <= 8 ? 4u << bits : 0)), 4);
  return result + dib;
}

}  // namespace vr
