/*
 * Checks the choices behind the chart expert without opening its dialogs. The first tests work on
 * a DetailChoice alone: how its values, conditions and sorts react to a change of mode. Later ones
 * build data from a ChartChoice and a ChartSource, insert a chart through the command, read the
 * choice back from that chart and require that building it again gives the same bytes. The last
 * tests look at what proposeChart picks first for cubes and for groups.
 */
#include "designer/experts/chart/chart_choice.h"

#include <doctest/doctest.h>

#include "charts/commands/chart_commands.h"
#include "charts/data/olap_value_grid.h"
#include "support/charted_report.h"
#include "support/cross_tab.h"
#include "support/olap_grid.h"

namespace vr {
namespace {

using Mode = DetailChoice::Mode;

// "Sum of O.Amount, O.Id by O.Country": what is shown as it is has no summary.
std::string textOf(const DetailChoice& choice) {
  // The summary is part of a value's name unless the choice shows that value as it is. A choice
  // without conditions has no "by" part.
  std::string text;
  for (const ChartValue& value : choice.values)
    text += (text.empty() ? "" : ", ") + value.GetName(!choice.Shows(value));
  for (size_t i = 0; i < choice.conditions.size(); ++i)
    text += (i ? ", " : " by ") + choice.conditions[i].options.GetConditionField()->GetFormulaName();
  return text;
}

// Four conditions are added but two remain: O.Country once, and O.Id, which came last. O.City had
// to give up the second place, so a further field replaces the second condition instead of making
// a third.
TEST_CASE("the choice of records keeps to its mode") {
  ChartedReport report;
  DetailChoice choice;
  auto add = [&](std::string_view name) {
    return choice.AddValue(report.definition(), report.field(name));
  };
  CHECK_FALSE(choice.IsComplete());
  for (const char* name : {"O.Country", "O.Country", "O.City", "O.Id"})
    choice.AddCondition(report.field(name));
  for (const char* name : {"O.Amount", "O.City", "O.Id"}) must(add(name));
  CHECK(textOf(choice) == "Sum of O.Amount, Count of O.City, Sum of O.Id by O.Country, O.Id");
  CHECK(choice.IsComplete());

  // Sorts refer to values by position. Removing value 0 drops the sort on it, and the sort on
  // value 2 must become one on value 1, or it would point past the two values that are left.
  choice.conditions[0].sorts = {{0, vrAscendingOrder}, {2, vrDescendingOrder}};
  choice.RemoveValue(0);
  REQUIRE(choice.conditions[0].sorts.size() == 1);
  CHECK(choice.conditions[0].sorts[0].value == 1);

  // Now value 0 is O.City. It still appears as a count after its flag is cleared, since a text
  // cannot be drawn as it is.
  choice.values[0].summarized = false;
  must(choice.ChangeMode(report.definition(), Mode::AllRecords));
  CHECK(textOf(choice) == "Count of O.City, Sum of O.Id");
  // With each record shown, nothing is summarized. O.City therefore leaves the values, and O.Id
  // loses its sum.
  must(choice.ChangeMode(report.definition(), Mode::EachRecord));
  CHECK(textOf(choice) == "O.Id");
  CHECK_FALSE(choice.TakesValue(report.field("O.City")));
  CHECK_FALSE(choice.TakesCondition(report.field("O.City")));
  // The conditions were gone from the choice in the two other modes and come back here. O.City
  // does not return to the values, so a change of mode can lose values for good.
  must(choice.ChangeMode(report.definition(), Mode::OnChange));
  CHECK(textOf(choice) == "Sum of O.Id by O.Country, O.Id");
}

// Both formulas are evaluated while printing. The numeric one is shown without a summary, whereas
// the text one is counted just like the text field.
TEST_CASE("Only numbers are shown as they are") {
  ChartedReport report;
  report.addFormula("Number", "WhilePrintingRecords; {O.Amount}");
  report.addFormula("Text", "WhilePrintingRecords; {O.City}");
  DetailChoice choice;
  for (const char* name : {"@Number", "@Text", "O.City"})
    must(choice.AddValue(report.definition(), report.field(name)));
  CHECK(textOf(choice) == "@Number, Count of @Text, Count of O.City");
}

// ---- Every layout goes into a chart and comes back.

std::string bytesOf(const ChartedReport& report, RDValueGridDefinitionBase& data) {
  // Writes the data in the report's own format, so two definitions can be compared in all that is
  // stored of them.
  std::string bytes;
  must(report.write(bytes, [&](QMTSLVStream& to) { return data.SaveTSLV(to); }));
  return bytes;
}

// Builds the data, fits a new style to it and inserts the chart through the command. The style
// must see the data before the command takes them over, because the pointer is empty after the
// move. The choice needs a place that has a section, and the chart returned is the last one in the
// report.
const RDChartObject& insertChart(ChartedReport& report, const ChartChoice& choice,
                                 const ChartSource& source) {
  std::unique_ptr<RDValueGridDefinitionBase> data;
  must(choice.Build(report.definition(), source, data));
  Ref<RDChartStyle> style = report.style();
  style->ApplyDataLayout(*data);
  must(report.document().SubmitCommand(std::make_unique<InsertChartCommand>(
      report.document(), std::move(data), std::move(style), *choice.FindSection(report.definition()),
      Rect{100, 200, 3100, 2200})));
  return *report.charts().back();
}

// Inserts a chart and reads its choice back. First the visible parts of both choices are compared,
// then the stored bytes, which also cover what the counts cannot tell, such as sorts or a top N.
void checkRoundTrip(ChartedReport& report, const ChartChoice& choice, const RDReportObject* grid = nullptr) {
  const ChartSource source(report.definition(), grid);
  const RDChartObject& chart = insertChart(report, choice, source);

  ChartChoice again = chartChoiceOf(chart, source);
  CHECK(again.layout == choice.layout);
  CHECK(again.place == choice.place);
  CHECK(again.inFooter == choice.inFooter);
  CHECK(again.CountConditions() == choice.CountConditions());
  CHECK(again.CountValues() == choice.CountValues());
  std::unique_ptr<RDValueGridDefinitionBase> data;
  must(again.Build(report.definition(), source, data));
  // The choice is emptied before anything is written, so the rebuilt data must stand without it.
  again = {};
  const std::string before = bytesOf(report, *chart.GetValueGridDefinition());
  // The rebuilt data are put into the same chart, so that both versions are written from the same
  // place. The bytes of the old data have to be taken before this, as the chart gives them up
  // here.
  chart.GetDefinition()->SetValueGridDefinition(std::move(data));
  CHECK(bytesOf(report, *chart.GetValueGridDefinition()) == before);
}

// doctest runs the body anew for each subcase, so each one starts with a fresh report.
TEST_CASE("a chart gives back what was chosen for it") {
  ChartedReport report;
  SUBCASE("records") {
    ChartChoice choice;
    choice.place = 1;
    choice.inFooter = true;
    for (const char* name : {"O.City", "O.Id"}) choice.details.AddCondition(report.field(name));
    for (const char* name : {"O.Amount", "O.City"})
      must(choice.details.AddValue(report.definition(), report.field(name)));
    choice.details.values[0].summarized = false;
    // A top N, a sort on the second value and a value without summary are set because the
    // comparison of counts alone would not notice their loss.
    choice.details.conditions[0].options.SetTopOrBottomN(3, true);
    choice.details.conditions[0].sorts = {{1, vrDescendingOrder}};
    checkRoundTrip(report, choice);
  }
  SUBCASE("all records") {
    ChartChoice choice;
    must(choice.details.ChangeMode(report.definition(), Mode::AllRecords));
    must(choice.details.AddValue(report.definition(), report.field("O.Amount")));
    checkRoundTrip(report, choice);
  }
  SUBCASE("groups") {
    report.showTotal(1);
    report.showTotal(2);
    const ChartSource source(report.definition());
    // Place 0 is the report, where both groups can be the innermost one shown. Place 1 is within
    // the outer group, where just group 1 remains, and place 2 has nothing left to show.
    CHECK(source.GetInnermostGroups(0) == std::vector<size_t>{0, 1});
    CHECK(source.GetInnermostGroups(1) == std::vector<size_t>{1});  // There is no group below.
    CHECK_FALSE(source.Offers(ValueGridKind::Group, 2));
    ChartChoice choice = proposeChart(source);
    CHECK(choice.layout == ValueGridKind::Group);
    choice.groups.twoGroups = true;
    checkRoundTrip(report, choice);
    choice.place = 1;
    // The groups were chosen for place 0. After a change of place they have to be fitted to what
    // the source offers there, which at place 1 is a single innermost group.
    choice.groups.FitTo(source, 1);
    checkRoundTrip(report, choice);
  }
  SUBCASE("a cross-tab") {
    const RDCrossTabObject& grid = addCrossTab(
        report.section(AreaKind::Report),
        {.rows = {"O.Country", "O.City"}, .columns = {"O.Id"}, .summaries = {"O.City", "O.Amount"}});
    ChartChoice choice = proposeChart(ChartSource(report.definition(), &grid));
    CHECK(choice.layout == ValueGridKind::CrossTab);
    // Each split adds another chart to the same report. That works because insertChart returns the
    // newest one.
    for (GridSplit split :
         {GridSplit{Axis::Columns, GridSplit::None}, GridSplit{Axis::Rows, GridSplit::None},
          GridSplit{Axis::Rows, GridSplit::ByOtherSide}, GridSplit{Axis::Rows, GridSplit::BySameSide},
          GridSplit{Axis::Columns, GridSplit::ByOtherSide}}) {
      choice.crossTab.split = split;
      checkRoundTrip(report, choice, &grid);
    }
  }
  SUBCASE("a cube") {
    const Star star;
    const RDOlapGridObject& grid = addOlapGrid(report.section(AreaKind::Report), star,
                                               {.rows = {{"Region", 1, 2}}, .columns = {{"Date", 2, 2}}});
    ChartChoice choice = proposeChart(ChartSource(report.definition(), &grid));
    CHECK(choice.layout == ValueGridKind::Olap);
    choice.olap.split = {Axis::Rows, GridSplit::ByOtherSide};
    checkRoundTrip(report, choice, &grid);
  }
}

// Levels count from the first generation that the grid shows. With generations 1 to 3 of Region,
// the first holds one member, so the chart starts at level 1. From generation 2 on there are
// several at once, which gives 0. A grid of one generation has nothing below, so it stays at 0.
// With the children of Germany alone, generation 2 has a single member and level 1 is right again.
TEST_CASE("A new chart of a cube shows the first generation of which the grid has several members") {
  const Star star;
  ChartedReport report;
  const struct {
    OlapGridSide regions;
    int32_t level;  // below the first generation of the grid
  } cases[] = {
      {{"Region", 1, 3}, 1},  // the countries, not the total
      {{"Region", 2, 3}, 0},
      {{"Region", 1, 1}, 0},
      {{"Region", 2, 3, {{"\\\\Region\\\\Germany", int32_t(OlapRelation::Children)}}}, 1},
  };
  for (const auto& test : cases) {
    const RDOlapGridObject& grid = addOlapGrid(report.section(AreaKind::Report), star,
                                               {.rows = {test.regions}, .columns = {{"Date", 1, 2}}});
    const ChartSource source(report.definition(), &grid);
    ChartChoice choice = proposeChart(source);
    choice.olap.split = {Axis::Rows, GridSplit::ByOtherSide};
    std::unique_ptr<RDValueGridDefinitionBase> data;
    must(choice.Build(report.definition(), source, data));
    // The second level belongs to Date, which is the same in all cases, so just the first number
    // varies. The cast relies on a cube's grid leading to this kind of data.
    CHECK(static_cast<const RDOlapValueGridDefinition&>(*data).GetLevels() ==
          RDOlapValueGridDefinition::Levels{test.level, 1});
  }
}

TEST_CASE("The groups that are offered first are those of the chart's place") {
  ChartedReport report;
  report.showTotal(2);  // Only the inner group can be shown: at the top of the report, below the outer one.
  const auto offered = [](const ChartChoice& choice) {
    return choice.groups.GetInnermostGroup(choice.place);
  };
  CHECK(offered(proposeChart(ChartSource(report.definition()))) == 1);

  const RDCrossTabObject& grid =
      addCrossTab(report.section(AreaKind::Group), {.rows = {"O.City"}, .summaries = {"O.Amount"}});
  const ChartChoice ofGrid = proposeChart(ChartSource(report.definition(), &grid));
  // The cross-tab lies in a group's section, and the proposal takes its place from there instead
  // of starting at the report.
  CHECK(ofGrid.place == 1);
  CHECK(offered(ofGrid) == 1);

  const ChartSource source(report.definition());
  ChartChoice records;
  records.place = 1;
  records.details.AddCondition(report.field("O.City"));
  must(records.details.AddValue(report.definition(), report.field("O.Amount")));
  // This chart shows records, yet its choice must already offer the right groups for place 1, in
  // case the user changes to that layout.
  const ChartChoice ofRecords = chartChoiceOf(insertChart(report, records, source), source);
  CHECK(ofRecords.place == 1);
  CHECK(offered(ofRecords) == 1);
}

}  // namespace
}  // namespace vr
