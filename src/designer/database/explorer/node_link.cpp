/*
 * Shows nodes as items of the explorer's tree. ExpandChildren goes through the children of an
 * expanded node, inserts those without an item, hands their links to the tree and goes on below
 * them. A link without an item stands for the root, whose children become the top level.
 */
#include "designer/database/explorer/node_link.h"

namespace vr {

int DBExplorerNodeLink::pictureOf(ExplorerTree& tree) const {
  return tree.GetImageIndex(node_.IsInUse() ? node_.GetSelectedImage() : node_.GetImage());
}

void DBExplorerNodeLink::UpdatePicture(ExplorerTree& tree) const {
  tree.SetItemCheck(item_, pictureOf(tree));
}

bool DBExplorerNodeLink::InsertIntoTree(ExplorerTree& tree) {
  const HTREEITEM parentItem = parent_ ? parent_->item_ : 0;
  item_ = tree.InsertItem(node_.GetDisplayName(tree.displayMode), parentItem, 0, pictureOf(tree),
                          node_.HasChildren(), reinterpret_cast<uintptr_t>(this));
  return item_ != 0;
}

bool DBExplorerNodeLink::ExpandChildren(ExplorerTree& tree, ExplorerExpansion expansion) {
  if (node_.GetChildCount() == 0 || !node_.expanded) return true;
  if (node_.GetChildCount() > 1) tree.RemovePlaceholders(item_);  // The node may have fewer children then.

  expanding_ = true;
  // Asked once before the loop: when there were no items, the search through the siblings can be
  // skipped for each child.
  const bool hadItems = item_ ? tree.ItemHasChildren(item_) : tree.GetRootItem() != 0;
  bool succeeded = true;
  for (size_t position = 0; succeeded && position < node_.GetChildCount(); ++position) {
    ExplorerNode& child = node_.GetChild(position);
    // Leaving out what is shown already lets this run again after children were added, without
    // doubling items. The first failed insertion ends the loop.
    succeeded = (hadItems && IsChildShown(tree, child)) || insertChild(tree, child);
  }
  if (expansion == ExplorerExpansion::AsNodesSay && item_) tree.Expand(item_, true);
  expanding_ = false;
  return succeeded;
}

bool DBExplorerNodeLink::insertChild(ExplorerTree& tree, ExplorerNode& node) {
  // The link of the root is gone long before its children, which therefore do not remember it.
  auto made = std::make_unique<DBExplorerNodeLink>(node, item_ ? this : nullptr);
  DBExplorerNodeLink& child = *made;
  if (!child.InsertIntoTree(tree)) return false;
  // The tree must own the link before its children are inserted, since they point to it. The
  // reference stays valid, as the move does not relocate the link.
  tree.AdoptLink(std::move(made));
  child.ExpandChildren(tree, ExplorerExpansion::AsNodesSay);
  return true;
}

bool DBExplorerNodeLink::IsChildShown(const ExplorerTree& tree, const ExplorerNode& node) const {
  for (HTREEITEM item = item_ ? tree.GetChildItem(item_) : tree.GetRootItem(); item;
       item = tree.GetNextSiblingItem(item)) {
    const auto* link = reinterpret_cast<const DBExplorerNodeLink*>(tree.GetItemData(item));
    if (!link) return false;
    if (&link->node_ == &node) return true;
  }
  return false;
}

}  // namespace vr
