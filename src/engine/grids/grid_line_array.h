// A table of pointers that grows and shrinks by whole rows and columns. It does not own what they point to.
// The engine's own grids keep their values in other forms: only a test makes such a table.
#pragma once
#include "framework/base/object.h"

namespace vr {

// A "line" is a row or a column. Cells, and lines that are deleted, must lie within the table.
template <class T>
class GridLineArray : public QMObject {
 public:
  GridLineArray(uint16_t rowCount, uint16_t columnCount) {
    rows_.SetSize(rowCount);
    for (Row& row : rows_) row.SetSize(columnCount);
  }

  uint16_t GetRowCount() const { return uint16_t(rows_.GetSize()); }
  uint16_t GetColumnCount() const { return rows_.IsEmpty() ? 0 : uint16_t(rows_[0].GetSize()); }
  T* GetCell(uint16_t row, uint16_t column) const { return rows_[row][column]; }
  void SetCell(T* value, uint16_t row, uint16_t column) { rows_[row][column] = value; }

  // Inserts a row or column of null cells; at or past the end it is appended. Answers false if the count is
  // at its limit.
  bool InsertRow(uint16_t row) {
    if (GetRowCount() == UINT16_MAX) return false;
    Row cells;
    cells.SetSize(GetColumnCount());
    rows_.InsertAt(At{row}, std::move(cells));
    return true;
  }
  bool InsertColumn(uint16_t column) {
    if (GetColumnCount() == UINT16_MAX) return false;
    for (Row& row : rows_) row.InsertAt(At{column}, nullptr);
    return true;
  }
  void DeleteRow(uint16_t row) { rows_.RemoveAt(row); }
  void DeleteColumn(uint16_t column) {
    for (Row& row : rows_) row.RemoveAt(column);
  }

 private:
  using Row = QMPtrArray<T>;
  QMArray<Row> rows_;
};

}  // namespace vr
