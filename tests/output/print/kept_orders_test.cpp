/*
 * Prints an orders report to PDF while its SQLite file exists, saves it with its records, deletes
 * the database and prints the saved copy, whose lines must be the same.
 */
#include "pdf_pages.h"
#include "support/folder.h"
#include "support/orders_database.h"
#include "support/orders_report.h"
#include "support/test_pch.h"
#include "support/test_report.h"

using namespace vr;

TEST_CASE("A report with its data prints the same when its database is gone") {
  TestFolder folder;
  const std::string database = folder / "orders.db", kept = folder / "kept.rpt";
  {
    // This object is gone before the report opens the file.
    SqliteDatabase orders(database);
    generateOrders(orders, 3000);
  }
  saveOrdersReport({database}, folder / "orders.rpt");
  OpenReport report(folder / "orders.rpt");
  report.printTo(folder / "before.pdf");
  must(report.document().SaveToFile(kept, true));
  must(QMRemoveFile(database));
  OpenReport(kept).printTo(folder / "after.pdf");
  CHECK(linesOfPdf(folder / "after.pdf") == linesOfPdf(folder / "before.pdf"));
}
