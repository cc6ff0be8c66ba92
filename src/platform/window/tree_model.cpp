#include "platform/window/tree_model.h"

#include "platform/window/rows.h"

namespace vr {

// ---- nodes

TreeNode* TreeNode::sibling(int distance) const {
  int to = row + distance;
  return parent && to >= 0 && to < int(parent->children.size()) ? parent->children[size_t(to)].get()
                                                                : nullptr;
}
TreeNode* TreeNode::nextVisible() const {
  if (open && !children.empty()) return children[0].get();
  for (const TreeNode* n = this; n->parent; n = n->parent)
    if (TreeNode* next = n->sibling(1)) return next;
  return nullptr;
}
TreeNode* TreeNode::previousVisible() const {
  TreeNode* n = sibling(-1);
  if (!n) return parent && parent->parent ? parent : nullptr;
  while (n->open && !n->children.empty()) n = n->children.back().get();
  return n;
}
bool TreeNode::isWithin(const TreeNode& branch) const {
  for (const TreeNode* n = parent; n; n = n->parent)
    if (n == &branch) return true;
  return false;
}

// ---- the model

TreeNode* TreeModel::find(HTREEITEM h) const {
  auto found = all_.find(h);
  return found == all_.end() ? nullptr : found->second;
}
TreeNode* TreeModel::at(const QModelIndex& i) const {
  return static_cast<TreeNode*>(i.internalPointer());
}
TreeNode* TreeModel::nodeOf(const QModelIndex& i) const {
  return i.isValid() ? at(i) : const_cast<TreeNode*>(&root);
}
QModelIndex TreeModel::indexOf(const TreeNode* n) const {
  return n && n->parent ? createIndex(n->row, 0, n) : QModelIndex();
}

static void number(TreeNode& parent, size_t from) {
  for (size_t i = from; i < parent.children.size(); ++i) parent.children[i]->row = int(i);
}

TreeNode* TreeModel::insert(TreeNode& parent, int row, const QString& text) {
  static HTREEITEM last = 0;
  auto made = std::make_unique<TreeNode>();
  TreeNode* n = made.get();
  n->handle = ++last;
  n->parent = &parent;
  n->text = text;
  beginInsertRows(indexOf(&parent), row, row);
  parent.children.insert(parent.children.begin() + row, std::move(made));
  number(parent, size_t(row));
  all_[n->handle] = n;
  endInsertRows();
  return n;
}
int TreeModel::sortedRow(const TreeNode& parent, const QString& text) const {
  auto after = std::ranges::upper_bound(
      parent.children, text, [](const QString& a, const QString& b) { return compareTexts(a, b) < 0; },
      [](auto& n) -> const QString& { return n->text; });
  return int(after - parent.children.begin());
}

void TreeModel::forget(const TreeNode& n) {
  for (auto& c : n.children) forget(*c);
  all_.erase(n.handle);
}
void TreeModel::remove(TreeNode& n) {
  if (&n == &root) {
    beginResetModel();
    root.children.clear();
    all_.clear();
    return endResetModel();
  }
  TreeNode& parent = *n.parent;
  int row = n.row;
  beginRemoveRows(indexOf(&parent), row, row);
  forget(n);
  parent.children.erase(parent.children.begin() + row);
  number(parent, size_t(row));
  endRemoveRows();
}

void TreeModel::sort(TreeNode& parent) {
  emit layoutAboutToBeChanged();
  QModelIndexList before = persistentIndexList();
  std::ranges::stable_sort(parent.children,
                           [](auto& a, auto& b) { return compareTexts(a->text, b->text) < 0; });
  number(parent, 0);
  QModelIndexList after;
  for (auto& i : before) after += indexOf(at(i));
  changePersistentIndexList(before, after);
  emit layoutChanged();
}
void TreeModel::changed(const TreeNode& n) {
  emit dataChanged(indexOf(&n), indexOf(&n));
}

QModelIndex TreeModel::index(int row, int column, const QModelIndex& parent) const {
  TreeNode* p = nodeOf(parent);
  return column == 0 && row >= 0 && row < int(p->children.size()) ? indexOf(p->children[size_t(row)].get())
                                                                  : QModelIndex();
}
QModelIndex TreeModel::parent(const QModelIndex& i) const {
  return i.isValid() ? indexOf(at(i)->parent) : QModelIndex();
}
int TreeModel::rowCount(const QModelIndex& parent) const {
  return int(nodeOf(parent)->children.size());
}
bool TreeModel::hasChildren(const QModelIndex& parent) const {
  TreeNode* n = nodeOf(parent);
  return n->mayOpen || !n->children.empty();
}
QVariant TreeModel::data(const QModelIndex& i, int role) const {
  return i.isValid() && (role == Qt::DisplayRole || role == Qt::EditRole) ? QVariant(at(i)->text)
                                                                          : QVariant();
}

}  // namespace vr
