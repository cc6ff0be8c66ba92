// All that the standard expert offers in one report: tables linked by their keys, groups with totals, the
// best of them, a chart, a selection, a style and a logo.
#include <cmath>
#include <map>
#include <sstream>

#include "designer/controls/picked_row.h"
#include "designer/experts/build/build_report.h"
#include "designer/experts/gallery/report_gallery.h"
#include "designer/selection/condition_controls.h"
#include "dialogs/chart-expert.h"
#include "dialogs/olap-grid-expert.h"
#include "dialogs/report-expert.h"
#include "dialogs/report-fields.h"
#include "dialogs/report-gallery.h"
#include "dialogs/select-expert.h"
#include "dialogs/sort-order.h"
#include "framework/document/summary_info.h"
#include "platform/draw/bitmap.h"
#include "report/definition/format_styles.h"
#include "support/dialog_look.h"
#include "support/orders_shop.h"
#include "text_ids.h"

namespace vr {
namespace {

using namespace report_expert;

// Copies the shop's customers and orders into tables that declare their keys, so that linking by
// key can find the way from sales to clients to nations. Referenced tables are made and filled
// before those that refer to them. The code is the start of the country's name, so Germany becomes
// GER. The two SELECT * statements rely on the columns having the same number and order as in the
// source tables.
constexpr char kTables[] = R"(
  CREATE TABLE nations(name VARCHAR(20) PRIMARY KEY, code VARCHAR(3));
  INSERT INTO nations SELECT DISTINCT country, upper(substr(country, 1, 3)) FROM customers;
  CREATE TABLE clients(id INTEGER PRIMARY KEY, client VARCHAR(30), country VARCHAR(20) REFERENCES nations);
  INSERT INTO clients SELECT * FROM customers;
  CREATE TABLE sales(id INTEGER PRIMARY KEY, buyer INTEGER REFERENCES clients, day DATE, product VARCHAR(20),
                     quantity SMALLINT, price MONEY);
  INSERT INTO sales SELECT * FROM orders)";

struct Sales : OrdersShop {
  // The base class comes first, since kTables reads the customers and orders that must exist by
  // then. The logo is written into the shop's folder, where makeWholeReport picks it up.
  Sales() : OrdersShop(700) {
    database.execute(kTables);
    Bitmap picture(90, 40);
    for (int y = 0; y < picture.height(); ++y) std::fill_n(picture.row(y), picture.width(), 0xFF3680DC);
    writeFile(folder / "logo.png", writePng(picture));
  }
};

// Adds the fields in the order of the list, which also becomes the order of the columns. A table
// may occur several times and is expanded again each time, as sales is in wholeExpert.
DialogScript fieldsPage(std::initializer_list<std::pair<const char*, const char*>> fields) {
  DialogScript page(expertFieldsPage::kTemplate);
  for (auto& [table, field] : fields)
    page.expand(kFieldTree, table).click(kFieldTree, field).press(expertFieldsPage::kAdd);
  return page;
}

// Three scripts lie inside one another: the chart page holds a sheet, and the sheet holds the data
// page. Nothing is changed, so the chart remains as the expert proposes it.
std::function<bool(CDialog&)> seesChartData() {
  const DialogScript sheet = DialogScript(uint16_t(textId::chartExpert))
                                 .step("data", onPage(DialogScript(chartExpertDataPage::kTemplate)));
  return onPage(DialogScript(expertChartPage::kTemplate).step("sheet", onPage(sheet)));
}

// Visits all nine steps of the standard expert but neither finishes nor queues the script; the
// caller adds both. The choices must agree with expectedFigures: quantity greater than 2, the five
// countries with the largest sum of quantity, and no group for the others. The step that chooses
// the logo stands before the press of kPicture that asks for a file.
DialogScript wholeExpert(const std::string& logo) {
  using enum reportExpert::Id;
  return DialogScript(kTemplate)
      .step("choose tables", OrdersShop::addsTables({"sales", "clients", "nations"}))
      .step("data", onPage(DialogScript(expertDataPage::kTemplate).press(expertDataPage::kOther)))
      .step("links", onPage(DialogScript(expertLinksPage::kTemplate)
                                .press(expertLinksPage::kClearAllLinks)
                                .check(expertLinksPage::kByKey)
                                .press(expertLinksPage::kSmartLinkAll)))
      .step("look", looksRight("whole-links"))
      .press(kNext)
      .step("fields", onPage(fieldsPage({{"sales", "day"},
                                         {"sales", "product"},
                                         {"clients", "client"},
                                         {"nations", "code"},
                                         {"sales", "quantity"},
                                         {"sales", "price"}})))
      .step("look", looksRight("whole-fields"))
      .press(kNext)
      .step("groups", onPage(DialogScript(expertGroupPage::kTemplate)
                                 .expand(expertGroupPage::kTree, "clients")
                                 .click(expertGroupPage::kTree, "country")
                                 .press(expertGroupPage::kAdd)
                                 .click(expertGroupPage::kTree, "client")
                                 .press(expertGroupPage::kAdd)))
      .step("look", looksRight("whole-groups"))
      .press(kNext)
      .step("look", looksRight("whole-totals"))
      .press(kNext)
      .step("best", onPage(DialogScript(groupSortPage::kTemplate)
                               .select(groupSortPage::kType, "Top N")
                               .step("sum", picks(groupSortPage::kSummary, "Sum of sales.quantity"))
                               .setText(groupSortPage::kNumber, "5")
                               .check(groupSortPage::kWithOthers, false)))
      .step("look", looksRight("whole-top"))
      .press(kNext)
      .step("chart", seesChartData())
      .step("look", looksRight("whole-chart"))
      .press(kNext)
      .step("selection", onPage(DialogScript(expertSelectionPage::kTemplate)
                                    .expand(expertSelectionPage::kFields, "sales")
                                    .select(expertSelectionPage::kFields, "quantity")
                                    .press(expertSelectionPage::kAdd)
                                    .select(ConditionControls::kOperator, "is greater than")
                                    .setText(ConditionControls::kFirst, "2")))
      .step("look", looksRight("whole-selection"))
      .press(kNext)
      .step("choose a logo", OrdersShop::choosesFile(logo))
      .step("style", onPage(DialogScript(expertStylePage::kTemplate)
                                .setText(expertStylePage::kTitle, "Sales of the year")
                                .press(expertStylePage::kPicture)))
      .step("look", looksRight("whole-style"));
}

// ---- What was printed

struct PrintedWord {
  std::string text;
  double left, right;
};
struct PrintedPage {
  double width;
  std::map<int, std::vector<PrintedWord>> lines;  // by their place, in points
};
// Reads the output of pdftotext with -bbox, which gives one line to each page and each word
// together with its box. A page line opens a new entry and the words after it go into that entry.
std::vector<PrintedPage> readPages(const std::string& pdf) {
  std::vector<PrintedPage> pages;
  std::istringstream all(outputOf({"pdftotext", "-bbox", pdf, "-"}));
  for (std::string line; std::getline(all, line);) {
    double left = 0, top = 0, right = 0, bottom = 0;
    if (sscanf(line.c_str(), " <page width=\"%lf\"", &right) == 1) pages.push_back({right, {}});
    // All four edges must be read for the line to count as a word, so page lines and the rest of
    // the markup are passed over. The space at the start of the format skips any indentation.
    if (sscanf(line.c_str(), " <word xMin=\"%lf\" yMin=\"%lf\" xMax=\"%lf\" yMax=\"%lf\"", &left, &top,
               &right, &bottom) != 4)
      continue;
    // The text lies between the end of the last attribute and the closing tag: from
    // yMax="52.1">day</word> it takes "day".
    const size_t text = line.find("\">") + 2;
    // Rounding the lower edge brings words of one line together even if their boxes differ
    // slightly: 99.8 and 100.2 both go to 100.
    pages.back().lines[int(std::lround(bottom))].push_back(
        {line.substr(text, line.rfind("</") - text), left, right});
  }
  return pages;
}

// Nothing leaves the page, and each heading stands over the values of its column.
void checkColumns(const PrintedPage& page) {
  // Points into the page's own map, which does not change here. The map is ordered by place from
  // the top down, so the headings are found before the records under them.
  const std::vector<PrintedWord>* headings = nullptr;
  for (auto& [place, words] : page.lines) {
    for (const PrintedWord& word : words) {
      CHECK_MESSAGE(word.left >= 0, word.text);
      CHECK_MESSAGE(word.right <= page.width, word.text);
    }
    if (words.front().text == "day") headings = &words;
    // A record starts with a date such as 3/14/2024, with two slashes, and has six values, hence
    // at least six words. The totals start with a name or a figure, and a lone date has too few
    // words.
    const bool isRecord = std::ranges::count(words.front().text, '/') == 2 && words.size() > 5;
    for (size_t i = 0; headings && isRecord && i < headings->size(); ++i) {
      const PrintedWord& heading = (*headings)[i];
      // Two ranges overlap if each begins before the other ends. A heading from 100 to 130 covers
      // a word from 125 to 160, but not one that begins exactly at 130.
      const auto isBelow = [&](const PrintedWord& word) {
        return word.left < heading.right && word.right > heading.left;
      };
      CHECK_MESSAGE(std::ranges::any_of(words, isBelow), heading.text);
    }
  }
  // Each printed page has to repeat the headings. Without this check a page that lacks them would
  // pass, since the loop above compares nothing until they are found.
  CHECK(headings);
}

// The records of the five best countries, and all totals.
std::vector<std::string> expectedFigures(Sales& sales) {
  // Works out in SQL what the report should print. The best five countries are taken after the
  // selection by quantity, with ties broken by name. Records and the totals of clients and
  // countries come from those five, but the grand total comes from all chosen records. The %d
  // turns a month of '03' into 3, as the report prints it.
  return sales.column(R"(
    WITH chosen AS (SELECT * FROM sales JOIN clients ON clients.id = buyer JOIN nations ON nations.name = country
                    WHERE quantity > 2),
      best AS (SELECT country FROM chosen GROUP BY country ORDER BY sum(quantity) DESC, country LIMIT 5),
      shown AS (SELECT * FROM chosen JOIN best USING (country))
    SELECT printf('%d/%d/%d %s %s %s %d $%.2f', strftime('%m', day), strftime('%d', day), strftime('%Y', day),
                  product, client, code, quantity, price) AS line FROM shown
    UNION ALL SELECT printf('%s %d $%.2f', client, sum(quantity), sum(price)) FROM shown GROUP BY client
    UNION ALL SELECT printf('%s %d $%.2f', country, sum(quantity), sum(price)) FROM shown GROUP BY country
    UNION ALL SELECT printf('%d $%.2f', sum(quantity), sum(price)) FROM chosen ORDER BY line)");
}

constexpr std::string_view kGrandTotal = "Grand Total: ";

// Lines with figures that stand in one list only. Not each style names the grand total.
std::string differences(std::vector<std::string> printed, std::vector<std::string> expected) {
  // Each expected line contains an amount with a dollar sign, so printed lines without one, such
  // as titles and headings, have no counterpart and are dropped.
  std::erase_if(printed, [](const std::string& line) { return line.find('$') == std::string::npos; });
  for (std::string& line : printed) {
    // The report separates thousands and SQL does not, so 1,234 becomes 1234. The expected lines
    // are left as they are, which means that names in the data must not contain a comma.
    std::erase(line, ',');
    if (line.starts_with(kGrandTotal)) line.erase(0, kGrandTotal.size());
  }
  std::string lines;
  // set_symmetric_difference needs both lists in the same order. They are sorted after the commas
  // and the prefix are gone, because that editing can change a line's place. Repeated lines count:
  // one printed twice but expected once is reported once.
  for (auto* list : {&printed, &expected}) std::ranges::sort(*list);
  std::vector<std::string> different;
  std::ranges::set_symmetric_difference(printed, expected, std::back_inserter(different));
  for (const std::string& line : different) lines += line + '\n';
  return lines;
}

// From the gallery to the end of the expert.
void makeWholeReport(const Sales& sales, ReportExpertInfo& settings) {
  DialogScript(reportGallery::kTemplate).select(reportGallery::kExperts, "Standard").press(IDOK).queue();
  VReportGalleryDialog gallery(nullptr);
  REQUIRE(gallery.DoModal() == IDOK);
  DialogScript::answer("remove all the links", IDYES);
  wholeExpert(sales.folder / "logo.png").press(IDOK).queue();
  // The result is kept until the failures have been checked, so that a script that got stuck is
  // reported by its own message and not merely as an unfinished expert.
  const bool isFinished = RunReportExpert(nullptr, gallery.GetResult(), settings);
  REQUIRE(DialogScript::failures() == "");
  REQUIRE(isFinished);
  must(BuildExpertReport(*settings.document, settings));
}

}  // namespace

// The report is made once and then entered again for each style, so each style is applied over the
// one before it. The figures must stay the same throughout, which is why they are worked out once
// before the loop.
TEST_CASE("A report has everything that the expert offers, in each style") {
  Sales sales;
  ReportExpertInfo settings;
  makeWholeReport(sales, settings);
  const std::vector<std::string> expected = expectedFigures(sales);
  for (int style = 0; style < kFormatStyleCount; ++style) {
    CAPTURE(style);
    DialogScript(reportExpert::kTemplate)
        .select(reportExpert::kTabs, "Style")
        .step("style",
              onPage(DialogScript(expertStylePage::kTemplate).select(expertStylePage::kStyles, style)))
        .press(IDOK)
        .queue();
    std::unique_ptr<QMCommand> change;
    must(ReenterReportExpert(nullptr, *settings.document, change));
    REQUIRE(DialogScript::failures() == "");
    // Printing comes before the pages are read, since the PDF in the shop's folder has to be the
    // one for this style.
    CHECK(differences(sales.print(*settings.document), expected) == "");
    for (const PrintedPage& page : readPages(sales.folder / "printed.pdf")) checkColumns(page);
    sales.lookAtFirstPage("style-" + std::to_string(style));
  }
}

// Like the cancel test for the small report, but with groups, totals, a best five, a chart, a
// selection and a logo that could each be left altered. Cancel is pressed once and confirmed.
TEST_CASE("A user who changes every step of such a report and cancels leaves it as it was") {
  using enum reportExpert::Id;
  const Sales sales;
  ReportExpertInfo settings;
  makeWholeReport(sales, settings);
  RDReportDocument& document = *settings.document;
  document.SetModified(false);
  const std::string before = OrdersShop::storedOf(document);
  // Reaches into the sheet inside the chart page, so that a change two levels below the expert has
  // to be dropped as well.
  const DialogScript chart =
      DialogScript(uint16_t(textId::chartExpert))
          .step("data",
                onPage(DialogScript(chartExpertDataPage::kTemplate).check(chartExpertDataPage::kFooter)));
  // Clearing the links needs the first two answers, and the third confirms the cancel at the end.
  DialogScript::answer("remove all the links", IDYES);
  DialogScript::answer("multiple starting points", IDOK);
  DialogScript::answer("want to leave this expert?", IDYES);
  // Index 1 on the group page is the client group. Removing it leaves the country, so Total and
  // Top N can still be opened. Back moves from Style to Select before the cancel, so the new style
  // and title have already been taken over from their page and must still be given up.
  DialogScript(kTemplate)
      .press(kNext)
      .step("links", onPage(DialogScript(expertLinksPage::kTemplate).press(expertLinksPage::kClearAllLinks)))
      .press(kNext)
      .step("fields", onPage(DialogScript(expertFieldsPage::kTemplate)
                                 .setText(expertFieldsPage::kHeading, "Another heading")
                                 .expand(kFieldTree, "sales")
                                 .click(kFieldTree, "id")
                                 .press(expertFieldsPage::kAdd)))
      .press(kNext)
      .step("groups", onPage(DialogScript(expertGroupPage::kTemplate)
                                 .select(expertGroupPage::kGroups, 1)
                                 .press(expertGroupPage::kRemove)))
      .press(kNext)
      .step("totals", onPage(DialogScript(expertTotalPage::kTemplate)
                                 .select(expertTotalPage::kSummaries, 1)
                                 .press(expertTotalPage::kRemove)))
      .press(kNext)
      .step("best", onPage(DialogScript(groupSortPage::kTemplate).setText(groupSortPage::kNumber, "3")))
      .select(kTabs, "Chart")
      .step("chart", onPage(DialogScript(expertChartPage::kTemplate).step("sheet", onPage(chart))))
      .press(kNext)
      .step("selection", onPage(DialogScript(expertSelectionPage::kTemplate)
                                    .select(expertSelectionPage::kConditions, 0)
                                    .setText(ConditionControls::kFirst, "7")))
      .press(kNext)
      .step("style", onPage(DialogScript(expertStylePage::kTemplate)
                                .select(expertStylePage::kStyles, 8)
                                .setText(expertStylePage::kTitle, "Another title")))
      .press(kBack)
      .press(IDCANCEL)
      .queue();
  std::unique_ptr<QMCommand> change;
  CHECK(ReenterReportExpert(nullptr, document, change) == error::userCancelled);
  CHECK(DialogScript::failures() == "");
  // The stored form covers the content and the flag below covers the state of the document, as a
  // change made and then reverted could still leave it marked as modified.
  CHECK(OrdersShop::storedOf(document) == before);
  CHECK_FALSE(document.IsModified());
}

}  // namespace vr
