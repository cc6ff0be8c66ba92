/*
 * Draws the rows of a list of field items and keeps a marker number for each as its item data.
 * InsertEntry stores the marker when a row comes in and DrawItem reads it back, so switching
 * markers on does not look up rows that are already there. Whether a row is grey is not stored:
 * the filter is asked at each drawing. Tab stops are copied from the message that sets them,
 * because DrawItem places the text itself.
 */
#include "designer/fields/field_list_box.h"

#include "database/access/tables/index_files.h"
#include "database/definition/database_definition.h"
#include "platform/draw/dc.h"
#include "platform/window/application.h"
#include "report/fields/database_field.h"

namespace vr {
namespace {

constexpr int kMarkerIndent = 13, kTextTop = 2;  // pixels
constexpr Color kGreen = rgb(0, 255, 0);

LOGFONT markerFont() {
  constexpr int kPoints = 6, kPointsPerInch = 72, kPixelsPerInch = 96;
  // Six points are 6 * 96 / 72 = 8 pixels. The minus sign asks for the height of the characters,
  // not of their cell.
  return {.height = -kPoints * kPixelsPerInch / kPointsPerInch, .weight = 700, .faceName = "Times New Roman"};
}

}  // namespace

// ---- Markers

void OwnerDrawFieldListBox::SetIndexMarkers(bool on) {
  // Two separate switches: this one has new rows looked up, the other has markers drawn.
  // ShowIndexMarkers alone shows markers that came through SetMarker.
  markOnInsert_ = on;
  ShowIndexMarkers(on);
}

void OwnerDrawFieldListBox::SetMarker(uint16_t marker, int index) {
  if (index >= 0) SetItemData(index, marker);
}

uint16_t OwnerDrawFieldListBox::GetMarker(int index) const {
  return index < 0 ? kNoMarker : uint16_t(GetItemData(index));
}

// 0 for every marked field: this list does not tell one index from another, as that of the link diagram does.
uint16_t OwnerDrawFieldListBox::markerFor(VFieldListItem& item) const {
  // GetField is called with `create` left true, so looking for a marker can have a column's field
  // made.
  const RDFieldDefinition* field = item.GetField();
  if (!field || !field->IsDatabaseField()) return kNoMarker;
  const auto& column = static_cast<const RDDatabaseFieldDefinition&>(*field);
  if (!column.GetDatabaseDefinition()) return kNoMarker;
  const auto position =
      DBDefFindFieldIndexPosition(column.GetDatabaseDefinition()->GetOpenedDatabase(),
                                  column.GetFieldHandle(), DBWithoutIndexes::PlainFieldsAreKeys);
  // Only the first key counts: a field at key 1 of an index gets no marker.
  return position && position->key == 0 ? 0 : kNoMarker;
}

int OwnerDrawFieldListBox::InsertEntry(VFieldListItem& item, int index) {
  const int row = ItemListControl::InsertEntry(item, index);
  // The row number is known only after the insertion. An unmarked row must be given kNoMarker
  // explicitly, because 0 is a valid marker.
  SetMarker(markOnInsert_ ? markerFor(item) : kNoMarker, row);
  return row;
}

// ---- Refused fields

void OwnerDrawFieldListBox::SetEntryFilter(std::function<bool(RDFieldDefinition&)> accepts) {
  accepts_ = std::move(accepts);
  // The rows have to be drawn again for the new filter to show.
  Invalidate();
}

bool OwnerDrawFieldListBox::IsIndexGreyed(int index) {
  return index >= 0 && index < GetItems().GetSize() && IsItemGreyed(*GetItems()[index]);
}

bool OwnerDrawFieldListBox::IsItemGreyed(VFieldListItem& item) {
  if (!accepts_) return false;
  RDFieldDefinition* field = item.GetField();
  // A row without a field, such as a heading, is not greyed by any filter.
  return field && !accepts_(*field);
}

// ---- Drawing

intptr_t OwnerDrawFieldListBox::OnMessage(const Msg& m) {
  if (m.id == LB_SETTABSTOPS) {
    const auto* stops = reinterpret_cast<const int32_t*>(m.lParam);
    // The stops are copied because the sender's array need not outlive the message. The message
    // still goes on to the base class.
    tabStops_.assign(stops, stops + m.wParam);
  }
  return ItemListControl::OnMessage(m);
}

Color OwnerDrawFieldListBox::GetMarkerColor(uint16_t) const {
  return kGreen;
}

OwnerDrawFieldListBox::RowColors OwnerDrawFieldListBox::GetRowColors(bool selected) const {
  if (selected) return {GetSysColor(COLOR_HIGHLIGHT), GetSysColor(COLOR_HIGHLIGHTTEXT)};
  return {GetSysColor(COLOR_WINDOW), GetSysColor(COLOR_WINDOWTEXT)};
}

bool OwnerDrawFieldListBox::DrawItem(DRAWITEMSTRUCT& draw) {
  // Windows asks with item -1 when an empty list has the focus. There is nothing to draw then, but
  // the request counts as handled.
  if (draw.item < 0 || draw.item >= GetItems().GetSize()) return true;
  VFieldListItem& item = *GetItems()[draw.item];
  const bool selected = draw.state & ODS_SELECTED, greyed = IsEntryGreyed(draw.item);
  CDC& dc = *draw.dc;
  const RowColors colours = GetRowColors(selected);
  // Fonts, brushes and colours chosen from here on, also those of drawMarker, are undone by
  // RestoreDC.
  const int saved = dc.SaveDC();
  dc.FillSolidRect(draw.box, colours.ground);
  dc.SelectFont(GetFont());
  dc.SetBkOpaque(false);
  dc.SetTextColor(greyed ? GetSysColor(COLOR_GRAYTEXT) : colours.text);
  const bool indented = item.GetText().starts_with('\t');
  // The text stands up to 2 pixels below the top: a row of 16 with text of 13 leaves 3, cut to 2,
  // and a row lower than its text gives 0.
  const TEXTMETRIC text = dc.GetTextMetrics();
  // Without markers, the rows that the filter refuses also stand further left than the others.
  const Point at{draw.box.left + (greyed && !showMarkers_ ? 0 : kMarkerIndent),
                 draw.box.top + std::clamp(draw.box.height() - text.height, 0, kTextTop)};
  std::vector<int32_t> stops;  // pixels: a character is four dialog units wide
  // With characters 6 pixels wide on average, a stop at 32 units lies at 32 * 6 / 4 = 48 pixels.
  for (int units : tabStops_) stops.push_back(units * text.aveCharWidth / 4);
  // The field's name takes the place of the row's text, so the tab that indented that text is put
  // in front again. The stops count from at.x.
  dc.TabbedTextOut(at, (indented ? "\t" : "") + item.GetDisplayText(false), stops, at.x);
  if (selected) {
    // The null brush leaves only the outline, so the rectangle does not paint over the text.
    dc.SelectBrush({.style = BrushStyle::Null});
    dc.Rectangle(draw.box);
  }
  if (const uint16_t marker = GetMarker(draw.item); showMarkers_ && marker != kNoMarker)
    drawMarker(dc, draw.box, marker);
  dc.RestoreDC(saved);
  return true;
}

// A tag that points at the row's text.
void OwnerDrawFieldListBox::drawMarker(CDC& dc, const Rect& row, uint16_t marker) const {
  // In a row from 0 to 16 the tag reaches from 2 to 13 with its tip at height 8. The tip is 11
  // pixels from the left, just short of the text at kMarkerIndent. The caller must save and
  // restore the device context.
  const int middle = (row.top + row.bottom) / 2;
  dc.SelectBrush({.color = GetMarkerColor(marker)});
  dc.Polygon({{row.left + 2, row.top + 2},
              {row.left + 8, row.top + 2},
              {row.left + 11, middle},
              {row.left + 8, row.bottom - 3},
              {row.left + 2, row.bottom - 3}});
  dc.SelectFont(markerFont());
  dc.SetTextColor(GetSysColor(COLOR_WINDOWTEXT));
  // An index number is not written out; it reaches the drawing only through GetMarkerColor, which
  // a subclass can override.
  if (marker == kSeveralMarkers) dc.TextOut({row.left + 3, row.top + 3}, "#");
}

}  // namespace vr
