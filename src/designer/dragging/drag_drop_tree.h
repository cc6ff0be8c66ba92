// A tree of fields that are dragged onto any window that takes them. The window answers QM_QUERY_DROP, and
// gets a QMPtrArray<VFieldListItem> by QM_DROP: the selected fields, in the order of the tree. The items stay
// the tree's.
#pragma once
#include "designer/controls/simple_tree.h"
#include "designer/dragging/drag_tracker.h"
#include "designer/fields/field_list_item.h"

namespace vr {

// The item behind a node of a tree of fields. Null for the node 0.
inline VFieldListItem* fieldItemOf(const QMTreeCtrl& tree, HTREEITEM node) {
  return node ? reinterpret_cast<VFieldListItem*>(tree.GetItemData(node)) : nullptr;
}
// The items of the selected nodes for which `wanted` holds.
template <class Wanted>
QMPtrArray<VFieldListItem> selectedFieldItems(const QMTreeCtrl& tree, Wanted wanted) {
  QMPtrArray<VFieldListItem> items;
  for (HTREEITEM node = tree.GetFirstSelectedItem(); node; node = tree.GetNextSelectedItem(node))
    if (VFieldListItem* item = fieldItemOf(tree, node); item && wanted(*item)) items.Add(item);
  return items;
}

class VDragDropTree : public VSimpleTree {
 public:
  explicit VDragDropTree(VSimpleTreeOwner&);

 protected:
  void OnBeginDrag(HTREEITEM) override;
  intptr_t OnMessage(const Msg&) override;

 private:
  void drop(Point);

  DragTracker drag_;
};

}  // namespace vr
