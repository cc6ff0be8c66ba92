// The items of a tree control. The toolkit's view shows them by a model of its own.
#pragma once
#include <unordered_map>

#include "platform/window/tree.h"

class QAbstractItemModel;
class QModelIndex;
class QObject;

namespace vr {

class TreeModel;

struct TreeNode {
  HTREEITEM handle = 0;
  TreeNode* parent = nullptr;
  int row = 0;
  std::vector<std::unique_ptr<TreeNode>> children;
  std::string text;
  uint32_t state = 0;  // TVIS_EXPANDED and TVIS_DROPHILITED are not kept here.
  int image = -1, selectedImage = -1;
  bool mayOpen = false;  // it says that it has children
  bool open = false, opening = false;  // opening: while TVN_ITEMEXPANDING is told
  uintptr_t data = 0;

  bool hasChildren() const { return mayOpen || !children.empty(); }
  TreeNode* sibling(int distance) const;
  TreeNode* nextVisible() const;
  TreeNode* previousVisible() const;
  bool isWithin(const TreeNode&) const;
};

class TreeItems {
 public:
  static TreeItems* make(QObject* view);  // The view owns the items.
  TreeNode root;             // It holds the topmost items, and is no item itself.
  uint32_t changeCount = 0;  // of what stands where

  QAbstractItemModel* model() const;
  TreeNode* find(HTREEITEM) const;  // null when it is gone
  TreeNode* at(const QModelIndex&) const;
  QModelIndex indexOf(const TreeNode*) const;
  int count() const { return int(all_.size()); }
  TreeNode* insert(TreeNode& parent, int row, const std::string& text);
  int sortedRow(const TreeNode& parent, const std::string& text) const;
  void remove(TreeNode&);  // with what is below it; the root: everything
  void sortChildren(TreeNode& parent);
  void changed(const TreeNode&);

 private:
  friend class TreeModel;
  void forget(const TreeNode&);
  TreeModel* model_ = nullptr;
  std::unordered_map<HTREEITEM, TreeNode*> all_;
};

}  // namespace vr
