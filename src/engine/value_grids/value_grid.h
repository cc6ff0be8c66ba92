// The values behind one grid object in one run: its rows, its columns, and a cell where both have data.
//
// Rows and columns stand in source order: the members of a group, then its total; the grand total is last. In
// display order every total comes before its members, for styles that put totals first.
#pragma once
#include <array>
#include <memory>
#include <vector>

#include "engine/grids/axis.h"
#include "formula/host.h"
#include "framework/base/ref.h"
#include "values/data_value.h"

namespace vr {

class DSGridCell;
class DSValueGrid;
class RDGridGroup;
class RDGridObject;

enum class GridOrder : uint8_t { Source, Display };

// One row or column: a group's value on some level of the grid object, or a total.
class DSGridNode {
 public:
  DSGridNode(DSValueGrid& grid, Axis axis, uint16_t level, uint32_t index)
      : grid_(grid), index_(index), level_(level), axis_(axis) {}
  ~DSGridNode();

  DSValueGrid& GetGrid() const { return grid_; }
  Axis GetAxis() const { return axis_; }
  uint16_t GetLevel() const { return level_; }  // 0: the first row or column of the grid object
  uint32_t GetIndex() const { return index_; }  // its place in source order
  RDGridGroup& GetGroup() const;                // the grid object's row or column of that level
  // The total of its group; null below a cross-tab's grand total.
  DSGridNode* GetParent() const { return parent_; }
  DSGridNode* GetAncestorAtLevel(uint16_t) const;  // null if there is none

  // Of a cross-tab's group what the group field, the second field and the naming formula say (see
  // DSGroupSubtotalInfo), of a cube's member its name. Totals have none.
  std::array<Ref<DSDataValue>, 3> values;
  bool isOthers = false;    // gathers the groups that a top N leaves out
  bool isSpanning = false;  // belongs to a dimension that is not the innermost, and is not counted as a leaf
  bool hidden = false;      // shown only where it names indented rows
  bool isPartOfAnother = false;  // a cube's member below another one that its group has too, which counts it
  // How many levels right above it have no total of its group: 1 for a quarter that is shown without its
  // year.
  uint16_t missingTotals = 0;
  enum class Visibility : uint8_t { Undecided, Shown, Hidden };
  Visibility visibility = Visibility::Undecided;  // Decided once, when pages first ask.

  // ---- A row's cells: only those that are filled, sorted by column
  const std::vector<std::unique_ptr<DSGridCell>>& GetCells() const { return cells_; }
  DSGridCell* FindCell(uint32_t column) const;  // null where there are no data
  void SetCell(std::unique_ptr<DSGridCell>);    // Replaces the cell of that column.
  ErrorCode MergeCells(DSGridNode& other);      // Takes over or merges the cells of another row.

 private:
  friend class DSValueGrid;

  DSValueGrid& grid_;
  DSGridNode* parent_ = nullptr;
  // In display order, children of other dimensions come first. Only a cube's grid has several dimensions.
  std::vector<DSGridNode*> sameDimensionChildren_, otherChildren_;
  std::vector<std::unique_ptr<DSGridCell>> cells_;
  uint32_t index_;
  uint16_t level_;
  Axis axis_;
};

class DSGridCell : public QMObject {
 public:
  DSGridCell(DSGridNode* row, uint32_t column) : row_(row), column_(column) {}

  DSGridNode& GetRowNode() const { return *row_; }
  DSGridNode& GetColumnNode() const;
  uint32_t GetColumn() const { return column_; }
  bool IsBlank() const;  // Whether this is the cell that its grid answers where there are no data.

  // Only the cells of cross-tabs do something here: they take in what another one has summed up, and turn it
  // into results when no more comes. Those of a cube have their values from the start.
  virtual ErrorCode Merge(DSGridCell& other) { return 0; }
  virtual ErrorCode Finish() { return 0; }
  // The bytes of a summary's value, or null. They live as long as the grid.
  virtual ErrorCode GetValue(const RDFieldDefinition& summary, const void*& bytes) const = 0;

 private:
  friend class DSGridNode;
  friend class DSValueGrid;

  DSGridNode* row_;
  uint32_t column_;
};

// What formulas in a cell or a heading see of its row and column: each group's alias and value.
struct GroupValueList {
  FLNamedValues values;
  std::vector<Ref<DSDataValue>> owned;
};

// What pages change of the design so that names are whole (output/formatting/grids/room_for_names.h). Lengths
// are twips.
struct RoomForNames {
  std::vector<int32_t> widerColumns;     // in display order
  std::vector<int32_t> widerRowLabels;   // by level, or by dimension if they are indented
  PerAxis<std::vector<bool>> shortened;  // the levels whose members leave out what their heading says
};

// Pages that are kept, and charts, share a grid by Ref.
class DSValueGrid : public QMRefObject {
 public:
  explicit DSValueGrid(RDGridObject& object) : object_(object) {}
  ~DSValueGrid() override;
  RDGridObject& GetGridObject() const { return object_; }

  // ---- Rows and columns
  uint32_t GetCount(Axis axis) const { return uint32_t(nodes_[axis].size()); }
  // In display order only if that is asked for, and the object's style puts totals first on that side.
  DSGridNode& GetNode(Axis, uint32_t place, GridOrder = GridOrder::Source) const;
  DSGridNode& AppendNode(Axis, uint16_t level, std::array<Ref<DSDataValue>, 3> values, bool spanning = false);

  // ---- Cells
  // Where there are no data it answers the blank cell. That is one for the whole grid: the next call moves
  // it.
  DSGridCell& GetCell(uint32_t row, uint32_t column, GridOrder = GridOrder::Source);
  virtual std::unique_ptr<DSGridCell> CreateCell(DSGridNode* row, uint32_t column) = 0;

  // Decided once, when pages first ask: for a grid that stands on one page, and for one that is torn between
  // several.
  std::array<std::shared_ptr<const RoomForNames>, 2> roomForNames;

  // Finds parents, children and display order. Call it when all nodes are there, also after reading a grid
  // back.
  virtual void BuildTrees();
  // Nodes below such a level have no parent.
  virtual bool IsGrandTotalLevel(uint16_t) const { return false; }

  // Adds the groups of a row or column, from the innermost outwards.
  static ErrorCode AddGroupValues(const DSGridNode&, GroupValueList&);

 protected:
  // Puts the rows, or the columns, into another order, and deletes those that are left out. Cells move along.
  void reorder(Axis, const std::vector<uint32_t>& places);
  // A row, or a column, gets the merged cells of others instead of its own.
  ErrorCode mergeFrom(Axis, uint32_t place, const std::vector<uint32_t>& parts);

 private:
  void findParents(Axis);
  void addToDisplay(DSGridNode&);

  RDGridObject& object_;
  PerAxis<std::vector<std::unique_ptr<DSGridNode>>> nodes_;
  PerAxis<std::vector<DSGridNode*>> display_, roots_;
  std::unique_ptr<DSGridCell> blankCell_;
};

}  // namespace vr
