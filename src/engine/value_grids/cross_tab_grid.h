// The values of one cross-tab for one group of the report, or for all of it. Its totaller fills it:
//
//   AppendNode for each column and row, AddCell, ApplyOutlineOrder, ApplyGroupSorts, BuildTrees
//
// Cells hold live summaries until ApplyGroupSorts has finished them.
#pragma once
#include "engine/totals/summary_array.h"
#include "engine/value_grids/value_grid.h"

namespace vr {

class RDCrossTabObject;

class DSCrossTabGridCell : public DSGridCell {
 public:
  using DSGridCell::DSGridCell;
  DSSummaryArray summaries;  // in the grid's arena; unset in the blank cell

  ErrorCode Merge(DSGridCell& other) override;
  ErrorCode Finish() override;
  // Where there are no data a numeric summary is 0, and any other null.
  ErrorCode GetValue(const RDFieldDefinition& summary, const void*& bytes) const override;
};

class DSCrossTabGrid : public DSValueGrid {
 public:
  static constexpr uint32_t kMostLines = 65535;  // on each side

  // All cells have the summaries of the list, in the order of the cross-tab's.
  DSCrossTabGrid(RDCrossTabObject&, Ref<const DSSummaryInfoList>, Ref<DSTotallerArena>);
  RDCrossTabObject& GetCrossTab() const;
  const DSSummaryInfoList& GetSummaryInfo() const { return *infos_; }
  DSTotallerArena& GetArena() const { return *arena_; }

  // Answers error::gridTooLarge if either side has more than it can hold.
  ErrorCode CheckSize(uint64_t rows, uint64_t columns) const;
  void AddCell(uint32_t row, uint32_t column, DSSummaryArray& taken);
  ErrorCode
  ApplyOutlineOrder();          // the order of an OLAP server's outline; only for reports that read from one
  ErrorCode ApplyGroupSorts();  // Keeps the top or bottom N of each row group, and finishes all cells.

  std::unique_ptr<DSGridCell> CreateCell(DSGridNode* row, uint32_t column) override;
  bool IsGrandTotalLevel(uint16_t level) const override { return level == 0; }

 private:
  Ref<const DSSummaryInfoList> infos_;
  Ref<DSTotallerArena> arena_;
};

}  // namespace vr
