/*
 * Ties value grids to cross-tabs and checks which layout, cross-tab and summary they settle on. A
 * grid read from records is incomplete until ResolveAfterLoad binds it to a cross-tab of the
 * report. From then on it follows that cross-tab: it lets go when the cross-tab is removed, and
 * looks for another summary when its own is.
 */
#include "charts/data/cross_tab_value_grid.h"

#include "charts/data/grids_report.h"
#include "engine/grids/cross_tab_description.h"
#include "report/bands/layout_edits.h"
#include "support/cross_tab.h"

using namespace vr;
using enum GridLayout;

TEST_CASE("A chart of a cross-tab shows what the cross-tab has") {
  const std::vector<CrossTabGroup> none, one{"Customers.Country"}, two{"Customers.Country", "Customers.Name"};
  // A stored layout gives way to what the cross-tab can fill. Without row groups, Rows turns into
  // Columns. Subdivided Rows stays Rows if there are two row groups, the second dividing the
  // first; with one row and one column group it becomes RowsByColumns.
  const struct {
    std::vector<CrossTabGroup> rows, columns;
    GridLayout stored;
    bool subdivided;
    GridLayout shown;
  } cases[] = {
      {one, one, Rows, false, Rows},
      {one, one, Rows, true, RowsByColumns},
      {two, one, Rows, true, Rows},
      {none, one, Rows, false, Columns},
      {one, none, Rows, true, Rows},
      {one, one, Columns, false, Columns},
      {one, one, Columns, true, ColumnsByRows},
      {one, two, Columns, true, Columns},
      {one, none, Columns, false, Rows},
      {one, one, RowsByColumns, true, RowsByColumns},
      {none, one, RowsByColumns, true, Columns},
      {one, none, ColumnsByRows, true, Rows},
  };
  for (const auto& c : cases) {
    TestReport report;
    RDCrossTabObject& crossTab = addCrossTab(
        report.details(), {.rows = c.rows, .columns = c.columns, .summaries = {{"Orders.Amount"}}});
    const RDCrossTabValueGridDefinition grid(report.definition(), crossTab, 0, c.stored, c.subdivided);
    CHECK(grid.GetLayoutMode() == c.shown);
    // Subdividing takes at least two groups, counted over rows and columns together: one row and
    // no column leaves it off, even if it was asked for.
    CHECK(grid.IsSubdivided() == (c.subdivided && c.rows.size() + c.columns.size() > 1));
  }
}

TEST_CASE("A chart finds its cross-tab again by its number, else takes the last one") {
  GridsReport report;
  auto add = [&](const char* row) -> RDCrossTabObject& {
    return addCrossTab(
        report.details(),
        {.rows = {row}, .columns = {"Orders.Date"}, .summaries = {{"Orders.Amount"}, {"Orders.Quantity"}}});
  };
  RDCrossTabObject &first = add("Customers.Country"), &second = add("Customers.Name");
  RDCrossTabValueGridDefinition grid(report.definition(), first, 1, Rows, true);
  CHECK(grid.GetSummarizedField()->GetShortNameFor(false) == "Sum of Quantity");

  const auto read = report.throughRecords(grid);
  auto& again = static_cast<RDCrossTabValueGridDefinition&>(*read);
  CHECK_FALSE(again.IsComplete());
  must(again.ResolveAfterLoad());
  const auto archived = report.throughArchive(grid);
  // The copy from the archive is held to the same checks without a call of ResolveAfterLoad.
  for (const auto* copy : {&again, static_cast<RDCrossTabValueGridDefinition*>(archived.get())}) {
    CHECK(copy->GetCrossTabObject() == &first);
    CHECK(copy->GetSummaryIndex() == 1);
    // Stored as subdivided Rows, but with a single row group the columns have to do the dividing.
    CHECK(copy->GetLayoutMode() == RowsByColumns);
  }

  // The cross-tab goes while the chart is stored away.
  const auto later = report.throughRecords(grid);
  must(RemoveObject(report.definition(), first));
  CHECK_FALSE(grid.GetCrossTabObject());
  CHECK_FALSE(grid.GetSummarizedField());
  // This grid was bound before and saw its cross-tab go, so it stays empty. The grid in later was
  // never bound and may take the second cross-tab instead.
  must(again.ResolveAfterLoad());  // as when the chart moves
  CHECK_FALSE(again.GetCrossTabObject());
  must(later->ResolveAfterLoad());
  CHECK(static_cast<RDCrossTabValueGridDefinition&>(*later).GetCrossTabObject() == &second);

  // Written without a cross-tab, so there is nothing to look for: resolving succeeds and the grid
  // stays incomplete.
  const auto unbound = report.throughRecords(grid);
  must(unbound->ResolveAfterLoad());
  CHECK_FALSE(unbound->IsComplete());
  const auto orphan = report.throughRecords(*later);
  must(RemoveObject(report.definition(), second));
  // This one was written with a cross-tab, and now none is left to take, which is an error.
  CHECK(orphan->ResolveAfterLoad() == error::notSupported);
}

TEST_CASE(
    "A chart stays with its summary when it moves after the cross-tab's summaries have changed places") {
  TestReport report;
  RDCrossTabObject& crossTab =
      addCrossTab(report.details(),
                  {.rows = {"Customers.Country"}, .summaries = {{"Orders.Amount"}, {"Orders.Quantity"}}});
  RDCrossTabValueGridDefinition grid(report.definition(), crossTab, 1, Rows, false);
  crossTab.GetDefinition().SwapSummaries(0, 1);
  // Quantity has moved from index 1 to index 0. Going by the old index would turn the chart to
  // Amount.
  must(grid.ResolveAfterLoad());
  CHECK(grid.GetSummarizedField()->GetShortNameFor(false) == "Sum of Quantity");
}

TEST_CASE("A chart whose summary leaves the cross-tab shows another one of its field, or else the first") {
  TestReport report;
  RDCrossTabObject& crossTab =
      addCrossTab(report.details(),
                  {.rows = {"Customers.Country"},
                   .summaries = {{"Orders.Amount"}, {"Orders.Quantity", vrSTCount}, {"Orders.Quantity"}}});
  RDCrossTabValueGridDefinition grid(report.definition(), crossTab, 2, Rows, false);
  auto shown = [&] {
    return grid.GetSummarizedField()->GetShortNameFor(false);
  };
  CHECK(shown() == "Sum of Quantity");
  crossTab.GetDefinition().RemoveSummary(2);
  // The sum of Quantity is gone, and the count of the same field is preferred to Amount, although
  // Amount comes first.
  CHECK(shown() == "Count of Quantity");
  crossTab.GetDefinition().RemoveSummary(1);
  CHECK(shown() == "Sum of Amount");
  // One summary is left, at index 0, so index 1 points past the end.
  grid.SetSummaryIndex(1);
  CHECK_FALSE(grid.IsComplete());
}

TEST_CASE("A chart shows the first summary that comes to its cross-tab") {
  GridsReport report;
  RDCrossTabObject& crossTab = addCrossTab(report.details(), {.rows = {"Customers.Country"}});
  RDCrossTabValueGridDefinition written(report.definition(), crossTab, 0, Rows, false);
  const auto read = report.throughRecords(written);
  must(read->ResolveAfterLoad());
  auto& grid = static_cast<RDCrossTabValueGridDefinition&>(*read);
  CHECK_FALSE(grid.IsComplete());
  // The grid is already bound with index 0, so the new summary completes it without another
  // ResolveAfterLoad.
  must(crossTab.GetDefinition().InsertSummarizedField(0, {&report.amount, vrSTSum}));
  REQUIRE(grid.IsComplete());
  CHECK(grid.GetSummarizedField() == crossTab.GetDefinition().GetSummaryField(0));
}
