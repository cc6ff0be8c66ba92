// Charts that a user makes with the expert, over a real database, up to their pages.
#include "charts/commands/chart_commands.h"
#include "charts/values/drawings.h"
#include "designer/experts/chart/chart_sheet.h"
#include "designer/experts/chart/expert_ids.h"
#include "dialogs/chart-expert.h"
#include "dialogs/grouping.h"
#include "dialogs/olap-members.h"
#include "output/print/pdf_pages.h"
#include "platform/window/script_steps.h"
#include "report/sources/data_source_manager.h"
#include "support/cross_tab.h"
#include "support/dialog_look.h"
#include "support/field_uses.h"
#include "support/folder.h"
#include "support/olap_grid.h"
#include "support/orders_database.h"
#include "support/orders_report.h"
#include "support/read_report.h"
#include "support/test_pch.h"
#include "text_ids.h"

namespace vr {
namespace {

using namespace chart_expert;

// Joins each order with its customer's name and country, so the queries below can group by them
// directly. A TEMP view exists only on the connection that made it, so it has to be executed on
// the same database object that later runs the queries.
constexpr char kOrdersWithCustomers[] =
    "CREATE TEMP VIEW o AS SELECT orders.*, name, country FROM orders JOIN customers c ON c.id = customer";

// Both sides of a comparison pass through here, so the order in which rows or grid cells arrive
// does not matter, while a duplicate line still does. The lines "b" and "a" become "a\nb\n", and
// no lines give an empty text.
std::string sorted(std::vector<std::string> lines) {
  std::ranges::sort(lines);
  std::string all;
  for (const std::string& line : lines) all += line + "\n";
  return all;
}

// Holds one opened report and lets a scripted user work on it. The references that its methods
// return lead into that report, so they must not be used after this object is gone.
class ChartedOrders {
 public:
  explicit ChartedOrders(const std::string& path) : report_(path) {}

  RDReportDocument& document() const { return report_.document(); }
  RDReportDefinition& definition() const { return *document().GetReportDefinition(); }
  // Puts the definition's records and its field uses into one text, so that comparing two such
  // texts shows whether the expert has altered either.
  std::string stored() const { return recordsOf(definition()) + usesOf(definition().GetFieldManager()); }

  // Has the user choose the data on a panel, and inserts the chart.
  void cancel(uint16_t panel, const DialogScript& data) {
    // Taken before the expert opens, since a panel may touch the definition while the user is
    // still choosing; the last check compares against it.
    const std::string before = stored();
    DialogScript page(chartExpertDataPage::kTemplate);
    // The detail panel is reached by a button on the data page; the scripts of the other panels
    // run on the page as it opens.
    if (panel == chartDetailPanel::kTemplate) page.press(chartExpertDataPage::kDetail);
    // Scripts are nested as the windows are, the panel in the page and the page in the sheet, and
    // are queued before the call that opens the expert.
    DialogScript(kExpert)
        .step("data", onPage(page.step("choose data", onPage(data))))
        .press(IDCANCEL)
        .queue();
    CHECK_FALSE(InsertChartWithExpert(nullptr, definition()));
    CHECK(DialogScript::failures() == "");
    CHECK(stored() == before);
  }
  // Runs the expert to its OK and then submits the result as a command, because the expert itself
  // only hands back data, style and section. The grid is passed for charts that draw on a
  // cross-tab or cube, and stays null for the others.
  RDChartObject& insert(const std::string& name, uint16_t panel, const DialogScript& data,
                        const RDReportObject* grid = nullptr) {
    DialogScript page(chartExpertDataPage::kTemplate);
    if (panel == chartDetailPanel::kTemplate) page.press(chartExpertDataPage::kDetail);
    page.step("choose data", onPage(data)).step("look", looksRight("chart-" + name));
    DialogScript(kExpert).step("data", onPage(page)).press(IDOK).queue();
    auto made = InsertChartWithExpert(nullptr, definition(), grid);
    // Script failures are tested before the result, so that a step that went wrong is reported
    // itself and not just as a chart that was not made. Both stop the test, as the result is
    // dereferenced next.
    REQUIRE(DialogScript::failures() == "");
    REQUIRE(made);
    RDSection& section = *made->section;
    must(document().SubmitCommand(std::make_unique<InsertChartCommand>(
        document(), std::move(made->data), std::move(made->style), section, Rect{60, 560, 7260, 4880})));
    // Relies on the command putting the new chart last in its section. The cast to a reference
    // throws if another kind of object stands there.
    return dynamic_cast<RDChartObject&>(*section.GetObjects()[section.GetObjects().GetSize() - 1]);
  }

  // Whether the expert, confirmed as it is, leaves the chart alone.
  bool isKept(const RDChartObject& chart) {
    // The data page is opened although nothing is changed on it, so the check covers what the page
    // does with the chart's data and not just a sheet that is closed at once.
    DialogScript(kExpert)
        .step("data", onPage(DialogScript(chartExpertDataPage::kTemplate)))
        .press(IDOK)
        .queue();
    // Here the third argument is an existing chart to edit, where insert() passes a grid. An empty
    // result means that there is nothing to change.
    const bool kept = !InsertChartWithExpert(nullptr, definition(), &chart);
    CHECK(DialogScript::failures() == "");
    return kept;
  }
  // Saves this report and opens the file as a second, separate one. This report stays open, and a
  // file already at the path is replaced.
  std::unique_ptr<ChartedOrders> reopened(const std::string& path) {
    must(document().SaveToFile(path, false));
    return std::make_unique<ChartedOrders>(path);
  }
  // Returns the first chart in the order of sections and their objects. It throws when there is
  // none, so callers need no null check.
  RDChartObject& onlyChart() const {
    for (const RDSection* section : definition().GetSections())
      for (auto& object : section->GetObjects())
        if (auto* chart = dynamic_cast<RDChartObject*>(object.get())) return *chart;
    throw std::runtime_error("there is no chart");
  }

  // Writes its page as a picture for a person to look at.
  void print(const std::string& name, const TestFolder& folder) {
    const std::string pdf = folder / "charted.pdf", page = folder / "page";
    report_.printTo(pdf);
    // A chart in a header area is looked for on page 1, any other on the last page: with 7 entries
    // in the PDF's list of pages, page 7 is drawn.
    const bool isFirst = onlyChart().GetSection()->GetArea()->GetIdentifier().header;
    const std::string number = isFirst ? "1" : std::to_string(linesOfPdf(pdf).size());
    // With -singlefile, pdftoppm writes one page and adds no page number to the file name, so the
    // picture is found under page + ".png". At 72 dots per inch a pixel is one point.
    outputOf({"pdftoppm", "-r", "72", "-png", "-f", number, "-singlefile", pdf, page});
    writeLook(readPicture(readFile(page + ".png")).value(), "printed-chart-" + name);
  }

  // A line for each value that the chart engine gets.
  std::string valuesOf(const RDChartObject& chart) const {
    // Reads the report's records anew and has the grid manager build the chart's grid from them,
    // so the values come from the data and not from anything drawn earlier.
    DataSourceUse source;
    must(readReport(document(), source));
    auto reader = makeRef<DSRecordReader>(*source);
    must(reader->Open({}));
    auto& grids = static_cast<DSGridManager&>(document().GetDataSourceManager()->GetGridManager());
    Ref<DSAnalysisGrid> grid;
    must(grids.GetGrid(*reader, chart, grid));
    std::vector<std::string> lines;
    // Without a grid the result is an empty text, so a comparison fails instead of a null being
    // dereferenced. Cells that are missing or zero add no line, so an expected row of 0.00 would
    // find no counterpart.
    for (size_t group = 0; grid && group < grid->GetGroupCount(); ++group)
      for (size_t series = 0; series < grid->GetSeriesCount(); ++series)
        if (const auto value = grid->GetValue(group, series); value && *value) {
          // Two decimals, as in the queries' printf, let numbers be compared as text: 12.5 becomes
          // "France|Tools|12.50" on both sides.
          char text[40];
          std::snprintf(text, sizeof text, "%.2f", *value);
          lines.push_back(grid->GetGroupName(group) + "|" + grid->GetSeriesName(series) + "|" + text);
        }
    return sorted(std::move(lines));
  }

 private:
  OpenReport report_;
};

// Wraps the query in a table with the columns a, b and c, so the queries need not name theirs.
// Each must yield exactly three: group, series and a number. The lines have the same form as those
// of valuesOf().
std::string linesOf(SqliteDatabase& database, const std::string& select) {
  std::vector<std::string> lines;
  for (const auto& row :
       database.query("WITH shown(a, b, c) AS (" + select + ") SELECT a, b, printf('%.2f', c) FROM shown"))
    lines.push_back(row[0] + "|" + row[1] + "|" + row[2]);
  return sorted(std::move(lines));
}

// What was chosen stays as it is in the expert and in the report's file, and the chart shows these values.
void checkChart(ChartedOrders& report, const RDChartObject& chart, const std::string& expected,
                const std::string& name, const TestFolder& folder) {
  CHECK(report.valuesOf(chart) == expected);
  CHECK(report.isKept(chart));

  const auto reopened = report.reopened(folder / "charted.rpt");
  // Taken before the expert is opened on the reopened report. Comparing it afterwards also catches
  // an expert that reports no change but has altered the definition or its field uses.
  const std::string stored = reopened->stored();
  CHECK(reopened->isKept(reopened->onlyChart()));
  CHECK(reopened->stored() == stored);
  CHECK(reopened->valuesOf(reopened->onlyChart()) == expected);
  reopened->print(name, folder);
}

// Pairs what the user does on a panel with the query that must give the same values. The script
// filled by choose is run twice, first cancelled and then confirmed, so its steps must bear
// repetition.
struct Case {
  const char* name;
  uint16_t panel;
  std::function<void(DialogScript&)> choose;
  const char* select;  // group, series, value
};

// What stands in the tree, and the button that takes it.
void take(DialogScript& panel, const char* field, uint16_t button) {
  // The button acts on the field selected in the tree, so the click has to come first.
  panel.click(kFields, field).press(button);
}

// Where a case has no field for the series, the name of the value takes its place, which is why
// some queries return a fixed text in the second column.
const Case kCases[] = {
    {"groups", chartGroupPanel::kTemplate,
     [](DialogScript& panel) {
       // One entry names two groups of the report: the outer one gives the chart's groups, the
       // inner one its series.
       panel.select(chartGroupPanel::kOnChangeOf, "Customers.country and Customers.name")
           .select(chartGroupPanel::kShow, "Sum of @Amount");
     },
     "SELECT country, name, sum(quantity * price) FROM o GROUP BY 1, 2"},
    {"conditions", chartDetailPanel::kTemplate,
     [](DialogScript& panel) {
       // The order of the conditions counts: the first becomes the group and the second the
       // series, as in the columns of the query.
       take(panel, "Customers.country", chartDetailPanel::kAddCondition);
       take(panel, "Orders.product", chartDetailPanel::kAddCondition);
       take(panel, "Orders.quantity", chartDetailPanel::kAddValue);
     },
     "SELECT country, product, sum(quantity) FROM o GROUP BY 1, 2"},
    {"percentages", chartDetailPanel::kTemplate,
     [](DialogScript& panel) {
       // Each country's quantity is measured against the total of all: quantities of 30 and 70 are
       // expected as 30.00 and 70.00.
       take(panel, "Customers.country", chartDetailPanel::kAddCondition);
       take(panel, "Orders.quantity", chartDetailPanel::kAddValue);
       // The operation is set for the value selected in the list, so the row is chosen before the
       // button is pressed.
       panel.select(chartDetailPanel::kValues, 0);
       // Who looks at the operation again leaves it as it is.
       for (const DialogScript& page :
            {DialogScript(grandTotalPage::kTemplate).check(grandTotalPage::kPercentage),
             DialogScript(grandTotalPage::kTemplate)})
         panel
             .step("answer the next dialog",
                   [page](CDialog&) {
                     // Queued from within a step, just before the button opens the dialog, because
                     // the panel's script runs twice and each run needs its own answer. The page
                     // is captured by copy, as the loop's variable is gone by then.
                     DialogScript(textId::changeSummary).step("page", onPage(page)).press(IDOK).queue();
                     return true;
                   })
             .press(chartDetailPanel::kSetOperation);
     },
     "SELECT country, 'Percentage of Sum of Orders.quantity', "
     "100.0 * sum(quantity) / (SELECT sum(quantity) FROM o) FROM o GROUP BY 1"},
    {"records", chartDetailPanel::kTemplate,
     [](DialogScript& panel) {
       // Each record is a group of its own, named by its position in the report's order of
       // country, name and day. A third record with quantity 5 gives "3|quantity|5.00".
       panel.select(chartDetailPanel::kMode, "For each record");
       take(panel, "Orders.quantity", chartDetailPanel::kAddValue);
     },
     "SELECT row_number() OVER (ORDER BY country COLLATE report, name COLLATE report, day), 'quantity', "
     "quantity FROM o"},
    {"all-records", chartDetailPanel::kTemplate,
     [](DialogScript& panel) {
       // Without conditions all records fall into one group, and the two values become two series:
       // quantity is summed, product is counted.
       panel.select(chartDetailPanel::kMode, "For all records");
       take(panel, "Orders.quantity", chartDetailPanel::kAddValue);
       take(panel, "Orders.product", chartDetailPanel::kAddValue);
     },
     "SELECT '', 'Sum of quantity', sum(quantity) FROM o UNION SELECT '', 'Count of product', count(*) FROM "
     "o"},
};

TEST_CASE("charts that a user makes show what the database has") {
  TestFolder folder;
  SqliteDatabase database(folder / "orders.db");
  generateOrders(database, 300);
  database.execute(kOrdersWithCustomers);
  // The report reads the database file on its own, while the expected lines come from queries on
  // this connection, so the two results are reached independently.
  saveOrdersReport({folder / "orders.db"}, folder / "orders.rpt");
  for (const Case& c : kCases) {
    CAPTURE(std::string(c.name));
    // Opened anew for each case, because onlyChart() expects a single chart in the report.
    ChartedOrders report(folder / "orders.rpt");
    // Must precede the queries: the one for single records sorts with COLLATE report, and its row
    // numbers match only if names compare as they do in the report.
    database.setReportCollation(report.definition().GetStringCompare());
    DialogScript panel(c.panel);
    c.choose(panel);
    // The same script is cancelled first, so the chart is then inserted into a report that the
    // first run must have left unchanged.
    report.cancel(c.panel, panel);
    const RDChartObject& chart = report.insert(c.name, c.panel, panel);
    checkChart(report, chart, linesOf(database, c.select), c.name, folder);
  }
}

TEST_CASE("charts of grids show what these show") {
  using enum chartOlapPanel::Id;
  TestFolder folder;
  SUBCASE("a cross-tab") {
    SqliteDatabase database(folder / "orders.db");
    generateOrders(database, 300);
    database.execute(kOrdersWithCustomers);
    saveOrdersReport({folder / "orders.db"}, folder / "orders.rpt");
    // The groups and series are taken from the grid's rows and columns, from these swapped, from
    // two levels of its rows, and from one level alone.
    const struct {
      const char *groups, *series, *select;
    } cases[] = {
        {"Orders.product", "Customers.country",
         "SELECT product, country, sum(quantity) FROM o GROUP BY 1, 2"},
        {"Customers.country", "Orders.product",
         "SELECT country, product, sum(quantity) FROM o GROUP BY 1, 2"},
        {"Customers.country", "Customers.name", "SELECT country, name, sum(quantity) FROM o GROUP BY 1, 2"},
        {"Customers.country", "None", "SELECT country, 'Sum of quantity', sum(quantity) FROM o GROUP BY 1"},
    };
    for (const auto& c : cases) {
      ChartedOrders report(folder / "orders.rpt");
      // The grid has both a count and a sum of the same field, with the count first, so a chart
      // that ignored the choice of value would show wrong numbers.
      const RDCrossTabObject& grid =
          addCrossTab(*report.definition().GetSection(AreaKind::Report, 0, 0, false),
                      {.rows = {"Customers.country", "Customers.name"},
                       .columns = {"Orders.product"},
                       .summaries = {{"Orders.quantity", vrSTCount}, "Orders.quantity"}});
      const RDChartObject& chart =
          report.insert("cross-tab", chartCrossTabPanel::kTemplate,
                        DialogScript(chartCrossTabPanel::kTemplate)
                            .select(chartCrossTabPanel::kOnChangeOf, c.groups)
                            .select(chartCrossTabPanel::kSubdividedBy, c.series)
                            .select(chartCrossTabPanel::kShow, "Sum of Orders.quantity"),
                        &grid);
      checkChart(report, chart, linesOf(database, c.select), "cross-tab", folder);
    }
  }
  SUBCASE("a cube") {
    // The cube's facts have a database of their own, which also answers the queries below. The
    // orders only give the report something to be based on.
    Star star;
    SqliteDatabase database(folder / "orders.db");
    generateOrders(database, 10);
    saveOrdersReport({folder / "orders.db"}, folder / "orders.rpt");
    // Of a dimension of the grid that the chart leaves out, it shows one member.
    for (const std::string family : {"", "Tools"}) {
      ChartedOrders report(folder / "orders.rpt");
      RDOlapGridObject& grid =
          addOlapGrid(*report.definition().GetSection(AreaKind::Report, 0, 0, false), star,
                      {.rows = {{"Region", 2, 2}, {"Product", 1, 2}}, .columns = {{"Date", 2, 2}}});
      grid.GetDefinition().SetUseAliases(false);
      DialogScript panel =
          DialogScript(kTemplate).select(kOnChangeOf, "Region").select(kSubdividedBy, "Date");
      if (!family.empty())
        panel
            .step("choose the family",
                  [&](CDialog&) {
                    // Two dialogs follow one another, and their scripts are queued in the order of
                    // opening: the double-click on the slice brings up the second while the first
                    // is still open. "Product = Product" is the slice before a family is chosen.
                    DialogScript(selectMembersDialog::kTemplate)
                        .doubleClick(selectMembersDialog::kSlices, "Product = Product")
                        .press(IDOK)
                        .queue();
                    DialogScript(dimensionDialog::kTemplate)
                        .expand(dimensionDialog::kTree, "Product")
                        .click(dimensionDialog::kTree, family)
                        .press(IDOK)
                        .queue();
                    return true;
                  })
            .press(kOtherDimensions);
      const RDChartObject& chart = report.insert("cube", kTemplate, panel, &grid);
      // Facts without a country or year are counted under the "Unassigned" names, and pairs whose
      // sum is null are dropped, as valuesOf() gives no line for an empty cell. The family
      // restricts the facts only where one was chosen in the slice.
      checkChart(
          report, chart,
          linesOf(star.database,
                  "SELECT coalesce(country, 'Region Unassigned'), coalesce(year, 'Date Unassigned'), "
                  "sum(amount) AS amount FROM " +
                      std::string(kStarFacts) + (family.empty() ? "" : " WHERE family = '" + family + "'") +
                      " GROUP BY 1, 2 HAVING sum(amount) IS NOT NULL"),
          "cube", folder);
    }
  }
}

}  // namespace
}  // namespace vr
