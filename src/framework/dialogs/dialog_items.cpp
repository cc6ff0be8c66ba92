/*
 * Gives plain controls their behaviour as control objects, and adds helpers for list and combo
 * boxes. Notifications that come back to a control pass through its OnChildNotify: a button may
 * keep a click from its dialog, while a scroll bar moves its thumb and then passes the message on.
 * SetupWindow applies the text limits.
 */
#include "framework/dialogs/dialog_items.h"

#include <algorithm>

#include "platform/window/picture.h"

namespace vr {

bool TDialogItem::OnChildNotify(const Msg& m, intptr_t& answer) {
  if (m.id == WM_COMMAND && m.code() == BN_CLICKED && OnClicked()) return true;
  return ControlObject::OnChildNotify(m, answer);
}

void TDialogComboBoxItem::SetupWindow() {
  // A size of 10 gives a limit of 9 characters. Sizes below 2 give 0, which an edit control takes
  // as no limit.
  LimitText(std::max(textSize_, 1) - 1);
}

// ---- combo boxes

void TDialogComboBox::SetupWindow() {
  LimitText(std::max(textSize_, 1) - 1);
  widest_ = 0;
}

int TDialogComboBox::ComboBoxAddStringWidened(std::string_view text) {
  int row = AddString(text);
  widenFor(text);
  return row;
}

int TDialogComboBox::ComboBoxInsertStringWidened(int index, std::string_view text) {
  int row = InsertString(index, text);
  widenFor(text);
  return row;
}

void TDialogComboBox::widenFor(std::string_view text) {
  // The width only grows until SetupWindow resets it; a shorter text leaves the extent as it is.
  widest_ = std::max(widest_, textWidthIn(*this, text));
  SetHorizontalExtent(widest_);
}

std::optional<std::string> ComboBoxGetSelText(CComboBox& combo) {
  int row = combo.GetCurSel();
  if (row < 0) return {};
  return combo.GetLBText(row);
}

void ComboBoxSetText(CComboBox& combo, std::string_view text) {
  combo.SetWindowText(text);
  combo.SetEditSel(0, -1);
}

// ---- lists

int ListBoxSelectItems(CListBox& list, std::span<const int> rows, bool select) {
  int done = 0;
  // For rows 2, 5, 9 it starts with 9. If 5 fails, 2 is not tried and the answer is 1.
  for (auto row = rows.rbegin(); row != rows.rend() && list.SetSel(*row, select) != LB_ERR; ++row) ++done;
  return done;
}

int ListBoxSelectAllItems(CListBox& list, bool select) {
  return list.SetSel(-1, select);  // -1: all rows
}

std::optional<std::string> ListBoxGetSelText(CListBox& list) {
  int row = list.GetCurSel();
  if (row < 0) return {};
  return list.GetText(row);
}

int ListBoxGetSelTextLength(CListBox& list) {
  return list.GetTextLen(list.GetCurSel());
}

int ListBoxGetSelCount(CListBox& list) {
  int count = list.GetSelCount();
  // A single-selection list answers LB_ERR to GetSelCount, so its current row decides between 0
  // and 1.
  return count != LB_ERR ? count : list.GetCurSel() >= 0;
}

// ---- scroll bars

void TDialogScrollBar::ScrollBarSetPos(int64_t position) {
  Range range = GetScrollRange();
  // The position is 64 bits wide, so that adding a step near the end of the int range cannot
  // overflow before it is limited. If the range were reversed, its minimum would win.
  SetScrollPos(int(std::max<int64_t>(range.min, std::min<int64_t>(position, range.max))));
}

void TDialogScrollBar::step(uint16_t code, int thumb) {
  switch (code) {
    case SB_LINEUP: return ScrollBarLineUp();
    case SB_LINEDOWN: return ScrollBarLineDown();
    case SB_PAGEUP: return ScrollBarPageUp();
    case SB_PAGEDOWN: return ScrollBarPageDown();
    case SB_THUMBPOSITION: return ScrollBarThumbPosition(thumb);
    case SB_THUMBTRACK: return ScrollBarThumbTrack(thumb);
    case SB_TOP: return ScrollBarToTop();
    case SB_BOTTOM: return ScrollBarToBottom();
  }
}

bool TDialogScrollBar::OnChildNotify(const Msg& m, intptr_t& answer) {
  // The low word holds the scroll code and the high word the thumb's position. Codes that step
  // does not list, such as SB_ENDSCROLL, move nothing.
  if (m.id == WM_HSCROLL || m.id == WM_VSCROLL) step(uint16_t(m.wParam), uint16_t(m.wParam >> 16));
  return ControlObject::OnChildNotify(m, answer);
}

}  // namespace vr
