/*
 * Adds a selection of several items to a tree control that has a single caret. The item state
 * TVIS_SELECTED is the only record of what is selected, so the queries walk the visible items and
 * read it. Clicks lead to SelectMultiple, which asks the parent, sets the marks with the control's
 * own notices held back, and then reports the change. The walks do not enter closed branches, so
 * the marks below a branch are removed when it closes.
 */
#include "framework/controls/multi_select_tree.h"

#include <utility>

#include "framework/controls/tree_walk.h"
#include "platform/window/application.h"
#include "platform/window/notifications.h"

namespace vr {

bool CTreeCtrlEx::Create(uint32_t style, uint32_t exStyle, Rect place, CWnd* parent, uint16_t id,
                         bool multiSelect) {
  // Set first, because the window already receives messages while it is being created and
  // OnMessage reads this.
  multiSelect_ = multiSelect;
  return CreateEx(exStyle, windowClass(), {}, style, place, parent, id);
}

// ---- The selection

bool CTreeCtrlEx::isMarked(HTREEITEM item) const {
  return GetItemState(item, TVIS_SELECTED);
}

void CTreeCtrlEx::mark(HTREEITEM item, bool selected) {
  SetItemState(item, selected ? TVIS_SELECTED : 0, TVIS_SELECTED);
}

HTREEITEM CTreeCtrlEx::selectedFrom(HTREEITEM item) const {
  while (item && !isMarked(item)) item = GetNextVisibleItem(item);
  return item;
}

HTREEITEM CTreeCtrlEx::GetFirstSelectedItem() const {
  return selectedFrom(GetRootItem());
}

HTREEITEM CTreeCtrlEx::GetNextSelectedItem(HTREEITEM item) const {
  return selectedFrom(GetNextVisibleItem(item));
}

int CTreeCtrlEx::GetSelectedCount() const {
  int count = 0;
  for (HTREEITEM item = GetFirstSelectedItem(); item; item = GetNextSelectedItem(item)) ++count;
  return count;
}

void CTreeCtrlEx::ClearSelection(bool keepCaret) {
  if (!keepCaret) SelectItem(0);
  // No item equals 0, so the walk finds no end and takes the mark off each item it passes.
  markRange(0, 0);
}

bool CTreeCtrlEx::SelectItems(HTREEITEM from, HTREEITEM to) {
  // Both ends must be on the walk of markRange: if one were missing, the range would never close
  // and would run to the bottom. The caret moves first because SelectItem changes marks itself.
  if (!liesInOpenBranches(*this, from) || !liesInOpenBranches(*this, to) || !SelectItem(to)) return false;
  markRange(from, to);
  return true;
}

// All other items lose their marks.
void CTreeCtrlEx::markRange(HTREEITEM from, HTREEITEM to) {
  // Either end may come first. From D to B among A to E: B opens the range, C is inside, D closes
  // it, A and E lose their marks. With both ends the same, nothing is toggled, or all that follows
  // would be marked.
  bool inside = false;
  for (HTREEITEM item = GetRootItem(); item; item = GetNextVisibleItem(item)) {
    bool isEnd = item == from || item == to;
    mark(item, inside || isEnd);
    if (isEnd && from != to) inside = !inside;
  }
}

// Goes by children, not by visible items, so it also reaches what lies in closed branches further
// down. The branch itself keeps its mark.
void CTreeCtrlEx::unselectBelow(HTREEITEM branch) {
  for (HTREEITEM item = GetChildItem(branch); item; item = nextItemInDepth(*this, item, branch))
    mark(item, false);
}

// ---- Messages

intptr_t CTreeCtrlEx::OnMessage(const Msg& m) {
  // A toggle closes only a branch that is open, hence the test of the state. It must run before
  // the control handles the message.
  if (m.id == TVM_EXPAND && m.wParam != TVE_EXPAND && GetItemState(HTREEITEM(m.lParam), TVIS_EXPANDED))
    unselectBelow(HTREEITEM(m.lParam));  // What the program closes is not told by TVN_ITEMEXPANDING.
  if (!multiSelect_) return CTreeCtrl::OnMessage(m);

  const HWND window = handle();
  bool handled = false;
  switch (m.id) {
    case WM_LBUTTONDOWN: handled = OnLButtonDown(m.wParam, m.point()); break;
    case WM_LBUTTONUP: OnLButtonUp(m.wParam); break;
    case WM_MOUSEMOVE: OnMouseMove(m.wParam, m.point()); break;
    case WM_RBUTTONDOWN: OnRButtonDown(m.point()); break;
    case WM_KEYDOWN: handled = OnKeyDown(uint16_t(m.wParam)); break;
    case WM_SETFOCUS:
    // The focus changes the look of all marked items, not just the caret's, so the whole tree is
    // drawn again.
    case WM_KILLFOCUS: Invalidate(); [[fallthrough]];
    default: return CTreeCtrl::OnMessage(m);
  }
  // Whoever heard of a change may have destroyed the tree. All tests of `windowFrom(window)` ask for that.
  return handled || !windowFrom(window) ? 0 : CTreeCtrl::OnMessage(m);
}

bool CTreeCtrlEx::OnChildNotify(const Msg& m, intptr_t& answer) {
  if (m.id != WM_NOTIFY) return CTreeCtrl::OnChildNotify(m, answer);
  auto& notice = *reinterpret_cast<const NotifyHeader*>(m.lParam);
  if (notice.code == TVN_SELCHANGING || notice.code == TVN_SELCHANGED) {
    // While SelectMultiple moves the caret, the control's own notices end here; the parent gets
    // the pair that SelectMultiple sends.
    if (!passNotices_) return true;
    auto& change = static_cast<const NMTREEVIEW&>(notice);
    // OnKeyDown has noted in plainKey_ that neither Shift nor Ctrl was down. The control has moved
    // its caret by now, and the other marks are dropped.
    if (notice.code == TVN_SELCHANGED && change.action == TVC_BYKEYBOARD && plainKey_)
      markRange(change.newItem.item, change.newItem.item);
  }
  return OnTreeNotify(notice, answer);
}

bool CTreeCtrlEx::OnTreeNotify(const NotifyHeader& notice, intptr_t&) {
  if (notice.code != TVN_ITEMEXPANDING) return false;
  auto& change = static_cast<const NMTREEVIEW&>(notice);
  if (change.action == TVE_COLLAPSE) unselectBelow(change.newItem.item);
  return false;
}

TVITEM CTreeCtrlEx::describe(HTREEITEM item) const {
  TVITEM described{.mask = TVIF_HANDLE | TVIF_STATE | TVIF_PARAM, .item = item, .stateMask = ~0u};
  // For an item that cannot be read, the description has a null handle, which the callers test.
  return GetItem(described) ? described : TVITEM{};
}

// ---- The mouse

HTREEITEM CTreeCtrlEx::itemAt(Point at) const {
  uint32_t part = 0;
  HTREEITEM item = HitTest(at, &part);
  return part & TVHT_ONITEM ? item : 0;
}

bool CTreeCtrlEx::OnLButtonDown(uintptr_t keys, Point at) {
  uint32_t part = 0;
  HTREEITEM item = HitTest(at, &part);
  // A press on the label of the only selected item may start editing, so it is left to the
  // control, as is one beside an item or on its expand button.
  const bool isOnlySelected = item == GetSelectedItem() && isMarked(item) && GetSelectedCount() == 1;
  bool beginsEditing = !(keys & (MK_SHIFT | MK_CONTROL)) && GetStyle() & TVS_EDITLABELS &&
                       part & TVHT_ONITEMLABEL && isOnlySelected;
  if (beginsEditing || !(part & TVHT_ONITEM)) return false;
  // The control does not get to see this press, so the focus has to be set here.
  SetFocus();
  pressed_ = item;
  pressPoint_ = at;
  // On a marked item the selection waits for the release, so that a drag can take all marked items
  // along.
  selectionPending_ = isMarked(item);
  if (!selectionPending_) SelectMultiple(item, keys);
  return true;
}

void CTreeCtrlEx::OnLButtonUp(uintptr_t keys) {
  // Both members are cleared before SelectMultiple, since the parent may destroy the tree while it
  // is being told.
  HTREEITEM item = std::exchange(pressed_, 0);
  if (std::exchange(selectionPending_, false)) SelectMultiple(item, keys);
}

void CTreeCtrlEx::OnMouseMove(uintptr_t keys, Point at) {
  if (!(keys & MK_LBUTTON)) pressed_ = 0;  // The release went to another window.
  Point way = at - pressPoint_;
  if (!pressed_ ||
      (std::abs(way.x) <= GetSystemMetrics(SM_CXDRAG) && std::abs(way.y) <= GetSystemMetrics(SM_CYDRAG)))
    return;
  // A drag uses up the press: the release will no longer reduce the selection, and clearing
  // pressed_ gives one notice for each press.
  selectionPending_ = false;
  NMTREEVIEW drag{{}, 0, {}, describe(std::exchange(pressed_, 0)), at};
  if (drag.newItem.item) NotifyParent(*this, drag, TVN_BEGINDRAG);
}

// A context menu is about the item under the mouse, or about a larger selection.
void CTreeCtrlEx::OnRButtonDown(Point at) {
  HTREEITEM item = itemAt(at);
  if (!item || GetSelectedCount() > 1) return;
  const HWND window = handle();
  HTREEITEM only = GetFirstSelectedItem();  // After a click with Ctrl the caret may be elsewhere.
  // SelectItem takes the mark from the old caret, which need not be the marked item, so that one
  // is unmarked by hand. If the parent refuses the change, it gets its mark back.
  if (only != item) mark(only, false);
  if (!SelectItem(item) && windowFrom(window)) mark(only, true);
}

void CTreeCtrlEx::SelectMultiple(HTREEITEM item, uintptr_t keys) {
  const HWND window = handle();
  NMTREEVIEW change{{}, TVC_UNKNOWN, describe(GetSelectedItem()), describe(item), {}};
  // A nonzero answer from the parent refuses the change before a mark has been touched.
  if (!change.newItem.item || NotifyParent(*this, change, TVN_SELCHANGING) || !windowFrom(window)) return;

  // The anchor's branch may have been closed since; SelectItems would then refuse the range.
  if (!liesInOpenBranches(*this, anchor_)) anchor_ = 0;
  passNotices_ = false;
  if (keys & MK_SHIFT) {
    // The anchor stays put for later clicks with Shift: with B as anchor, a click on D selects B
    // to D, and one on A then selects A to B.
    if (!anchor_) anchor_ = GetSelectedItem() ? GetSelectedItem() : item;
    SelectItems(anchor_, item);
  } else if (keys & MK_CONTROL) {
    toggle(item);
    if (!anchor_) anchor_ = item;
  } else {
    SelectItems(item, item);
    anchor_ = item;
  }
  passNotices_ = true;
  // Described again, because the item's state is no longer what it was at the first notice.
  change.newItem = describe(item);
  NotifyParent(*this, change, TVN_SELCHANGED);
}

void CTreeCtrlEx::toggle(HTREEITEM item) {
  HTREEITEM caret = GetSelectedItem();
  // Both states are read before SelectItem, which unmarks the old caret and marks the new one. If
  // caret and item are the same, the last line decides, so the order of the two marks matters.
  bool wasSelected = isMarked(item), caretWasSelected = isMarked(caret);
  SelectItem(item);
  mark(caret, caretWasSelected);
  mark(item, !wasSelected);
}

// ---- The keys

bool CTreeCtrlEx::OnKeyDown(uint16_t key) {
  const bool hasControl = GetKeyState(VK_CONTROL) < 0, isArrow = key == VK_UP || key == VK_DOWN;
  plainKey_ = !hasControl && GetKeyState(VK_SHIFT) >= 0;
  HTREEITEM caret = GetSelectedItem();
  HTREEITEM next = key == VK_UP || key == VK_HOME ? GetPrevVisibleItem(caret) : GetNextVisibleItem(caret);
  // At an end of the tree the caret stays, so that no notification comes; its item becomes the only one here.
  if (plainKey_ && !next && (isArrow || key == VK_HOME || key == VK_END)) markRange(caret, caret);
  // What goes on from here is an arrow with Shift and without Ctrl; the control handles all other
  // keys.
  if (plainKey_ || hasControl || !isArrow) return false;
  const HWND window = handle();
  if (next) extendTo(next);
  // The control does not see this key, so its usual notice is sent from here.
  NMTVKEYDOWN notice{{}, key};
  if (windowFrom(window)) NotifyParent(*this, notice, TVN_KEYDOWN);
  return true;
}

// A step onto a selected item takes back the one that it leaves.
void CTreeCtrlEx::extendTo(HTREEITEM next) {
  const HWND window = handle();
  HTREEITEM caret = GetSelectedItem();
  // Must be read before SelectItem, which marks the item. With B to D selected and the caret on D,
  // a step up finds C marked, so D stays unmarked and B to C remain.
  bool grows = !isMarked(next);
  if (!SelectItem(next) || !windowFrom(window)) return;
  EnsureVisible(next);
  // SelectItem has taken the mark from the old caret; a growing selection gives it back.
  if (grows) mark(caret, true);
}

}  // namespace vr
