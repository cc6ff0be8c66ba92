/*
 * Answers questions about a tree by following its links, and remembers the order of its items.
 * itemAt, positionOf and count first drop stale results through forgetIfChanged; then walkOn adds
 * one item at a time behind the last, as far as the answer needs.
 */
#include "framework/controls/tree_walk.h"

namespace vr {

bool hasItem(const CTreeCtrl& tree, HTREEITEM item) {
  TVITEM asked{.item = item};
  return tree.GetItem(asked);
}

bool liesInOpenBranches(const CTreeCtrl& tree, HTREEITEM item) {
  if (!hasItem(tree, item)) return false;
  for (HTREEITEM above = tree.GetParentItem(item); above; above = tree.GetParentItem(above))
    if (!tree.GetItemState(above, TVIS_EXPANDED)) return false;
  return true;
}

int countChildren(const CTreeCtrl& tree, HTREEITEM parent) {
  int count = 0;
  for (HTREEITEM child = tree.GetChildItem(parent); child; child = tree.GetNextSiblingItem(child)) ++count;
  return count;
}

HTREEITEM nextItemInDepth(const CTreeCtrl& tree, HTREEITEM item, HTREEITEM branch) {
  if (HTREEITEM child = tree.GetChildItem(item)) return child;
  // Climbs until an item has a next sibling. With A above B above C, and D beside A, C leads to D;
  // with A as `branch` the climb stops at A and answers 0.
  for (; item && item != branch; item = tree.GetParentItem(item))
    if (HTREEITEM sibling = tree.GetNextSiblingItem(item)) return sibling;
  return 0;
}

// ---- Positions

HTREEITEM ItemPositions::itemAt(int position) {
  if (position < 0) return 0;
  forgetIfChanged();
  while (size_t(position) >= items_.size())
    if (!walkOn()) return 0;
  return items_[size_t(position)];
}

int ItemPositions::positionOf(HTREEITEM item) {
  forgetIfChanged();
  // An item that is not in the tree costs a walk to the end before -1 is answered.
  while (!positions_.contains(item))
    if (!walkOn()) return -1;
  return positions_[item];
}

int ItemPositions::count() {
  forgetIfChanged();
  while (walkOn()) {
  }
  return int(items_.size());
}

void ItemPositions::forgetIfChanged() {
  // The handle is compared too, since a new window may have reached the same change count.
  if (window_ == tree_.handle() && changeCount_ == tree_.GetChangeCount()) return;
  window_ = tree_.handle();
  changeCount_ = tree_.GetChangeCount();
  items_.clear();
  positions_.clear();
}

bool ItemPositions::walkOn() {
  HTREEITEM next = items_.empty()                ? tree_.GetRootItem()
                   : order_ == Order::AllInDepth ? nextItemInDepth(tree_, items_.back())
                   : order_ == Order::Shown      ? tree_.GetNextVisibleItem(items_.back())
                                                 : tree_.GetNextSiblingItem(items_.back());
  if (!next) return false;
  positions_[next] = int(items_.size());
  items_.push_back(next);
  return true;
}

}  // namespace vr
