// Totals the records of one group of the report for one cross-tab.
//
// There is one tree of row groups and one of column groups. A record feeds only the cell where its innermost
// groups meet. All totals are merged from these cells when the report's group ends, and only the grid stays.
#pragma once
#include "engine/totals/cross_tab_info.h"
#include "engine/totals/group_finder.h"
#include "engine/value_grids/cross_tab_grid.h"

namespace vr {

class DSTotaller;

// What the totallers of one cross-tab have in common, worked out once for the report's totaller.
struct CrossTabPlan {
  CrossTabPlan(DSTotaller&, const DSCrossTabTotallerInfo&);

  struct Level {
    const DSGroupSubtotalInfo& info;
    GroupKeyFields keyFields;
    RecordField name;   // what the group's name formula says
    bool showsMembers;  // of a cube, whose outline will order them
  };
  DSTotaller& totaller;
  const DSCrossTabTotallerInfo& info;
  PerAxis<std::vector<Level>> levels;  // from the outermost
  // Years and months of one date: its value tells the groups on all levels.
  PerAxis<bool> isOfOneValue{};
  std::vector<SummaryFeeder> feeders;
  std::vector<SummarySlot> emptyCell;
  bool discardsOthers = false;  // on some level
};

class DSCrossTabTotaller {
 public:
  explicit DSCrossTabTotaller(const CrossTabPlan&);
  DSCrossTabTotaller(const DSCrossTabTotaller&) = delete;
  const DSCrossTabTotallerInfo& GetInfo() const { return plan_.info; }

  ErrorCode AddRecord(DSRecordStore&);
  ErrorCode Absorb(DSCrossTabTotaller&);                        // Takes all that the other one has gathered.
  ErrorCode Finish();                                           // After a cancel there is no grid.
  const Ref<DSCrossTabGrid>& GetGrid() const { return grid_; }  // null before Finish
  void Forget();                                                // Gives up all but the grid.

 private:
  struct Group;
  struct Cell;
  class RowsInProgress;

  ErrorCode isDiscarded(DSRecordStore&, bool&) const;
  ErrorCode findGroup(Axis, DSRecordStore&, Group*&);
  ErrorCode enterGroup(Axis, Group& parent, const GroupKey&, Group*&);
  ErrorCode nameGroup(const CrossTabPlan::Level&, const GroupKey&, DSRecordStore&, Group&) const;
  DSSummaryArray findCell(Group& row, const Group& column, bool& isNew);
  SummarySlot* newSummaries() const;
  ErrorCode join(Axis, Group& own, Group& theirs, std::vector<Group*>& ownByNumber);

  static void listLines(Group&, std::vector<Group*>& lines);
  static void appendNode(DSCrossTabGrid&, Axis, const Group&);
  void addCells(DSCrossTabGrid&, const PerAxis<std::vector<Group*>>& lines);

  const CrossTabPlan& plan_;
  Ref<DSTotallerArena> arena_;             // of all that follows
  PerAxis<ArenaArray<Group*>> groups_;     // in order of arrival, the grand total first
  PerAxis<GroupFinder<Group>> innermost_;  // by value, where that tells the groups on all levels
  Ref<DSCrossTabGrid> grid_;
};

// The cross-tabs in the areas of one level, with a totaller of each for every group. A level without
// cross-tabs has no such object.
class CrossTabTotallers {
 public:
  using Totaller = std::unique_ptr<DSCrossTabTotaller>;
  CrossTabTotallers(DSTotaller&, const DSSubtotalInfo& level);

  uint32_t AddGroup();  // Answers the number by which OfGroup knows it.
  std::span<const Totaller> OfGroup(uint32_t group) const {
    return std::span(totallers_).subspan(size_t(group) * plans_.size(), plans_.size());
  }
  void Clear() { totallers_.clear(); }
  void ForgetUnfinished();

 private:
  std::vector<CrossTabPlan> plans_;
  std::vector<Totaller> totallers_;  // group by group
};

}  // namespace vr
