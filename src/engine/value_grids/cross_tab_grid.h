// The values of one cross-tab for one group of the report, or for all of it. Its totaller fills it:
//
//   AppendNode for each column and row, AddCell, ApplyOutlineOrder, ApplyGroupSorts, BuildTrees
//
// Cells hold live summaries until ApplyGroupSorts has finished them.
#pragma once
#include "engine/totals/summary_array.h"
#include "engine/value_grids/value_grid.h"
#include "framework/base/pool.h"

namespace vr {

class DSCrossTabGrid;
class DSRecordReader;
class OutlineOfGroups;
class RDCrossTabObject;
class RDGroupOptions;

class DSCrossTabGridCell : public DSGridCell, public Pooled<DSCrossTabGridCell, 8192> {
 public:
  using DSGridCell::DSGridCell;
  DSSummaryArray summaries;  // in the grid's arena; unset in the blank cell

  ErrorCode Merge(DSGridCell& other) override;
  ErrorCode Finish() override;
  // The value of a summary in this cell. Where there are no data a numeric one is 0, and any other null.
  ErrorCode GetValue(const RDFieldDefinition& summary, const void*& bytes) const override;

 private:
  DSCrossTabGrid& grid() const;
};

class DSCrossTabGrid : public DSValueGrid {
 public:
  static constexpr uint32_t kMostLines = 65535;  // on each side
  static constexpr size_t kFirstArenaBlock = 1024;

  // All cells have the summaries of the list. The arena has those that AddCell takes.
  DSCrossTabGrid(RDCrossTabObject&, Ref<const DSSummaryInfoList>, Ref<DSTotallerArena>);
  RDCrossTabObject& GetCrossTab() const;
  const DSSummaryInfoList& GetSummaryInfo() const { return *infos_; }
  DSTotallerArena& GetArena() const { return *arena_; }

  void AddCell(uint32_t row, uint32_t column, DSSummaryArray& taken);
  // The order of an OLAP server's outline; only for reports that read from one.
  ErrorCode ApplyOutlineOrder();
  // Orders one side by the cube's outline (olap/values/outline_order.h).
  ErrorCode OrderByOutline(Axis, OutlineOfGroups&);
  ErrorCode ApplyGroupSorts();  // Keeps the top or bottom N of each row group, and finishes all cells.

  std::unique_ptr<DSGridCell> CreateCell(DSGridNode* row, uint32_t column) override;
  bool IsGrandTotalLevel(uint16_t level) const override { return level == 0; }

 private:
  ErrorCode keepTopGroups(uint16_t level, const RDGroupOptions&);

  Ref<const DSSummaryInfoList> infos_;
  Ref<DSTotallerArena> arena_;
};

// The values that a cross-tab shows at the reader's record: those of the group in whose area it stands. Null
// if there are none, as in a report without records.
ErrorCode GetCrossTabGrid(DSRecordReader&, RDCrossTabObject&, Ref<DSValueGrid>&);

}  // namespace vr
