// From the Format Editor to paper, through the report's file.
#include <set>

#include "designer/format/field_sheets.h"
#include "designer/format/objects/highlighting_expert.h"
#include "dialogs/border-format.h"
#include "dialogs/date-time-format.h"
#include "dialogs/format-pages.h"
#include "dialogs/highlighting.h"
#include "output/print/pdf_pages.h"
#include "platform/draw/bitmap.h"
#include "platform/window/script_steps.h"
#include "report/bands/areas.h"
#include "report/commands/formats/look_commands.h"
#include "report/definition/report_definition.h"
#include "report/fields/field_manager.h"
#include "report/objects/field_object.h"
#include "support/format_pages.h"
#include "support/orders_database.h"
#include "support/test_pch.h"
#include "text_ids.h"

namespace vr::printed_styles {
namespace {

// Finds the first object in the details that shows this very field, by comparing addresses. The
// result belongs to the report, so it must not be used after the document is closed.
RDFieldObject& detail(RDReportDocument& document, std::string_view name) {
  RDReportDefinition& report = *document.GetReportDefinition();
  RDFieldDefinition* field = nullptr;
  must(report.GetFieldManager().FindFieldByName(name, field));
  for (const auto& object : report.GetSection(AreaKind::Detail)->GetObjects())
    if (object->GetFieldDefinition() == field) return static_cast<RDFieldObject&>(*object);
  throw std::runtime_error("there is no " + std::string(name));
}

void format(RDReportDocument& document, std::string_view name, const DialogScript& page) {
  VFieldObjectPropertySheet sheet(nullptr, detail(document, name));
  // DoModal returns when the sheet is closed, so the script must be queued first.
  DialogScript(uint16_t(textId::formatEditor)).step("page", onPage(page)).press(IDOK).queue();
  CHECK(sheet.DoModal() == IDOK);
  // The sheet's choices reach the report as commands, submitted after the sheet has closed with
  // OK. What went wrong inside the script is gathered in failures, so it is looked at last.
  must(document.ConfirmAndSubmitCommand(sheet.AddChangeCommands()));
  CHECK(DialogScript::failures() == "");
}

DialogScript style(uint16_t page, const char* name) {
  // The id comes from the page for numbers but is used with the template for dates as well, so
  // both lists must share it.
  return DialogScript(page).select(numberStylePage::kStyles, name);
}

// What stands beside the order numbers of a printed page.
struct PrintedRow {
  std::string order;
  // The middle of the word's height: a top of 100.4 and a bottom of 109.9 give int(210.3) / 2 =
  // 105. The words are measured in points, which equal pixels at the 72 dots per inch used for the
  // pictures.
  int y;  // pixels
};
std::vector<PrintedRow> rowsOnPage(const std::string& pdf, const std::string& page) {
  constexpr double kOrderColumn[] = {51, 97};  // points
  std::vector<PrintedRow> rows;
  std::istringstream words(outputOf({"pdftotext", "-bbox", "-f", page, "-l", page, pdf, "-"}));
  for (std::string line; std::getline(words, line);) {
    double left, top, right, bottom;
    char word[100];
    // sscanf returns 5 when the four edges and the digits were all read, so words that do not
    // start with a digit drop out. The limit of 99 leaves room in word for the closing null.
    if (std::sscanf(line.c_str(), R"( <word xMin="%lf" yMin="%lf" xMax="%lf" yMax="%lf">%99[0-9]<)", &left,
                    &top, &right, &bottom, word) == 5 &&
        left > kOrderColumn[0] && right < kOrderColumn[1])
      rows.push_back({word, int(top + bottom) / 2});
  }
  return rows;
}

}  // namespace

TEST_CASE("a page prints dates and amounts in the styles that were chosen") {
  const TestFolder folder;
  const std::string styled = folder / "styled.rpt", pdf = folder / "orders.pdf";
  SqliteDatabase database(folder / "orders.db");
  generateOrders(database, 12);
  // Every third order gets a negative price with four digits, such as -1003 for id 3, to bring out
  // the thousands separator and the brackets. A quantity of 1 makes the amount equal to the price.
  database.execute("UPDATE orders SET price = -1000 - id, quantity = 1 WHERE id % 3 = 0");
  saveOrdersReport({folder / "orders.db"}, folder / "orders.rpt");
  {
    const OpenReport report(folder / "orders.rpt");
    format(report.document(), "Orders.Day", style(dateTimeStylePage::kTemplate, "March 01, 1999"));
    detail(report.document(), "Orders.Day").SetRect({1250, 0, 2990, 240});  // It needs more room now.
    format(report.document(), "@Amount",
           style(numberStylePage::kTemplate, "$(1,123.00)").press(numberStylePage::kFloating));
    must(report.document().SaveToFile(styled, true));
  }
  OpenReport(styled).printTo(pdf);

  std::vector<std::string> printed;
  for (const auto& page : linesOfPdf(pdf)) printed.insert(printed.end(), page.begin(), page.end());
  // Builds the line expected for each negative order. strftime gives 03 for March, and 03 - 1 = 2
  // is its index in the list, which starts at 0. For id 3 the line ends in "1 ($1,003.00)
  // $(1,003.00)": the price was not restyled, the amount has the chosen style.
  for (const auto& row : database.query(R"(
      WITH months(names) AS (VALUES('["January", "February", "March", "April", "May", "June", "July", "August",
                                      "September", "October", "November", "December"]'))
      SELECT printf('%d %s %s %s 1 ($%,d.00) $(%,d.00)', id,
                    json_extract(names, '$[' || (strftime('%m', day) - 1) || ']'), strftime('%d, %Y', day),
                    product, -price, -price)
      FROM orders, months WHERE price < 0)"))
    CHECK(std::ranges::count(printed, row[0]) == 1);
}

TEST_CASE("a page has the borders, formulas and highlights of the dialogs, and colours just their rows") {
  using enum borderPage::Id;
  constexpr uint32_t kYellow = 0xFFFFFF00, kLime = 0xFF00FF00;
  constexpr int kProductColumn = 301, kQuantityColumn = 314, kAmountColumn = 459;  // pixels without text
  constexpr int kRowHeight = 12;

  const TestFolder folder;
  const std::string formatted = folder / "formatted.rpt", pdf = folder / "orders.pdf";
  SqliteDatabase database(folder / "orders.db");
  generateOrders(database, 90);
  saveOrdersReport({folder / "orders.db"}, folder / "orders.rpt");
  {
    const OpenReport report(folder / "orders.rpt");
    RDReportDocument& document = report.document();
    format(document, "Orders.Product",
           DialogScript(kTemplate).select(kBottomLineStyle, "Single").select(kBorderColour, "Red"));
    format(document, "Orders.Quantity",
           DialogScript(kTemplate).step(
               "formula", writesFormula(kBackColourFormula,
                                        "if CurrentFieldValue > 6 then Yellow else DefaultAttribute")));
    RDFieldObject& amount = detail(document, "@Amount");
    DialogScript(highlightingExpert::kTemplate)
        .select(highlightingExpert::kComparison, "greater than")
        .setText(highlightingExpert::kFirstEdit, "199.5")
        .select(highlightingExpert::kBackColour, "Lime")
        .press(highlightingExpert::kOK)
        .queue();
    VHighlightingExpertDialog expert(amount, nullptr);
    CHECK(expert.DoModal() == IDOK);
    CHECK(DialogScript::failures() == "");
    must(document.ConfirmAndSubmitCommand(
        std::make_unique<HighlightingCommand>(document, amount, expert.GetConditions())));
    must(document.SaveToFile(formatted, true));
  }
  OpenReport(formatted).printTo(pdf);

  std::set<std::string> underlined, yellow, lime;
  for (size_t page = 1; page <= linesOfPdf(pdf).size(); ++page) {
    const std::string number = std::to_string(page);
    // At 72 dots per inch a pixel is a point, so the places from pdftotext serve as pixel
    // positions. With -singlefile no page number is added to the given name, so page 1 becomes
    // 1.png.
    outputOf({"pdftoppm", "-r", "72", "-png", "-f", number, "-singlefile", pdf, folder / number});
    const std::optional<Bitmap> picture = readPicture(readFile(folder / (number + ".png")));
    for (const PrintedRow& row : rowsOnPage(pdf, number)) {
      // Walks down from the middle of the order number to meet the bottom border. The mask keeps
      // green and blue: white gives 0xFFFF and pure red gives 0, so a line that is blended a
      // little with white still falls below 0x8080.
      for (int y = row.y; y < row.y + kRowHeight; ++y)
        if ((picture->row(y)[kProductColumn] & 0xFFFF) < 0x8080) underlined.insert(row.order);
      if (picture->row(row.y)[kQuantityColumn] == kYellow) yellow.insert(row.order);
      if (picture->row(row.y)[kAmountColumn] == kLime) lime.insert(row.order);
    }
  }
  // The same conditions in SQL give the orders that should be marked. Comparing whole sets finds
  // both missed rows and rows marked wrongly, and "true" also shows that rowsOnPage has found
  // every order.
  const auto selected = [&](const std::string& condition) {
    std::set<std::string> orders;
    for (const auto& row : database.query("SELECT id FROM orders WHERE " + condition)) orders.insert(row[0]);
    return orders;
  };
  CHECK(underlined == selected("true"));
  CHECK(yellow == selected("quantity > 6"));
  CHECK(lime == selected("quantity * price > 199.5"));
  // Without marked rows, or with the same rows in both colours, the checks above would prove
  // little about the two conditions.
  CHECK_FALSE((yellow.empty() || lime.empty() || yellow == lime));
}

}  // namespace vr::printed_styles
