// Rows and columns of a list control, or the columns of a header alone. The toolkit's views show them by a
// model of its own.
#pragma once
#include <string>
#include <vector>

#include "platform/window/header_control.h"

class QAbstractItemModel;
class QObject;

namespace vr {

class TableModel;

struct TableRow {
  std::vector<std::string> texts;  // as many as were set
  int image = -1;
  uint32_t state = 0;  // All bits except LVIS_SELECTED and LVIS_FOCUSED.
  uintptr_t data = 0;

  std::string text(int column = 0) const {
    return size_t(column) < texts.size() ? texts[size_t(column)] : "";
  }
};
struct TableColumn {
  std::string title;
  uint32_t format = HDF_LEFT;
};

class TableItems {
 public:
  // Owned by the view. A list without columns shows its first texts all the same: it has at least one.
  static TableItems* make(QObject* view, int leastColumns);
  std::vector<TableRow> rows;  // changed() tells the views
  std::vector<TableColumn> columns;

  QAbstractItemModel* model() const;
  void insertRow(int at, TableRow);
  void removeRow(int);
  void clear();
  void insertColumn(int at);
  void removeColumn(int);
  void changed(int row);
  void columnChanged(int column);

 private:
  friend class TableModel;
  TableModel* model_ = nullptr;
  int leastColumns_ = 0;
};

}  // namespace vr
