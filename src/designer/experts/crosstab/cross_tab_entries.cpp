/*
 * Makes new groups and summaries for a cross-tab and keeps its references and order right when the
 * lists change. Groups refer to their ranking summary by index, so inserting, moving or removing a
 * summary also renumbers these references in columns and rows. For generations of a cube
 * dimension, placeOfGeneration works out a place beside their kin in rising order; it changes
 * nothing, and the caller inserts.
 */
#include "designer/experts/crosstab/cross_tab_entries.h"

#include <algorithm>

#include "engine/grids/ranking_summary.h"
#include "framework/base/text.h"
#include "report/fields/database_field.h"
#include "report/fields/summary_kinds.h"

namespace vr {
namespace {

// The dimension is empty for all but generations.
struct Generation {
  std::string dimension;
  uint16_t number = 0;
};

Generation generationOf(const VCrossTabGroupDescription& group) {
  // For a group that has lost its field the cast of null gives null, so it counts as no
  // generation.
  const auto* column = dynamic_cast<const RDOLAPCrossTabFieldDefinition*>(group.options.GetConditionField());
  return column ? Generation{column->GetNameWithoutGeneration(), column->GetGeneration()} : Generation{};
}

template <class F>
void followSummaries(VCrossTabDescription& grid, F&& newPlace) {
  for (Axis axis : kAxes)
    for (VCrossTabGroupDescription& group : grid.groups[axis])
      group.options.rankingSummary = uint16_t(newPlace(group.options.rankingSummary));
}

}  // namespace

bool isCubeMeasure(const RDFieldDefinition& field) {
  if (!field.IsOlapField() || dynamic_cast<const RDOLAPCrossTabFieldDefinition*>(&field)) return false;
  // The static cast relies on an OLAP field being one of two classes, the other of which is ruled
  // out above.
  return static_cast<const RDOLAPDatabaseFieldDefinition&>(field).IsColumnPropertyClear();
}

std::string nameInFormulas(const VCrossTabGroupDescription& group) {
  const RDFieldDefinition* field = group.options.GetConditionField();
  return group.alias.empty() && field ? field->GetFormulaName() : group.alias;
}

VCrossTabGroupDescription newCrossTabGroup(const VCrossTabDescription& grid, RDFieldDefinition& field) {
  constexpr int32_t kCubeCondition = 4;  // Stored cross-tabs have it so; members are texts, without periods.
  const auto isTaken = [&](const std::string& alias) {
    return std::ranges::any_of(kAxes, [&](Axis axis) {
      return std::ranges::any_of(grid.groups[axis], [&](const VCrossTabGroupDescription& group) {
        return equalInAnyCase(nameInFormulas(group), alias);
      });
    });
  };
  const std::string name = field.GetFormulaName();
  std::string alias = name;
  // Columns and rows are searched alike, in any letter case. If "Region" and "region1" are taken,
  // the new alias is "Region2".
  for (int number = 1; isTaken(alias); ++number) alias = name + std::to_string(number);
  return {.options = RDGroupOptions(&field, field.IsOlapField() ? kCubeCondition : 0),
          .alias = std::move(alias)};
}

VCrossTabSummarizedField newCrossTabSummary(RDFieldDefinition& field) {
  return {&field, usualSummaryOf(field)};
}

// The place may be at most the number of summaries. Inserting at 1 turns the references 0, 1, 2
// into 0, 2, 3. The test for emptiness must come before the insertion.
void insertSummary(VCrossTabDescription& grid, size_t place, const VCrossTabSummarizedField& summary) {
  // Without a summary the groups say 0 already, which is the place of the first one.
  if (!grid.summaries.empty())
    followSummaries(grid, [&](size_t ranking) { return ranking + (ranking >= place); });
  grid.summaries.insert(grid.summaries.begin() + ptrdiff_t(place), summary);
}

// The summary ends up at index `to`, counted after the move. From 0 to 2, A B C D becomes B C A D,
// and the references 0, 1, 2, 3 become 2, 0, 1, 3.
void moveSummary(VCrossTabDescription& grid, size_t from, size_t to) {
  const auto moved = grid.summaries.begin() + ptrdiff_t(from),
             target = grid.summaries.begin() + ptrdiff_t(to);
  if (from < to)
    std::rotate(moved, moved + 1, target + 1);
  else
    std::rotate(target, moved, moved + 1);
  followSummaries(grid, [&](size_t ranking) {
    if (ranking == from) return to;
    return ranking - (from < ranking && ranking <= to) + (to <= ranking && ranking < from);
  });
}

void removeSummary(VCrossTabDescription& grid, size_t place) {
  grid.summaries.erase(grid.summaries.begin() + ptrdiff_t(place));
  for (Axis axis : kAxes)
    for (VCrossTabGroupDescription& group : grid.groups[axis]) followRemovedSummary(group.options, place);
}

size_t placeOfGeneration(const std::vector<VCrossTabGroupDescription>& groups,
                         const VCrossTabGroupDescription& group, size_t wanted) {
  const Generation added = generationOf(group);
  wanted = std::min(wanted, groups.size());
  if (added.dimension.empty()) return wanted;
  // The inner lambda keeps a reference to the name, so pass a string that outlives the search, not
  // a temporary.
  const auto isOf = [](const std::string& name) {
    return [&name](const VCrossTabGroupDescription& other) {
      return generationOf(other).dimension == name;
    };
  };
  const auto first = std::ranges::find_if(groups, isOf(added.dimension));
  if (first != groups.end()) {
    const auto end = std::find_if_not(first, groups.end(), isOf(added.dimension));
    // The wanted place does not count here. In Region 1, Region 3, Product 1, a Region 2 goes to
    // index 1 and a Region 4 to index 2, the end of the run.
    return size_t(std::find_if(first, end,
                               [&](const auto& other) { return generationOf(other).number > added.number; }) -
                  groups.begin());
  }
  // A new dimension does not part the generations of another one.
  const std::string before = wanted ? generationOf(groups[wanted - 1]).dimension : "";
  if (before.empty()) return wanted;
  // In Region 1, Region 2, Region 3, a first Product wanted at 1 goes to 3. Wanted at a border
  // between dimensions, it stays there.
  return size_t(std::find_if_not(groups.begin() + ptrdiff_t(wanted), groups.end(), isOf(before)) -
                groups.begin());
}

}  // namespace vr
