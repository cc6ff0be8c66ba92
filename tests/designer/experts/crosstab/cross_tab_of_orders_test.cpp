// A cross-tab that a user makes over a real database, up to paper.
#include <cmath>
#include <iterator>
#include <sstream>

#include "designer/experts/crosstab/cross_tab_sheet.h"
#include "designer/experts/crosstab/expert_ids.h"
#include "dialogs/cross-tab.h"
#include "dialogs/grid-lines.h"
#include "dialogs/grouping.h"
#include "engine/grids/commands/format_cross_tab.h"
#include "report/formats/highlighting.h"
#include "support/dialog_look.h"
#include "support/folder.h"
#include "support/orders_cross_tab.h"
#include "support/orders_database.h"
#include "support/test_pch.h"
#include "support/test_report.h"
#include "text_ids.h"

namespace vr::cross_tab_expert {
namespace {

constexpr Color kOwnColour = rgb(255, 255, 0);

// Looks the cross-tab up on each call, so that callers need not hold a reference over a command or
// an undo.
RDCrossTabObject& crossTabOf(const OpenReport& report) {
  return dynamic_cast<RDCrossTabObject&>(*report.document().GetReportDefinition()->GetCrossTabs()[0]);
}

CrossTabDescription storedFormOf(const OpenReport& report) {
  CrossTabDescription stored;
  must(crossTabOf(report).GetDefinition().Describe(stored));
  return stored;
}

// Opens the expert on the stored cross-tab and confirms with OK. The script is queued first,
// because the call returns only after the dialog has closed. The result is not yet in the report;
// format puts it there.
std::optional<VCrossTabDescription> runExpert(const OpenReport& report, DialogScript script) {
  VCrossTabDescription grid;
  crossTabOf(report).GetDefinition().Describe(grid);
  script.press(IDOK).queue();
  auto chosen = RunCrossTabExpert(nullptr, *report.document().GetReportDefinition(), std::move(grid));
  CHECK(DialogScript::failures() == "");
  return chosen;
}

// Goes through a command and not straight to the cross-tab, so that the document can undo it.
void format(const OpenReport& report, const VCrossTabDescription& grid) {
  must(report.document().SubmitCommand(
      std::make_unique<FormatCrossTabCommand>(report.document(), crossTabOf(report), grid)));
}

// Countries and customers by quarters.
DialogScript chooseFields() {
  using enum crossTabFieldsPage::Id;
  DialogScript page(kTemplate);
  // Takes the entry at place 0 each time, because the next one moves up; two rounds clear two
  // entries from a list.
  for (const uint16_t list : {kRows, kRows, kColumns, kColumns, kSummaries, kSummaries})
    page.select(list, 0).press(kRemove);
  // The order of the drags is the nesting: country outside and name inside, as expectedNumbers
  // goes through them.
  return page.step("country", drag({kTree, "country"}, {kRows, ""}))
      .step("name", drag({kTree, "name"}, {kRows, ""}))
      .step("day", drag({kTree, "day"}, {kColumns, ""}))
      .step("amount", drag({kTree, "@Amount"}, {kSummaries, ""}))
      .step("quantity", drag({kTree, "quantity"}, {kSummaries, ""}))
      .step("quarters",
            [](CDialog&) {
              // The options dialog opens inside the press that follows, so its script must be
              // waiting by then.
              DialogScript(textId::crossTabGroupOptions)
                  .step("options", onPage(DialogScript(crossTabGroupPage::kTemplate)
                                              .select(crossTabGroupPage::kCondition, "for each quarter.")))
                  .press(IDOK)
                  .queue();
              return true;
            })
      .select(kColumns, 0)
      .press(kGroupOptions);
}

DialogScript chooseLines() {
  using enum crossTabStylePage::Id;
  return DialogScript(kTemplate)
      .select(kRows, "Grand Total")
      .select(kColour, "Yellow")
      .step("lines",
            [](CDialog&) {
              DialogScript(gridLinesDialog::kTemplate)
                  .select(gridLinesDialog::kKinds, "Cells bottom border")
                  .select(gridLinesDialog::kWidth, "2 pt")
                  .press(IDOK)
                  .queue();
              return true;
            })
      .press(kGridLines);
}

// The numbers of each line in hundredths, without the labels before them.
std::string numbersOf(std::string text) {
  // Four quarters and their total.
  constexpr ptrdiff_t kColumns = 5;
  std::erase_if(text, [](char c) { return c == ',' || c == '$'; });
  std::istringstream lines(text);
  std::string numbers;
  for (std::string line; std::getline(lines, line);) {
    std::istringstream stream(line);
    std::vector<std::string> words{std::istream_iterator<std::string>(stream), {}};
    // Only the last five words of a line count, so "Shop 12 1.00 2.00 3.00 4.00 10.00" loses
    // "Shop" and "12". A shorter line has no full set of numbers.
    if (std::ssize(words) < kColumns) continue;
    words.erase(words.begin(), words.end() - kColumns);  // A name may end in a number.
    // Anything but digits and points among the five words means a heading or other text.
    if (std::ranges::any_of(words, [](const std::string& word) {
          return word.find_first_not_of("0123456789.") != word.npos;
        }))
      continue;
    // "12.50" becomes 1250 and a quantity of "7" becomes 700. A double may lie just beside the
    // whole number, hence the rounding.
    for (const std::string& word : words) numbers += std::to_string(std::lround(100 * std::stod(word))) + " ";
    numbers += "\n";
  }
  return numbers;
}

// What stands in each cell: rows with their totals behind them, and columns likewise.
std::string expectedNumbers(SqliteDatabase& database) {
  // SQL conditions, one for each printed row in printed order: the customers of a country, then
  // the country's total, and the grand total at the end.
  std::vector<std::string> rows;
  // quote gives an SQL literal, so the value can go straight into the next condition. The
  // collation named report must be set before this runs, or SQLite cannot sort by it.
  const auto valuesOf = [&](const std::string& column, const std::string& where) {
    return database.query("SELECT quote(" + column + ") FROM o WHERE " + where + " GROUP BY " + column +
                          " ORDER BY " + column + " COLLATE report");
  };
  for (const auto& country : valuesOf("country", "1")) {
    const std::string isCountry = "country = " + country[0];
    for (const auto& name : valuesOf("name", isCountry)) rows.push_back("name = " + name[0]);
    rows.push_back(isCountry);
  }
  rows.push_back("1");
  std::string numbers;
  for (const std::string& row : rows)
    for (const char* summary : {"sum(quantity * price)", "sum(quantity)"}) {
      // The last entry makes the condition quarter = quarter, which holds for all orders and so
      // gives the total of the row.
      for (const char* quarter : {"1", "2", "3", "4", "quarter"}) {
        // In hundredths like the result of numbersOf, so that the two strings can be compared as
        // they are.
        const std::string value =
            database.query("SELECT CAST(round(100 * " + std::string(summary) +
                           ") AS INTEGER) FROM o WHERE quarter = " + quarter + " AND " + row)[0][0];
        if (!value.empty()) numbers += value + " ";
      }
      numbers += "\n";
    }
  return numbers;
}

}  // namespace

TEST_CASE("A cross-tab that a user lays out by dragging prints what the database computes") {
  using enum crossTabSheet::Id;
  TestFolder folder;
  // expectedNumbers must query this same connection, because SQLite shows a TEMP view only to the
  // one that made it.
  SqliteDatabase database(folder / "orders.db");
  generateOrders(database, 200);  // All totals fit into their cells.
  // The orders begin in July.
  database.execute(
      "CREATE TEMP VIEW o AS SELECT orders.*, name, country, (strftime('%m', day) + 5) % 12 / 3 + 1 AS "
      "quarter FROM orders JOIN customers c ON c.id = customer");
  // In the view above, July gives (7 + 5) % 12 / 3 + 1 = 1, October gives 2, and June gives (6 +
  // 5) % 12 / 3 + 1 = 4.
  saveOrdersCrossTab({folder / "orders.db"}, folder / "orders.rpt");
  {
    // The scope closes this report before the saved file is opened, so the checks after it see
    // what was stored.
    const OpenReport report(folder / "orders.rpt");
    const CrossTabDescription before = storedFormOf(report);
    // The question comes up in the middle of the expert's run, so the answer must be waiting
    // before.
    DialogScript::answer("lose any customized changes", IDYES);
    // The gallery is visited before the lines and the colour, because a style picked afterwards
    // would replace them.
    const auto grid = runExpert(
        report, DialogScript(kTemplate)
                    .step("fields", onPage(chooseFields()))
                    .step("look", looksRight("cross-tab-fields"))
                    .select(kTabs, 1)
                    .step("gallery", onPage(DialogScript(gridFormatPage::kTemplate)
                                                .select(gridFormatPage::kStyles, "Basic - Gray Scale")))
                    .step("look", looksRight("cross-tab-gallery"))
                    .select(kTabs, 2)
                    .step("lines", onPage(chooseLines()))
                    .step("look", looksRight("cross-tab-style")));
    REQUIRE(grid);
    format(report, *grid);
    const CrossTabDescription after = storedFormOf(report);
    must(report.document().Undo());
    CHECK(storedFormOf(report) == before);
    must(report.document().Redo());
    CHECK(storedFormOf(report) == after);
    must(report.document().SaveToFile(folder / "formatted.rpt", false));
  }

  OpenReport report(folder / "formatted.rpt");
  // Without the report's own way of comparing strings, expectedNumbers could list its rows in
  // another order than the paper.
  database.setReportCollation(report.document().GetReportDefinition()->GetStringCompare());
  const GridOptions& options = crossTabOf(report).GetStyle().options;
  // 2 pt at 20 twips a point.
  CHECK(options.lines.GetStoredWidth(GridLineKind::CellsBottom) == 40);
  CHECK(crossTabOf(report).GetGrandTotalColour(Axis::Rows) == kOwnColour);

  // A pass through the tabs, confirmed and applied, must leave the records as they are.
  const std::string before = recordsOf(*report.document().GetReportDefinition());
  const auto same = runExpert(report, DialogScript(kTemplate).select(kTabs, 1).select(kTabs, 2));
  REQUIRE(same);
  format(report, *same);
  CHECK(recordsOf(*report.document().GetReportDefinition()) == before);

  // With -layout the cells of a row stay on one line, which numbersOf counts on, and the dash
  // sends the text to standard output.
  report.printTo(folder / "formatted.pdf");
  CHECK(numbersOf(outputOf({"pdftotext", "-layout", folder / "formatted.pdf", "-"})) ==
        expectedNumbers(database));
}

}  // namespace vr::cross_tab_expert
