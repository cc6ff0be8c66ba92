/*
 * Builds tree items from nodes, going down as far as the nodes are expanded. ExpandChildren walks
 * a node's children, and insertChild makes a link for each one not yet shown, has InsertIntoTree
 * put in its item, gives the link to the tree and expands the child in turn. Each item carries the
 * address of its link, by which IsChildShown recognizes nodes, so a link must live as long as its
 * item.
 */
#include "designer/database/explorer_node_link.h"

namespace vr {

bool DBExplorerNodeLink::InsertIntoTree(ExplorerTree& tree, ExplorerExpansion expansion) {
  const HTREEITEM parentItem = parent_ ? parent_->item_ : 0;
  picture_ = tree.LoadImages(node_.GetImage());
  selectedPicture_ = tree.LoadImages(node_.GetSelectedImage());
  item_ = tree.InsertItem(node_.GetDisplayName(tree.displayMode), parentItem, 0, picture_,
                          node_.HasChildren(), reinterpret_cast<uintptr_t>(this));
  if (!item_) return false;
  const ExplorerNode* parentNode = node_.GetParent();
  if (expansion == ExplorerExpansion::AsNodesSay && parentItem && parentNode && parentNode->IsExpanded())
    tree.Expand(parentItem, true);
  return true;
}

bool DBExplorerNodeLink::ExpandChildren(ExplorerTree& tree, ExplorerExpansion expansion) {
  if (node_.GetChildCount() == 0 || !node_.IsExpanded()) return true;
  if (node_.GetChildCount() > 1) tree.ExpandNode(item_);  // The node may have fewer children afterwards.

  // While this is set, the owner of the tree can tell items opened by this insertion from those
  // opened by the user.
  expanding_ = true;
  // Read before the loop: if there were no items, none of the children can be shown yet and the
  // search is skipped.
  const bool hadItems = item_ ? tree.ItemHasChildren(item_) : tree.GetRootItem() != 0;
  bool succeeded = true;
  // The count is read on each pass, and the first child that is missing or cannot be inserted ends
  // the loop; the items already put in stay.
  for (size_t position = 0; succeeded && position < node_.GetChildCount(); ++position) {
    const ExplorerNode* child = node_.GetChild(position);
    succeeded = child && ((hadItems && IsChildShown(tree, *child)) || insertChild(tree, position, expansion));
  }
  expanding_ = false;
  return succeeded;
}

bool DBExplorerNodeLink::insertChild(ExplorerTree& tree, size_t position, ExplorerExpansion expansion) {
  // The link of the root is gone long before its children, which therefore do not remember it.
  auto made = std::make_unique<DBExplorerNodeLink>(*node_.GetChild(position), item_ ? this : nullptr);
  DBExplorerNodeLink& child = *made;
  // On failure the link is destroyed here, as the tree has not taken it over.
  if (!child.InsertIntoTree(tree, expansion)) return false;
  tree.AdoptLink(std::move(made));

  // The last server of a driver's entry is the one that has just been connected.
  if (position + 1 == node_.GetChildCount() && node_.GetKind() == ExplorerNodeKind::DriverEntry &&
      child.node_.GetKind() == ExplorerNodeKind::Server)
    tree.SetItemCheck(child.item_, child.selectedPicture_);
  // The result is not passed on: the child itself is in, whatever fails below it.
  child.ExpandChildren(tree, ExplorerExpansion::AsNodesSay);
  return true;
}

bool DBExplorerNodeLink::IsChildShown(const ExplorerTree& tree, const ExplorerNode& node) const {
  for (HTREEITEM item = item_ ? tree.GetChildItem(item_) : tree.GetRootItem(); item;
       item = tree.GetNextSiblingItem(item)) {
    const auto* link = reinterpret_cast<const DBExplorerNodeLink*>(tree.GetItemData(item));
    // An item without a link cannot be matched, so the search ends and the node counts as not
    // shown.
    if (!link) return false;
    if (&link->node_ == &node) return true;
  }
  return false;
}

}  // namespace vr
