/*
 * Turns values stored in metafile records into pens, brushes and calls on one device context.
 * Nothing is kept here except the reference to that context, so what has been selected there
 * shapes the calls that follow. Text stored as bytes is decoded by the character set of the font
 * selected at that moment, so the font has to come first. The byte form of drawText hands its
 * UTF-16 to the other form, which spreads the advances over the bytes of the final string.
 */
#include "platform/draw/metafile_stage.h"

#include "platform/base/text.h"

namespace vr {

void MetafileStage::select(const Object& object) {
  // An empty object matches none of the three, so selecting it leaves the context as it was.
  if (auto* pen = std::get_if<Pen>(&object)) dc_.SelectPen(*pen);
  if (auto* brush = std::get_if<Brush>(&object)) dc_.SelectBrush(*brush);
  if (auto* font = std::get_if<LOGFONT>(&object)) dc_.SelectFont(*font);
}

Pen MetafileStage::penOf(uint32_t style, int32_t width, Color color) {
  constexpr uint32_t kStyles = uint32_t(PenStyle::InsideFrame) + 1;
  return {style < kStyles ? PenStyle(style) : PenStyle::Solid, limited(width), color};
}

Brush MetafileStage::brushOf(uint32_t style, Color color, uint32_t hatch) {
  enum { Solid, Null, Hatched };
  if (style == Null) return {BrushStyle::Null};
  // The remainder keeps the hatch in 0 to 5: a stored 7 becomes 1.
  return {style == Hatched ? BrushStyle::Hatched : BrushStyle::Solid, color, uint8_t(hatch % 6)};
}

Brush MetafileStage::brushOf(const std::optional<Bitmap>& dib) {
  constexpr uint32_t kBlack = 0xFF000000, kWhite = 0xFFFFFFFF;
  if (!dib) return {BrushStyle::Null};
  // The pattern is read from the upper left 8 by 8 pixels, so a smaller picture can only be
  // averaged.
  bool twoColors = dib->width() >= 8 && dib->height() >= 8;
  uint64_t sum[3] = {}, count = uint64_t(dib->width()) * uint64_t(dib->height());
  for (int y = 0; y < dib->height(); ++y)
    for (const uint32_t *c = dib->row(y), *end = c + dib->width(); c < end; ++c) {
      twoColors = twoColors && (*c == kBlack || *c == kWhite);
      for (int i = 0; i < 3; ++i) sum[i] += *c >> (8 * i) & 0xFF;
    }
  if (!twoColors)
    return {BrushStyle::Solid,
            rgb(uint8_t(sum[2] / count), uint8_t(sum[1] / count), uint8_t(sum[0] / count))};
  Brush brush{BrushStyle::Pattern};
  for (int y = 0; y < 8; ++y)
    for (int x = 0; x < 8; ++x) brush.pattern[y] |= uint8_t((dib->row(y)[x] == kWhite) << (7 - x));
  return brush;
}

void MetafileStage::drawText(Point at, uint32_t options, const Rect& box, std::string_view bytes,
                             const std::vector<int32_t>& advances) {
  std::u16string units = toUtf16(fromCodePage(bytes, codePageOf(dc_.GetFont().charSet)));
  // Where two bytes make one unit, the counts differ and the advances no longer match, so they are
  // dropped.
  drawText(at, options, box, units, units.size() == advances.size() ? advances : std::vector<int32_t>());
}

void MetafileStage::drawText(Point at, uint32_t options, const Rect& box, std::u16string_view units,
                             const std::vector<int32_t>& advances) {
  std::string text;
  std::vector<int32_t> perByte;
  for (size_t i = 0; i < units.size(); ++i) {
    size_t first = i;
    bool pair = (units[i] & 0xFC00) == 0xD800 && i + 1 < units.size();
    text += fromUtf16(units.substr(i, pair ? 2 : 1));
    i += pair;
    perByte.resize(text.size());
    if (advances.empty()) continue;
    size_t start = characterStart(text, text.size() - 1);
    // The first byte carries the advance of the whole character and the others keep the zero from
    // resize. A surrogate pair with advances 6 and 4 gives 10, then zeros.
    perByte[start] = limited(int64_t(advances[first]) + (pair ? advances[i] : 0));
  }
  dc_.ExtTextOut(at, options & (ETO_OPAQUE | ETO_CLIPPED), &box, text,
                 advances.empty() ? nullptr : perByte.data());
}

void MetafileStage::drawPicture(const std::optional<Bitmap>& bitmap, Rect to, Rect part, bool fromBelow,
                                uint32_t operation) {
  if (!bitmap) return;
  // In a picture 100 high, 10 to 30 from below is 70 to 90 from above.
  if (fromBelow) part = {part.left, bitmap->height() - part.bottom, part.right, bitmap->height() - part.top};
  dc_.DrawBitmap(*bitmap, to, part, operation);
}

}  // namespace vr
