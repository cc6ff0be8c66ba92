// Rows and columns of a list control, for the toolkit's views.
#pragma once
#include <QAbstractTableModel>
#include <functional>
#include <vector>

namespace vr {

struct TableRow {
  std::vector<QString> texts;  // as many as were set
  int image = -1;
  uint32_t state = 0;  // but for LVIS_SELECTED and LVIS_FOCUSED
  uintptr_t data = 0;
};
struct TableColumn {
  QString title;
  Qt::Alignment alignment = Qt::AlignLeft;
};

class TableModel : public QAbstractTableModel {
 public:
  using QAbstractTableModel::QAbstractTableModel;
  std::vector<TableRow> rows;  // changed() tells the views
  std::vector<TableColumn> columns;

  void insertRow(int at, TableRow);
  void removeRow(int);
  void clear();
  void sort(const std::function<bool(const TableRow&, const TableRow&)>& before);
  void insertColumn(int at);
  void removeColumn(int);
  void changed(int row) { emit dataChanged(index(row, 0), index(row, columnCount({}) - 1)); }
  void columnChanged(int column) { emit headerDataChanged(Qt::Horizontal, column, column); }

  int rowCount(const QModelIndex& parent) const override { return parent.isValid() ? 0 : int(rows.size()); }
  // A list without columns shows its first texts all the same.
  int columnCount(const QModelIndex& parent) const override {
    return parent.isValid() ? 0 : std::max(least, int(columns.size()));
  }
  QVariant data(const QModelIndex&, int role) const override;
  QVariant headerData(int section, Qt::Orientation, int role) const override;
  Qt::ItemFlags flags(const QModelIndex& i) const override {
    return QAbstractTableModel::flags(i) | (i.column() ? Qt::NoItemFlags : Qt::ItemIsEditable);
  }
  int least = 0;
};

}  // namespace vr
