// Cache streams ("\2OlePres000" and following numbers):
//
//   format    u32 -1, u32 number | u32 length, name in code page 1252 | u32 0: no picture
//   device    u32 size, these 4 bytes included; what device the picture was made for
//   aspect, part, advise flags, compression   u32 each
//   width, height   i32   hundredths of a millimetre
//   data      u32 size, bytes; an old metafile without a header of its own
//
// A placeable metafile begins with
//
//   0x9AC6CDD7 u32, 0 u16, box i16 x 4, units an inch u16, 0 u32, exclusive or of the ten words so far u16
#include "platform/ole/presentation.h"

#include "platform/base/text.h"
#include "platform/base/units.h"
#include "platform/draw/dc.h"
#include "platform/draw/dib_layout.h"
#include "platform/draw/old_metafile.h"
#include "platform/ole/byte_reader.h"

namespace vr {
namespace {

// Turns pictures between three forms: the bytes of a cache stream, the bytes of a picture file,
// and something that can be drawn. All of them meet in Presentation, which holds a format, an
// extent in hundredths of a millimetre and the raw bytes. Readers return nothing for what they
// can't use. In memory an old metafile carries a placeable header, in a cache stream it doesn't,
// so reading adds the header and writing takes it off. Drawing goes through DecodedPresentation,
// which parses the bytes once.
constexpr uint32_t kNumberedFormat = 0xFFFFFFFF,
                   kForeignFormat = 0xFFFFFFFE;  // the second: numbers of another system
constexpr size_t kBitmapFileHeader = 14;

// A scale of zero or less gives 0 instead of a division by it, and a negative length becomes 0.
int32_t lengthOf(int32_t units, int32_t unitsPerInch) {
  return unitsPerInch > 0 ? std::max(0, MulDiv(units, kHundredthsPerInch, unitsPerInch)) : 0;
}

std::optional<Size> dibExtent(std::string_view bytes) {
  auto dib = ReadDibHeader(bytes);
  if (!dib) return {};
  // Rounds to the nearest hundredth: 300 pixels at 3780 a metre are (30000000 + 1890) / 3780 =
  // 7937. Without a resolution in the header the screen's is taken. The sign of a side is dropped,
  // and 64 bits keep the product from overflowing before the result is cut to INT32_MAX.
  auto length = [](int64_t pixels, int32_t perMetre) {
    int64_t hundredths = perMetre > 0 ? (std::abs(pixels) * 100000 + perMetre / 2) / perMetre
                                      : (std::abs(pixels) * kHundredthsPerInch + kScreenDpi / 2) / kScreenDpi;
    return int32_t(std::min<int64_t>(hundredths, INT32_MAX));
  };
  return Size{length(dib->width, dib->pixelsPerMetre[0]), length(dib->height, dib->pixelsPerMetre[1])};
}

// Where the rows begin, counted from the start of the DIB and not of a file; 0 if the header can't
// be read.
size_t rowsOf(std::string_view bytes) {
  auto dib = ReadDibHeader(bytes);
  return dib ? dib->rows : 0;
}

bool isEnhanced(std::string_view bytes) {
  // The size is tested first, so that the look at byte 40 stays inside the data.
  return bytes.size() >= 88 && bytes.substr(0, 4) == std::string_view("\1\0\0\0", 4) &&
         bytes.substr(40, 4) == " EMF";
}
std::optional<Presentation> enhanced(std::string_view bytes) {
  auto metafile = Metafile::read(bytes);
  if (!metafile) return {};
  return Presentation{CF_ENHMETAFILE, DVASPECT_CONTENT, metafile->size(), std::string(bytes)};
}

}  // namespace

// Data that already have the header come back unchanged, so calling this twice does no harm.
std::string placeable(std::string_view metafile, Size extent) {
  if (ByteReader(metafile).number<uint32_t>() == wmf::kPlaceable) return std::string(metafile);
  // As many units an inch as fit: the sides have only 16 bits.
  int64_t largest = std::max({extent.cx, extent.cy, 1});
  // Up to 32767 hundredths the scale stays 2540 and a unit is one hundredth. A side of 100000
  // gives 2540 * 32767 / 100000 = 832 units an inch, and the side becomes 32755, which fits.
  int64_t inch = std::max<int64_t>(
      1, std::min<int64_t>(kHundredthsPerInch, kHundredthsPerInch * int64_t(INT16_MAX) / largest));
  auto units = [&](int32_t length) {
    // At least 1, so that an empty extent still makes a box with an area.
    return int16_t(std::clamp<int64_t>(length * inch / kHundredthsPerInch, 1, INT16_MAX));
  };
  std::string header;
  appendNumber(header, wmf::kPlaceable);
  for (int16_t word : {int16_t(0), int16_t(0), int16_t(0), units(extent.cx), units(extent.cy), int16_t(inch),
                       int16_t(0), int16_t(0)})
    appendNumber(header, word);
  // The sum covers the ten words written so far and must be appended last; a later change to the
  // header would make it wrong.
  uint16_t sum = 0;
  for (ByteReader words(header); words.left();) sum ^= words.number<uint16_t>();
  appendNumber(header, sum);
  return header.append(metafile);
}

std::optional<Presentation> readPresentation(std::string_view stream) {
  ByteReader in(stream);
  Presentation p;
  uint32_t kind = in.number<uint32_t>();
  if (kind == 0) return {};
  if (kind == kNumberedFormat || kind == kForeignFormat) {
    p.format = ClipFormat(in.number<uint32_t>());
    // The number had to be read to reach the next field, but it means nothing here, so the format
    // stays 0.
    if (kind == kForeignFormat) p.format = 0;
  } else if (std::string_view name = withoutEnd(in.take(kind)); !name.empty()) {
    p.format = RegisterClipboardFormat(fromCodePage(name));
  }
  uint32_t device = in.number<uint32_t>();
  // The size counts its own 4 bytes, so 4 or less means that nothing follows.
  in.take(device < 4 ? 0 : device - 4);
  p.aspect = in.number<uint32_t>();
  in.take(12);
  p.extent.cx = in.number<int32_t>();
  p.extent.cy = in.number<int32_t>();
  // A stream that ends within these fields is refused. One that ends within the data is not: the
  // bytes that are there are kept.
  if (!in.ok()) return {};
  // Sides may be negative. INT32_MIN has no positive counterpart, so it becomes 0. This must come
  // before placeable(), which builds its box from the extent.
  for (int32_t* side : {&p.extent.cx, &p.extent.cy}) *side = *side == INT32_MIN ? 0 : std::abs(*side);
  uint32_t size = in.number<uint32_t>();
  p.data = in.take(std::min<size_t>(size, in.left()));
  if (p.format == CF_METAFILEPICT) p.data = placeable(p.data, p.extent);
  return p;
}

std::string writePresentation(const Presentation& p) {
  std::string out;
  std::string_view data = p.data;
  if (p.format == CF_METAFILEPICT && ByteReader(data).number<uint32_t>() == wmf::kPlaceable)
    data.remove_prefix(std::min(wmf::kPlaceableSize, data.size()));
  // A registered format goes out by name, with the final 0 counted in its length. Formats without
  // a name, such as CF_DIB, go out as -1 and their number.
  if (std::string name = clipboardFormatName(p.format); !name.empty()) {
    appendCounted(out, toCodePage(name) + '\0');
  } else {
    appendNumber(out, kNumberedFormat);
    appendNumber(out, uint32_t(p.format));
  }
  constexpr uint32_t noDevice = 4, wholeObject = 0xFFFFFFFF, primeFirst = 2, uncompressed = 0;
  for (uint32_t v : {noDevice, p.aspect, wholeObject, primeFirst, uncompressed, uint32_t(p.extent.cx),
                     uint32_t(p.extent.cy)})
    appendNumber(out, v);
  appendCounted(out, data);
  return out;
}

// Tries the kinds in order, those with a clear signature first. Once a signature fits, a damaged
// file gives nothing and no other kind is tried.
std::optional<Presentation> readPictureFile(std::string_view bytes) {
  if (bytes.starts_with("BM") && bytes.size() > kBitmapFileHeader) {
    std::string_view dib = bytes.substr(kBitmapFileHeader);
    auto extent = dibExtent(dib);
    auto bitmap = readBitmapFile(bytes);
    if (!extent || !bitmap) return {};
    // Byte 10 of the file header tells where the rows are. If they don't directly follow the DIB's
    // header and colours, cutting off 14 bytes would not leave a valid DIB, so the decoded bitmap
    // is written anew.
    uint32_t rows = ByteReader(bytes.substr(10)).number<uint32_t>();
    // A file may hold its rows apart from the header.
    bool together = rows == kBitmapFileHeader + rowsOf(dib);
    return Presentation{CF_DIB, DVASPECT_CONTENT, *extent, together ? std::string(dib) : writeDib(*bitmap)};
  }
  ByteReader in(bytes);
  if (in.number<uint32_t>() == wmf::kPlaceable) {
    in.take(2);
    int16_t box[4];
    for (int16_t& side : box) side = in.number<int16_t>();
    int32_t inch = in.number<uint16_t>();
    if (!in.ok() || !inch) return {};
    // The corners may stand in either order. A box 1440 wide at 1440 units an inch is 2540
    // hundredths.
    return Presentation{
        CF_METAFILEPICT,
        DVASPECT_CONTENT,
        {lengthOf(std::abs(box[2] - box[0]), inch), lengthOf(std::abs(box[3] - box[1]), inch)},
        std::string(bytes)};
  }
  for (size_t start : {0, 8})  // some writers put two numbers in front
    if (bytes.size() > start && isEnhanced(bytes.substr(start))) return enhanced(bytes.substr(start));
  // An old metafile begins with its kind (1 or 2) and the 9 words of its header.
  if (bytes.size() >= 18 && (bytes[0] == 1 || bytes[0] == 2) &&
      bytes.substr(1, 3) == std::string_view("\0\x09\0", 3))
    if (auto metafile = Metafile::read(bytes))
      return Presentation{CF_METAFILEPICT, DVASPECT_CONTENT, metafile->size(),
                          placeable(bytes, metafile->size())};
  // A bare DIB has no signature, so it comes last and must also decode, not just have a plausible
  // header.
  if (auto extent = dibExtent(bytes))
    if (readDib(bytes)) return Presentation{CF_DIB, DVASPECT_CONTENT, *extent, std::string(bytes)};
  return {};
}

std::string writePictureFile(const Presentation& p) {
  if (p.format != CF_DIB) return p.data;
  std::string file = "BM";
  // With "BM" these three numbers fill the 14 bytes: size of the file, 0, and where the rows
  // begin.
  for (size_t v : {kBitmapFileHeader + p.data.size(), size_t(0), kBitmapFileHeader + rowsOf(p.data)})
    appendNumber(file, uint32_t(v));
  return file += p.data;
}

Presentation presentationOf(const Bitmap& b) {
  std::string dib = writeDib(b);
  // The extent is taken before the next line moves the bytes away.
  Size extent = dibExtent(dib).value_or(Size{});
  return {CF_DIB, DVASPECT_CONTENT, extent, std::move(dib)};
}

Size twipsOfExtent(Size length) {
  return {twipsOfHundredths(length.cx), twipsOfHundredths(length.cy)};
}

// Null for other formats and for data that don't decode, so callers must test the result.
std::shared_ptr<const DecodedPresentation> DecodedPresentation::of(const Presentation& p) {
  auto decoded = [](auto&& picture) {
    return std::shared_ptr<const DecodedPresentation>(
        new DecodedPresentation(std::forward<decltype(picture)>(picture)));
  };
  if (p.format == CF_DIB) {
    if (auto bitmap = readDib(p.data)) return decoded(std::move(*bitmap));
  } else if (p.format == CF_METAFILEPICT || p.format == CF_ENHMETAFILE) {
    if (auto metafile = Metafile::read(p.data)) return decoded(std::move(*metafile));
  }
  return {};
}

void DecodedPresentation::Draw(CDC& dc, Rect to) const {
  if (auto* bitmap = std::get_if<Bitmap>(&picture_))
    dc.DrawBitmap(*bitmap, to, {0, 0, bitmap->width(), bitmap->height()});
  else
    dc.PlayMetafile(std::get<Metafile>(picture_), to);
}

// A bitmap comes back in its own pixels. A metafile is played onto a new surface at screen
// resolution, each side held between 1 and 4096 pixels.
Bitmap DecodedPresentation::bitmap() const {
  if (auto* bitmap = std::get_if<Bitmap>(&picture_)) return *bitmap;
  static constexpr int32_t largest = 4096;  // pixels; a damaged size must not fill the memory
  Size extent = std::get<Metafile>(picture_).size();
  auto pixels = [](int32_t hundredths) {
    return std::clamp(MulDiv(hundredths, kScreenDpi, kHundredthsPerInch), 1, largest);
  };
  auto surface = std::make_shared<Bitmap>(pixels(extent.cx), pixels(extent.cy));
  CDC dc = CDC::onBitmap(surface);
  dc.PlayMetafile(std::get<Metafile>(picture_), Rect{0, 0, surface->width(), surface->height()});
  return *surface;
}

}  // namespace vr
