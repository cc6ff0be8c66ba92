// What clients choose for a chart to show.
#include "automation/structure/specified_groups.h"
#include "client/CrossTabGroup.h"
#include "client/CrossTabGroups.h"
#include "client/CrossTabObject.h"
#include "client/FieldDefinition.h"
#include "client/FieldDefinitions.h"
#include "client/ObjectSummaryFieldDefinitions.h"
#include "client/ReportObjects.h"
#include "client/Section.h"
#include "client/Sections.h"
#include "client/SummaryFieldDefinition.h"
#include "client_charts.h"
#include "report/fields/running_total.h"
#include "support/cross_tab.h"

using namespace vr;
using client::GraphObject;

namespace {

// Joins the names in their order without a separator, as the braces already keep them apart.
// Comparing the text thus checks the number, names and order of the conditions at once.
std::string conditionsOf(const GraphObject& chart) {
  std::string names;
  for (const client::FieldDefinition& field : chart.ConditionFields()) names += field.Name();
  return names;
}

}  // namespace

TEST_CASE("A chart of groups shows those right below it, and the totals of the innermost") {
  ClientCharts charts;
  const GraphObject chart = charts.add(vrGroupGraph, {"{O.Country}"}, "Sum ({O.Amount}, {O.Country})");
  CHECK(chart.DataType() == vrGroupGraph);
  // The six records are, by id: A s 6, B q 4, C r 7, C s 2, D p 5 and E r 3, with country, city
  // and amount. So C shows 7 + 2 = 9. The other expected values in these tests come from the same
  // rows.
  CHECK(charts.values(chart) == "A 6, B 4, C 9, D 5, E 3");
  CHECK(chart.Title() == "Sum of Amount / Country");

  chart.ConditionFields().Add("{O.City}");
  CHECK(conditionsOf(chart) == "{O.Country}{O.City}");
  // The summary moves along to the new innermost group, City, without being set again.
  CHECK(chart.SummaryFields()[1].Name() == "Sum ({O.Amount}, {O.City})");
  CHECK(charts.values(chart) == "A s 6, B q 4, C r 7 s 2, D p 5, E r 3");
  // The outer group cannot be taken away while the inner one stays, since the groups shown have to
  // begin right below the chart. Deleting the inner one, as the next step does, is allowed.
  CHECK(failureOf([&] { chart.ConditionFields().Delete("{O.Country}"); }) == "Invalid field name.");

  chart.ConditionFields().Delete(2);
  CHECK(charts.values(chart) == "A 6, B 4, C 9, D 5, E 3");
  chart.SummaryFields().Add("Count ({O.Id}, {O.City})");
  // A total asked for by City is turned into one by Country, the innermost group the chart shows
  // now.
  CHECK(chart.SummaryFields()[2].Name() == "Count ({O.Id}, {O.Country})");
  CHECK(failureOf([&] { chart.SummaryFields().Add("{O.Amount}"); }) == "Invalid field name.");
  // Place 1 is deleted twice, because the second summary moves up when the first is gone.
  for (int i = 0; i < 2; ++i) chart.SummaryFields().Delete(1);
  CHECK(chart.SummaryFields().Count() == 0);
  CHECK(charts.values(chart) == "");
}

TEST_CASE("A chart of records has conditions, orders and named groups of its own") {
  ClientCharts charts;
  const GraphObject chart = charts.add(vrDetailGraph, {"{O.City}"}, "{O.Amount}");
  // Cities repeat across countries: r is 7 + 3 and s is 6 + 2.
  CHECK(charts.values(chart) == "p 5, q 4, r 10, s 8");
  chart.setConditionFieldSortOrder(1, vrDescendingOrder);
  CHECK(charts.values(chart) == "s 8, r 10, q 4, p 5");

  // River takes p and q, so 5 + 4 = 9, and Sea takes s with 8. City r falls in neither group, and
  // the check leaves open how it is shown.
  const RDValueRangeList groups{{{"River", "{O.City} in [\"p\", \"q\"]"}, {"Sea", "{O.City} = \"s\""}}};
  chart.setConditionFieldSortOrder(1, vrSpecifiedOrder);
  chart.setSpecifiedGroups(1, arrayOfGroups(&groups));
  CHECK(charts.values(chart).starts_with("River 9, Sea 8"));
  RDValueRangeList read;
  // The groups are read back through the client's array and have to equal those that were set.
  CHECK(!takeGroups(chart.SpecifiedGroups(1), read));
  CHECK(read.ranges == groups.ranges);

  SUBCASE("Or none, with a value for each record") {
    CHECK_FALSE(chart.EnableForEachRecord());
    // Turning this on empties the conditions, and the chart then numbers the records from 1 to 6.
    // Turning it off brings the old condition back with its specified groups.
    chart.setEnableForEachRecord(true);
    CHECK(chart.ConditionFields().Count() == 0);
    CHECK(charts.values(chart) == "1 6, 2 4, 3 7, 4 2, 5 5, 6 3");
    chart.setEnableForEachRecord(false);
    CHECK(charts.values(chart).starts_with("River 9, Sea 8"));
    chart.setEnableForEachRecord(true);
    // Adding a condition ends the mode of one value for each record. The condition begins with a
    // plain ascending order, so River and Sea are gone although the field is the same.
    chart.ConditionFields().Add("{O.City}");
    CHECK_FALSE(chart.EnableForEachRecord());
    CHECK(charts.values(chart) == "p 5, q 4, r 10, s 8");
  }
  SUBCASE("A condition is deleted by its place, its name or itself") {
    chart.ConditionFields().Add("{O.Country}");
    // The definition itself is passed here. It stands for City at place 1, so Country is left.
    chart.ConditionFields().Delete(chart.ConditionFields()[1]);
    CHECK(conditionsOf(chart) == "{O.Country}");
    CHECK(charts.values(chart) == "A 6, B 4, C 9, D 5, E 3");
    chart.ConditionFields().Delete("{O.Country}");
    CHECK(chart.ConditionFields().Count() == 0);
  }
  SUBCASE("Values are summarized, or shown as they are") {
    chart.SummaryFields().Add("{O.Note}");
    // Nobody chose a summary here: the field gets a count by itself.
    CHECK(chart.SummaryFields()[2].SummaryType() == vrSTCount);
    chart.SummaryFields().Delete(2);
    CHECK(chart.EnableSummarizeValues());
    chart.setEnableSummarizeValues(false);
    CHECK_FALSE(chart.EnableSummarizeValues());
    // River holds record 2 with 4 and record 5 with 5. Unsummarized it shows 4 and not the sum 9.
    CHECK(charts.values(chart).starts_with("River 4"));
    chart.SummaryFields().Add("{O.Amount}");  // It is shown as the other is.
    CHECK(charts.values(chart).starts_with("River Amount 4 Amount 4"));
  }
}

// Without Country the chart keeps City and both values; without Amount it keeps both conditions
// and one value. In the last row one value is too few for the type, so the whole chart goes.
TEST_CASE("A chart of records loses only what it shows of a column that has gone") {
  const struct {
    const char *column, *conditions;
    int32_t values;
    VRGraphType type = vrSideBySideBarGraph;
  } cases[] = {{"O.Country", "{O.City}", 2},
               {"O.Amount", "{O.Country}{O.City}", 1},
               {"O.Amount", "", 0, vrXYScatterGraph}};  // It needs two values.
  for (const auto& c : cases) {
    CAPTURE(c.column);
    ClientCharts charts;
    const GraphObject chart = charts.add(vrDetailGraph, {"{O.Country}", "{O.City}"}, "{O.Amount}");
    chart.SummaryFields().Add("{O.Id}");
    if (c.type == vrXYScatterGraph) chart.ConditionFields().Delete(2);
    chart.setGraphType(c.type);
    charts.database().dropColumn(c.column);
    // The report header holds nothing but the chart, so the number of its objects tells whether
    // the chart is still there: 1 when values are expected, otherwise 0.
    const int32_t left = charts.report.Sections()["RH"].ReportObjects().Count();
    CHECK(left == (c.values > 0));
    // A chart that has gone must not be asked for its fields.
    if (!left) continue;
    CHECK(conditionsOf(chart) == c.conditions);
    CHECK(chart.SummaryFields().Count() == c.values);
  }
}

TEST_CASE("A chart of records is divided by what is evaluated while printing, also after it was saved") {
  // The running total passes 6, 10, 17, 19, 24 and 27 as the records go by. The grand total is 27
  // for every record, so it makes one group, and the totals by country come sorted by amount.
  const struct {
    const char *condition, *shown;
  } kConditions[] = {{"{@Late}", " p q r s "},
                     {"{#Total}", " 6.00 10.00 17.00 19.00 24.00 27.00 "},
                     {"Sum ({O.Amount})", " 27.00 "},
                     {"Sum ({O.Amount}, {O.Country})", " 3.00 4.00 5.00 6.00 9.00 "}};
  for (auto& row : kConditions) {
    CAPTURE(row.condition);
    ClientCharts charts;
    // WhilePrintingRecords puts the formula off until records print, although City is known when
    // they are read.
    charts.addFormula("Late", "WhilePrintingRecords; {O.City}");
    RDRunningTotalFieldDefinition* total = nullptr;
    // Two conditions with nothing set make a total that adds every record and does not start
    // again, as the expected 6 to 27 show.
    must(charts.fields().GetRunningTotalField({&charts.field("O.Amount")}, "Total",
                                              makeRef<RDRunningTotalCondition>(),
                                              makeRef<RDRunningTotalCondition>(), total));
    charts.add(vrDetailGraph, {row.condition}, "{O.Amount}");
    const std::string pages = charts.pages();
    CHECK(pages.find(row.shown) != std::string::npos);
    // The saved and reopened report has to print exactly the same pages, not merely hold the
    // expected text.
    CHECK(charts.reopened()->pages() == pages);
  }
}

TEST_CASE("A chart of records is not divided by what changes variables while printing") {
  ClientCharts charts;
  const GraphObject chart = charts.add(vrDetailGraph, {"{O.City}"}, "{O.Amount}");
  // Each evaluation raises n, so the result depends on how often and when the formula runs. Half
  // changes nothing itself, but is refused as well because it uses Counted.
  charts.addFormula("Counted", "WhilePrintingRecords; Shared NumberVar n; n := n + 1; n");
  charts.addFormula("Half", "{@Counted} / 2");
  for (const char* field : {"{@Counted}", "{@Half}"})
    CHECK(failureOf([&] { chart.ConditionFields().Add(field); }) == "Invalid graph data type.");
  CHECK(conditionsOf(chart) == "{O.City}");
  CHECK(charts.pages() != "");
}

TEST_CASE("A chart of records outlives the group whose total divides it") {
  ClientCharts charts;
  const GraphObject chart = charts.add(vrDetailGraph, {"Sum ({O.Amount}, {O.Country})"}, "{O.Amount}");
  // The total that divides the chart loses its group here. The chart stays, and its condition can
  // still be reached by place and replaced.
  charts.report.DeleteGroup(1);
  // City is no condition of the chart yet, so this has to fail without harm to the chart.
  CHECK(failureOf([&] { chart.ConditionFields().Delete("{O.City}"); }) == "E_INVALIDARG");
  chart.ConditionFields().Delete(1);
  chart.ConditionFields().Add("{O.City}");
  CHECK(charts.values(chart) == "p 5, q 4, r 10, s 8");
}

TEST_CASE("A chart of a cross-tab shows an outer row or column, and one that divides it") {
  ClientCharts charts;
  RDCrossTabObject& crossTab =
      addCrossTab(charts.section(AreaKind::Report, false), {{{"O.Country"}}, {{"O.City"}}, {{"O.Amount"}}});
  // The cross-tab was made in the engine, so it is wrapped as a client object to be handed to
  // AddGraphObject.
  const client::Object object(ComPtr<IDispatch>(crossTab.GetIDispatch(false)));
  const GraphObject chart =
      client::Section(charts.report.Sections()["RH"]).AddGraphObject(vrCrossTabGraph, 0, 0, object);
  // The collection is fetched once and used through all the changes below, so it has to show the
  // present conditions and not a copy.
  const client::FieldDefinitions conditions = chart.ConditionFields();
  CHECK(conditionsOf(chart) == "{O.Country}");
  CHECK(chart.Title() == "Sum of Amount / Country");
  CHECK(charts.values(chart) == "A 6, B 4, C 9, D 5, E 3");

  conditions.Delete(1);
  CHECK(conditions.Count() == 0);
  CHECK(charts.values(chart) == "");
  // The column field can stand alone, without the row field that the chart showed first.
  conditions.Add("{O.City}");
  CHECK(charts.values(chart) == "p 5, q 4, r 10, s 8");
  // Amount is in the cross-tab as a summary, which does not make it a row or column to divide by.
  CHECK(failureOf([&] { conditions.Add("{O.Amount}"); }) == "Invalid row or column field in cross-tab.");

  conditions.Add("{O.Country}");
  CHECK(conditionsOf(chart) == "{O.City}{O.Country}");
  // The order of adding counts: City is outer and Country divides it, so s splits into A 6 and C
  // 2.
  CHECK(charts.values(chart) == "p D 5, q B 4, r C 7 E 3, s A 6 C 2");
  // Unlike in a chart of groups, the outer condition can be deleted first, and the inner one takes
  // over.
  conditions.Delete(1);
  CHECK(conditionsOf(chart) == "{O.Country}");
  CHECK(charts.values(chart) == "A 6, B 4, C 9, D 5, E 3");
  CHECK(chart.SummaryFields().Count() == 1);
  // The summaries belong to the cross-tab, so the chart takes none of its own.
  CHECK(failureOf([&] { chart.SummaryFields().Add("{O.Amount}"); }) == "Invalid graph type.");
}

TEST_CASE("A chart follows its cross-tab, also when that gets its fields later") {
  ClientCharts charts;
  const client::Sections sections = charts.report.Sections();
  const client::CrossTabObject crossTab = sections["RF"].AddCrossTabObject(0, 0);
  // The cross-tab is still empty here. The chart has no fields until the next two calls fill the
  // cross-tab, and then shows them without being told.
  const GraphObject chart = sections["RH"].AddGraphObject(vrCrossTabGraph, 0, 0, crossTab);
  CHECK(chart.SummaryFields().Count() == 0);
  crossTab.RowGroups().Add("{O.Country}");
  crossTab.SummaryFields().Add("{O.Amount}");
  CHECK(charts.values(chart) == "A 6, B 4, C 9, D 5, E 3");
  CHECK(chart.Title() == "Sum of Amount / Country");

  // Changing the group's field in place has to reach the chart's values and its title alike.
  crossTab.RowGroups()[1].setField("{O.City}");
  CHECK(charts.values(chart) == "p 5, q 4, r 10, s 8");
  CHECK(chart.Title() == "Sum of Amount / City");
}

TEST_CASE("A chart stays with its summary when the user moves that within the cross-tab") {
  ClientCharts charts;
  const client::Sections sections = charts.report.Sections();
  const client::CrossTabObject crossTab = sections["RF"].AddCrossTabObject(0, 0);
  const GraphObject chart = sections["RH"].AddGraphObject(vrCrossTabGraph, 0, 0, crossTab);
  const auto shown = [&] {
    return chart.SummaryFields()[1].SummarizedField().as<client::FieldDefinition>().Name();
  };
  // Goes to the engine's definition, as a user's move does, where summaries count from 0. The
  // client collections count from 1.
  const auto moveFirstDown = [&] {
    static_cast<RDCrossTabObject*>(charts.definition().GetCrossTabs()[0])
        ->GetDefinition()
        .SwapSummaries(0, 1);
  };
  for (const char* field : {"{O.Amount}", "{O.Country}", "{O.City}"}) crossTab.SummaryFields().Add(field);
  // The order becomes Country, Amount, City. The chart stays with Amount, which is now at place 2
  // and is deleted from there.
  moveFirstDown();
  CHECK(shown() == "{O.Amount}");
  crossTab.SummaryFields().Delete(2);
  CHECK(shown() == "{O.Country}");  // which takes its place
  // Country and City are left and change places, and the chart goes with Country to the second
  // place.
  moveFirstDown();
  CHECK(shown() == "{O.Country}");
}
