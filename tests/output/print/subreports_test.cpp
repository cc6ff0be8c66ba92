#include "pdf_pages.h"
#include "report/document/report_document.h"
#include "report/sources/data_source_manager.h"
#include "support/customer_report.h"
#include "support/orders_database.h"
#include "support/test_pch.h"

using namespace vr;

TEST_CASE("Linked subreports print the orders of each customer, as SQLite has them") {
  TestFolder folder;
  SqliteDatabase database(folder / "orders.db");
  generateOrders(database, 900);
  database.execute(
      "DELETE FROM orders WHERE customer = 2; DELETE FROM orders WHERE customer = 3 AND id > "
      "(SELECT min(id) FROM orders WHERE customer = 3); UPDATE orders SET customer = 4 WHERE customer > 20");
  saveCustomerReport({folder / "orders.db"}, OrdersOfCustomer::InSubreport, folder / "customers.rpt");
  OpenReport report(folder / "customers.rpt");
  report.printTo(folder / "customers.pdf");

  std::vector<std::string> lines, expected;
  const auto pages = linesOfPdf(folder / "customers.pdf");
  for (auto& page : pages) lines.insert(lines.end(), page.begin(), page.end());
  for (auto& row : database.query(
           "SELECT line FROM (SELECT id AS customer, 0 AS id, printf('%d.00 ', id) || name AS line FROM "
           "customers "
           "UNION ALL SELECT customer, id, printf('%d.00 ', id) || product || ' ' || quantity FROM orders) "
           "ORDER BY customer, id"))
    expected.push_back(row[0]);
  CHECK(pages.size() > 10);
  REQUIRE(lines.size() == expected.size());
  for (size_t i = 0; i < lines.size(); ++i) REQUIRE(lines[i] == expected[i]);
}

TEST_CASE("The records of subreports go with their pages, unless they are to be saved") {
  constexpr int kCustomers = 40, kMostHeld = 20;
  TestFolder folder;
  SqliteDatabase database(folder / "orders.db");
  generateOrders(database, kCustomers * 30);
  saveCustomerReport({folder / "orders.db"}, OrdersOfCustomer::InSubreport, folder / "customers.rpt");
  std::vector<std::vector<std::string>> first;
  for (const bool saves : {false, true}) {
    CAPTURE(saves);
    OpenReport report(folder / "customers.rpt");
    report.document().SetSaveDataWithReport(saves);
    report.printTo(folder / "first.pdf");
    const DSDataSourceManager& sources = *report.document().GetSubreport(0)->GetDataSourceManager();
    int held = 0;
    while (sources.GetDataSourceAt(held)) ++held;
    if (saves)
      CHECK(held >= kCustomers);
    else
      CHECK(held <= kMostHeld);

    report.printTo(folder / "again.pdf");
    if (first.empty()) first = linesOfPdf(folder / "first.pdf");
    CHECK(linesOfPdf(folder / "first.pdf") == first);
    CHECK(linesOfPdf(folder / "again.pdf") == first);
  }
}
