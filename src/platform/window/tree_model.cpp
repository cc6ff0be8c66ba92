/*
 * Keeps the items of a tree control and shows them to Qt as a model with one column. Each model
 * index carries a pointer to its node, and a node's parent and row are enough to build its index
 * again. A map beside the tree finds nodes by handle. Insert, remove and sort must therefore keep
 * child lists, row numbers and map in step, between the begin and end signals Qt asks for. The
 * root node stands for Qt's invalid index.
 */
#include "platform/window/tree_model.h"

#include <QAbstractItemModel>

#include "platform/window/internal.h"
#include "platform/window/rows.h"

namespace vr {

// ---- nodes

TreeNode* TreeNode::sibling(int distance) const {
  // The root has no parent and so no siblings. At row 0 a distance of -1 gives -1, which is out of
  // range and yields null.
  int to = row + distance;
  return parent && to >= 0 && to < int(parent->children.size()) ? parent->children[size_t(to)].get()
                                                                : nullptr;
}
TreeNode* TreeNode::nextVisible() const {
  if (open && !children.empty()) return children[0].get();
  // Without an open child list, the next row is the next sibling of the nearest ancestor that has
  // one, counting the node itself. The climb ends at the root.
  for (const TreeNode* n = this; n->parent; n = n->parent)
    if (TreeNode* next = n->sibling(1)) return next;
  return nullptr;
}
TreeNode* TreeNode::previousVisible() const {
  TreeNode* n = sibling(-1);
  // The first child follows its parent directly, but the root is no row and is not given out.
  if (!n) return parent && parent->parent ? parent : nullptr;
  while (n->open && !n->children.empty()) n = n->children.back().get();
  return n;
}
bool TreeNode::isWithin(const TreeNode& branch) const {
  for (const TreeNode* n = parent; n; n = n->parent)
    if (n == &branch) return true;
  return false;
}

// ---- the toolkit's model

class TreeModel : public QAbstractItemModel {
 public:
  explicit TreeModel(QObject* view) : QAbstractItemModel(view) { items.model_ = this; }
  TreeItems items;

  TreeNode* nodeOf(const QModelIndex& i) const {
    return i.isValid() ? items.at(i) : const_cast<TreeNode*>(&items.root);
  }
  QModelIndex indexOf(const TreeNode* n) const {
    // Null and the root both become the invalid index, which Qt reads as the top level.
    return n && n->parent ? createIndex(n->row, 0, n) : QModelIndex();
  }

  QModelIndex index(int row, int column, const QModelIndex& parent) const override {
    TreeNode* p = nodeOf(parent);
    bool there = column == 0 && row >= 0 && row < int(p->children.size());
    return there ? indexOf(p->children[size_t(row)].get()) : QModelIndex();
  }
  QModelIndex parent(const QModelIndex& i) const override {
    return i.isValid() ? indexOf(items.at(i)->parent) : QModelIndex();
  }
  int rowCount(const QModelIndex& parent) const override { return int(nodeOf(parent)->children.size()); }
  int columnCount(const QModelIndex&) const override { return 1; }
  // An item that merely says it has children counts too, so it can be opened before they are
  // inserted.
  bool hasChildren(const QModelIndex& parent) const override { return nodeOf(parent)->hasChildren(); }
  QVariant data(const QModelIndex& i, int role) const override {
    return i.isValid() && (role == Qt::DisplayRole || role == Qt::EditRole) ? QVariant(qt(items.at(i)->text))
                                                                            : QVariant();
  }
  Qt::ItemFlags flags(const QModelIndex& i) const override {
    return QAbstractItemModel::flags(i) | Qt::ItemIsEditable;
  }

 private:
  friend class TreeItems;
};

// ---- items

TreeItems* TreeItems::make(QObject* view) {
  // The items live inside the model, and the model is a QObject child of the view: it dies with
  // the view, and nobody else may delete the pointer.
  return &(new TreeModel(view))->items;
}
QAbstractItemModel* TreeItems::model() const {
  return model_;
}
TreeNode* TreeItems::find(HTREEITEM h) const {
  auto found = all_.find(h);
  return found == all_.end() ? nullptr : found->second;
}
TreeNode* TreeItems::at(const QModelIndex& i) const {
  return static_cast<TreeNode*>(i.internalPointer());
}
QModelIndex TreeItems::indexOf(const TreeNode* n) const {
  return model_->indexOf(n);
}

static void number(TreeNode& parent, size_t from) {
  for (size_t i = from; i < parent.children.size(); ++i) parent.children[i]->row = int(i);
}

TreeNode* TreeItems::insert(TreeNode& parent, int row, const std::string& text) {
  // Shared by all trees and counted up from 1, so 0 stays free for "no item" and the handle of a
  // removed item finds nothing.
  static HTREEITEM last = 0;
  ++changeCount;
  auto made = std::make_unique<TreeNode>();
  TreeNode* n = made.get();
  n->handle = ++last;
  n->parent = &parent;
  n->text = text;
  model_->beginInsertRows(indexOf(&parent), row, row);
  parent.children.insert(parent.children.begin() + row, std::move(made));
  number(parent, size_t(row));
  all_[n->handle] = n;
  model_->endInsertRows();
  return n;
}
int TreeItems::sortedRow(const TreeNode& parent, const std::string& text) const {
  QString wanted = qt(text);
  // The children must already be in order. Equal texts stay ahead of the new one: "b" put into a,
  // b, b, c gets row 3.
  auto after = std::ranges::partition_point(parent.children,
                                            [&](auto& n) { return compareTexts(qt(n->text), wanted) <= 0; });
  return int(after - parent.children.begin());
}

void TreeItems::forget(const TreeNode& n) {
  for (auto& c : n.children) forget(*c);
  all_.erase(n.handle);
}
void TreeItems::remove(TreeNode& n) {
  ++changeCount;
  if (&n == &root) {
    model_->beginResetModel();
    root.children.clear();
    all_.clear();
    return model_->endResetModel();
  }
  TreeNode& parent = *n.parent;
  // The erase below destroys `n`, so its parent and row are read first.
  int row = n.row;
  model_->beginRemoveRows(indexOf(&parent), row, row);
  forget(n);
  parent.children.erase(parent.children.begin() + row);
  number(parent, size_t(row));
  model_->endRemoveRows();
}

void TreeItems::sortChildren(TreeNode& parent) {
  ++changeCount;
  emit model_->layoutAboutToBeChanged();
  // Qt's saved indexes, such as the current one, must follow their items. The old indexes still
  // point to their nodes, whose new rows give the new indexes.
  QModelIndexList before = model_->persistentIndexList(), after;
  std::ranges::stable_sort(parent.children,
                           [](auto& a, auto& b) { return compareTexts(qt(a->text), qt(b->text)) < 0; });
  number(parent, 0);
  for (auto& i : before) after += indexOf(at(i));
  model_->changePersistentIndexList(before, after);
  emit model_->layoutChanged();
}
void TreeItems::changed(const TreeNode& n) {
  emit model_->dataChanged(indexOf(&n), indexOf(&n));
}

}  // namespace vr
