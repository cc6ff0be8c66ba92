// What a grid shows: its rows, its columns and the cells where they meet.
//
// A side is the list of all rows, or of all columns, in the order of the design. A cross-tab has its grand
// total at place 0 and then its groups, outermost first; the Group operations leave the grand total out. An
// OLAP grid has one group for each level of each dimension that lies on the side. Operations that change the
// shape lay the grid out anew.
#pragma once
#include <functional>
#include <optional>
#include <string_view>

#include "engine/grids/grid_cell.h"
#include "engine/grids/grid_group.h"
#include "engine/grids/object/grid_style.h"

namespace vr {

class RDGridObject;

class RDGridObjectDefinition : public QMObject {
 public:
  // More would repeat the numbers by which a group's fields are found.
  static constexpr size_t kMostGroups = 255;
  static constexpr size_t kMostCells = 65535;  // Their stored count is a word.

  explicit RDGridObjectDefinition(RDGridObject& grid) : grid_(grid) {}
  ~RDGridObjectDefinition() override;
  RDGridObject& GetGridObject() const { return grid_; }

  virtual RDGridStyle& GetStyle() = 0;
  const RDGridStyle& GetStyle() const { return const_cast<RDGridObjectDefinition*>(this)->GetStyle(); }

  // ---- Rows and columns; null past the end. (Rows, i) is also called GetRow.
  size_t GetCount(Axis axis) const { return sides_[axis].size(); }
  RDGridGroup* GetAt(Axis axis, size_t i) const {
    return i < GetCount(axis) ? sides_[axis][i].get() : nullptr;
  }
  RDGridGroup* GetLast(Axis axis) const { return GetAt(axis, GetCount(axis) - 1); }
  std::optional<size_t> GetIndexOf(const RDGridGroup&) const;
  virtual size_t GetGroupCount(Axis axis) const { return GetCount(axis); }
  virtual RDGridGroup* GetGroup(Axis axis, size_t i) const { return GetAt(axis, i); }

  // ---- Dimensions. A cross-tab has one on each side, which holds all rows or columns.
  virtual size_t GetDimensionCount(Axis) const { return 1; }
  virtual size_t GetDimensionFirst(Axis, size_t dimension) const { return 0; }
  virtual size_t GetDimensionSize(Axis axis, size_t dimension) const { return GetCount(axis); }
  virtual size_t GetDimensionOf(Axis, size_t place) const { return 0; }

  // ---- Cells, column by column: those of the first column from its first row on, and so on
  size_t GetCellCount() const;
  RDGridCell* GetCellAt(size_t i) const;
  RDGridCell* FindCell(const RDGridGroup& row, const RDGridGroup& column) const;
  RDGridCell* GetInnermostCell() const;                     // where the last row and the last column meet
  size_t GetCellIndex(const RDGridGroup&) const;            // its place among those that take part in cells
  RDGridGroup* GetCellGroup(Axis, size_t cellIndex) const;  // The reverse.

  // ---- Changing the shape. A failed change leaves everything as it was.
  // Makes its cells, its label and its total too. At or past the end it is appended. Answers
  // error::notSupported when the side or the grid is full.
  virtual ErrorCode Insert(Axis, size_t place, std::unique_ptr<RDGridGroup>);
  ErrorCode Append(std::unique_ptr<RDGridGroup> group) {
    const Axis axis = group->GetAxis();
    return Insert(axis, GetCount(axis), std::move(group));
  }
  void Delete(Axis, size_t place);
  void Swap(Axis, size_t first, size_t second);
  virtual ErrorCode Pivot();  // Rows become columns, and columns rows. Also called SwapRowsAndColumns.
  void Renumber(Axis);        // Also binds the labels anew.

  // ---- Summaries: each is one object in every cell
  size_t GetSummaryCount() const;
  RDFieldDefinition* GetSummaryField(size_t i) const;  // null past the end
  ErrorCode AddSummary(RDFieldDefinition& summaryField) {
    return InsertSummary(GetSummaryCount(), summaryField);
  }
  ErrorCode InsertSummary(size_t place, RDFieldDefinition& summaryField);
  void RemoveSummary(size_t);
  void SwapSummaries(size_t first, size_t second);
  void ReplaceSummary(RDFieldDefinition& summaryField, const RDReportObject& shownBy);
  // The highest line among the other objects in the same line of the same row, or what the row's headings
  // need of it; 0 if there are none. Headings answer the largest number: the cells beside them need their
  // height.
  int32_t GetLineHeightBeside(const RDReportObject&) const;

  // ---- Groups by what they are called
  // The type of the values of the row or column that formulas call so; a text if its groups are named ones.
  std::optional<FieldType> FindGroupValueType(std::string_view alias) const;
  std::vector<std::string> GetGroupNames() const;  // as formulas call them
  RDGridGroup* FindGroupByNameField(const RDFieldDefinition&) const;
  bool HasSpecifiedOrderGroup() const;
  void SetTotalText(Axis, size_t place, std::string_view);

  // ---- Stored forms. The grid object writes its records.
  // Makes room for what the records announce; error::notSupported if it is more than the side can hold.
  ErrorCode PrepareToLoad(PerAxis<size_t> groups, size_t cells);
  ErrorCode LoadLists(QMTSLVStream&, PerAxis<uint16_t> groups, uint16_t cells);
  // Answers error::notSupported unless there is one cell wherever a row and a column meet.
  ErrorCode FinishLoading();
  ErrorCode SerializeLists(QMArchive&);  // reads the older form

 protected:
  virtual std::unique_ptr<RDGridCell> CreateCell() = 0;  // an empty one of the grid's kind
  virtual std::unique_ptr<RDGridGroup> CreateGroup(Axis) = 0;
  // Says anew which groups take part in cells. Cells that stay keep their looks. Lays nothing out; after a
  // failure all is as it was.
  ErrorCode SettleCells(const std::function<bool(const RDGridGroup&)>& takesPart);

 private:
  void arrangeCells();
  ErrorCode makeCell(RDGridGroup& row, RDGridGroup& column, std::vector<std::unique_ptr<RDGridCell>>&);
  ErrorCode makeCells(RDGridGroup&, std::vector<std::unique_ptr<RDGridCell>>&);
  void takeOut(Axis, size_t place);
  void checkFormulasAgain() const;  // those in the grid, which may name its rows and columns
  template <class T>
  ErrorCode loadInto(std::vector<std::unique_ptr<T>>&, QMTSLVStream&, std::unique_ptr<T>);
  ErrorCode takeArchivedCells(Axis);

  RDGridObject& grid_;
  PerAxis<std::vector<std::unique_ptr<RDGridGroup>>> sides_;
  std::vector<std::unique_ptr<RDGridCell>> cells_;
};

}  // namespace vr
