#include "../pdf_pages.h"
#include "support/makers/makers.h"
#include "support/orders_report.h"
#include "support/test_pch.h"
#include "support/test_report.h"
#include "support/xbase_tables.h"

using namespace vr;

TEST_CASE("A report of version 5 that another program has written prints, and prints the same once saved") {
  const TestFolder folder;
  writeXBaseTable(folder / "clients.dbf", {"ID N(4,0); NAME C(8)", {"1|Abel", "2|Müller"}});
  writeXBaseTable(folder / "orders.dbf", {"ID N(4,0); CLIENT N(4,0); AMOUNT N(7,2)",
                                          {"12|1|0.25", "10|2|5.50", "13|2|0", "11|1|20"}});
  makeFile("archived_report", R"(report Orders
table orders orders.dbf
table clients clients.dbf
link orders.CLIENT = clients.ID
select {orders.AMOUNT} > 0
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
           folder / "orders.rpt");

  OpenReport report(folder / "orders.rpt");
  report.printTo(folder / "orders.pdf");
  const std::vector<std::vector<std::string>> pages = linesOfPdf(folder / "orders.pdf");
  CHECK(pages ==
        std::vector<std::vector<std::string>>{{"Beträge", "Abel", "11 20.00 40.00", "12 0.25 0.50", "20.25",
                                               "Müller", "10 5.50 11.00", "5.50", "25.75", "1"}});
  must(report.document().SaveToFile(folder / "saved.rpt", false));
  OpenReport(folder / "saved.rpt").printTo(folder / "saved.pdf");
  CHECK(linesOfPdf(folder / "saved.pdf") == pages);
}
