// What a design host does with charts, cross-tabs and subreports.
#include <set>

#include "charts/interface/graph_look.h"
#include "client/DCrossTabObject.h"
#include "client/DFieldObject.h"
#include "client/DGraphObject.h"
#include "client/DReport.h"
#include "client/DReportObject.h"
#include "client/DSubreportObject.h"
#include "client/GraphObject.h"
#include "client/Report.h"
#include "dialogs/chart-engine.h"
#include "dialogs/common-format.h"
#include "dialogs/picture-format.h"
#include "platform/window/message_box.h"
#include "platform/window/script_steps.h"
#include "report/document/report_document.h"
#include "report/document/report_template.h"
#include "report/objects/subreport_object.h"
#include "support/charted_report.h"
#include "support/cross_tab.h"
#include "support/folder.h"
#include "support/handles.h"
#include "support/olap_grid.h"
#include "support/test_report.h"
#include "text_ids.h"

using namespace vr;

namespace {

// Runs a design host's handles on charts, cross-tabs, OLAP grids and subreports of reports built
// for each case. A case gets its handle through the object's proxy, queues scripts for the dialogs
// and answers for the message boxes, and only then calls the command that opens them.
// DialogScript::failures() is compared with an empty string afterwards, which shows that the
// scripts ran as written. The outcome is mostly read from the report's own objects, its laid-out
// pages or its undo history, so that a change the dialog showed but did not store is noticed.
template <class H>
H hostsHandle(QMObjectWithProxy& object) {
  return handleOf<H>(*object.GetProxy());
}

// Gives the name of the step that undo would take back next. The flag from canUndo is dropped and
// the name starts empty, so callers compare names and do not learn whether undo is possible.
std::string undoName(RDReportDocument& report) {
  bool can = false;
  std::string name;
  handleOf<client::DReport>(report).canUndo(can, name);
  return name;
}

}  // namespace

TEST_CASE("The dialogs of a chart change it by a command, and Cancel changes nothing") {
  ChartedReport report;
  RDChartObject& chart = report.addChart(report.section(AreaKind::Report), report.style());
  const auto design = hostsHandle<client::DGraphObject>(chart);
  // Adding the chart may have left a step of its own, so the case compares with this name and does
  // not expect an empty one.
  const std::string before = undoName(report.document());
  CHECK_FALSE(design.is3DChart());

  DialogScript(chartOptions::kTemplate).press(IDCANCEL).queue();
  design.changePelmetChartTitle(0);
  CHECK(undoName(report.document()) == before);

  // The outer script drives the sheet and the inner one, wrapped by onPage, the controls of a
  // page. The button is pressed last because it closes the sheet.
  DialogScript(chartOptions::kTemplate)
      .step("title",
            onPage(DialogScript(chartTitlesPage::kTemplate).setText(chartTitlesPage::kTitle, "Orders")))
      .press(IDOK)
      .queue();
  design.changePelmetChartTitle(0);
  CHECK(DialogScript::failures() == "");
  CHECK(undoName(report.document()) == "Edit Chart");
  CHECK(chart.GetChartStyle()->settings.title(ChartText::Title).text == "Orders");
}

// Five dialogs are run one after the other on the same chart, then all five are undone one by one.
// The style is recorded as text after each, so that every undo can be compared with the exact
// state before its dialog.
TEST_CASE("Each dialog of a chart is one step of the history") {
  using enum chartTypePage::Id;
  using Design = client::DGraphObject;
  // The order counts, since each dialog works on the chart the one before has left: the viewing
  // angle is changed while the chart is a 3D riser, the bar gap when it is a bar chart again.
  const std::pair<void (Design::*)(int32_t) const, DialogScript> cases[] = {
      {&Design::changePelmetChartType, DialogScript(kTemplate).select(kKinds, "3D Riser")},
      {&Design::changePelmetChartViewingAngle,
       DialogScript(chartAnglePage::kTemplate).select(chartAnglePage::kAngles, "Max View")},
      {&Design::changePelmetChartType, DialogScript(kTemplate).select(kKinds, "Bar")},
      {&Design::changePelmetChartOptions,
       DialogScript(chartOptionsPage::kTemplate).setText(chartOptionsPage::kBarGap, "80")},
      {&Design::changePelmetChartGrid, DialogScript(chartDataAxisPage::kTemplate)
                                           .check(chartDataAxisPage::kMajorLines, false)
                                           .check(chartDataAxisPage::kMinorLines)},
  };
  ChartedReport report;
  RDChartObject& chart = report.addChart(report.section(AreaKind::Report), report.style());
  const auto design = hostsHandle<Design>(chart);
  // Both lists start with the untouched chart and so hold one entry more than the cases: entry i
  // is the state before case i, entry i + 1 the state after it. Five cases give six entries.
  std::vector<std::string> styles{report.record(*chart.GetChartStyle())};
  std::vector<bool> spatial{design.is3DChart()};
  for (const auto& [open, change] : cases) {
    DialogScript(chartOptions::kTemplate).step("change", onPage(change)).press(IDOK).queue();
    (design.*open)(0);
    CHECK(DialogScript::failures() == "");
    styles.push_back(report.record(*chart.GetChartStyle()));
    spatial.push_back(design.is3DChart());
  }
  // Read in order: the new chart, the riser, the riser from another angle, then the bar chart with
  // its gap and its grid lines.
  CHECK(spatial == std::vector<bool>{false, true, true, false, false, false});
  // Counts down from 4 to 0. With left at 4 the chart has styles[5], and one undo must bring back
  // styles[4].
  for (size_t left = std::size(cases); left-- > 0;) {
    CAPTURE(left);
    // Had a dialog changed nothing, the comparison after its undo would hold without proving
    // anything.
    CHECK(styles[left] != styles[left + 1]);
    CHECK(undoName(report.document()) == "Edit Chart");
    must(report.document().Undo());
    CHECK(report.record(*chart.GetChartStyle()) == styles[left]);
  }
}

TEST_CASE("A group's chart goes on naming its group when a dialog has changed it") {
  ChartedReport report;
  // The section is made 5000 high first, so that it has room for a chart 4500 high.
  const auto addIn = [&](RDSection& section) -> RDChartObject& {
    section.SetHeight(5000);
    RDChartObject& chart = report.addChart(section, report.style());
    chart.SetRect({0, 0, 6000, 4500});
    return chart;
  };
  const auto design = hostsHandle<client::DGraphObject>(addIn(report.section(AreaKind::Group)));
  addIn(report.section(AreaKind::Report, false));
  // Ends the case if the chart does not name its group to begin with, as the checks after the
  // dialog would then say nothing about the dialog.
  REQUIRE(report.pages().find("ForA") != std::string::npos);

  DialogScript(chartOptions::kTemplate)
      .step("change",
            onPage(DialogScript(chartOptionsPage::kTemplate).setText(chartOptionsPage::kBarGap, "80")))
      .press(IDOK)
      .queue();
  design.changePelmetChartOptions(0);
  CHECK(DialogScript::failures() == "");
  const std::string pages = report.pages();
  for (const char* group : {"ForA", "ForB", "ForC", "ForD", "ForE"})
    CHECK(pages.find(group) != std::string::npos);
}

TEST_CASE("What a chart does not show for now outlives its dialogs") {
  using enum chartTypePage::Id;
  ChartedReport report;
  RDChartObject& chart = report.addChart(report.section(AreaKind::Report), report.style(), 2);
  const auto design = hostsHandle<client::DGraphObject>(chart);
  const auto client = hostsHandle<client::GraphObject>(chart);
  client.setMarkerShape(vrDiamondShape);
  client.setDataAxisNumberFormat(vrTwoDecimal);  // It counts when the axis has a range of its own.
  // The rows build on each other. The riser hides the legend, a look at the titles closed with OK
  // must not turn hidden into switched off, and the bar chart must show the legend again without
  // anyone asking for it.
  const struct {
    const char* chosen;  // null: the user only looks at the titles
    bool hasLegend;
  } cases[] = {{"3D Riser", false}, {nullptr, false}, {"Bar", true}, {nullptr, true}};
  for (const auto& c : cases) {
    CAPTURE(c.chosen);
    DialogScript dialog(chartOptions::kTemplate);
    if (c.chosen) dialog.step("type", onPage(DialogScript(kTemplate).select(kKinds, c.chosen)));
    dialog.press(IDOK).queue();
    c.chosen ? design.changePelmetChartType(0) : design.changePelmetChartTitle(0);
    CHECK(DialogScript::failures() == "");
    // This reads what the graph shows at the moment, while the client's handle below reads what
    // was set. For the riser the two differ: no legend is shown, yet EnableShowLegend stays true.
    CHECK(bool(GraphLook(chart.GetChartStyle()->GetGraph()).get(chartAttribute::ShowLegend)) == c.hasLegend);
    CHECK(client.EnableShowLegend());
    CHECK(client.MarkerShape() == vrDiamondShape);
    CHECK(client.DataAxisNumberFormat() == vrTwoDecimal);
  }
}

TEST_CASE("A dialog gives a chart no type that cannot show its data") {
  ChartedReport report;
  RDChartObject& chart = report.addChart(report.section(AreaKind::Report), report.style());
  // A copy, not a reference, so it keeps the types from before the dialog.
  const ChartTypes before = chart.GetChartStyle()->settings.types;
  DialogScript(chartOptions::kTemplate)
      .step("type",
            onPage(DialogScript(chartTypePage::kTemplate).select(chartTypePage::kKinds, "XY Scatter")))
      .press(IDOK)
      .queue();
  // The refusal comes as a message box once OK is pressed in the sheet, so its answer is queued
  // behind the sheet's script.
  DialogScript::answer("Number of Summary fields is not appropriate for Chart type.", IDOK);
  hostsHandle<client::DGraphObject>(chart).changePelmetChartType(0);
  CHECK(DialogScript::failures() == "");
  CHECK(chart.GetChartStyle()->settings.types == before);
}

TEST_CASE("Nothing of a chart is cut or scaled by its format") {
  ChartedReport report;
  RDChartObject& chart = report.addChart(report.section(AreaKind::Report), report.style());
  // The common page is there to show that the script finds a page that exists. Without it, a
  // script that failed for some other reason would pass as proof that the picture page is missing.
  for (const uint16_t page :
       std::initializer_list<uint16_t>{commonPage::kTemplate, pictureFormatPage::kTemplate}) {
    DialogScript(textId::formatEditor).step("page", onPage(DialogScript(page))).press(IDCANCEL).queue();
    hostsHandle<client::DReportObject>(chart).formatObject(0);
    // Both sides are truth values: the common page must give no failure (true == true), and the
    // picture page must give one (false == false).
    CHECK((DialogScript::failures() == "") == (page != pictureFormatPage::kTemplate));
  }
}

TEST_CASE("A cross-tab and the grid of a cube tell what lies under the mouse") {
  const Star star;
  TestReport report;
  RDGridObject* const grids[] = {
      &addCrossTab(
          report.details(),
          {.rows = {"Customers.Country"}, .columns = {"Customers.Name"}, .summaries = {"Orders.Amount"}}),
      &addOlapGrid(report.details(), star, {.rows = {{"Region", 1, 2}}, .columns = {{"Date", 1, 2}}})};
  for (RDGridObject* grid : grids) {
    const auto design = hostsHandle<client::DCrossTabObject>(*grid);
    client::ReportObject object;
    VRGridObjectCursorHitType hit{};
    std::set<int> kinds;
    const Rect all = grid->GetContentRect();
    // Samples the grid's content every 60 units in both directions instead of aiming at cells, so
    // the case does not depend on where the layout puts them.
    for (int32_t y = all.top; y < all.bottom; y += 60)
      for (int32_t x = all.left; x < all.right; x += 60) {
        design.getCursorHitInfo(x, y, object, hit);
        // The same handle is passed to every call, so this also requires a hit on anything else to
        // clear what an earlier hit left in it.
        CHECK(bool(object) == (hit == vrHitField || hit == vrHitRowLabel || hit == vrHitColumnLabel));
        kinds.insert(hit);
      }
    // Shows that the samples really reached values and row labels. The equality above would also
    // hold if every point hit nothing.
    CHECK(kinds.count(vrHitField));
    CHECK(kinds.count(vrHitRowLabel));
    design.getCursorHitInfo(all.right + 100, 0, object, hit);
    CHECK(hit == vrHitNothing);
    CHECK_FALSE(object);
  }
}

TEST_CASE("A subreport is imported again from its file only when the user agrees") {
  const TestFolder folder;
  const std::string file = folder / "lines.rpt";
  const auto addText = [](const client::Report& to, const char* text) {
    to.Sections()["D"].AddTextObject(text, 0, 0, {});
  };
  const auto newReport = [] {
    Kept<RDReportDocument> document = RDReportDocTemplate::GetInstance().CreateNewDocument();
    REQUIRE(document->OnNewDocument());
    return document;
  };
  // The first document holds the subreport, the second is only there to be written as the file it
  // is imported from.
  const auto main = newReport(), inFile = newReport();
  const auto report = handleOf<client::Report>(*main);
  const client::SubreportObject shown = report.Sections()["D"].AddSubreportObject("Lines", 0, 0);
  const auto design = shown.as<client::DSubreportObject>();
  CHECK_FALSE(design.canReimportSubreport());
  // With no path to import from, the call fails with a message. With a path whose file is missing,
  // as below, it just returns false.
  CHECK(failureOf([&] { design.ReimportSubreport(); }) == "Subreport cannot be reimported.");

  main->GetSubreport(0)->importInfo.path = file;
  CHECK(design.canReimportSubreport());
  CHECK_FALSE(design.ReimportSubreport());  // There is no such file.
  // The text goes into the second document before that is saved, and never into the subreport
  // directly, so an object counted there can only come from the file.
  addText(handleOf<client::Report>(*inFile), "Now in the file");
  // The save gives a value that is false on success, hence the negated check.
  REQUIRE_FALSE(inFile->SaveToFile(file, false));
  // Opens the subreport anew for each count, so no handle from before the import is asked.
  const auto objects = [&] {
    return shown.OpenSubreport().Sections()["D"].ReportObjects().Count();
  };
  DialogScript::answer("close", IDNO);
  CHECK_FALSE(design.ReimportSubreport());
  CHECK(objects() == 0);
  DialogScript::answer("close", IDYES);
  CHECK(design.ReimportSubreport());
  CHECK(objects() == 1);
  CHECK(DialogScript::failures() == "");
}

// Two cross-tabs stand in the same section, and the first row group of each must be called "Row #1
// Name". A count running through the whole report would call the second one's otherwise.
TEST_CASE("The design counts the groups of each cross-tab from 1") {
  const TestReport report;
  RDSection& footer = *report.definition().GetSection(AreaKind::Report, 0, 0, false);
  for (int i = 0; i < 2; ++i) {
    const RDCrossTabObject& grid =
        addCrossTab(footer, {.rows = {"Customers.Country"}, .summaries = {"Orders.Amount"}});
    RDReportObject& label = *grid.GetDefinition().GetGroup(Axis::Rows, 0)->GetLabel();
    CHECK(hostsHandle<client::DFieldObject>(label).getFieldFormattedName() == "Row #1 Name");
  }
}
