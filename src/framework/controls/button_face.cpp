#include "framework/controls/button_face.h"

#include "framework/draw/button_colours.h"
#include "platform/draw/dc.h"
#include "platform/window/application.h"

namespace vr {

ButtonColours systemButtonColours() {
  const Color face = GetSysColor(COLOR_BTNFACE), black = rgb(0, 0, 0);
  return {face,
          face,
          GetSysColor(COLOR_BTNHIGHLIGHT),
          face,
          GetSysColor(COLOR_BTNSHADOW),
          black,
          GetSysColor(COLOR_BTNTEXT),
          black};
}

ButtonFacePainter::ButtonFacePainter(CDC* dc, const ButtonColours* colours)
    : dc_(dc), colours_(colours ? *colours : systemButtonColours()) {}

// ---- Fills and edges

void ButtonFacePainter::FillRect(Rect box, Color colour) {
  if (dc_ && !box.empty()) dc_->FillRect(box, {.color = colour});
}

void ButtonFacePainter::DrawSides(Rect box, Color colour, uint32_t sides) {
  const int inset = sides & SideInset ? 1 : 0;
  const int left = box.left + inset, right = box.right + 1 - inset;
  const int top = box.top + inset, bottom = box.bottom + 1 - inset;
  if (sides & SideLeft) FillRect({box.left, top, box.left + 1, bottom}, colour);
  if (sides & SideRight) FillRect({box.right, top, box.right + 1, bottom}, colour);
  if (sides & SideTop) FillRect({left, box.top, right, box.top + 1}, colour);
  if (sides & SideBottom) FillRect({left, box.bottom, right, box.bottom + 1}, colour);
}

void ButtonFacePainter::drawBevel(Rect box, uint32_t flags, ButtonColour leftAndTop,
                                  ButtonColour rightAndBottom) {
  const uint32_t inset = flags & EdgeInset ? uint32_t(SideInset) : 0;
  if (flags & EdgeLeft) DrawSides(box, colours_[leftAndTop], SideLeft | inset);
  if (flags & EdgeTop) DrawSides(box, colours_[leftAndTop], SideTop | inset);
  if (flags & EdgeRight) DrawSides(box, colours_[rightAndBottom], SideRight | inset);
  if (flags & EdgeBottom) DrawSides(box, colours_[rightAndBottom], SideBottom | inset);
}

void ButtonFacePainter::DrawEdge(Rect& box, uint32_t kinds, uint32_t flags) {
  box = box.inflated(-1, -1);
  if (flags & EdgeFaceFill) FillRect(box, colours_[ButtonFill]);
  if (flags & EdgePressedFill) FillRect(box, colours_[ButtonPressedFill]);
  if (flags & EdgeFrame) {
    drawBevel(box, flags | EdgeAllSides, ButtonFrame, ButtonFrame);
    box = box.inflated(-1, -1);
  }
  if (kinds & RaisedOuter) drawBevel(box, flags, ButtonOuterLight, ButtonOuterDark);
  if (kinds & SunkenOuter) drawBevel(box, flags, ButtonOuterDark, ButtonOuterLight);
  box = box.inflated(-1, -1);
  if (kinds & RaisedInner) drawBevel(box, flags, ButtonInnerLight, ButtonInnerDark);
  if (kinds & SunkenInner) drawBevel(box, flags, ButtonInnerDark, ButtonInnerLight);
}

// ---- Images

static Point cellPosition(const ImageStrip& strip, int bitmapWidth) {
  int row = strip.indexOrRow, column = strip.column;
  if (strip.kind == ImageStrip::CellIndex) {
    int cellsInRow = strip.cellWidth ? bitmapWidth / strip.cellWidth : 0;
    if (!cellsInRow) return {};
    row = strip.indexOrRow / cellsInRow;
    column = strip.indexOrRow % cellsInRow;
  } else if (strip.kind != ImageStrip::RowAndColumn) {
    return {column, row};
  }
  // Positions have 16 bits, as those have that a strip names itself (PixelPosition).
  return {uint16_t(uint32_t(column) * strip.cellWidth), uint16_t(uint32_t(row) * strip.cellHeight)};
}

Rect ButtonFacePainter::GetImageRect(const Bitmap& bitmap, ImagePart part) const {
  if (strip_.kind == ImageStrip::WholeBitmap || part == ImagePart::Whole)
    return {0, 0, bitmap.width(), bitmap.height()};
  Rect cell{0, 0, strip_.cellWidth, strip_.cellHeight};
  return part == ImagePart::Cell ? cell.moved(cellPosition(strip_, bitmap.width())) : cell;
}

bool ButtonFacePainter::DrawImage(Point at, const Bitmap& bitmap, uint32_t flags) {
  // No button has a longer picture. Of such a side only the first 16 pixels are drawn, the usual length.
  constexpr int kLongestPlainSide = 1024, kSideInstead = 16;
  if (!dc_) return false;
  Rect source = GetImageRect(bitmap, ImagePart::Cell);
  if ((flags & ImageKindMask) == ImageMapped) {
    (flags & ImageDisabled ? DrawShadowBitmap : DrawSysColourBitmap)(bitmap, source, *dc_, at);
  } else if ((flags & ImageKindMask) == ImagePlain && !(flags & ImageDisabled)) {
    if (strip_.kind == ImageStrip::WholeBitmap) {
      if (source.right > kLongestPlainSide) source.right = kSideInstead;
      if (source.bottom > kLongestPlainSide) source.bottom = kSideInstead;
    }
    source = source.intersected(GetImageRect(bitmap, ImagePart::Whole));
    dc_->DrawBitmap(bitmap, source.moved(at - source.topLeft()), source);
  }
  return true;
}

}  // namespace vr
