/*
 * Paints a row of an owner-drawn field list: the ground, the picture for the item's kind, then the
 * text. One table in lookOf says which picture a kind has and what it stands below, and both the
 * indentation that lists measure with and the drawing come from it, so that they agree. Rows
 * without an item, or of a kind that the table lacks, show their text alone.
 */
#include "designer/fields/field_row_painter.h"

#include "framework/controls/row_text.h"
#include "framework/draw/button_colours.h"
#include "platform/draw/dc.h"
#include "platform/window/application.h"
#include "platform/window/image_list.h"

namespace vr {

struct FieldRowPainter::Look {
  VFieldListItem::Kind kind;
  int cell;  // of the kind pictures; -1 for the heading's own
  enum { Flush, BelowTable, BelowHeading } place;
};

namespace {

constexpr std::string_view kRowPictures = "16470", kHeadingRowPicture = "16731";
constexpr Size kRowPicture{16, 15};
constexpr int kIndentedRow = 12, kRowTextIndent = 22;  // The text begins so far behind the picture's place.

}  // namespace

FieldRowPainter::FieldRowPainter(bool withHeadings)
    : withHeadings_(withHeadings),
      kinds_(LoadBitmap(kRowPictures)),
      heading_(LoadBitmap(kHeadingRowPicture)) {}

// Null means a row without a picture. The table is static, so the pointer stays valid after the
// call.
const FieldRowPainter::Look* FieldRowPainter::lookOf(const VFieldListItem* item) const {
  using Kind = VFieldListItem::Kind;
  static constexpr Look kRowLooks[] = {
      {Kind::ReportFieldsHeading, -1, Look::Flush}, {Kind::Table, 0, Look::Flush},
      {Kind::DatabaseField, 1, Look::BelowTable},   {Kind::ReportField, 2, Look::BelowHeading},
      {Kind::ExistingGroup, 3, Look::BelowHeading},
  };
  const auto look = item ? std::ranges::find(kRowLooks, item->GetKind(), &Look::kind) : std::end(kRowLooks);
  return look == std::end(kRowLooks) ? nullptr : look;
}

// Columns are always set in below their table, report fields and groups only when the list has
// headings.
int FieldRowPainter::indentOf(const Look& look) const {
  return look.place == Look::BelowTable || (withHeadings_ && look.place == Look::BelowHeading) ? kIndentedRow
                                                                                               : 0;
}

int FieldRowPainter::GetTextIndent(const VFieldListItem* item) const {
  const Look* look = lookOf(item);
  // A column's text begins at 12 + 22 = 34 pixels, a table's at 22. The 22 hold the picture of 16
  // and a gap of 6.
  return look ? indentOf(*look) + kRowTextIndent : 0;
}

void FieldRowPainter::Measure(MEASUREITEMSTRUCT& item, const CWnd& list) {
  item.width = list.GetWindowRect().width();
  // The height that comes in is kept if it is at least that of the picture, 15.
  item.height = std::max(item.height, kRowPicture.cy);
}

void FieldRowPainter::Draw(const DRAWITEMSTRUCT& draw, const VFieldListItem* item, std::string_view text,
                           const LOGFONT& font) const {
  CDC& dc = *draw.dc;
  const bool selected = draw.state & ODS_SELECTED, disabled = draw.state & ODS_DISABLED;
  const int saved = dc.SaveDC();
  dc.FillSolidRect(draw.box, GetSysColor(selected ? COLOR_HIGHLIGHT : COLOR_WINDOW));
  if (const Look* look = lookOf(item)) {
    const std::optional<Bitmap>& from = look->cell < 0 ? heading_ : kinds_;
    // The pictures of the kinds lie side by side, so cell 2 begins at 32 pixels. The heading's -1
    // is raised to 0, as it is cut from the left edge of its own bitmap.
    const Rect cell =
        Rect{0, 0, kRowPicture.cx, kRowPicture.cy}.moved({std::max(look->cell, 0) * kRowPicture.cx, 0});
    // The picture is centred: a row of 20 leaves 5 pixels, so it begins 2 below the top. In a
    // lower row it begins at the top.
    const Point at{draw.box.left + indentOf(*look),
                   draw.box.top + std::max(draw.box.height() - kRowPicture.cy, 0) / 2};
    // If the bitmap could not be loaded, its place stays empty and the text does not move.
    if (from) (disabled ? DrawShadowBitmap : DrawSysColourBitmap)(*from, cell, dc, at);
  }
  drawRowText(draw, font, GetTextIndent(item), text);
  dc.RestoreDC(saved);
}

}  // namespace vr
