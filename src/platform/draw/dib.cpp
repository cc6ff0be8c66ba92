// Reads and writes the pixels of device-independent bitmaps; dib_layout.h tells their format.
#include "platform/draw/bitmap.h"
#include "platform/draw/bytes.h"
#include "platform/draw/dib_layout.h"

namespace vr {
namespace {

// Turns the bytes of a bitmap into a Bitmap of 0xAARRGGBB pixels and back. A reader first parses
// the header into a Dib, since palette, masks, stride and the place of the rows come from it, then
// hands the row bytes to readRows, which picks a decoder by run coding and depth. A header or size
// that does not pass the checks gives an empty optional. Writing goes through packed, which puts
// header, colour table and rows into one string; up to 8 bits a pixel, a Palette supplies both the
// table and the index of each pixel.
constexpr size_t kFileHeader = 14;
constexpr double kMetresPerInch = 0.0254;
constexpr uint32_t kOpaqueAlpha = 0xFF000000;

uint32_t number(std::string_view bytes, size_t at, int size) {
  return Bytes(bytes).u(at, size);
}

// One colour's bits within a pixel, stretched to 8.
class Channel {
 public:
  // Shifts the mask down to its lowest set bit. 0x7C00 gives a shift of 10 and a largest value of
  // 31; an empty mask keeps both at 0.
  explicit Channel(uint32_t mask) : mask_(mask) {
    while (mask && !(mask & 1)) {
      mask >>= 1;
      ++shift_;
    }
    largest_ = mask;
  }
  uint32_t of(uint32_t pixel) const {
    // With mask 0x7C00 a field of 16 becomes 16 * 255 / 31 = 131, and 31 becomes 255. The product
    // needs 64 bits because a mask may span the whole pixel. An empty mask answers 0 instead of
    // dividing by it.
    return largest_ ? uint32_t((uint64_t(pixel & mask_) >> shift_) * 255 / largest_) : 0;
  }

 private:
  uint32_t mask_, largest_ = 0;
  int shift_ = 0;
};

struct Dib : DibLayout {
  std::vector<uint32_t> palette;  // 0xFFRRGGBB for each value of up to 8 bits

  bool readHeader(std::string_view bytes) {
    auto layout = ReadDibHeader(bytes);
    if (!layout) return false;
    DibLayout::operator=(*layout);
    // The table has an entry for each value a pixel can hold, so an index from the rows cannot
    // miss it. Entries that the header does not supply stay opaque black, and surplus ones are
    // ignored.
    palette.assign(bits <= 8 ? size_t(1) << bits : 0, kOpaqueAlpha);
    for (size_t i = 0; i < std::min(colourCount, palette.size()); ++i)
      palette[i] |= number(bytes, colours + i * colourSize, 3);
    return true;
  }
};

void readPlainRow(const Dib& dib, std::string_view bytes, uint32_t* to) {
  const uint32_t bits = uint32_t(dib.bits), perByte = 8 / std::min(bits, 8u);
  for (int32_t x = 0; x < dib.width; ++x) {
    if (dib.bits == 24) {
      to[x] = kOpaqueAlpha | number(bytes, size_t(x) * 3, 3);
    } else {
      // The leftmost pixel lies in the highest bits: at 4 bits, x = 0 shifts by 4 and x = 1 by 0.
      uint32_t shift = 8 - bits * (uint32_t(x) % perByte + 1);
      to[x] = dib.palette[uint8_t(bytes[uint32_t(x) / perByte]) >> shift & ((1u << bits) - 1)];
    }
  }
}

void readMaskedRow(const Dib& dib, std::string_view bytes, uint32_t* to) {
  const Channel red(dib.masks[0]), green(dib.masks[1]), blue(dib.masks[2]), alpha(dib.masks[3]);
  int size = dib.bits / 8;
  for (int32_t x = 0; x < dib.width; ++x) {
    uint32_t c = number(bytes, size_t(x) * size_t(size), size);
    to[x] =
        (dib.masks[3] ? alpha.of(c) << 24 : kOpaqueAlpha) | red.of(c) << 16 | green.of(c) << 8 | blue.of(c);
  }
}

// Pairs of bytes: a count and a colour (with 4 bits a pixel two colours in turn); or 0 and
//   0 the end of the row, 1 the end, 2 a step by the next two bytes, 3 and more: so many pixels as they are,
//   filled up to an even number of bytes.
void readRuns(const Dib& dib, std::string_view bytes, Bitmap& to) {
  int32_t x = 0, y = 0;
  auto put = [&](uint8_t color) {
    // Rows are stored from the bottom up unless the header says otherwise, while y counts them in
    // stored order.
    int32_t row = dib.topDown ? y : dib.height - 1 - y;
    if (x < dib.width && y < dib.height) to.row(row)[x] = dib.palette[color];
    // x stops at the width, so a run that is too long loses its surplus and does not spill into
    // the next row.
    x = std::min(x + 1, dib.width);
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
      x = 0;
      ++y;
    } else if (value == 1) {
      return;
    } else if (value == 2) {
      x = std::min(dib.width, x + int32_t(number(bytes, at, 1)));
      y += int32_t(number(bytes, at + 1, 1));
      at += 2;
    } else {
      // Five pixels of 4 bits take 3 bytes, and the step below then passes 4 to stay on an even
      // count.
      size_t length = small ? (value + 1u) / 2 : value;
      if (length > bytes.size() - at) return;
      for (int i = 0; i < value; ++i)
        put(small ? half(uint8_t(bytes[at + size_t(i / 2)]), i) : uint8_t(bytes[at + size_t(i)]));
      at += (length + 1) / 2 * 2;
    }
  }
}

std::optional<Bitmap> readRows(const Dib& dib, std::string_view rows) {
  if (!dib.isReadable(rows.size())) return {};
  std::optional<Bitmap> result(std::in_place, dib.width, dib.height);
  result->indexed = dib.bits <= 8;
  for (int i = 0; i < 2; ++i) {
    // Adding a half rounds to the nearest: 3780 pixels a metre give 96.5, cut to 96. A value out
    // of range leaves the resolution that the Bitmap began with.
    double dpi = dib.pixelsPerMetre[i] * kMetresPerInch + 0.5;
    if (dpi >= 1 && dpi < 1e5) (i ? result->dpiY : result->dpiX) = int(dpi);
  }
  if (dib.hasRuns()) {
    // Runs may end a row early or step over pixels, and those keep the first colour.
    for (int32_t y = 0; y < dib.height; ++y) std::fill_n(result->row(y), dib.width, dib.palette[0]);
    readRuns(dib, rows, *result);
    return result;
  }
  for (int32_t y = 0; y < dib.height; ++y) {
    std::string_view row = rows.substr(size_t(y) * dib.stride, dib.stride);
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
  Palette(std::span<const uint32_t> given, size_t most) : colors_(given.begin(), given.end()) {
    // Only the given colours are candidates for nearest; the table is still filled up to its full
    // size.
    usable_ = std::min(given.size(), most);
    colors_.resize(most);
  }
  Palette(const Bitmap& bitmap, size_t most) : usable_(most) {
    uint32_t last = 0;  // no opaque colour
    for (int y = 0; y < bitmap.height() && index_.size() <= most; ++y)
      for (int x = 0; x < bitmap.width(); ++x) {
        uint32_t c = bitmap.row(y)[x] | kOpaqueAlpha;
        if (c == std::exchange(last, c)) continue;
        // One entry beyond `most` is let in as the sign of too many colours. For 256 its index
        // wraps to 0, which does no harm because the map is then cleared.
        if (index_.size() <= most) index_.try_emplace(c, uint8_t(index_.size()));
      }
    if (index_.size() <= most) {
      colors_.resize(most, kOpaqueAlpha);
      for (auto& [color, i] : index_) colors_[i] = color;
      return;
    }
    index_.clear();
    // Six steps give the levels 0, 51, 102, 153, 204 and 255; two give 0 and 255. The greys run
    // between black and white, which the cube already holds: beside 216 colours from 6 to 248.
    int steps = most == 256 ? 6 : 2;  // Steps for each of the three colours.
    if (most == 2) {
      colors_ = {kOpaqueAlpha, 0xFFFFFFFF};
    } else {
      for (int i = 0; i < steps * steps * steps; ++i) {
        auto level = [&](int n) {
          return uint32_t(n % steps * 255 / (steps - 1));
        };
        colors_.push_back(kOpaqueAlpha | level(i / steps / steps) << 16 | level(i / steps) << 8 | level(i));
      }
      // Greys fill the rest: 40 of them beside 216 colours, or 8 beside 8.
      for (uint32_t grey = 1; colors_.size() < most; ++grey)
        colors_.push_back(kOpaqueAlpha | grey * 255 / uint32_t(most == 256 ? 41 : 9) * 0x10101);
    }
  }
  const std::vector<uint32_t>& colors() const { return colors_; }
  uint8_t indexOf(uint32_t color) {
    color |= kOpaqueAlpha;
    if (color == last_.first) return last_.second;  // Most pixels have the colour of their neighbour.
    // Each distinct colour is searched for once and then remembered. Colours that the constructor
    // counted are found here with their exact index.
    auto [found, isNew] = index_.try_emplace(color);
    if (isNew) found->second = nearest(color);
    last_ = *found;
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
    // Of equally close colours the first wins. With no usable colour the answer is 0.
    return uint8_t(std::min_element(colors_.begin(), colors_.begin() + ptrdiff_t(usable_),
                                    [&](uint32_t a, uint32_t b) { return distance(a) < distance(b); }) -
                   colors_.begin());
  }
  std::unordered_map<uint32_t, uint8_t> index_;
  std::vector<uint32_t> colors_;
  size_t usable_;  // the colours behind these only fill the table
  std::pair<uint32_t, uint8_t> last_;
};

// Header, colours and rows, as dib_layout.h lists them.
std::string packed(const Bitmap& bitmap, int bits, std::optional<Palette> palette) {
  // Rows are filled up to a multiple of 4 bytes: 5 pixels of 4 bits take 4 bytes, 5 of 8 bits take
  // 8.
  size_t stride = (size_t(bitmap.width()) * size_t(bits) + 31) / 32 * 4;
  std::string result;
  append(result, DibLayout::kInfoHeader, 4);
  append(result, uint32_t(bitmap.width()), 4);
  append(result, uint32_t(bitmap.height()), 4);
  append(result, 1, 2);
  append(result, uint32_t(bits), 2);
  append(result, BI_RGB, 4);
  append(result, uint32_t(stride * size_t(bitmap.height())), 4);
  append(result, uint32_t(bitmap.dpiX / kMetresPerInch + 0.5), 4);
  append(result, uint32_t(bitmap.dpiY / kMetresPerInch + 0.5), 4);
  // A count of 0 colours stands for the full table of the depth, so the palette must hold exactly
  // 2 to the power of `bits` entries.
  append(result, 0, 4);
  append(result, 0, 4);
  if (palette)
    for (uint32_t color : palette->colors()) append(result, color & ~kOpaqueAlpha, 4);
  // The height was written as a positive number, which means that the bottom row comes first.
  for (int y = bitmap.height(); y-- > 0;) {
    size_t end = result.size() + stride;
    const uint32_t* row = bitmap.row(y);
    uint32_t gathered = 0;
    for (int x = 0, held = 0; x < bitmap.width(); ++x) {
      uint32_t c = row[x];
      if (bits == 16) {
        // Keeps the upper five bits of each colour: 0xFF8040 becomes 0x7E08.
        append(result, (c >> 9 & 0x7C00) | (c >> 6 & 0x3E0) | (c >> 3 & 0x1F), 2);
      } else if (bits > 16) {
        append(result, c, bits / 8);
      } else {
        gathered = gathered << bits | palette->indexOf(c);
        held += bits;
        if (held == 8 || x + 1 == bitmap.width()) {
          // The last byte of a row may be only partly filled; its pixels move to the high end,
          // where readPlainRow looks first. Ten pixels of 1 bit leave two, shifted by 6.
          result += char(gathered << (8 - held));
          gathered = 0;
          held = 0;
        }
      }
    }
    result.resize(end);
  }
  return result;
}

}  // namespace

std::optional<Bitmap> readDib(std::string_view bytes) {
  Dib dib;
  if (!dib.readHeader(bytes)) return {};
  return readRows(dib, bytes.substr(dib.rows));
}

std::optional<Bitmap> readDib(std::string_view header, std::string_view rows, bool keepAlpha) {
  Dib dib;
  if (!dib.readHeader(header)) return {};
  // Must follow readHeader, which sets the masks anew. Without this mask readMaskedRow makes the
  // pixels opaque unless the header names an alpha mask itself.
  if (keepAlpha && dib.bits == 32) dib.masks[3] = kOpaqueAlpha;
  return readRows(dib, rows);
}

std::optional<Bitmap> readBitmapFile(std::string_view bytes) {
  if (bytes.size() < kFileHeader || !bytes.starts_with("BM")) return {};
  Dib dib;
  if (!dib.readHeader(bytes.substr(kFileHeader))) return {};
  size_t rows = number(bytes, 10, 4);  // some writers leave it at 0
  // An offset that points into the headers or the colour table is raised to the first byte behind
  // them.
  if (rows < kFileHeader + dib.rows) rows = kFileHeader + dib.rows;
  if (rows > bytes.size()) return {};
  return readRows(dib, bytes.substr(rows));
}

std::string writeDib(const Bitmap& bitmap, int bitsPerPixel) {
  int bits = bitsPerPixel;  // becomes the smallest known depth that is enough
  // Goes from deep to shallow, so the last match is the smallest: 5 ends at 8, and 2 at 4.
  for (int known : {32, 24, 16, 8, 4, 1})
    if (bitsPerPixel <= known) bits = known;
  if (bits > 8) return packed(bitmap, bits, {});
  return packed(bitmap, bits, Palette(bitmap, size_t(1) << bits));
}

std::string writeDib(const Bitmap& bitmap, std::span<const uint32_t> colors) {
  return packed(bitmap, 8, Palette(colors, 256));
}

std::string writeBitmapFile(const Bitmap& bitmap, int bitsPerPixel) {
  std::string dib = writeDib(bitmap, bitsPerPixel), result = "BM";
  append(result, uint32_t(kFileHeader + dib.size()), 4);
  append(result, 0, 4);
  // Reads back the header just written to learn where its rows begin, so the colour table is
  // counted in.
  append(result, uint32_t(kFileHeader + ReadDibHeader(dib)->rows), 4);
  return result + dib;
}

}  // namespace vr
