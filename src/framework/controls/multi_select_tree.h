// A tree in which the user selects several items: with Ctrl and Shift, by the mouse and by Up and Down. Each
// has TVIS_SELECTED, and the tree's caret is the one with the focus. Only items in open branches are
// selected.
//
// A click asks TVN_SELCHANGING once, and tells TVN_SELCHANGED once, when the selection is settled. A press on
// a selected item waits for the release, since it may begin a drag of the whole selection.
#pragma once
#include "platform/window/tree.h"

namespace vr {

class CTreeCtrlEx : public CTreeCtrl {
 public:
  using CTreeCtrl::Create;
  bool Create(uint32_t style, uint32_t exStyle, Rect, CWnd* parent, uint16_t id, bool multiSelect);
  void EnableMultiSelect() { multiSelect_ = true; }  // Until then it is a plain tree.

  int GetSelectedCount() const;
  HTREEITEM GetFirstSelectedItem() const;  // 0: none
  HTREEITEM GetNextSelectedItem(HTREEITEM) const;
  void ClearSelection(bool keepCaret = false);
  // Selects just the items from one to the other, in either direction, and puts the caret on `to`. False, and
  // nothing changes: one of them is gone or in a closed branch, or the parent refuses.
  bool SelectItems(HTREEITEM from, HTREEITEM to);

 protected:
  intptr_t OnMessage(const Msg&) override;
  // Hands the tree's notifications to OnTreeNotify, but not those of the single steps in which it changes the
  // selection.
  bool OnChildNotify(const Msg&, intptr_t& answer) final;
  virtual bool OnTreeNotify(const NotifyHeader&, intptr_t& answer);  // True: the parent does not hear of it.

 private:
  bool OnLButtonDown(uintptr_t keys, Point);
  void OnLButtonUp(uintptr_t keys);
  void OnMouseMove(uintptr_t keys, Point);
  void OnRButtonDown(Point);
  bool OnKeyDown(uint16_t key);
  void SelectMultiple(HTREEITEM, uintptr_t keys);
  void toggle(HTREEITEM);
  void extendTo(HTREEITEM);
  void markRange(HTREEITEM from, HTREEITEM to);
  void unselectBelow(HTREEITEM);
  void mark(HTREEITEM, bool selected);
  bool isMarked(HTREEITEM) const;
  HTREEITEM selectedFrom(HTREEITEM) const;
  HTREEITEM itemAt(Point) const;
  TVITEM describe(HTREEITEM) const;

  bool multiSelect_ = false;
  bool selectionPending_ = false;  // The pressed item was selected already.
  bool passNotices_ = true;        // False while a change of the selection is made step by step.
  bool plainKey_ = false;  // The last key had no Ctrl or Shift: the item that it leads to is the only one.
  Point pressPoint_;
  HTREEITEM pressed_ = 0;
  HTREEITEM anchor_ = 0;  // where the range of a Shift click begins
};

}  // namespace vr
