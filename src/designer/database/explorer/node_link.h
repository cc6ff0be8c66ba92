// What joins a node of the data explorer to the tree item that shows it. Each item has its link as its data.
//
//   DBExplorerNodeLink root(rootNode, nullptr);  // It is never inserted itself.
//   root.ExpandChildren(tree, ExplorerExpansion::AsNodesSay);
#pragma once
#include <memory>

#include "designer/database/explorer/node.h"
#include "framework/controls/tree_control.h"

namespace vr {

class DBExplorerNodeLink;

// What the links need of the explorer's tree.
class ExplorerTree : public QMTreeCtrl {
 public:
  uint16_t displayMode = 0;  // See ExplorerNode::GetDisplayName.

  // The number of the bitmap's picture, which is loaded on first use.
  virtual int GetImageIndex(uint32_t bitmap) = 0;
  // Removes the item's children of the kind NoItems, with their links and nodes. It does nothing for item 0.
  virtual void RemovePlaceholders(HTREEITEM) = 0;
  // Takes over the link of an item that has been inserted.
  virtual void AdoptLink(std::unique_ptr<DBExplorerNodeLink>) = 0;
};

enum class ExplorerExpansion {
  None,
  AsNodesSay,  // An item is opened when its node is expanded.
};

// Ties a node to its item in the tree, and owns neither.
class DBExplorerNodeLink {
 public:
  DBExplorerNodeLink(ExplorerNode& node, DBExplorerNodeLink* parent) : node_(node), parent_(parent) {}
  DBExplorerNodeLink(const DBExplorerNodeLink&) = delete;

  ExplorerNode& GetNode() const { return node_; }
  DBExplorerNodeLink* GetParentLink() const { return parent_; }  // Null at the top level.
  HTREEITEM GetItem() const { return item_; }                    // 0 until it is inserted.
  bool IsExpanding() const { return expanding_; }                // Whether ExpandChildren is running.

  // Appends an item for the node to that of the parent link. Answers false when that item is gone.
  bool InsertIntoTree(ExplorerTree&);
  // Inserts the children of an expanded node that are not shown yet, and theirs. Answers false when an item
  // is gone.
  bool ExpandChildren(ExplorerTree&, ExplorerExpansion);
  // Shows whether the node is in use now.
  void UpdatePicture(ExplorerTree&) const;
  // Whether one of the item's children shows the node.
  bool IsChildShown(const ExplorerTree&, const ExplorerNode&) const;

 private:
  int pictureOf(ExplorerTree&) const;
  bool insertChild(ExplorerTree&, ExplorerNode&);

  ExplorerNode& node_;
  DBExplorerNodeLink* const parent_;
  HTREEITEM item_ = 0;
  bool expanding_ = false;
};

}  // namespace vr
