/*
 * Builds a report in the old file format from a textual design, prints it, and compares the text
 * with lines that a query takes from the same tables. It then saves the report without its data,
 * opens that file and expects the same text from it.
 */
#include "old_shop.h"
#include "support/test_pch.h"
#include "support/test_report.h"

using namespace vr;

TEST_CASE_FIXTURE(OldShop,
                  "A report of version 5 prints what its database has, and prints the same once saved") {
  write("old.rpt", R"(select {orders.AMOUNT} > 5
formula Double = {orders.AMOUNT} * 2
sort orders.ID
group clients.NAME
section page header
text 0 0 3000 300 Beträge
section group header 1
field 0 0 3000 300 name(1)
section details
field 0 0 1500 300 orders.ID
field 2000 0 1500 300 orders.AMOUNT
field 4000 0 1500 300 @Double
section group footer 1
field 2000 0 1500 300 sum(orders.AMOUNT)
section report footer
field 2000 0 1500 300 sum(orders.AMOUNT)
section page footer
field 0 0 1500 300 #page number
)",
        "archived_report");
  OpenReport report(*this / "old.rpt");
  const std::string text = printed(report, *this / "old.pdf");
  // The column part orders the lines of one client: 1 is the heading, 2 the details, 3 the sum.
  // The empty name sorts before the clients and 'Ω' behind names in Latin letters, so the page
  // header comes first and the grand total and page number last.
  CHECK(text == select(R"(
    WITH printed AS (SELECT *, orders.id AS number FROM orders JOIN clients ON client = clients.id WHERE amount > 5)
    SELECT line FROM (
      SELECT '' AS name, 0 AS part, 0 AS number, 'Beträge' AS line
      UNION SELECT name, 1, 0, name FROM printed
      UNION SELECT name, 2, number, printf('%d %.2f %.2f', number, amount, amount * 2) FROM printed
      UNION SELECT name, 3, 0, printf('%.2f', sum(amount)) FROM printed GROUP BY name
      UNION SELECT 'Ω', 4, 0, printf('%.2f', sum(amount)) FROM printed
      UNION SELECT 'Ω', 5, 0, '1')
    ORDER BY name, part, number)"));
  must(report.document().SaveToFile(*this / "current.rpt", false));
  OpenReport saved(*this / "current.rpt");
  CHECK(printed(saved, *this / "current.pdf") == text);
}
