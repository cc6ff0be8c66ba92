// An existing chart goes through the expert, its command and the history.
#include "charts/commands/chart_commands.h"
#include "charts/interface/chart_interface.h"
#include "designer/experts/chart/edited_chart.h"
#include "dialogs/chart-expert.h"
#include "support/field_uses.h"
#include "support/orders_report.h"
#include "support/test_pch.h"

namespace vr::changed_chart_test {
namespace {

using namespace chart_expert;

// The report, and what the chart engine draws.
std::string stateOf(const ChartedReport& report) {
  // Joins the stored records of the report with the graph written from the first chart's style, so
  // a comparison notices a difference in either. It needs a report with at least one chart.
  std::string graph;
  must(report.charts().at(0)->GetChartStyle()->SelectGraph()->WriteGraph(graph));
  return recordsOf(report.definition()) + graph;
}

// One after the other, on each page.
const DialogScript kChanges[] = {
    DialogScript(chartExpertTypePage::kTemplate)
        .select(chartExpertTypePage::kTypeList, "Line")
        .check(chartExpertTypePage::kHorizontal),
    DialogScript(chartExpertDataPage::kTemplate)
        .check(chartExpertDataPage::kGroup)
        .step("groups",
              onPage(DialogScript(chartGroupPanel::kTemplate).select(chartGroupPanel::kOnChangeOf, 1))),
    DialogScript(chartExpertOptionsPage::kTemplate).check(chartExpertOptionsPage::kShowLegend, false),
    DialogScript(chartExpertTextPage::kTemplate)
        .check(chartExpertTextPage::kIsDefaultTitle, false)
        .setText(chartExpertTextPage::kTitle, "Our cities"),
};

// Visits the first given number of pages in the order of kChanges, all four by default and none
// for 0. It presses no closing button, so the caller must add IDOK or IDCANCEL.
DialogScript changes(size_t pages = std::size(kChanges)) {
  DialogScript expert(kExpert);
  for (size_t i = 0; i < pages; ++i) expert.step("page " + std::to_string(i), onPage(kChanges[i]));
  return expert;
}

// Opens the expert on the report's first chart. The script has to be queued before the call,
// because the result is there only once the expert has closed. An empty result means that it was
// cancelled or that nothing was changed.
std::optional<ChartExpertResult> run(const ChartedReport& report, DialogScript expert) {
  expert.queue();
  auto made = InsertChartWithExpert(nullptr, report.definition(), report.charts().at(0));
  CHECK(DialogScript::failures() == "");
  return made;
}

TEST_CASE("A chart is changed on all pages, taken back and changed again") {
  EditedChart report;
  report.showTotal(2);
  const std::string before = stateOf(report);
  auto made = run(report, changes().press(IDOK));
  REQUIRE(made);
  // The expert works on data and a style of its own. The report must stay as it was until the
  // command below is submitted.
  CHECK(stateOf(report) == before);
  // The command takes over the data and the style, so made no longer holds them after this.
  must(report.document().SubmitCommand(std::make_unique<ChartExpertCommand>(
      report.document(), *report.chart, std::move(made->data), std::move(made->style), *made->section)));

  const std::string after = stateOf(report);
  const ChartStyleSettings& settings = report.charts().at(0)->GetChartStyle()->settings;
  CHECK(settings.types == ChartTypes{ChartType::Line, ChartSubtype::Lines});
  CHECK(settings.direction == vrHorizontalGraph);
  CHECK_FALSE(settings.showLegend);
  CHECK(settings.title(ChartText::Title).text == "Our cities");
  // Nobody typed this title. It follows from choosing entry 1 on the groups panel, which shows
  // both groups, while the chart's title is the typed one because its default was switched off.
  CHECK(settings.title(ChartText::GroupsTitle).text == "Country & City");
  // The second round undoes what the first Redo restored, and so finds state that would survive
  // one pass but not two.
  for (int round = 0; round < 2; ++round) {
    must(report.document().Undo());
    CHECK(stateOf(report) == before);
    must(report.document().Redo());
    CHECK(stateOf(report) == after);
  }
  // After saving and opening again, OK without a change gives no result. The expert must therefore
  // read the stored chart back to exactly the choices that made it.
  CHECK_FALSE(run(*report.reopened(), DialogScript(kExpert).press(IDOK)));
}

// The transparent box in the first case has nothing to do with markers. It is there because OK
// gives a result only if something was changed, and the markers must then still be the rectangles
// of size 750.
TEST_CASE("A chart draws the markers that were chosen, and otherwise its own") {
  using enum chartExpertOptionsPage::Id;
  constexpr ChartTypes kMarkedLines{ChartType::Line, ChartSubtype::MarkedLines};
  const struct {
    ChartTypes types;
    DialogScript page;
    VRMarkerShape shape;
    int32_t size;
  } cases[] = {
      {kMarkedLines, DialogScript(kTemplate).check(kTransparent), vrRectangleShape, 750},
      {kMarkedLines, DialogScript(kTemplate).select(kMarkerShape, "Triangle").select(kMarkerSize, "Large"),
       vrTriangleShape, 1250},
      {kBars, DialogScript(chartExpertTypePage::kTemplate).select(chartExpertTypePage::kTypeList, "Line"),
       vrRectangleShape, 750},  // as the page says
  };
  for (const auto& one : cases) {
    EditedChart report(one.types);
    const auto made = run(report, DialogScript(kExpert).step("page", onPage(one.page)).press(IDOK));
    CAPTURE(one.shape);
    REQUIRE(made);
    // The shape and the size are asked of the graph that the style selects, so this checks what is
    // drawn and not just what the settings say.
    CHECK(made->style->SelectGraph()->GetMarkerShape() == one.shape);
    CHECK(made->style->SelectGraph()->GetMarkerSize() == one.size);
  }
}

// The bars carry a stored marker width of 1250 while the chart sets its options by itself. Turned
// into lines, the graph draws markers of 750, and the settings must then say 750 too instead of
// keeping the old number.
TEST_CASE("A chart that sets its options by itself tells the size of the markers that it draws") {
  EditedChart report(kBars, [](ChartStyleSettings& before) {
    before.markerWidth = 1250;
    before.setsOptionsByItself = true;
  });
  const DialogScript line =
      DialogScript(chartExpertTypePage::kTemplate).select(chartExpertTypePage::kTypeList, "Line");
  const auto made = run(report, DialogScript(kExpert).step("type", onPage(line)).press(IDOK));
  REQUIRE(made);
  CHECK(made->style->SelectGraph()->GetMarkerSize() == 750);
  CHECK(made->style->settings.markerWidth == 750);
}

TEST_CASE("After Cancel the chart is as before, and draws so") {
  EditedChart report;
  report.showTotal(2);
  // The uses of the fields are compared as well, since data that the expert built and dropped
  // could leave uses behind that the report's records do not show.
  const std::string before = stateOf(report) + usesOf(report.fields());
  // Runs five times, with 0 to 4 changed pages, on the same report. The state from before the
  // first run must hold after each of them, so leftovers would also add up and show.
  for (size_t pages = 0; pages <= std::size(kChanges); ++pages) {
    CHECK_FALSE(run(report, changes(pages).press(IDCANCEL)));
    CHECK(stateOf(report) + usesOf(report.fields()) == before);
  }
}

// Choosing points makes the present data unfit, so the expert cannot be finished until records are
// chosen on the data page. The order of the steps matters: the state of the OK button is read
// between the two pages.
TEST_CASE("Charts of points show records: their data are chosen anew") {
  EditedChart report;
  // Starts as true so that the check below fails if the step that reads the button never ran.
  bool couldFinish = true;
  DialogScript expert(kExpert);
  expert
      .step("type", onPage(DialogScript(chartExpertTypePage::kTemplate)
                               .select(chartExpertTypePage::kTypeList, "XY Scatter")))
      .step("not complete",
            [&](CDialog& sheet) {
              couldFinish = sheet.GetDlgItem(IDOK)->IsWindowEnabled();
              return true;
            })
      .step("data", onPage(DialogScript(chartExpertDataPage::kTemplate)
                               .step("records", onPage(DialogScript(chartDetailPanel::kTemplate)
                                                           .click(kFields, "O.Country")
                                                           .press(chartDetailPanel::kAddCondition)
                                                           .click(kFields, "O.Amount")
                                                           .press(chartDetailPanel::kAddValue)
                                                           .click(kFields, "O.City")
                                                           .press(chartDetailPanel::kAddValue)))))
      .press(IDOK);
  const auto made = run(report, expert);
  CHECK_FALSE(couldFinish);
  REQUIRE(made);
  CHECK(made->data->GetKind() == ValueGridKind::Detail);
  CHECK(made->style->settings.title(ChartText::Title).text == "Scatter chart");
  // With points, the first value names the groups axis and the second one the data axis, so the
  // order in which O.Amount and O.City are added decides the titles.
  CHECK(made->style->settings.title(ChartText::GroupsTitle).text == "Sum of Amount");
  CHECK(made->style->settings.title(ChartText::DataTitle).text == "Count of City");
}

TEST_CASE("Who looks at charts of points and takes another type has the data that he had") {
  using enum chartExpertTypePage::Id;
  for (const char* points : {"XY Scatter", "Bubble", "Stock"}) {
    EditedChart report;
    const ValueGridKind before = report.chart->GetValueGridDefinition()->GetKind();
    // If the chart had shown records from the start, the last check would hold without proving
    // that the former data came back.
    REQUIRE(before != ValueGridKind::Detail);
    DialogScript expert(kExpert);
    // The data page is visited while points are selected, so the expert has already shown the
    // other layout when the type changes to lines. The former kind of data must still return.
    expert.step("look", onPage(DialogScript(kTemplate).select(kTypeList, points)))
        .step("at the data too", onPage(DialogScript(chartExpertDataPage::kTemplate)))
        .step("choose", onPage(DialogScript(kTemplate).select(kTypeList, "Line")))
        .press(IDOK);
    const auto made = run(report, expert);
    REQUIRE(made);
    CHECK(made->style->settings.types.type == ChartType::Line);
    CHECK(made->data->GetKind() == before);
  }
}

}  // namespace
}  // namespace vr::changed_chart_test
