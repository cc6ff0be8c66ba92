/*
 * Builds small cross-tab grids by hand, without records, and checks the order of their rows, the
 * parents in their trees and the cell that stands for missing data. HandMadeGrid appends the nodes
 * of both axes, then builds the trees; the tests read nodes and cells from the finished grid.
 */
#include <doctest/doctest.h>

#include "engine/value_grids/cross_tab_grid.h"
#include "support/cross_tab.h"
#include "support/test_report.h"

using namespace vr;

namespace {

// Rows are given as their levels, in source order: "221210" is two groups within another, one within the
// next, and the grand total. There is one column, and its total.
struct HandMadeGrid {
  explicit HandMadeGrid(std::string_view rows) {
    for (char level : rows) grid->AppendNode(Axis::Rows, uint16_t(level - '0'), {});
    for (uint16_t level : {1, 0}) grid->AppendNode(Axis::Columns, level, {});
    grid->BuildTrees();
  }
  // By their places in source order.
  std::string rows(GridOrder order) const {
    std::string places;
    for (uint32_t i = 0; i < grid->GetCount(Axis::Rows); ++i)
      places += std::to_string(grid->GetNode(Axis::Rows, i, order).GetIndex());
    return places;
  }

  TestReport report;
  // Members are initialised in this order, and each needs the one before: the cross-tab lies in
  // the report, and the grid is made from the cross-tab.
  RDCrossTabObject& crossTab =
      addCrossTab(report.details(), {{"Customers.Country", "Customers.Name"},
                                     {"Orders.Id"},
                                     {"Orders.Amount", {"Orders.Notes", vrSTMaximum}}});
  Ref<DSCrossTabGrid> grid =
      makeRef<DSCrossTabGrid>(crossTab, makeRef<DSSummaryInfoList>(), makeRef<DSTotallerArena>());
};

}  // namespace

TEST_CASE("Totals come before their members if the style says so") {
  const struct {
    const char *levels, *totalsFirst, *parents;  // None has the grand total for its parent.
  } cases[] = {
      {"0", "0", "-"},
      {"110", "201", "---"},
      {"221210", "520143", "22-4--"},
  };
  for (auto& test : cases) {
    CAPTURE(std::string(test.levels));
    HandMadeGrid made(test.levels);
    const std::string source = made.rows(GridOrder::Source);
    CHECK(std::ranges::is_sorted(source));
    CHECK(made.rows(GridOrder::Display) == source);
    // Display order follows the style without new trees. "221210" becomes "520143": grand total 5,
    // group 2 with 0 and 1, then group 4 with 3.
    made.crossTab.GetStyle().options.totalsFirst.rows = true;
    CHECK(made.rows(GridOrder::Source) == source);
    CHECK(made.rows(GridOrder::Display) == test.totalsFirst);
    std::string parents;
    for (uint32_t i = 0; i < made.grid->GetCount(Axis::Rows); ++i) {
      const DSGridNode* parent = made.grid->GetNode(Axis::Rows, i).GetParent();
      parents += parent ? std::to_string(parent->GetIndex()) : "-";
    }
    CHECK(parents == test.parents);
  }
}

TEST_CASE("One blank cell stands wherever there are no data") {
  HandMadeGrid made("110");
  made.grid->GetNode(Axis::Rows, 1).SetCell(made.grid->CreateCell(nullptr, 1));
  CHECK_FALSE(made.grid->GetCell(1, 1).IsBlank());

  // Both calls give the same object, which takes on the place asked for last. So first now tells
  // row 2 as well, and a blank has to be read before the next is asked for.
  DSGridCell &first = made.grid->GetCell(0, 1), &second = made.grid->GetCell(2, 0);
  CHECK(&first == &second);
  CHECK(second.IsBlank());
  CHECK(second.GetRowNode().GetIndex() == 2);
  CHECK(second.GetColumnNode().GetIndex() == 0);
  const void *amount, *notes;
  must(second.GetValue(*made.crossTab.GetDefinition().GetSummaryField(0), amount));
  must(second.GetValue(*made.crossTab.GetDefinition().GetSummaryField(1), notes));
  CHECK(valueAs<double>(amount) == 0);
  CHECK(notes == nullptr);
}
