#include "platform/window/table_model.h"

#include <QAbstractTableModel>

#include "platform/window/internal.h"

namespace vr {

// ---- the toolkit's model

static Qt::Alignment alignment(uint32_t format) {
  return Qt::AlignVCenter | (format == HDF_RIGHT    ? Qt::AlignRight
                             : format == HDF_CENTER ? Qt::AlignHCenter
                                                    : Qt::AlignLeft);
}

class TableModel : public QAbstractTableModel {
 public:
  explicit TableModel(QObject* view) : QAbstractTableModel(view) { items.model_ = this; }
  TableItems items;

  int rowCount(const QModelIndex& parent) const override {
    return parent.isValid() ? 0 : int(items.rows.size());
  }
  int columnCount(const QModelIndex& parent) const override {
    return parent.isValid() ? 0 : std::max(items.leastColumns_, int(items.columns.size()));
  }
  QVariant data(const QModelIndex& i, int role) const override {
    if (!i.isValid()) return {};
    if (role == Qt::DisplayRole || role == Qt::EditRole)
      return qt(items.rows[size_t(i.row())].text(i.column()));
    return role == Qt::TextAlignmentRole ? headerData(i.column(), Qt::Horizontal, role) : QVariant();
  }
  QVariant headerData(int section, Qt::Orientation o, int role) const override {
    if (o != Qt::Horizontal || section < 0 || section >= int(items.columns.size())) return {};
    auto& c = items.columns[size_t(section)];
    if (role == Qt::TextAlignmentRole) return QVariant::fromValue(int(alignment(c.format)));
    return role == Qt::DisplayRole ? QVariant(qt(c.title)) : QVariant();
  }
  Qt::ItemFlags flags(const QModelIndex& i) const override {
    return QAbstractTableModel::flags(i) | (i.column() ? Qt::NoItemFlags : Qt::ItemIsEditable);
  }

 private:
  friend class TableItems;
};

// ---- items

TableItems* TableItems::make(QObject* view, int leastColumns) {
  TableItems* made = &(new TableModel(view))->items;
  made->leastColumns_ = leastColumns;
  return made;
}
QAbstractItemModel* TableItems::model() const {
  return model_;
}
void TableItems::insertRow(int at, TableRow r) {
  model_->beginInsertRows({}, at, at);
  rows.insert(rows.begin() + at, std::move(r));
  model_->endInsertRows();
}
void TableItems::removeRow(int row) {
  model_->beginRemoveRows({}, row, row);
  rows.erase(rows.begin() + row);
  model_->endRemoveRows();
}
void TableItems::clear() {
  model_->beginResetModel();
  rows.clear();
  model_->endResetModel();
}
void TableItems::changed(int row) {
  emit model_->dataChanged(model_->index(row, 0), model_->index(row, model_->columnCount({}) - 1));
}
void TableItems::columnChanged(int column) {
  emit model_->headerDataChanged(Qt::Horizontal, column, column);
}

void TableItems::insertColumn(int at) {
  // The first column may only give a title to texts that are shown already (leastColumns_).
  bool isNew = int(columns.size()) >= leastColumns_;  // the toolkit does not know it yet
  if (isNew) model_->beginInsertColumns({}, at, at);
  columns.insert(columns.begin() + at, TableColumn{});
  for (auto& r : rows)
    if (isNew && int(r.texts.size()) > at) r.texts.insert(r.texts.begin() + at, "");
  if (isNew) model_->endInsertColumns();
}
void TableItems::removeColumn(int column) {
  bool goes = int(columns.size()) > leastColumns_;
  if (goes) model_->beginRemoveColumns({}, column, column);
  columns.erase(columns.begin() + column);
  for (auto& r : rows)
    if (goes && int(r.texts.size()) > column) r.texts.erase(r.texts.begin() + column);
  if (goes) model_->endRemoveColumns();
}

}  // namespace vr
