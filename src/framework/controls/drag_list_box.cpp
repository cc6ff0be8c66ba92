#include "framework/controls/drag_list_box.h"

#include <algorithm>
#include <utility>

#include "platform/window/application.h"
#include "platform/window/notifications.h"

namespace vr {

// Page Up and Page Down move by kRowsOfAPage, however many rows the list shows.
static constexpr int kListDragPixels = 4, kRowsOfAPage = 5;

// Where Home, End, Page Up and Page Down lead from a row.
static int rowAfterJump(uint16_t key, int from, int last) {
  switch (key) {
    case VK_HOME: return 0;
    case VK_END: return last;
    default: return std::clamp(from + (key == VK_PRIOR ? -kRowsOfAPage : kRowsOfAPage), 0, last);
  }
}

intptr_t QMDragListBox::OnMessage(const Msg& m) {
  switch (m.id) {
    case WM_LBUTTONDOWN: OnLButtonDown(m.wParam, m.point()); return 0;
    case WM_LBUTTONUP: OnLButtonUp(m.wParam, m.point()); return 0;
    case WM_LBUTTONDBLCLK:  // The plain list has not seen the first press, and would take this for one.
      if (ItemFromPoint(m.point()) >= 0) NotifyParent(*this, LBN_DBLCLK);
      return 0;
    case WM_MOUSEMOVE: OnMouseMove(m.wParam, m.point()); return 0;
    case WM_CAPTURECHANGED: tracking_ = false; break;
    case WM_KEYDOWN:
      if (OnKeyDown(uint16_t(m.wParam))) return 0;
      break;
  }
  return QMExtentListBox::OnMessage(m);
}

// ---- The mouse

int QMDragListBox::ItemFromPoint(Point at) const {
  int height = GetItemHeight();
  if (height <= 0 || at.y < 0) return -1;
  int row = GetTopIndex() + at.y / height;
  return row < GetCount() ? row : -1;
}

void QMDragListBox::OnLButtonDown(uintptr_t keys, Point at) {
  int row = ItemFromPoint(at);
  if (row < 0) return;
  SetCapture();
  pressPoint_ = at;
  tracking_ = true;
  pressOnSelected_ = GetSel(row);
  if (!pressOnSelected_) OnItemPress(row, keys, at);
}

bool QMDragListBox::IsDragDistance(Point way) const {
  return std::max(std::abs(way.x), std::abs(way.y)) >= kListDragPixels;
}

void QMDragListBox::OnMouseMove(uintptr_t, Point at) {
  if (!tracking_ || !IsDragDistance(at - pressPoint_)) return;
  stopTracking();
  OnBeginDrag();
}

void QMDragListBox::OnLButtonUp(uintptr_t keys, Point at) {
  if (!tracking_) return;
  stopTracking();
  int row = ItemFromPoint(at);
  if (std::exchange(pressOnSelected_, false) && row >= 0) OnItemPress(row, keys, at);
}

void QMDragListBox::stopTracking() {
  tracking_ = false;
  if (GetCapture() == this) ReleaseCapture();
}

void QMDragListBox::OnItemPress(int index, uintptr_t keys, Point) {
  if (!selectsSeveral()) {
    SetCurSel(index);
  } else if (keys & MK_CONTROL) {
    SetSel(index, !GetSel(index));
  } else if (keys & MK_SHIFT) {
    selectOnly(std::min(anchor_, index), std::max(anchor_, index));
    SetCaretIndex(index);
  } else {
    selectOnly(index, index);
    moveAnchor(index);
  }
  NotifyParent(*this, LBN_SELCHANGE);
}

// ---- The keys

bool QMDragListBox::OnKeyDown(uint16_t key) {
  bool extends = selectsSeveral() && GetKeyState(VK_SHIFT) < 0;
  bool sideways = key == VK_LEFT || key == VK_RIGHT;
  // Page Up, Page Down, End, Home and the arrows have the codes from VK_PRIOR to VK_DOWN.
  if (key < VK_PRIOR || key > VK_DOWN || (sideways && !extends) || !GetCount()) return false;
  if (extends) {
    if (!extendSelection(key)) return true;
  } else if (selectsSeveral()) {
    moveSelection(key);
  } else {
    moveSingleSelection(key);
  }
  NotifyParent(*this, LBN_SELCHANGE);
  return true;
}

void QMDragListBox::moveSingleSelection(uint16_t key) {
  int row = GetCurSel(), last = GetCount() - 1;
  switch (key) {
    case VK_UP: SetCurSel(row > 0 ? row - 1 : last); break;
    case VK_DOWN: SetCurSel(row < last ? row + 1 : 0); break;
    default: SetCurSel(rowAfterJump(key, row, last));
  }
}

// After a click with Shift the anchor is where the range begins, and the caret where it ends. Arrows go on
// from the caret, and the other keys from the anchor.
void QMDragListBox::moveSelection(uint16_t key) {
  int last = GetCount() - 1;
  int row = key == VK_UP || key == VK_DOWN ? std::clamp(GetCaretIndex() + (key == VK_UP ? -1 : 1), 0, last)
                                           : rowAfterJump(key, anchor_, last);
  selectOnly(row, row);
  moveAnchor(row);
}

// Page Up and Page Down add the rows on the way to the selection, Home and End select only those. Answers
// whether the parent is to hear of it.
bool QMDragListBox::extendSelection(uint16_t key) {
  if (key == VK_UP || key == VK_LEFT) return extendByOne(-1);
  if (key == VK_DOWN || key == VK_RIGHT) return extendByOne(1);
  int caret = GetCaretIndex(), goal = rowAfterJump(key, caret, GetCount() - 1);
  int first = std::min(caret, goal), last = std::max(caret, goal);
  if (key == VK_PRIOR || key == VK_NEXT) {
    SendMessage(LB_SELITEMRANGEEX, uintptr_t(first), last);
    moveAnchor(goal);
  } else if (goal != caret) {
    selectOnly(first, last);
  }
  return true;
}

// A step onto a selected row takes back the row that it leaves.
bool QMDragListBox::extendByOne(int step) {
  int caret = GetCaretIndex(), next = caret + step;
  bool wasSelected = GetSel(caret);
  SetSel(caret);
  if (next < 0 || next >= GetCount()) return !wasSelected;
  if (GetSel(next))
    SetSel(caret, false);
  else
    SetSel(next);
  moveAnchor(next);
  return true;
}

// ---- The selection

bool QMDragListBox::selectsSeveral() const {
  return GetStyle() & (LBS_MULTIPLESEL | LBS_EXTENDEDSEL);
}

void QMDragListBox::selectOnly(int first, int last) {
  SetSel(-1, false);  // all rows
  SendMessage(LB_SELITEMRANGEEX, uintptr_t(first), last);
}

void QMDragListBox::moveAnchor(int row) {
  anchor_ = row;
  SetCaretIndex(row);
}

}  // namespace vr
