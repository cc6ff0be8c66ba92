#include "platform/window/table_model.h"

#include <algorithm>
#include <numeric>

namespace vr {

void TableModel::insertRow(int at, TableRow r) {
  beginInsertRows({}, at, at);
  rows.insert(rows.begin() + at, std::move(r));
  endInsertRows();
}
void TableModel::removeRow(int row) {
  beginRemoveRows({}, row, row);
  rows.erase(rows.begin() + row);
  endRemoveRows();
}
void TableModel::clear() {
  beginResetModel();
  rows.clear();
  endResetModel();
}

// The selection and the editor stay with their rows.
void TableModel::sort(const std::function<bool(const TableRow&, const TableRow&)>& before) {
  emit layoutAboutToBeChanged();
  std::vector<int> order(rows.size()), now(rows.size());
  std::iota(order.begin(), order.end(), 0);
  std::ranges::stable_sort(order, [&](int a, int b) { return before(rows[size_t(a)], rows[size_t(b)]); });
  std::vector<TableRow> sorted;
  for (int was : order) {
    now[size_t(was)] = int(sorted.size());
    sorted.push_back(std::move(rows[size_t(was)]));
  }
  rows = std::move(sorted);
  QModelIndexList from = persistentIndexList(), to;
  for (auto& i : from) to += index(now[size_t(i.row())], i.column());
  changePersistentIndexList(from, to);
  emit layoutChanged();
}

void TableModel::insertColumn(int at) {
  bool known = columnCount({}) > int(columns.size());
  if (!known) beginInsertColumns({}, at, at);
  columns.insert(columns.begin() + at, TableColumn{});
  for (auto& r : rows)
    if (!known && int(r.texts.size()) > at) r.texts.insert(r.texts.begin() + at, QString());
  if (!known) endInsertColumns();
}
void TableModel::removeColumn(int column) {
  bool stays = int(columns.size()) <= least;
  if (!stays) beginRemoveColumns({}, column, column);
  columns.erase(columns.begin() + column);
  for (auto& r : rows)
    if (!stays && int(r.texts.size()) > column) r.texts.erase(r.texts.begin() + column);
  if (!stays) endRemoveColumns();
}

QVariant TableModel::data(const QModelIndex& i, int role) const {
  if (!i.isValid()) return {};
  auto& texts = rows[size_t(i.row())].texts;
  size_t column = size_t(i.column());
  if (role == Qt::DisplayRole || role == Qt::EditRole)
    return column < texts.size() ? texts[column] : QString();
  if (role == Qt::TextAlignmentRole && column < columns.size())
    return QVariant::fromValue(int(columns[column].alignment | Qt::AlignVCenter));
  return {};
}
QVariant TableModel::headerData(int section, Qt::Orientation o, int role) const {
  if (o != Qt::Horizontal || section < 0 || section >= int(columns.size())) return {};
  auto& c = columns[size_t(section)];
  if (role == Qt::DisplayRole) return c.title;
  if (role == Qt::TextAlignmentRole) return QVariant::fromValue(int(c.alignment | Qt::AlignVCenter));
  return {};
}

}  // namespace vr
