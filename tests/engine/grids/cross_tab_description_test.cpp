/*
 * Checks that single summaries and whole cross-tab descriptions come back unchanged from their
 * stored form. A description gets there by two routes, straight from the grid's definition or
 * through the working form and its ApplyTo, and both must give equal results. The stored one is
 * then applied to an empty cross-tab and described again for comparison.
 */
#include "engine/grids/cross_tab_description.h"

#include "support/cross_tab.h"
#include "support/test_report.h"

using namespace vr;

TEST_CASE("Summaries are stored with what they summarise") {
  TestReport report;
  RDFieldDefinition &amount = report.field("Orders.Amount"), &quantity = report.field("Orders.Quantity");
  // The cases cover an operation with neither extra, one with a second field and two with a
  // parameter; 65535 is the largest that uint16_t holds.
  const struct {
    VRSummaryType operation;
    uint16_t parameter;
    RDFieldDefinition* second;
  } cases[] = {
      {vrSTSum, 0, nullptr},
      {vrSTDWeightedAvg, 0, &quantity},
      {vrSTDPercentile, 95, nullptr},
      {vrSTDNthLargest, 65535, nullptr},
  };
  for (auto& c : cases) {
    CAPTURE(int(c.operation));
    CrossTabSummarizedField stored;
    CHECK(stored.Store({&amount, c.operation, c.parameter, c.second}) == 0);
    VCrossTabSummarizedField read;
    CHECK(stored.Load(report.details(), read) == 0);
    CHECK(read.field.get() == &amount);
    CHECK(read.operation == c.operation);
    CHECK(read.parameter == c.parameter);
    CHECK(read.secondField.get() == c.second);
  }
  // Loading must fail both when nothing was ever stored and when the last three bytes are gone.
  CrossTabSummarizedField damaged;
  VCrossTabSummarizedField read;
  CHECK(damaged.Load(report.details(), read) != 0);
  must(damaged.Store({&amount, vrSTDWeightedAvg, 0, &quantity}));
  damaged.bytes.resize(damaged.bytes.size() - 3);
  CHECK(damaged.Load(report.details(), read) != 0);
}

TEST_CASE("A cross-tab's description can be stored and gives an equal cross-tab") {
  TestReport report;
  RDCrossTabObject& grid =
      addCrossTab(report.details(), {.rows = {"Customers.Country", {"Orders.Date", 4}},
                                     .columns = {"Orders.Shipped"},
                                     .summaries = {"Orders.Amount", {"Orders.Id", vrSTCount}}});
  grid.GetStyle().options.repeatRowLabels = grid.GetStyle().options.keepColumnsTogether = true;
  grid.GetDefinition().GetAt(Axis::Rows, 1)->SetAlias("Land");
  grid.SetGrandTotalColour(Axis::Columns, rgb(1, 2, 3));
  grid.SetCellMargins(false);

  VCrossTabDescription working;
  grid.GetDefinition().Describe(working);
  // The definition counts the grand total as 0, so its row 1 is entry 0 of groups.rows.
  CHECK(working.groups.rows[0].alias == "Land");
  CHECK(working.grandTotalColour == PerAxis<Color>{kNoColour, rgb(1, 2, 3)});
  CHECK_FALSE(working.showCellMargins);
  CrossTabDescription stored, direct;
  CHECK(working.ApplyTo(stored) == 0);
  CHECK(grid.GetDefinition().Describe(direct) == 0);
  CHECK(stored == direct);

  RDCrossTabObject& other = addCrossTab(report.details(), {});
  other.GetStyle().ApplyDescription(stored);
  CHECK(other.GetDefinition().ApplyDescription(stored) == 0);
  // direct is filled anew from the other grid, so it now shows what ApplyDescription took over.
  CHECK(other.GetDefinition().Describe(direct) == 0);
  CHECK(stored == direct);

  // A group that cannot be stored leaves the target as it was.
  working.summaries.emplace_back();
  CHECK(working.ApplyTo(stored) != 0);
  CHECK(stored == direct);
  CHECK_FALSE(CrossTabGroupDescription().Load(report.details()));
}
