/*
 * Puts pictures into a PDF as image objects, either pixel by pixel from a bitmap or as the
 * unchanged bytes of a JPEG. Both ways first take a digest of the content and ask the writer's
 * `known` for the number kept under it. If that is not 0, the picture has been written already and
 * the number is the answer. Otherwise a new number goes into the same place and the stream is
 * written.
 */
#include "platform/print/pdf_picture.h"

#include "platform/draw/bitmap.h"
#include "platform/draw/turned_jpeg.h"
#include "platform/print/pdf_writer.h"

namespace vr {
namespace {

// Tells pictures apart by 128 bits that depend on their whole content. The factors only need to be large and
// odd.
class Digest {
 public:
  // Each call ends with a word for the bytes left over, headed by their count plus one: "ab" gives
  // 0x036162, and nothing left gives 1. Since addPicture calls this once for each row, the row
  // ends count too: 4 x 2 and 2 x 4 pixels of one colour feed different words.
  void add(std::string_view bytes) {
    for (; bytes.size() >= 8; bytes.remove_prefix(8)) {
      uint64_t word;
      memcpy(&word, bytes.data(), 8);
      addWord(word);
    }
    uint64_t last = bytes.size() + 1;
    for (uint8_t b : bytes) last = last << 8 | b;
    addWord(last);
  }
  std::string key() const { return std::string(reinterpret_cast<const char*>(state_), sizeof state_); }

 private:
  void addWord(uint64_t word) {
    // A product carries changes only towards the higher bits; the shifts bring them down again for
    // the next word.
    state_[0] = (state_[0] ^ word) * 0x9E3779B97F4A7C15;
    state_[0] ^= state_[0] >> 32;
    state_[1] = (state_[1] + word) * 0xC2B2AE3D27D4EB4F;
    state_[1] ^= state_[1] >> 29;
  }
  uint64_t state_[2] = {1, 2};
};

std::string entriesOf(int width, int height, std::string_view colours) {
  return "/Type/XObject/Subtype/Image/Width " + std::to_string(width) + "/Height " + std::to_string(height) +
         "/BitsPerComponent 8/ColorSpace/Device" + std::string(colours);
}

struct Jpeg {
  int width = 0, height = 0, components = 0;
  bool inverted = false;  // four colours as Adobe's programs write them
};

// Segments: FF, a kind, a length (u16, with itself). The one with the size comes before the pixels.
std::optional<Jpeg> readHead(std::string_view bytes) {
  // Past the end this reads 0, which is no FF, so a file that is cut short ends the loop below.
  auto u8 = [&](size_t at) {
    return at < bytes.size() ? int(uint8_t(bytes[at])) : 0;
  };
  auto u16 = [&](size_t at) {
    return u8(at) << 8 | u8(at + 1);
  };
  enum { Start = 0xFFD8, Baseline = 0xFFC0, Progressive = 0xFFC2, Adobe = 0xFFEE, Pixels = 0xFFDA };
  Jpeg found;
  if (u16(0) != Start) return {};
  for (size_t at = 2; u8(at) == 0xFF;) {
    if (u8(at + 1) == 0xFF) {  // padding
      ++at;
      continue;
    }
    int kind = u16(at), length = u16(at + 2);
    // The loop runs on to the pixels even when the size is found, because this segment may come
    // after it.
    if (kind == Adobe) found.inverted = true;
    if (kind >= Baseline && kind <= Progressive && u8(at + 4) == 8) {  // bits for each colour
      found.height = u16(at + 5);
      found.width = u16(at + 7);
      found.components = u8(at + 9);
    }
    if (kind == Pixels || length < 2) break;
    // The length leaves out the two bytes of the kind: a segment at 2 with length 16 is followed
    // by one at 20.
    at += 2 + size_t(length);
  }
  bool usable = found.width && found.height &&
                (found.components == 1 || found.components == 3 || found.components == 4);
  return usable ? std::optional(found) : std::nullopt;
}

}  // namespace

int addPicture(PdfWriter& to, const Bitmap& picture, Rect part) {
  part = part.intersected({0, 0, picture.width(), picture.height()});
  if (part.empty()) return 0;
  Digest digest;
  bool gray = true, opaque = true;
  for (int y = part.top; y < part.bottom; ++y) {
    const uint32_t *row = picture.row(y) + part.left, *end = row + part.width();
    digest.add({reinterpret_cast<const char*>(row), size_t(part.width()) * 4});
    uint32_t differences = 0, alpha = ~0u;
    for (; row < end; ++row) {
      // A pixel is 0xAARRGGBB. It is grey if blue is like green, and green like red.
      differences |= (*row ^ *row >> 8) & 0xFFFF;
      alpha &= *row;
    }
    gray = gray && !differences;
    opaque = opaque && alpha >> 24 == 0xFF;
  }
  // The reference is filled only after the mask has its number and stream, so it must stay valid
  // during those calls.
  int& number = to.known(digest.key());
  if (number) return number;

  size_t count = size_t(part.width()) * size_t(part.height());
  std::string colours, alphas;
  colours.reserve(gray ? count : count * 3);
  if (!opaque) alphas.reserve(count);
  for (int y = part.top; y < part.bottom; ++y) {
    const uint32_t* row = picture.row(y);
    for (int x = part.left; x < part.right; ++x) {
      // Red and green come first, then blue for both kinds; in a grey picture blue is the grey
      // itself.
      if (!gray) colours += {char(row[x] >> 16), char(row[x] >> 8)};
      colours += char(row[x]);
      if (!opaque) alphas += char(row[x] >> 24);
    }
  }
  std::string entries = entriesOf(part.width(), part.height(), gray ? "Gray" : "RGB");
  if (!opaque) {
    // The transparency is a grey picture of its own, of the same size, to which the entries of the
    // coloured one refer.
    int mask = to.newNumber();
    to.writeStream(mask, entriesOf(part.width(), part.height(), "Gray"), alphas);
    entries += "/SMask " + reference(mask);
  }
  number = to.newNumber();
  to.writeStream(number, entries, colours);
  return number;
}

bool isJpegForPdf(std::string_view bytes) {
  return readHead(bytes) && orientationOfJpeg(bytes) == kNotTurned;  // A PDF turns none.
}

int addJpeg(PdfWriter& to, std::string_view bytes) {
  auto jpeg = readHead(bytes);
  if (!jpeg) return 0;
  Digest digest;
  digest.add(bytes);
  int& number = to.known(digest.key());
  if (number) return number;
  std::string entries = entriesOf(jpeg->width, jpeg->height,
                                  jpeg->components == 1   ? "Gray"
                                  : jpeg->components == 3 ? "RGB"
                                                          : "CMYK");
  // Turns each of the four colours around: a stored 0 then means full ink, and 255 none.
  if (jpeg->components == 4 && jpeg->inverted) entries += "/Decode[1 0 1 0 1 0 1 0]";
  number = to.newNumber();
  to.writeStream(number, entries + "/Filter/DCTDecode", bytes);
  return number;
}

}  // namespace vr
