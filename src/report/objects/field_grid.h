// The field objects of one cell or heading of a cross-tab, in rows and columns. All rows but the last are
// full; a column has one width and a row one height.
//
//   219 { margins, cells, rows, columns }   161 ... 162 for each cell   220
#pragma once
#include "report/objects/field_object.h"

namespace vr {

class RDFieldGrid : public QMObject {
 public:
  using Cell = RDFieldObjectInCrossTab;
  struct Place {
    uint16_t row = 0, column = 0;
    bool operator==(const Place&) const = default;
  };

  // The first `columns` objects fill the first row.
  explicit RDFieldGrid(Size margins = {}, uint16_t columns = 1);
  ~RDFieldGrid() override;

  Size margins;  // on each side of every cell

  uint16_t GetCellCount() const { return uint16_t(cells_.size()); }
  uint16_t GetRowCount() const { return uint16_t((cells_.size() + columns_ - 1) / columns_); }
  uint16_t GetColumnCount() const { return std::min(GetCellCount(), columns_); }
  Cell* GetCell(Place at) const { return at.column < columns_ ? GetCellByIndex(indexOf(at)) : nullptr; }
  Cell* GetCellByIndex(size_t index) const { return index < cells_.size() ? cells_[index].get() : nullptr; }
  std::optional<Place> FindCellOfObject(const RDReportObject&) const;
  // Also gives the object's column and row the rectangle's size.
  std::optional<Place> FindCell(const RDReportObject&, const Rect&);
  bool ContainsObject(const RDReportObject& object) const { return FindCellOfObject(object).has_value(); }

  // ---- Later cells move on, or back. A grid holds at most 65,535.
  ErrorCode Resize(std::unique_ptr<Cell>);  // Appends the cell. Also called AppendCell.
  ErrorCode InsertCell(Place, std::unique_ptr<Cell>);
  ErrorCode SetCellByIndex(size_t index, std::unique_ptr<Cell>);  // Inserts the cell before that index.
  std::unique_ptr<Cell> RemoveCell(Place);
  std::unique_ptr<Cell> RemoveCellByIndex(size_t);
  std::unique_ptr<Cell> RemoveObject(const RDReportObject&);
  void SwapCells(size_t first, size_t second);

  // ---- Getters count the margins in, setters do not
  int32_t GetColumnWidth(uint16_t column);  // Also makes the column's objects as wide as the widest.
  void SetColumnWidth(uint16_t column, int32_t);
  int32_t GetRowHeight(uint16_t row) const;
  void SetRowHeight(uint16_t row, int32_t);
  // Raises `height` to that of the row's highest line.
  void GetMaxLineHeightInRow(const RDReportObject* skipped, int32_t& height, uint16_t row) const;
  Size GetTotalWidth();  // Answers the height too.
  void LayoutColumns(int32_t left);
  void LayoutRows(int32_t top);
  // A colour only says that the objects are drawn highlighted. They choose the colours themselves.
  void DrawAll(QMDrawContext&, Point offset, std::optional<Color>);

  ErrorCode SaveTSLV(QMTSLVStream&) override;
  ErrorCode LoadFromStream(QMTSLVStream&, RDReportObject& owner);
  ErrorCode SerializeEx(QMArchive&) override;  // reads the older form
  ErrorCode StoreToArchive(QMArchive&);
  // Gives the present cells the looks and places of the stored ones.
  ErrorCode LoadFromArchive(QMArchive&, const DataObject*, RDSection*);

 private:
  struct Shape;
  size_t indexOf(Place at) const { return size_t(at.row) * columns_ + at.column; }
  std::span<const std::unique_ptr<Cell>> rowAt(uint16_t row) const;
  Shape shape() const;
  ErrorCode adopt(const Shape&, std::vector<std::unique_ptr<Cell>>);

  uint16_t columns_;  // never 0
  std::vector<std::unique_ptr<Cell>> cells_;
};

// An object of a grid for undo and the clipboard: itself, its offset from the grid's corner, its size.
ErrorCode StoreObjectInGrid(QMArchive&, RDReportObject&);
// The present object stays, and takes the looks, the place and the size of the stored one.
ErrorCode LoadLookInGrid(QMArchive&, const DataObject*, RDSection*, RDFieldObjectInCrossTab& present);

}  // namespace vr
