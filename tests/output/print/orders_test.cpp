/*
 * Prints reports over generated orders and checks them against sources that do not depend on the
 * report engine. The main test strips the PDF's text of what SQL does not supply (title, column
 * headings, country headings, page footers, dates, currency signs) and compares the rest with one
 * large query. The others compare two database servers with each other, and the preview picture
 * that a printing leaves in the summary info. In each test the database is filled before the
 * report over it is saved, opened and printed.
 */
#include "framework/document/summary_info.h"
#include "pdf_pages.h"
#include "platform/draw/bitmap.h"
#include "platform/draw/dc.h"
#include "platform/draw/metafile.h"
#include "report/definition/report_definition.h"
#include "support/hex.h"
#include "support/orders_database.h"
#include "support/orders_report.h"
#include "support/postgres_server.h"
#include "support/test_pch.h"
#include "support/test_report.h"

using namespace vr;

namespace {

constexpr int kOrders = 3000;

// Gives an SQL expression that writes whole cents with two decimals, so 1205 becomes 12.05. The
// argument stands in parentheses since it may itself be a sum or a quotient. It suits amounts from
// zero up, as the remainder of a negative one would keep its sign.
std::string money(const std::string& cents) {
  return "printf('%d.%02d', (" + cents + ") / 100, (" + cents + ") % 100)";
}

// Each line of the body as SQLite has it, but for the dates. Averages are rounded half up.
std::vector<std::string> expectedLines(SqliteDatabase& database) {
  // Adding half the divisor before the whole-number division rounds half up: amounts of 2 and 3
  // cents give (2 * 5 + 2) / (2 * 2) = 3.
  const std::string totals = " || ' Orders: ' || count(*) || ' Average: ' || " +
                             money("(2 * sum(amount) + count(*)) / (2 * count(*))") + " || ' ' || " +
                             money("sum(amount)");
  // Prices become whole cents here, so that the sums are exact. The view lasts as long as the
  // connection, hence a second call on the same database would fail.
  database.execute(
      "CREATE TEMP VIEW joined AS SELECT *, quantity * cents AS amount FROM ("
      "  SELECT country, name, orders.id, day, product, quantity, CAST(round(price * 100) AS INTEGER) AS "
      "cents"
      "  FROM orders JOIN customers ON customers.id = customer)");
  std::vector<std::string> lines;
  // The sort keys put the lines where the report has them: a moves the grand total to the end, b a
  // country's total behind its customers, and c orders a customer's name, orders and total. The
  // collation named report must have been set on the database before.
  for (auto& row :
       database.query("SELECT line FROM ("
                      "  SELECT 0 AS a, country, 0 AS b, name, 0 AS c, '' AS day, 0 AS id, name AS line"
                      "    FROM joined GROUP BY country, name"
                      "  UNION ALL SELECT 0, country, 0, name, 1, day, id,"
                      "    id || ' ' || product || ' ' || quantity || ' ' || " +
                      money("cents") + " || ' ' || " + money("amount") +
                      "    FROM joined"
                      "  UNION ALL SELECT 0, country, 0, name, 2, '', 0, 'Total for ' || name" +
                      totals +
                      "    FROM joined GROUP BY country, name"
                      "  UNION ALL SELECT 0, country, 1, '', 0, '', 0, 'All of ' || country" +
                      totals +
                      "    FROM joined GROUP BY country"
                      "  UNION ALL SELECT 1, '', 0, '', 0, '', 0, 'All countries'" +
                      totals +
                      "    FROM joined"
                      ") ORDER BY a, country COLLATE report, b, name COLLATE report, c, day, id"))
    lines.push_back(row[0]);
  return lines;
}

// Takes out digit grouping and currency signs, then the second word of a line that begins with a
// digit, which is the date of an order: "17 1/2/2020 Tea 3" becomes "17 Tea 3".
std::string withoutDateAndSymbols(std::string line) {
  for (std::string_view symbol : {",", "$", "¤"})
    while (line.find(symbol) != line.npos) line.erase(line.find(symbol), symbol.size());
  // The cast keeps isdigit defined for names that begin with a byte above 127.
  if (const size_t date = line.find(' '); std::isdigit(uint8_t(line[0])))
    line.erase(date, line.find(' ', date + 1) - date);
  return line;
}

}  // namespace

TEST_CASE("The printed orders and their totals are those of SQLite, line by line") {
  TestFolder folder;
  SqliteDatabase database(folder / "orders.db");
  generateOrders(database, kOrders);
  saveOrdersReport({folder / "orders.db"}, folder / "orders.rpt");
  OpenReport report(folder / "orders.rpt");
  report.printTo(folder / "orders.pdf");
  CHECK(report.job().GetRecordsRead() == kOrders);
  CHECK(report.job().GetRecordsSelected() == kOrders);
  CHECK(report.job().GetRecordsPrinted() == kOrders);

  auto pages = linesOfPdf(folder / "orders.pdf");
  REQUIRE(pages.size() > 50);
  REQUIRE(pages[0][0] == "Orders by country and customer");
  // Without the title, the first page is built like the others and the loop needs no special case.
  pages[0].erase(pages[0].begin());
  // SQLite has to sort names as the report does, and the queries from here on rely on it.
  database.setReportCollation(report.document().GetReportDefinition()->GetStringCompare());
  const auto countries = database.query(
      "SELECT DISTINCT country FROM orders JOIN customers ON customers.id = customer "
      "ORDER BY country COLLATE report");

  std::vector<std::string> body;
  size_t country = 0;
  for (size_t number = 1; number <= pages.size(); ++number) {
    CAPTURE(number);
    const std::vector<std::string>& page = pages[number - 1];
    CHECK(page.front() == "Order Date Product Quantity Price Amount");
    CHECK(page.back() == "Page " + std::to_string(number) + " of " + std::to_string(pages.size()));
    bool headerIsDue = true;  // at the top of each page, and after each country
    // Leaves out the column heading and the page footer, which were checked above.
    for (size_t i = 1; i + 1 < page.size(); ++i) {
      const bool endsCountry = page[i].starts_with("All ");
      // A page can begin with the total of a country whose orders ended on the page before, or
      // with the grand total. No country heading stands above those.
      if (headerIsDue && !endsCountry)
        REQUIRE(page[i] == countries.at(country)[0]);
      else
        body.push_back(withoutDateAndSymbols(page[i]));
      // The inner assignment comes first: after a total the next country is expected, with its
      // heading. The grand total also starts with "All ", but no heading follows it.
      country += headerIsDue = endsCountry;
    }
  }
  const std::vector<std::string> expected = expectedLines(database);
  // Comparing the common part first makes a failure point at the first line that differs, not just
  // at the count.
  for (size_t i = 0; i < std::min(body.size(), expected.size()); ++i) REQUIRE(body[i] == expected[i]);
  CHECK(body.size() == expected.size());

  // In qpdf's QDF form the page's content is not compressed, so its colour operators can be
  // searched as text.
  outputOf({"qpdf", "--qdf", "--pages", ".", "1", "--", folder / "orders.pdf", folder / "first.pdf"});
  CHECK(readFile(folder / "first.pdf").find("1 0 0 rg") != std::string::npos);  // large amounts are red
}

TEST_CASE("PostgreSQL gives the same pages as SQLite") {
  TestFolder folder;
  SqliteDatabase database(folder / "orders.db");
  generateOrders(database, 300);
  std::string tables =
      "CREATE TABLE customers(id bigint, name varchar(40), country varchar(20));"
      "CREATE TABLE orders(id bigint, customer bigint, day date, product varchar(20), quantity smallint, "
      "price money);";
  // SQLite writes the INSERT statements itself; %Q quotes a text and doubles the quotes within it.
  for (const char* insert :
       {"SELECT printf('INSERT INTO customers VALUES (%d, %Q, %Q);', id, name, country) FROM customers",
        "SELECT printf('INSERT INTO orders VALUES (%d, %d, %Q, %Q, %d, ''%.2f'');', id, customer, day, "
        "product, "
        "quantity, price) FROM orders"})
    for (const auto& row : database.query(insert)) tables += row[0];
  const PostgresDatabase postgres;
  postgres.execute(tables);
  postgres.registerDataSource("Orders");

  saveOrdersReport({folder / "orders.db"}, folder / "sqlite.rpt");
  saveOrdersReport({"Orders", kPostgresUser, kPostgresPassword}, folder / "postgres.rpt");
  OpenReport onSqlite(folder / "sqlite.rpt"), onPostgres(folder / "postgres.rpt");
  TableLogOn logOn;
  DBDatabaseDefinition& tablesOfReport = onPostgres.document().GetReportDefinition()->GetDatabaseDefinition();
  // The log-on is read first so that setting the password leaves its other fields as they were.
  must(tablesOfReport.GetTableLogOnInfo(0, logOn));
  logOn.password = kPostgresPassword;
  must(tablesOfReport.SetTableLogOnInfo(0, logOn, true));
  onSqlite.printTo(folder / "sqlite.pdf");
  onPostgres.printTo(folder / "postgres.pdf");
  CHECK(linesOfPdf(folder / "postgres.pdf") == linesOfPdf(folder / "sqlite.pdf"));
}

TEST_CASE("The first page becomes the preview picture, if the report wants one") {
  TestFolder folder;
  SqliteDatabase database(folder / "orders.db");
  generateOrders(database, 100);
  saveOrdersReport({folder / "orders.db"}, folder / "orders.rpt");
  OpenReport report(folder / "orders.rpt");
  report.document().SetSavePreview(true);
  report.printTo(folder / "orders.pdf");

  const std::string block = report.document().GetSummaryInfo()->GetThumbnail();
  CHECK(hexOf(block.substr(0, 16)) == hexOf(bytesOfHex("FFFFFFFF 03000000 0800 0B52 0674 0000")));  // A4
  const auto picture = Metafile::read(block.substr(16), {21000, 29700});
  REQUIRE(picture);
  // With this size, pixel coordinates are millimetres on A4, which the two checks of row 37 rely
  // on.
  auto pixels = std::make_shared<Bitmap>(210, 297);  // one for each millimetre
  CDC::onBitmap(pixels).PlayMetafile(*picture, {0, 0, 210, 297});
  CHECK(pixels->row(37)[190] == 0xFF00468C);  // the first country's header, up to the right margin
  CHECK(pixels->row(37)[200] == 0xFFFFFFFF);

  const DEVMODE a3{.fields = DM_PAPERSIZE, .paperSize = 8};  // higher than the number for it can be
  report.document().GetReportDefinition()->SetPrinter(CreateDefaultPrinterWithDevMode(&a3), true);
  report.printTo(folder / "a3.pdf");
  // These are the four bytes that hold 0B52 0674 for A4 above. FF7F, low byte first, is 32767, the
  // limit of a signed 16-bit number, while A3 is 42000 hundredths of a millimetre high.
  CHECK(hexOf(report.document().GetSummaryInfo()->GetThumbnail().substr(10, 4)) ==
        hexOf(bytesOfHex("825A FF7F")));

  // Printing again without a preview has to clear the former picture, not just leave it alone.
  report.document().savePreview = false;
  report.printTo(folder / "orders.pdf");
  CHECK(report.document().GetSummaryInfo()->GetThumbnail() == "");
}
