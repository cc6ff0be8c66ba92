/*
 * Runs the expert for OLAP grids from end to end, with scripts in place of the user. For a new
 * report, RunOLAPGridExpert collects the choices in a ReportExpertInfo and BuildExpertReport then
 * makes the report. For an existing one, ReportExpertCommand does both as one command, which can
 * be undone unless the user has agreed otherwise. Scripts wait in a queue, so those for log-ons
 * and member dialogs must be queued in the order in which the dialogs open. Many tests compare the
 * stored report before and after, to show that nothing else was touched.
 */
#include "designer/olap/expert/run_expert.h"

#include <filesystem>

#include "charts/chart/chart_object.h"
#include "charts/chart/chart_style.h"
#include "charts/commands/chart_commands.h"
#include "designer/experts/build/build_report.h"
#include "dialogs/chart-expert.h"
#include "dialogs/cross-tab.h"
#include "dialogs/olap-cube.h"
#include "dialogs/olap-expert.h"
#include "dialogs/olap-grid-expert.h"
#include "dialogs/olap-members.h"
#include "dialogs/report-expert.h"
#include "dialogs/sql-log-on.h"
#include "olap/commands/grid_commands.h"
#include "olap/cubes/slice_condition.h"
#include "olap/cubes/text_scrambler.h"
#include "platform/window/application.h"
#include "platform/window/file_dialog.h"
#include "platform/window/script_steps.h"
#include "platform/window/standard_dialogs.h"
#include "platform/window/tab.h"
#include "report/commands/fields/experts.h"
#include "report/commands/groups/insert_summary.h"
#include "report/definition/sort_field.h"
#include "report/objects/report_info.h"
#include "support/dialog_look.h"
#include "support/edits/edited_report.h"
#include "support/library_folders.h"
#include "support/olap_grid.h"
#include "support/orders_report.h"
#include "support/page_words.h"
#include "support/postgres_server.h"
#include "support/row_drags.h"
#include "support/test_pch.h"
#include "text_ids.h"

using namespace vr;

namespace {

// clang-format off
// clang-format on
enum Tab { Cube, RowsAndColumns, Slices, Style, Customize, Labels, Chart };

// Who has seen the data of a new chart gets it.
std::function<bool(CDialog&)> chartData() {
  // The scripts are nested like the windows: the chart page of the expert holds a sheet, and the
  // sheet holds the data page. Nothing is changed there, since opening the page is enough.
  const DialogScript sheet = DialogScript(uint16_t(textId::chartExpert))
                                 .step("data", onPage(DialogScript(chartExpertDataPage::kTemplate)));
  return onPage(DialogScript(expertChartPage::kTemplate).step("sheet", onPage(sheet)));
}

DialogScript rowsPage() {
  return DialogScript(rowsColumnsPage::kTemplate);
}

// "Region x Date", then the slices.
std::string textOf(const OlapGridChoice& choice) {
  // For a grid that leaves Product and Measures free the result is "Region x Date | Product
  // Measures / Product Measures". The dimensions after the slash are those of the heading.
  std::string text;
  for (Axis axis : kAxes) {
    for (const auto& selection : choice.dimensions[axis]) text += selection->dimension + " ";
    text += axis == Axis::Rows ? "x " : "|";
  }
  for (const auto& slice : choice.slices) text += " " + slice->GetDimensionName();
  text += " /";
  for (const auto& field : choice.heading.dimensions)
    text += " " + static_cast<const RDOlapDimensionFieldDefinition&>(*field).GetDimensionName();
  return text;
}

// A report whose grid has Region and Product on the rows, and Date on the columns.
struct GridReport : EditedReport {
  GridReport() : EditedReport(EditedKind::New) {
    addOlapGrid(details(), star,
                {.rows = {{"Region", 1, 2}, {"Product", 2, 2}},
                 .columns = {{"Date", 1, 2}},
                 .slices = {{"Measures", "\\\\Orders"}},
                 .heading = {"Measures"}});
  }
  // Takes the first grid of the report, so at least one must be there; at() throws otherwise.
  RDOlapGridObject& grid() const {
    return static_cast<RDOlapGridObject&>(*definition().GetOlapGrids().at(0));
  }
  // The expert begins on its first page.
  bool run(ReportExpertInfo& settings, DialogScript script, uint16_t button = IDOK) {
    // The button is pressed after all other steps of the script. Only then is the script queued
    // and the expert opened, because the call doesn't return before the dialog is closed.
    script.press(button).queue();
    const bool finished = RunOLAPGridExpert(nullptr, settings);
    CHECK(DialogScript::failures() == "");
    return finished;
  }
  Star star;
};

// A log-on asks for the type of database and then for its file. This must be queued after the
// script of the expert, which opens first.
void queueLogOn(const Star& star) {
  DialogScript(cubeTypeDialog::kTemplate).press(IDOK).queue();
  DialogScript(kFileDialog).setText(CFileDialog::kName, star.definition).press(IDOK).queue();
}

// By the command that the designer submits. Only what cannot be undone is asked for.
void runAgain(RDReportDocument& report, DialogScript script, ErrorCode expected = 0, uint16_t button = IDOK,
              RDReportObject* grid = nullptr) {
  // A run that changes nothing gives userCancelled even when it ends with OK, so such tests pass
  // that error as the expected result. The grid tells which one the expert is for.
  script.press(button).queue();
  CHECK(report.SubmitCommand(
            std::make_unique<ReportExpertCommand>(report, nullptr, ComPtr<IDispatch>(), grid)) == expected);
  CHECK(DialogScript::failures() == "");
}

// To what more than one step would have to undo.
void agreeToRebuild() {
  // Must be called before the run in which the question comes.
  DialogScript::answer("not possible to undo", IDYES);
}

DialogScript regionsByDate() {
  using enum rowsColumnsPage::Id;
  return rowsPage().select(kSlices, "Region").press(kAddToRows).select(kSlices, "Date").press(kAddToColumns);
}

// Ends on the page of rows and columns, so one more press of Next leads to the slices. The log-on
// opens dialogs of its own, for which queueLogOn has to be called after this script is queued.
DialogScript expertWithRegionsByDate() {
  return DialogScript(olapExpert::kTemplate)
      .step("log on", onPage(DialogScript(cubePage::kTemplate).press(cubePage::kLogOn)))
      .press(olapExpert::kNext)
      .step("dimensions", onPage(regionsByDate()));
}

// Each product gets a page with a grid of its own. The expert then asks for the products.
DialogScript pagesOfProducts() {
  return DialogScript(slicePage::kTemplate)
      .click(slicePage::kSlices, "Product = Product")
      .expect([](CDialog&) {
        // Messages that the click has left waiting are handled before the button is pressed.
        PumpMessages();
        return true;
      })
      .press(slicePage::kToPages);
}
// Chooses two members on two levels, Toys and the Ball below it. They lead to two groups, one
// inside the other, and so to two grids.
void queueToysAndBall() {
  using enum dimensionDialog::Id;
  DialogScript(kTemplate)
      .press(kClear)
      .expand(kTree, "Product")
      .click(kTree, "Toys")
      .expand(kTree, "Toys")
      .click(kTree, "Ball")
      .press(IDOK)
      .queue();
}

// In the group where the grid stands.
bool hasChartOf(const RDReportObject& grid) {
  // Looks through all sections of the grid's area, as the chart may stand in another section than
  // the grid. The first chart found decides, so a chart of another grid in front of it gives
  // false.
  for (auto& section : grid.GetSection()->GetArea()->GetSections())
    for (auto& object : section->GetObjects())
      if (const auto* chart = dynamic_cast<const RDChartObject*>(&*object))
        return chart->GetValueGridDefinition()->GetShownGrid() == &grid;
  // No chart at all in the area.
  return false;
}

DialogScript visitAllPages(const std::string& pictures) {
  // Each page is compared with a picture that ends in its number in Tab, from 0 for Cube to 6 for
  // Chart. A new order of the enumerators would need new pictures.
  DialogScript expert(olapExpert::kTemplate);
  for (int tab : {Cube, RowsAndColumns, Slices, Style, Customize, Labels, Chart})
    expert.select(olapExpert::kTabs, tab).step("look", looksRight(pictures + std::to_string(tab)));
  return expert;
}

}  // namespace

TEST_CASE("A new report gets its grid, from the log-on to the page") {
  using enum olapExpert::Id;
  Star star;
  ReportExpertInfo settings;
  DialogScript(kTemplate)
      .step("log on", onPage(DialogScript(cubePage::kTemplate).press(cubePage::kLogOn)))
      .step("look", looksRight("cubePage"))
      .press(kNext)
      .step("dimensions", onPage(regionsByDate().clickCheck(rowsColumnsPage::kRows, "Region")))
      .step("look", looksRight("rowsColumnsPage"))
      .select(kTabs, Style)
      .step("style", onPage(DialogScript(gridFormatPage::kTemplate).select(gridFormatPage::kStyles, 2)))
      .step("look", looksRight("olapExpert-style"))
      .select(kTabs, Chart)
      .step("chart", chartData())
      .press(IDOK)
      .queue();
  queueLogOn(star);
  // This dialog is opened by the click on Region among the rows, after the log-on, so its script
  // is queued last.
  DialogScript(dimensionDialog::kTemplate).press(dimensionDialog::kChildren).press(IDOK).queue();
  const bool isFinished = RunOLAPGridExpert(nullptr, settings);
  CHECK(DialogScript::failures() == "");
  REQUIRE(isFinished);
  // Product and Measures were not put on an axis, so they become slices and also stand in the
  // heading.
  CHECK(textOf(settings.olapGrid->choice) == "Region x Date | Product Measures / Product Measures");

  must(BuildExpertReport(*settings.document, settings));
  CHECK(CollectObjectKinds(settings.GetReportDefinition()).charts);
  const std::string words = PageWords().ofReport(*settings.document);
  // The expected sums are queried from the data of the star itself, with two decimals as on the
  // page, so they hold when the sample data changes. Rows without a country are left out.
  for (const auto& row :
       star.database.query("SELECT printf('%.2f', sum(amount)) FROM " + std::string(kStarFacts) +
                           " WHERE country IS NOT NULL GROUP BY country"))
    CHECK_MESSAGE(words.find(row[0]) != words.npos, words);
}

TEST_CASE("Rows and columns are moved by buttons and by the mouse") {
  using enum rowsColumnsPage::Id;
  // Every case starts from "Region Product x Date | Measures / Measures". What is taken off an
  // axis becomes a slice and enters the heading, and what is put on an axis leaves both.
  const struct {
    // In the case "one after the other", Region and Product become slices behind Measures. Once
    // Measures has gone to the columns, the selection moves on by itself, so two presses of the
    // same button bring back first Region and then Product.
    const char* what;
    DialogScript user;
    const char* after;
  } cases[] = {
      {"nothing", rowsPage(), "Region Product x Date | Measures / Measures"},
      {"to the columns and up", rowsPage().select(kSlices, "Measures").press(kAddToColumns).press(kColumnUp),
       "Region Product x Measures Date | /"},
      {"one after the other",
       rowsPage()
           .click(kRows, "Region")
           .press(kRemove)
           .click(kRows, "Product")
           .press(kRemove)
           .select(kSlices, "Measures")
           .press(kAddToColumns)
           .press(kAddToRows)
           .press(kAddToRows),
       "Region Product x Date Measures | /"},
      {"down", rowsPage().click(kRows, "Region").press(kRowDown),
       "Product Region x Date | Measures / Measures"},
      {"back to the slices", rowsPage().click(kRows, "Region").press(kRemove),
       "Product x Date | Measures Region / Measures Region"},
      {"dragged within the rows", rowsPage().step("drag", drag({kRows, "Product"}, {kRows, "Region"})),
       "Product Region x Date | Measures / Measures"},
      {"dragged across", rowsPage().step("drag", drag({kRows, "Region"}, {kColumns, "Date"})),
       "Product x Region Date | Measures / Measures"},
      {"a slice dragged in", rowsPage().step("drag", drag({kSlices, "Measures"}, {kRows, "Product"})),
       "Region Measures Product x Date | /"},
      {"dragged out", rowsPage().step("drag", drag({kRows, "Product"}, {kSlices, "Measures"})),
       "Region x Date | Measures Product / Measures Product"},
  };
  for (const auto& test : cases) {
    CAPTURE(std::string(test.what));
    // A fresh report for each case, so that no move builds on the one before.
    GridReport report;
    ReportExpertInfo settings(&report.document());
    REQUIRE(report.run(
        settings,
        DialogScript(olapExpert::kTemplate).press(olapExpert::kNext).step("page", onPage(test.user))));
    CHECK(textOf(settings.olapGrid->choice) == test.after);
  }
}

TEST_CASE("Run again, the expert changes the grid alone, by one step that can be undone") {
  GridReport report;
  RDReportDefinition& definition = report.definition();
  // Marks the report as made by this expert, which is how the command treats it when no grid is
  // given.
  definition.settings.dataKind = int32_t(ExpertKind::Olap);
  // The group and the field don't belong to the grid. They are there to show that the expert
  // leaves them in place.
  report.addGroup(report.field("Customers.Country"));
  report.addField(report.field("Orders.Amount"));
  const std::string before = report.stored();
  // The script ends with OK, yet merely looking at the pages must not count as a change.
  runAgain(report.document(), visitAllPages("olapExpert-"), error::userCancelled);
  CHECK(report.stored() == before);

  const DialogScript changes = DialogScript(olapExpert::kTemplate)
                                   .press(olapExpert::kNext)
                                   .step("page", onPage(rowsPage()
                                                            .check(rowsColumnsPage::kUseAliases, false)
                                                            .click(rowsColumnsPage::kRows, "Region")
                                                            .press(rowsColumnsPage::kRemove)));
  // The same changes are made twice, first to be thrown away by Cancel and then to be kept.
  runAgain(report.document(), changes, error::userCancelled, IDCANCEL);
  CHECK(report.stored() == before);
  runAgain(report.document(), changes);
  CHECK_FALSE(report.grid().GetDefinition().GetUseAliases());
  CHECK(definition.GetNumberOfGroups() == 1);
  // This run must add nothing that can be undone. Otherwise the Undo below would take back this
  // step and not the real changes.
  runAgain(report.document(), DialogScript(olapExpert::kTemplate), error::userCancelled);
  must(report.document().Undo());
  CHECK(report.stored() == before);
}

TEST_CASE("Each grid has an expert of its own, whichever has made the report") {
  GridReport report;
  // The second grid stands in the report footer and is number 1 in the list, behind the one that
  // GridReport has added to the details.
  addOlapGrid(report.reportFooter(), report.star, {.rows = {{"Region", 1, 2}}, .columns = {{"Date", 1, 2}}});
  const auto usesAliases = [&](size_t n) {
    return static_cast<RDOlapGridObject&>(*report.definition().GetOlapGrids().at(n))
        .GetDefinition()
        .GetUseAliases();
  };
  // The second grid is passed explicitly, so only its aliases may be switched off.
  runAgain(report.document(),
           DialogScript(olapExpert::kTemplate)
               .press(olapExpert::kNext)
               .step("page", onPage(rowsPage().check(rowsColumnsPage::kUseAliases, false))),
           0, IDOK, report.definition().GetOlapGrids().at(1));
  CHECK(usesAliases(0));
  CHECK_FALSE(usesAliases(1));
}

TEST_CASE("A chart of a grid leaves the report to the expert that has made it") {
  GridReport report;
  // Pretends that the cross-tab expert has made the report. Adding a chart from the grid's own
  // expert must not change that entry.
  const int32_t madeBy = report.definition().settings.dataKind = int32_t(ExpertKind::CrossTab);
  agreeToRebuild();
  runAgain(report.document(),
           DialogScript(olapExpert::kTemplate).select(olapExpert::kTabs, Chart).step("chart", chartData()), 0,
           IDOK, &report.grid());
  CHECK(CollectObjectKinds(report.definition()).charts);
  CHECK(report.definition().settings.dataKind == madeBy);
}

TEST_CASE("Who doesn't agree to lose the undo goes on in the expert") {
  GridReport report;
  const std::string before = report.stored();
  // After this refusal the expert is still open, so the script needs two endings: the OK that
  // brings the question, and then the IDCANCEL that runAgain adds.
  DialogScript::answer("not possible to undo", IDNO);
  runAgain(report.document(),
           DialogScript(olapExpert::kTemplate)
               .select(olapExpert::kTabs, Chart)
               .step("chart", chartData())
               .press(IDOK),
           error::userCancelled, IDCANCEL, &report.grid());
  CHECK(report.stored() == before);
}

TEST_CASE("A chart of a group's totals stays when the expert is run again") {
  GridReport report;
  RDReportDefinition& definition = report.definition();
  definition.settings.dataKind = int32_t(ExpertKind::Olap);
  RDGroupAreaPair& countries = report.addGroup(report.field("Customers.Country"));
  RDFieldDefinition& amount = report.field("Orders.Amount");
  RDSection& footer = *countries.GetFooterArea().GetSections()[0];
  // Puts a total into the footer of the group, where the chart can find it.
  const auto show = [&](RDFieldDefinition& summary) {
    footer.AddObject(std::make_unique<RDFieldObject>(&footer, &summary, report.font(), Color{}));
  };
  // The count is added first and the sum second, but sorting by the sum reverses their order in
  // the expert's list. A chart matched by position alone would thus be taken for one of the other
  // total.
  show(report.summary(amount, 1, vrSTCount));
  RDFieldDefinition& sum = report.summary(amount, 1);
  show(sum);
  // The expert lists the total by which the groups are sorted before the other one.
  const RDSortField key(&sum, vrDescendingOrder);
  const RDSortField* const keys[] = {&key};
  definition.SetGroupSortFields(keys);
  const ChartSource source(definition);
  const ChartChoice counts = proposeChart(source);
  std::unique_ptr<RDValueGridDefinitionBase> data;
  must(counts.Build(definition, source, data));
  auto style = makeRef<RDChartStyle>(definition);
  style->settings.types = {ChartType::Bar, ChartSubtype::Bars};
  // The chart goes into the report footer directly by its command, not by the expert, so it shows
  // totals of the group and has nothing to do with the grid.
  must(report.document().SubmitCommand(std::make_unique<InsertChartCommand>(
      report.document(), std::move(data), style, report.reportFooter(), Rect{0, 0, 4000, 3000})));
  const std::string before = report.stored();
  // Visiting the chart page as well must neither replace this chart nor take it for one of the
  // grid.
  runAgain(report.document(), visitAllPages("olapExpert-chart-"), error::userCancelled);
  CHECK(report.stored() == before);
  CHECK(definition.GetNumberOfGroups() == 1);
}

TEST_CASE("Run again, the expert changes the grids of all pages at once, and leaves their chart") {
  using enum olapExpert::Id;
  const Star star;
  ReportExpertInfo settings;
  expertWithRegionsByDate()
      .press(kNext)
      .step("page", onPage(pagesOfProducts()))
      .select(kTabs, Chart)
      .step("chart", chartData())
      .press(IDOK)
      .queue();
  // The log-on comes on the first page and the choice of members later on, so the scripts are
  // queued in this order.
  queueLogOn(star);
  queueToysAndBall();
  REQUIRE(RunOLAPGridExpert(nullptr, settings));
  REQUIRE(DialogScript::failures() == "");
  RDReportDocument& document = *settings.document;
  RDReportDefinition& report = *document.GetReportDefinition();
  must(BuildExpertReport(document, settings));
  const std::vector<RDReportObject*> grids = report.GetOlapGrids();
  // One grid for Toys and one for Ball, each in a group of its own.
  REQUIRE(grids.size() == 2);
  CHECK(hasChartOf(*grids[0]));  // of the inner group
  // The user adds another view of the cube to a group, and another cube.
  const Star otherStar;
  RDSection& header = *report.GetGroupAreaPair(0)->GetHeaderArea().GetSections()[0];
  const OlapGridShape shape{.rows = {{"Date"}}, .columns = {{"Region"}}};
  // The first one shows the same cube with the axes exchanged, the second one another cube in the
  // same layout. Neither belongs to the grids of the pages, so a change to those must pass them
  // by.
  const RDOlapGridObject* const others[] = {&addOlapGrid(header, star, shape),
                                            &addOlapGrid(header, otherStar, shape)};

  const std::string before = recordsOf(report);
  runAgain(document, visitAllPages("olapExpert-pages-"), error::userCancelled);
  CHECK(recordsOf(report) == before);
  runAgain(document, DialogScript(kTemplate).press(kNext).step(
                         "alias", onPage(rowsPage().check(rowsColumnsPage::kUseAliases, false))));
  // One change in the dialog has to reach both grids of the pages.
  for (const auto* grid : grids)
    CHECK_FALSE(static_cast<const RDOlapGridObject*>(grid)->GetDefinition().GetUseAliases());
  for (const RDOlapGridObject* grid : others) {
    CHECK(grid->GetDefinition().GetUseAliases());
    CHECK(textOf(ReadOlapGridChoices(*grid)) == "Date x Region | Measures Product /");
  }
  // A single Undo must restore both grids, so they were changed in one step.
  must(document.Undo());
  CHECK(recordsOf(report) == before);
}

TEST_CASE("The expert brings back no group of a page dimension that the user has deleted") {
  const Star star;
  ReportExpertInfo settings;
  expertWithRegionsByDate()
      .press(olapExpert::kNext)
      .step("page", onPage(pagesOfProducts()))
      .press(IDOK)
      .queue();
  queueLogOn(star);
  queueToysAndBall();
  REQUIRE(RunOLAPGridExpert(nullptr, settings));
  RDReportDocument& document = *settings.document;
  RDReportDefinition& report = *document.GetReportDefinition();
  must(BuildExpertReport(document, settings));
  REQUIRE(report.GetNumberOfGroups() == 2);
  // Removes the outer of the two groups, while the inner one and its grid stay.
  must(document.SubmitCommand(std::make_unique<DeleteGroupCommand>(document, *report.GetGroupAreaPair(0))));
  const std::string before = recordsOf(report);
  // The expert must read the report as the user has left it. If it still asked for the deleted
  // group, this run would count as a change and bring it back.
  runAgain(document, DialogScript(olapExpert::kTemplate), error::userCancelled);
  CHECK(recordsOf(report) == before);
}

TEST_CASE("A chart stands beside its grid, also when pages come or go after it was chosen") {
  using enum olapExpert::Id;
  const DialogScript pages = pagesOfProducts();
  // Moves Product from the slices to the rows. It then no longer divides the report into pages,
  // and a single grid remains.
  const DialogScript noPages =
      rowsPage().select(rowsColumnsPage::kSlices, "Product").press(rowsColumnsPage::kAddToRows);
  const struct {
    const char* what;
    DialogScript user;
    // The pages of Toys and Ball make 2 grids; without pages there is 1.
    size_t grids;
  } cases[] = {
      {"come",
       expertWithRegionsByDate()
           .select(kTabs, Chart)
           .step("chart", chartData())
           .select(kTabs, Slices)
           .step("page", onPage(pages)),
       2},
      {"go",
       expertWithRegionsByDate()
           .press(kNext)
           .step("page", onPage(pages))
           .select(kTabs, Chart)
           .step("chart", chartData())
           .select(kTabs, RowsAndColumns)
           .step("rows", onPage(noPages)),
       1},
  };
  for (const auto& test : cases) {
    CAPTURE(std::string(test.what));
    const Star star;
    ReportExpertInfo settings;
    DialogScript(test.user).press(IDOK).queue();
    queueLogOn(star);
    // Both cases open the dialog of members once, also the one that gives up the pages later.
    queueToysAndBall();
    REQUIRE(RunOLAPGridExpert(nullptr, settings));
    REQUIRE(DialogScript::failures() == "");
    must(BuildExpertReport(*settings.document, settings));
    const std::vector<RDReportObject*> grids = settings.document->GetReportDefinition()->GetOlapGrids();
    REQUIRE(grids.size() == test.grids);
    // The chart was chosen for a layout that has changed since, so it must have followed the grid
    // to its final place.
    CHECK(hasChartOf(*grids[0]));
  }
}

TEST_CASE("Run again for pages, the expert takes the chart along with its grid") {
  const Star star;
  ReportExpertInfo settings;
  expertWithRegionsByDate().select(olapExpert::kTabs, Chart).step("chart", chartData()).press(IDOK).queue();
  queueLogOn(star);
  REQUIRE(RunOLAPGridExpert(nullptr, settings));
  RDReportDocument& document = *settings.document;
  must(BuildExpertReport(document, settings));
  // The members are queued by a step of the expert's script. Queued before runAgain, they would
  // stand in front of that script and be taken as the one for the first dialog.
  const auto queueMembers = [](CDialog&) {
    queueToysAndBall();
    return true;
  };
  // Moving the grid and its chart into groups takes more than one step, so the question about
  // undoing will come.
  agreeToRebuild();
  runAgain(document, DialogScript(olapExpert::kTemplate)
                         .select(olapExpert::kTabs, Slices)
                         .step("members", queueMembers)
                         .step("page", onPage(pagesOfProducts())));
  const std::vector<RDReportObject*> grids = document.GetReportDefinition()->GetOlapGrids();
  REQUIRE(grids.size() == 2);
  CHECK(hasChartOf(*grids[0]));
  // Whatever else stands in the grid's section, such as the chart, must end above the grid and not
  // overlap it.
  for (auto& object : grids[0]->GetSection()->GetObjects())
    CHECK((&*object == grids[0] || object->GetFullRect().bottom <= grids[0]->GetFullRect().top));
}

TEST_CASE("A chart of the grid in an outer group stands there, and the inner groups stay in sight") {
  const Star star;
  ReportExpertInfo settings;
  expertWithRegionsByDate()
      .press(olapExpert::kNext)
      .step("page", onPage(pagesOfProducts()))
      .press(IDOK)
      .queue();
  queueLogOn(star);
  queueToysAndBall();
  REQUIRE(RunOLAPGridExpert(nullptr, settings));
  RDReportDocument& document = *settings.document;
  must(BuildExpertReport(document, settings));
  const std::vector<RDReportObject*> grids = document.GetReportDefinition()->GetOlapGrids();
  REQUIRE(grids.size() == 2);
  agreeToRebuild();
  // Passes grids[1], the one in the outer group, so the chart belongs there and not in the inner
  // group.
  runAgain(document,
           DialogScript(olapExpert::kTemplate).select(olapExpert::kTabs, Chart).step("chart", chartData()), 0,
           IDOK, grids[1]);
  CHECK(hasChartOf(*grids[1]));
  // The inner grid's area must not be hidden for drill-down, or its pages would disappear behind
  // the chart of the outer group.
  CHECK(!grids[0]->GetSection()->GetArea()->GetOptions()->hideForDrillDown);
}

TEST_CASE("The pages of a grid show it also in a table that another expert has made") {
  const Star star;
  ReportExpertInfo settings;
  expertWithRegionsByDate().press(IDOK).queue();
  queueLogOn(star);
  REQUIRE(RunOLAPGridExpert(nullptr, settings));
  RDReportDocument& document = *settings.document;
  must(BuildExpertReport(document, settings));
  RDReportDefinition& report = *document.GetReportDefinition();
  // Makes the report look like one of the standard expert in table style, while its grid stays the
  // same.
  report.settings.dataKind = int32_t(ExpertKind::Standard);
  report.settings.formatStyle = vrRFTableStyle;

  const auto queueMembers = [](CDialog&) {
    queueToysAndBall();
    return true;
  };
  agreeToRebuild();
  runAgain(document,
           DialogScript(olapExpert::kTemplate)
               .press(olapExpert::kNext)
               .press(olapExpert::kNext)
               .step("members", queueMembers)
               .step("page", onPage(pagesOfProducts())),
           0, IDOK, report.GetOlapGrids().at(0));
  const std::string words = PageWords().ofReport(document);
  // The heading of the page for Toys shows that the grid was printed for the chosen member.
  CHECK_MESSAGE(words.find("Toys Amount") != words.npos, words);
  // The report still belongs to the other expert, although this one has rebuilt its grid.
  CHECK(report.settings.dataKind == int32_t(ExpertKind::Standard));
}

TEST_CASE("A chart shows the grid that the expert is making") {
  GridReport report;
  ReportExpertInfo settings(&report.document());
  agreeToRebuild();
  REQUIRE(report.run(settings, DialogScript(olapExpert::kTemplate)
                                   .select(olapExpert::kTabs, Chart)
                                   .step("look", looksRight("expertChartPage"))
                                   .step("chart", chartData())));
  // The report is not built here. What counts is that the chart was noted in the settings and
  // takes its values from the grid in the expert.
  CHECK(settings.chart.IsWanted());
  CHECK(settings.chart.choice.layout == ValueGridKind::Olap);
}

TEST_CASE("What is missing is told, and the expert stays") {
  using enum olapExpert::Id;
  const TestFolder folder;
  // A file that exists but defines no cube, so the log-on gets as far as reading it.
  writeFile(folder / "broken.cube", "no cubes");
  ReportExpertInfo settings;
  // The first message answers the attempt to leave the cube page, the other two belong to the
  // failed log-on. Each has to come, in this order.
  DialogScript::answer("choose a cube first", IDOK);
  DialogScript::answer("Failed to open OLAP database", IDOK);
  DialogScript::answer("broken.cube", IDOK);
  DialogScript(kTemplate)
      .select(kTabs, Style)
      .expect([](CDialog& dialog) {
        // Without a cube the selection goes back to the first page, and neither OK nor Next may
        // lead on.
        return dialog.item<CTabCtrl>(kTabs)->GetCurSel() == Cube &&
               !dialog.GetDlgItem(IDOK)->IsWindowEnabled() && !dialog.GetDlgItem(kNext)->IsWindowEnabled();
      })
      .step("log on", onPage(DialogScript(cubePage::kTemplate).press(cubePage::kLogOn)))
      .press(IDCANCEL)
      .queue();
  DialogScript(cubeTypeDialog::kTemplate).press(IDOK).queue();
  DialogScript(kFileDialog).setText(CFileDialog::kName, folder / "broken.cube").press(IDOK).queue();
  CHECK_FALSE(RunOLAPGridExpert(nullptr, settings));
  CHECK(DialogScript::failures() == "");
}

TEST_CASE("A wrong password is told, and the expert stays until the user knows the right one") {
  using enum logOnDialog::Id;
  const PostgresDatabase server;
  server.execute(starTables());
  server.registerDataSource("Star behind a password");
  const TestFolder folder;
  writeFile(folder / "star.cube", starDefinition("Star behind a password"));
  // Next is enabled once there is a cube, so its state tells whether the log-on has succeeded.
  const auto hasCube = [](bool expected) {
    return [=](CDialog& dialog) {
      return dialog.GetDlgItem(olapExpert::kNext)->IsWindowEnabled() == expected;
    };
  };
  DialogScript(olapExpert::kTemplate)
      .step("give up", onPage(DialogScript(cubePage::kTemplate).press(cubePage::kLogOn)))
      .expect(hasCube(false))
      .step("log on", onPage(DialogScript(cubePage::kTemplate).press(cubePage::kLogOn)))
      .expect(hasCube(true))
      .press(olapExpert::kNext)  // The report's new tables log on with the same password.
      .press(IDCANCEL)
      .queue();
  // Enters the wrong password and waits for the reason. Both log-ons begin in this way, and only
  // their endings differ.
  DialogScript password(kTemplate);
  password.setText(kUser, kPostgresUser)
      .setText(kPassword, "wrong")
      .press(IDOK)
      .expect([](CDialog& dialog) {
        return dialog.GetDlgItem(kReason)->GetWindowText().find("password") != std::string::npos;
      })
      .step("look", looksRight("wrong-password"));
  // The first log-on is given up after the wrong password, the second one corrects it. Each queues
  // three scripts: for the type, the file and the password.
  for (const bool givesUp : {true, false}) {
    DialogScript(cubeTypeDialog::kTemplate).press(IDOK).queue();
    DialogScript(kFileDialog).setText(CFileDialog::kName, folder / "star.cube").press(IDOK).queue();
    // A copy, so that the second round starts from the common steps and not from the ending of the
    // first.
    DialogScript asked = password;
    if (!givesUp) asked.setText(kPassword, kPostgresPassword);
    asked.press(givesUp ? IDCANCEL : IDOK).queue();
  }
  ReportExpertInfo settings;
  CHECK_FALSE(RunOLAPGridExpert(nullptr, settings));
  CHECK(DialogScript::failures() == "");
}

TEST_CASE("A dimension that the cube has lost leaves the grid") {
  GridReport report;
  std::string cubes = readFile(report.star.definition);
  // 17 is the length of "dimension Product", which is replaced as a whole. The grid keeps its
  // reference to Product, while the cube now has Goods.
  cubes.replace(cubes.find("dimension Product"), 17, "dimension Goods");
  writeFile(report.star.definition, cubes);
  RDOlapCubeInfo& cube = *report.grid().GetDefinition().GetCubeInfo();
  // Copied before Clear, so that the texts can be set again. The cleared cube then has to read the
  // changed definition instead of keeping the dimensions it knew.
  const OlapCubeTexts texts = cube.GetTexts();
  cube.Clear();
  cube.SetTexts(texts);

  ReportExpertInfo settings(&report.document());
  DialogScript::answer("\"Product\" doesn't exist", IDOK);
  REQUIRE(report.run(
      settings,
      DialogScript(olapExpert::kTemplate)
          .press(olapExpert::kNext)
          .step(
              "page",
              onPage(rowsPage().click(rowsColumnsPage::kRows, "Product").press(rowsColumnsPage::kRemove)))));
  // Unlike a dimension that still exists, Product doesn't turn up among the slices when it is
  // taken off the rows.
  CHECK(textOf(settings.olapGrid->choice) == "Region x Date | Measures / Measures");
}

TEST_CASE("A report without a grid gets the report expert") {
  EditedReport report(EditedKind::New);
  ReportExpertInfo settings(&report.document());
  // The dialog that opens is that of the report expert, so the script is made for its template.
  DialogScript(reportExpert::kTemplate).press(IDCANCEL).queue();
  CHECK_FALSE(RunOLAPGridExpert(nullptr, settings));
  CHECK(settings.expertKind == ExpertKind::Standard);
  CHECK(DialogScript::failures() == "");
}

TEST_CASE("A caller that knows the cube and a layout needs no user") {
  const Star star;
  TestLibraryFolders libraries;
  libraries.install("grid_layouts", "ImpQRV.so");
  const std::string layout = star.folder / "grid.txt";
  // The layout names only Region and Product. Date and Measures are not mentioned, and so become
  // slices.
  writeFile(layout, "layout\nrow|Region|1|\\\\Region\\\\France\ncolumn|Product|0\n");

  ReportExpertInfo settings;
  // The options stand in for the user: the connection string replaces the log-on, and the layout
  // file the choice of dimensions. No script is queued, so no dialog may wait for an answer.
  CHECK(RunOLAPGridExpert(nullptr, settings,
                          {.connectionString = ScrambleToText("FILE=\"" + star.definition + "\""),
                           .layoutFile = layout,
                           .deletesFile = true,
                           .finishes = true}));
  CHECK(DialogScript::failures() == "");
  CHECK(textOf(settings.olapGrid->choice) == "Region x Product | Date Measures / Date Measures");
  // With deletesFile set, the layout file is used up by the call, and a caller that needs it again
  // must keep a copy.
  CHECK_FALSE(std::filesystem::exists(layout));
}
