// The tree of the designer's dialogs. What happens in it goes to a hook, and from there to the parent as one
// of the QM_TREE_ messages (dialogs/private_messages.h):
//
//   case QM_TREE_EXPANDING: fillBranch(HTREEITEM(m.lParam)); return 0;
//
// Each item has one picture, which may be a check mark. The pictures are numbered from 1.
#pragma once
#include <optional>

#include "framework/controls/multi_select_tree.h"
#include "framework/controls/tree_walk.h"

namespace vr {

class CMenu;

class QMTreeCtrl : public CTreeCtrlEx {
 public:
  bool notifyOwner = true;     // False silences the messages, and their answers count as 0.
  bool acceptFocus = true;     // False hands the focus on to the frame around the tree.
  bool interactive = true;     // False: presses and the keys that move only call OnLockedInput.
  bool checksInImage = false;  // The picture is the item's image, not its state image. Set it before filling.

  using CWnd::Create;
  bool Create(uint32_t style, Rect, CWnd* parent, uint16_t id, bool multiSelect = false);
  bool CreateEx(uint32_t exStyle, uint32_t style, Rect, CWnd* parent, uint16_t id, bool multiSelect = false);

  // ---- Filling
  static constexpr int kNoCheck = -1;
  // `check` is the number of the item's picture. Without a parent the item stands at the top level, without
  // `after` at the end. An item that has children can be opened before they are inserted. 0: the parent is
  // gone.
  HTREEITEM InsertItem(std::string_view text, HTREEITEM parent, HTREEITEM after, int check, bool hasChildren,
                       uintptr_t data);
  HTREEITEM InsertRootItem(std::string_view text, int check = kNoCheck, bool hasChildren = false,
                           uintptr_t data = 0);
  HTREEITEM InsertChildItem(HTREEITEM parent, std::string_view text, int check = kNoCheck,
                            bool hasChildren = false, uintptr_t data = 0);
  bool DeleteAllItems();  // The owner hears nothing of it.
  int GetItemCheck(HTREEITEM) const;
  bool SetItemCheck(HTREEITEM, int check);
  // Adds the pictures of 16 x 16 pixels that lie side by side in the bitmap; white is transparent. Answers
  // the number of the first, or without a bitmap the number that the next will get.
  int SetImageListFromBitmap(const Bitmap*);

  // ---- Asking
  bool ItemHasChildren(HTREEITEM item) const { return item && GetChildItem(item); }
  // Whether the item is said to have children, and none is inserted yet.
  bool NeedsChildren(HTREEITEM) const;
  int GetChildCount(HTREEITEM item) const { return countChildren(*this, item); }
  bool IsItemSelected(HTREEITEM item) const { return GetItemState(item, TVIS_SELECTED); }
  bool IsItemExpanded(HTREEITEM item) const { return GetItemState(item, TVIS_EXPANDED); }
  bool IsItemVisible(HTREEITEM) const;  // in open branches, and scrolled into sight
  virtual HTREEITEM HitTest(Point at, uint32_t* flags = nullptr) const {
    return CTreeCtrl::HitTest(at, flags);
  }
  // All items are numbered from 0, depth first, in open and closed branches. -1 and 0 stand for none.
  int GetItemIndex(HTREEITEM item) const { return indexes_.positionOf(item); }
  HTREEITEM GetItemAtIndex(int index) const { return indexes_.itemAt(index); }
  // The first item, depth first, whose text begins with the one that is sought, or contains it. Case and the
  // item's leading blanks do not count. Branches that need children are asked for them on the way. 0: none.
  HTREEITEM FindItemByText(std::string_view sought, bool contains);
  HTREEITEM FindItemInBranch(HTREEITEM branch, std::string_view sought, bool contains);  // with the branch
  // The next one behind an item; behind the last one it goes on with the first, so the item itself comes
  // last.
  HTREEITEM FindItemAfter(HTREEITEM item, std::string_view sought, bool contains);

  // ---- Selecting and opening
  bool SelectItem(HTREEITEM item, bool select = true) { return CTreeCtrl::SelectItem(select ? item : 0); }
  // Selects the item's next sibling, else the first child of its parent's next sibling, else nothing.
  void SelectNextItem(HTREEITEM);
  bool Expand(HTREEITEM item, bool expand) {
    return CTreeCtrl::Expand(item, expand ? TVE_EXPAND : TVE_COLLAPSE);
  }
  bool Expand(HTREEITEM, uint32_t action) = delete;  // TVE_COLLAPSE would count as true.
  struct BranchChange {
    bool recursive = false;  // Everything below the item is opened, whatever becomes of the item itself.
    bool expand = true;
  };
  void ExpandBranch(HTREEITEM, BranchChange);  // only branches whose children are there

  bool PreTranslateMessage(const Msg&) override;

 protected:
  // ---- Hooks. All but OnItemClick and OnLockedInput tell the owner.
  virtual bool OnItemExpanding(HTREEITEM, bool expanding);  // True prevents it.
  virtual void OnItemExpanded(HTREEITEM, bool expanded);
  virtual bool OnSelChanging(HTREEITEM from, HTREEITEM to);  // True prevents it.
  virtual void OnSelChanged(HTREEITEM from, HTREEITEM to);
  virtual bool OnBeginLabelEdit(HTREEITEM);  // True cancels it.
  // True accepts the text. There is none when the user gave up.
  virtual bool OnEndLabelEdit(HTREEITEM, std::optional<std::string_view> text);
  // With multiple selection a press on an item only selects, and is no such click.
  virtual void OnItemClick(HTREEITEM, uint32_t hitFlags) {}
  virtual void OnItemRClick(HTREEITEM);  // 0: over no item
  virtual void OnItemDblClick(HTREEITEM);
  virtual void OnBeginDrag(HTREEITEM);
  virtual void OnLockedInput() {}
  virtual void UpdateMenu(CMenu&);  // asks the tree and the windows around it about each command

  intptr_t OnMessage(const Msg&) override;
  bool OnTreeNotify(const NotifyHeader&, intptr_t& answer) override;

 private:
  bool askHook(const NotifyHeader&);
  void OnClick(Point);
  HTREEITEM itemUnder(Point) const;
  void passFocusOn();
  bool askOwner(uint32_t message, HTREEITEM);
  void postToOwner(uint32_t message, HTREEITEM);

  CImageList images_;
  mutable ItemPositions indexes_{*this, ItemPositions::Order::AllInDepth};
};

}  // namespace vr
