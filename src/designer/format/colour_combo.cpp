/*
 * Draws and manages a list of colours in which a row's item data is its colour. Selecting a colour
 * looks for its row and otherwise stores the colour in the "Custom" row, so any colour can be
 * shown when that row exists. When the user picks that row, a colour dialog opens, and chosen_
 * tells which row to go back to if it is cancelled. SetCurSel and the handling of a new choice
 * both keep chosen_ in step with the list.
 */
#include "designer/format/colour_combo.h"

#include "framework/app/message.h"
#include "framework/dialogs/dialog_helpers.h"
#include "platform/draw/dc.h"
#include "platform/window/application.h"
#include "report/formats/highlighting.h"
#include "text_ids.h"

namespace vr {
namespace {

struct StandardColour {
  Color colour;
  uint16_t name;
};
// "Custom" begins as white and stands after the real white. FindColor answers the first match, so
// white selects the named row.
constexpr StandardColour kStandardColours[] = {{Color(0x000000), 16978},
                                               {Color(0x000080), 16979},
                                               {Color(0x008000), 16990},
                                               {Color(0x008080), 16991},
                                               {Color(0x800000), 16992},
                                               {Color(0x800080), 16993},
                                               {Color(0x808000), 16994},
                                               {Color(0x808080), 16995},
                                               {Color(0xC0C0C0), 16996},
                                               {Color(0x0000FF), 16997},
                                               {Color(0x00FF00), 16998},
                                               {Color(0x00FFFF), 16999},
                                               {Color(0xFF0000), 17000},
                                               {Color(0xFF00FF), 17001},
                                               {Color(0xFFFF00), 17002},
                                               {Color(0xFFFFFF), 17003},
                                               {Color(0xFFFFFF), textId::customColor}};

constexpr int32_t kLeastRowHeight = 16;

// Colours from files may say in their high byte how a palette is to be used.
constexpr Color plain(Color colour) {
  // For example, 0x020000FF is drawn as 0x0000FF.
  return Color(uint32_t(colour) & 0xFFFFFF);
}

}  // namespace

void VColorComboBox::AddStandardColors() {
  for (const StandardColour& one : kStandardColours) AddColor(one.colour, resourceText(one.name));
}

int VColorComboBox::AddColor(Color colour, std::string_view name) {
  const int row = AddString(name);
  SetItemData(row, uintptr_t(colour));
  return row;
}

int VColorComboBox::FindColor(Color colour) const {
  // The colours are compared as stored, without plain(), so a high byte counts here too.
  for (int row = 0; row < GetCount(); ++row)
    if (Color(GetItemData(row)) == colour) return row;
  return -1;
}

int VColorComboBox::customRow() const {
  // The row is found by its text, so it may stand anywhere among rows that AddColor has added. The
  // answer is negative if the list has no such row.
  return FindString(-1, resourceText(textId::customColor));
}

void VColorComboBox::SelectColor(Color colour) {
  int row = FindColor(colour);
  if (row < 0) {
    row = customRow();
    // There is one such row, so a second unlisted colour replaces the first.
    if (row >= 0) SetItemData(row, uintptr_t(colour));
  }
  SetCurSel(std::max(row, 0));
  Invalidate();
}

void VColorComboBox::SetCurSel(int row) {
  QMToolTipComboBox::SetCurSel(row);
  chosen_ = row;
}

Color VColorComboBox::GetColor() const {
  const int row = GetCurSel();
  return row < 0 ? kNoColour : Color(GetItemData(row));
}

bool VColorComboBox::OnChildNotify(const Msg& m, intptr_t& answer) {
  if (m.id == WM_COMMAND && m.code() == CBN_SELCHANGE) {
    // The list has already moved to the new row here, while chosen_ still holds the former one. If
    // there was none, a cancelled "Custom" stays selected with the colour it had.
    const bool isCustom = GetCurSel() >= 0 && GetCurSel() == customRow();
    if (isCustom && !askForCustomColour() && chosen_ >= 0) SetCurSel(chosen_);
    chosen_ = GetCurSel();
  }
  return QMToolTipComboBox::OnChildNotify(m, answer);
}

bool VColorComboBox::askForCustomColour() {
  const int row = GetCurSel();
  QMColourDialog dialog(GetColor(), 0, this);
  if (dialog.DoModal() != IDOK) return false;
  SetItemData(row, uintptr_t(dialog.GetColor()));
  Invalidate();
  return true;
}

bool VColorComboBox::MeasureItem(MEASUREITEMSTRUCT& item) {
  item.height = std::max(item.height, kLeastRowHeight);
  return true;
}

bool VColorComboBox::DrawItem(DRAWITEMSTRUCT& item) {
  CDC& dc = *item.dc;
  const bool selected = item.state & ODS_SELECTED;
  dc.FillSolidRect(item.box, GetSysColor(selected ? COLOR_HIGHLIGHT : COLOR_WINDOW));
  // A negative number means that there is no row to draw, as when nothing is selected. The
  // background has to be painted even then.
  if (item.item < 0) return true;

  const Color colour = Color(item.data);
  // The swatch is 18 wide, from 2 to 20: a filled frame with the colour laid one pixel inside it.
  // The name starts at 24, which leaves a gap of 4.
  const Rect swatch{item.box.left + 2, item.box.top + 2, item.box.left + 20, item.box.bottom - 2};
  dc.FillSolidRect(swatch, Color{});
  dc.FillSolidRect({swatch.left + 1, swatch.top + 1, swatch.right - 1, swatch.bottom - 1},
                   colour == kNoColour ? GetSysColor(COLOR_WINDOW) : plain(colour));

  dc.SelectFont(GetFont());
  // Otherwise the text would paint its own background over the highlight.
  dc.SetBkOpaque(false);
  dc.SetTextColor(GetSysColor(selected ? COLOR_HIGHLIGHTTEXT : COLOR_WINDOWTEXT));
  Rect name = item.box;
  name.left += 24;
  dc.DrawText(GetLBText(item.item), name, DT_SINGLELINE | DT_VCENTER | DT_NOPREFIX);
  return true;
}

}  // namespace vr
