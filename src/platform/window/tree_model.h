// The items of a tree control, for the toolkit's view.
#pragma once
#include <QAbstractItemModel>
#include <unordered_map>

#include "platform/window/tree.h"

namespace vr {

struct TreeNode {
  HTREEITEM handle = 0;
  TreeNode* parent = nullptr;
  int row = 0;
  std::vector<std::unique_ptr<TreeNode>> children;
  QString text;
  uint32_t state = 0;  // but for TVIS_SELECTED and TVIS_EXPANDED
  int image = -1, selectedImage = -1;
  bool mayOpen = false;  // it says that it has children
  bool open = false, opening = false;
  uintptr_t data = 0;

  TreeNode* sibling(int distance) const;
  TreeNode* nextVisible() const;
  TreeNode* previousVisible() const;
  bool isWithin(const TreeNode&) const;
};

class TreeModel : public QAbstractItemModel {
 public:
  using QAbstractItemModel::QAbstractItemModel;
  TreeNode root;

  TreeNode* find(HTREEITEM) const;  // null when it is gone
  TreeNode* at(const QModelIndex&) const;
  QModelIndex indexOf(const TreeNode*) const;
  int count() const { return int(all_.size()); }
  TreeNode* insert(TreeNode& parent, int row, const QString& text);
  int sortedRow(const TreeNode& parent, const QString& text) const;
  void remove(TreeNode&);  // with what is below it; the root: everything
  void sort(TreeNode& parent);
  void changed(const TreeNode&);

  QModelIndex index(int row, int column, const QModelIndex& parent) const override;
  QModelIndex parent(const QModelIndex&) const override;
  int rowCount(const QModelIndex& parent) const override;
  int columnCount(const QModelIndex&) const override { return 1; }
  bool hasChildren(const QModelIndex& parent) const override;
  QVariant data(const QModelIndex&, int role) const override;
  Qt::ItemFlags flags(const QModelIndex& i) const override {
    return QAbstractItemModel::flags(i) | Qt::ItemIsEditable;
  }

 private:
  TreeNode* nodeOf(const QModelIndex&) const;  // the root for no index
  void forget(const TreeNode&);
  std::unordered_map<HTREEITEM, TreeNode*> all_;
};

}  // namespace vr
