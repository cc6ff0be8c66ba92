// Field items that are dragged between the lists of a dialog page, and from its trees into the lists.
//
//   DragManagerTree available_{filler_};
//   DragManagerListBox chosen_{this, kChosen, items_, {.allowsReorder = true}};
//
//   case DM_ITEM_DROPPED: add(droppedItem(m)); return 0;
//
// The control in which a drag begins has the mouse until it ends. The list under the pointer selects the row
// behind which the items would go. When the button is released it tells its owner by the DM_ messages
// (framework/dialogs/private_messages.h) what was dropped, moved or removed, and the owner changes its model
// and its rows: a new row belongs behind the list's current one, at the front when there is none. Items
// belong to the list or tree from which they come; an owner copies what it keeps.
//
// From another list a drag moves the items when that list says so, and copies them while Ctrl is held.
#pragma once
#include "designer/dragging/drag_drop_tree.h"
#include "designer/fields/field_list_box.h"

namespace vr {

class DragManagerListBox;

inline VFieldListItem& droppedItem(const Msg& m) {
  return *reinterpret_cast<VFieldListItem*>(m.lParam);
}
inline const QMPtrArray<VFieldListItem>& droppedItems(const Msg& m) {
  return *reinterpret_cast<const QMPtrArray<VFieldListItem>*>(m.lParam);
}

// The side of a drag where it began.
class ItemDrag {
 public:
  explicit ItemDrag(CWnd& source);

  void Begin(QMPtrArray<VFieldListItem>);  // nothing happens without items
  explicit operator bool() const { return bool(tracker_); }
  std::optional<intptr_t> Handle(const Msg&);

  const QMPtrArray<VFieldListItem>& GetItems() const { return items_; }
  DragManagerListBox* GetSourceList() const;  // null: it comes from a tree
  bool Copies() const;                        // as long as Ctrl is held, and always from a tree

 private:
  void moveTo(Point);
  void drop(Point);
  DragManagerListBox* findReceiver(Point onScreen) const;
  void setReceiver(DragManagerListBox*);

  CWnd& source_;
  QMPtrArray<VFieldListItem> items_;
  HWND receiver_ = 0;
  DragTracker tracker_;
};

class DragManagerListBox : public OwnerDrawFieldListBox {
 public:
  struct Options {
    bool allowsReorder = false;  // Rows can be dragged within the list.
    bool multiColumn = false;
  };
  DragManagerListBox(CWnd* owner, uint16_t id, FieldItems& items, Options options, uint32_t flags = 0);
  ~DragManagerListBox() override;

  // Whether a row that was moved into another list leaves this one.
  virtual void SetRemovesMovedItems(bool removes) { removesMovedItems_ = removes; }
  virtual bool RemovesMovedItems() const { return removesMovedItems_; }
  virtual bool CanMoveItems() const { return true; }  // False: a drag from here always copies.
  virtual bool AllowsReorder() const { return options_.allowsReorder; }
  // Asked before the Delete key removes a row.
  void SetDeleteFilter(std::function<bool(VFieldListItem&)> mayDelete) { mayDelete_ = std::move(mayDelete); }

  // ---- Rows with their items
  void InsertItem(std::unique_ptr<VFieldListItem>, int index);        // -1: at the end
  std::unique_ptr<VFieldListItem> RemoveItem(const VFieldListItem&);  // null: it is not there

  // ---- The side of a drag where it ends. The points are on the screen.
  // A drag stays with its list within 8 pixels above and below it, where the list scrolls.
  bool KeepsDrag(Point) const;
  void MarkDrop(Point);
  void LeaveDrag();  // The list has its former selection again.
  void TakeDrop(const ItemDrag&);

 protected:
  // ---- What the owner is told, by the DM_ messages. Nothing overrides these functions.
  virtual void NotifyItemDropped(VFieldListItem&);
  virtual void NotifyItemMoved(VFieldListItem&);
  virtual void NotifyItemRemoving(const CWnd& from, VFieldListItem&);
  virtual void NotifyItemRemoved(const CWnd& from, VFieldListItem&);
  virtual void NotifyItemsDropped(const QMPtrArray<VFieldListItem>&);
  virtual void OnIdleTick();  // each second without input
  virtual void OnActivity();  // a key or the mouse, outside a drag

  bool IsDragDistance(Point way) const override { return isDragDistance({}, way); }
  void OnBeginDrag() override;
  intptr_t OnMessage(const Msg&) override;

 private:
  intptr_t tellOwner(uint32_t message, const CWnd& list, const void* what);
  void dropSingle(const ItemDrag&);
  void moveWithin(VFieldListItem&);
  void OnDeleteKey();

  const Options options_;
  bool removesMovedItems_ = false;
  std::function<bool(VFieldListItem&)> mayDelete_;
  std::optional<std::vector<int>> formerSelection_;  // while a drag marks a row
  ItemDrag drag_;
};

// A tree from which items can be dragged, but that takes none. It always copies. Of the selected nodes,
// headings and tables stay behind (IsSelectable).
class DragManagerTree : public VSimpleTree {
 public:
  explicit DragManagerTree(VSimpleTreeOwner& owner) : VSimpleTree(owner), drag_(*this) {}

 protected:
  void OnBeginDrag(HTREEITEM) override;
  intptr_t OnMessage(const Msg&) override;

 private:
  ItemDrag drag_;
};

}  // namespace vr
