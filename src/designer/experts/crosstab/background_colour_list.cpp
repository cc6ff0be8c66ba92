/*
 * Draws a list box whose rows carry a background colour and a key beside their text. The vector
 * entries_ runs parallel to the rows of the window: both grow in AddEntry and are emptied
 * together, so a row number serves as index into either. Painting reads the entries anew, so a
 * changed colour needs just a redraw of its row.
 */
#include "designer/experts/crosstab/background_colour_list.h"

#include "framework/app/message.h"
#include "framework/base/text.h"
#include "framework/controls/row_text.h"
#include "platform/draw/dc.h"
#include "platform/window/application.h"
#include "platform/window/message_box.h"
#include "report/formats/highlighting.h"
#include "text_ids.h"

namespace vr {

BackgroundColorEntry::BackgroundColorEntry(const std::string& dimension, int level)
    : BackgroundColorEntry(dimension + ", Level " + std::to_string(level - 1), kNoColour, {}) {
  key = name;
}

void VBackgroundColorListBox::AddEntry(BackgroundColorEntry entry) {
  // Comes before the move, which takes the name away. The list box must not sort, or rows and
  // entries would no longer match.
  AddString(entry.name);
  entries_.push_back(std::move(entry));
}

void VBackgroundColorListBox::DeleteAllEntries() {
  ResetContent();
  entries_.clear();
}

Color VBackgroundColorListBox::GetItemColor(int row) const {
  // entryAt casts the row to size_t, so -1 becomes a huge index and finds nothing.
  const BackgroundColorEntry* entry = entryAt(row);
  return entry ? entry->colour : kNoColour;
}

void VBackgroundColorListBox::SetItemColor(int row, Color colour) {
  if (!entryAt(row)) return;
  entries_[size_t(row)].colour = colour;
  InvalidateRect(GetItemRect(row));
}

std::string VBackgroundColorListBox::GetItemName(int row) const {
  const BackgroundColorEntry* entry = entryAt(row);
  return entry ? entry->name : "";
}

std::string VBackgroundColorListBox::GetItemKey(int row) const {
  const BackgroundColorEntry* entry = entryAt(row);
  return entry ? entry->key : "";
}

void VBackgroundColorListBox::SetItemKey(int row, std::string key) {
  if (entryAt(row)) entries_[size_t(row)].key = std::move(key);
}

int VBackgroundColorListBox::FindUsedName(const std::string& key, int except) {
  // Stops at the first match or one past the last entry. With the keys "A" and "b", "B" finds row
  // 1, or -1 if `except` is 1.
  int row = 0;
  while (entryAt(row) && (row == except || !equalInAnyCase(entryAt(row)->key, key))) ++row;
  if (!entryAt(row)) return -1;
  applicationMessageBox(QMFormatMessage(textId::nameUsed, key).value_or(""), MB_OK, this);
  return row;
}

static constexpr int32_t kTextMargin = 5, kSelectionMargin = 2;  // pixels

// A selected row still shows its colour around the selection.
bool VBackgroundColorListBox::MeasureItem(MEASUREITEMSTRUCT& item) {
  // Four pixels more: two above and two below the selection.
  item.height += 2 * kSelectionMargin;
  return true;
}

bool VBackgroundColorListBox::DrawItem(DRAWITEMSTRUCT& item) {
  CDC& dc = *item.dc;
  const bool selected = item.state & ODS_SELECTED;
  const Color colour = GetItemColor(item.item);
  const auto fillFramed = [&](const Rect& place, Color ground) {
    // The second fill is one pixel smaller on each side, which leaves the first one as a frame.
    dc.FillSolidRect(place, Color{});
    dc.FillSolidRect(place.inflated(-1, -1), ground);
  };
  if (colour == kNoColour)
    dc.FillSolidRect(item.box, GetSysColor(COLOR_WINDOW));
  else
    fillFramed(item.box, colour);
  // The selection starts two pixels in, of which the outer frame takes one, so a ring of one pixel
  // shows the row's own colour.
  if (selected)
    fillFramed(item.box.inflated(-kSelectionMargin, -kSelectionMargin), GetSysColor(COLOR_HIGHLIGHT));
  drawRowText(item, GetFont(), kTextMargin, GetItemName(item.item));
  return true;
}

intptr_t VBackgroundColorListBox::OnMessage(const Msg& m) {
  if (m.id == WM_DESTROY) entries_.clear();  // The rows go with the window.
  return QMToolTipListBox::OnMessage(m);
}

}  // namespace vr
