#include "orders/customer_report.h"
#include "orders/orders_database.h"
#include "output/export/job/walked_report.h"
#include "support/test_pch.h"

using namespace vr;

TEST_CASE("The orders of each customer come as a subreport, as SQLite has them") {
  TestFolder folder;
  SqliteDatabase database(folder / "orders.db");
  generateOrders(database, 200);
  saveCustomerReport({folder / "orders.db"}, OrdersOfCustomer::InSubreport, folder / "customers.rpt");
  OpenReport report(folder / "customers.rpt");

  WalkedReport exported;
  exported.describe = [&](const ExportReportObjectInfo& object) {
    return object.kind == ExportObjectKind::Subreport ? exported.walkSubreport(object)
                                                      : exported.textOf(object);
  };
  must(exported.run(report.document()));
  std::vector<std::string> expected;
  for (auto& row : database.query(
           "SELECT line FROM (SELECT customer, 0 AS a, id, printf('%d.00 | %s | %d', id, product, quantity) "
           "AS line "
           "FROM orders UNION ALL SELECT id, 1, 0, printf('%d.00 | %s | ', id, name) FROM customers) "
           "ORDER BY customer, a, id"))
    expected.push_back(row[0]);
  CHECK(exported.lines == expected);
}
