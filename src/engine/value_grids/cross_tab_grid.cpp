/*
 * Holds a cross-tab's summaries in a grid, cuts its row groups down to their top or bottom N, and
 * finds the grid for a report record. Cells carry live summaries while groups can still be merged;
 * ApplyGroupSorts first drops or merges the rows beyond N, then turns the summaries into results
 * in a new arena. BuildTrees has to follow, since reordering deletes rows, and parents and display
 * order are plain pointers to them.
 */
#include "engine/value_grids/cross_tab_grid.h"

#include <algorithm>

#include "engine/grids/object/cross_tab_object.h"
#include "engine/totals/cross_tab_info.h"
#include "engine/totals/totaller.h"
#include "report/sources/data_source_base.h"
#include "report/sources/record_reader.h"

namespace vr {

// ---- Cells

DSCrossTabGrid& DSCrossTabGridCell::grid() const {
  return static_cast<DSCrossTabGrid&>(GetRowNode().GetGrid());
}

// A cell fresh from CreateCell has no summaries, so they are set up from the grid's list first.
// The cast is unchecked: the other cell must be one of a cross-tab too.
ErrorCode DSCrossTabGridCell::Merge(DSGridCell& other) {
  if (!summaries.GetInfos()) summaries.Init(grid().GetSummaryInfo(), grid().GetArena());
  summaries.Merge(static_cast<DSCrossTabGridCell&>(other).summaries, grid().GetArena());
  return 0;
}

// Results go to the arena that the grid has at this moment, so ApplyGroupSorts swaps arenas before
// it calls this. A second call changes nothing.
ErrorCode DSCrossTabGridCell::Finish() {
  if (!summaries.GetInfos() || summaries.IsFinished()) return 0;
  DSSummaryArray results;
  results.CopyResults(summaries, grid().GetArena());
  summaries.TakeFrom(results);
  return 0;
}

ErrorCode DSCrossTabGridCell::GetValue(const RDFieldDefinition& summary, const void*& bytes) const {
  static constexpr double kNothing = 0;
  if (summaries.GetInfos()) return summaries.GetResultBytes(summary, bytes);
  bytes = summary.IsNumeric() ? &kNothing : nullptr;
  return 0;
}

// ---- The grid

DSCrossTabGrid::DSCrossTabGrid(RDCrossTabObject& crossTab, Ref<const DSSummaryInfoList> infos,
                               Ref<DSTotallerArena> arena)
    : DSValueGrid(crossTab), infos_(std::move(infos)), arena_(std::move(arena)) {}

RDCrossTabObject& DSCrossTabGrid::GetCrossTab() const {
  return static_cast<RDCrossTabObject&>(GetGridObject());
}

std::unique_ptr<DSGridCell> DSCrossTabGrid::CreateCell(DSGridNode* row, uint32_t column) {
  return std::make_unique<DSCrossTabGridCell>(row, column);
}

void DSCrossTabGrid::AddCell(uint32_t row, uint32_t column, DSSummaryArray& taken) {
  DSGridNode& node = GetNode(Axis::Rows, row);
  auto cell = std::make_unique<DSCrossTabGridCell>(&node, column);
  cell->summaries.TakeFrom(taken);
  node.SetCell(std::move(cell));
}

// Outer levels are cut first. Totals go on counting the groups that are left out.
ErrorCode DSCrossTabGrid::ApplyGroupSorts() {
  const RDCrossTabDefinition& definition = GetCrossTab().GetDefinition();
  // A null ends the options. Group 0 is level 1, as level 0 is the grand total.
  for (uint16_t group = 0; const RDGroupOptions* options = definition.GetGroupOptions(Axis::Rows, group);
       ++group)
    if (options->GetTopOrBottomN())
      if (auto e = keepTopGroups(uint16_t(group + 1), *options)) return e;

  // The results get an arena of their own: what the summaries have gathered goes with the old one.
  const Ref<DSTotallerArena> live = std::exchange(arena_, makeRef<DSTotallerArena>(kFirstArenaBlock));
  // Runs without any top N too, as cells must be finished in either case. The old arena has to
  // last until the loop ends, for the live summaries are read from it.
  for (uint32_t row = 0; row < GetCount(Axis::Rows); ++row)
    for (const std::unique_ptr<DSGridCell>& cell : GetNode(Axis::Rows, row).GetCells())
      if (auto e = cell->Finish()) return e;
  return 0;
}

// The groups of a level that have the same parent are ranked by their value in the grand-total column.
ErrorCode DSCrossTabGrid::keepTopGroups(uint16_t level, const RDGroupOptions& options) {
  struct Group {
    uint32_t first, total;  // its rows: the last is its own
  };
  std::vector<Group> groups;
  std::vector<uint32_t> kept;
  const RDFieldDefinition* ranking = GetCrossTab().GetRankingSummary(options);
  const bool descending = options.GetSortDirection() == vrDescendingOrder;
  auto summaries = [&](const Group& group) -> const DSSummaryArray& {
    return static_cast<DSCrossTabGridCell&>(GetCell(group.total, GetCount(Axis::Columns) - 1)).summaries;
  };
  // Descending order swaps the operands, so groups of equal value rank before neither and the
  // stable sort keeps their source order.
  auto ranksBefore = [&](const Group& a, const Group& b) {
    return descending ? summaries(b).Compare(summaries(a), *ranking) < 0
                      : summaries(a).Compare(summaries(b), *ranking) < 0;
  };
  auto keepTopOf = [&](DSGridNode& parent) -> ErrorCode {
    if (ranking) std::ranges::stable_sort(groups, ranksBefore);
    const size_t count = std::min<size_t>(groups.size(), options.GetTopOrBottomN());
    for (size_t i = 0; i < count; ++i)
      for (uint32_t row = groups[i].first; row <= groups[i].total; ++row) kept.push_back(row);
    std::vector<DSGridNode*> leftOut;  // without those that another group counts
    for (size_t i = count; i < groups.size(); ++i)
      if (DSGridNode& total = GetNode(Axis::Rows, groups[i].total); !total.isPartOfAnother)
        leftOut.push_back(&total);
    if (leftOut.empty()) {
      // Nothing is missing.
    } else if (options.DiscardsOtherGroups()) {
      parent.hidden = false;  // It no longer repeats a group that is shown.
    } else {
      // The first group left out lends its total row to all of them; its members are not kept.
      // With N 2 and sums of 50, 30, 15 and 5, the row of 15 ends at 20.
      DSGridNode& others = *leftOut[0];
      others.values = {};
      others.isOthers = true;
      others.hidden = false;
      for (size_t i = 1; i < leftOut.size(); ++i)
        if (auto e = others.MergeCells(*leftOut[i])) return e;
      kept.push_back(others.GetIndex());
    }
    groups.clear();
    return 0;
  };

  // A group's rows end with its total, and the next row of a lower level closes the set. For level
  // 1 and rows of levels 2 2 1 2 1 0, the groups are rows 0 to 2 and 3 to 4, and row 5 is their
  // parent.
  for (uint32_t row = 0, first = 0; row < GetCount(Axis::Rows); ++row) {
    const uint16_t rowLevel = GetNode(Axis::Rows, row).GetLevel();
    if (rowLevel > level) continue;
    if (rowLevel == level) {
      groups.push_back({first, row});
    } else {
      if (auto e = keepTopOf(GetNode(Axis::Rows, row))) return e;
      kept.push_back(row);
    }
    first = row + 1;
  }
  // Only now, because the places gathered above all refer to the old order.
  reorder(Axis::Rows, kept);
  return 0;
}

// ---- On pages

ErrorCode GetCrossTabGrid(DSRecordReader& reader, RDCrossTabObject& crossTab, Ref<DSValueGrid>& grid) {
  grid = nullptr;
  if (reader.HasNoRecords()) return 0;  // The group selection may have refused them all.
  DSDataSourceBase* source = reader.GetDataSource();
  const DSTotallerBase* totaller = source ? source->GetTotaller() : nullptr;
  auto* info = totaller ? totaller->GetInfo().FindCrossTabTotallerInfo(crossTab) : nullptr;
  if (!info) return 0;
  SubtotalHandle group;
  Ref<DSCrossTabGrid> found;
  // At level 0 the group is the whole report, so the record makes no difference.
  const uint32_t record = info->GetLevel() ? reader.GetRecordNumber() : 0;
  if (auto e = source->GetGroupOfRecord(info->GetLevel(), record, group); e || !group) return e;
  if (auto e = group->GetCrossTab(*info, found)) return e;
  grid = std::move(found);
  return 0;
}

}  // namespace vr
