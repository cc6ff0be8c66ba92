// An export from the database to the finished file, through the library that writes the format.
#include "output/export/job/recorded_export.h"
#include "output/export/options_api.h"
#include "output/print/pdf_pages.h"
#include "support/orders_database.h"
#include "support/orders_report.h"
#include "support/test_pch.h"

using namespace vr;

TEST_CASE("The orders as a PDF file say what the printed ones say") {
  TestFolder folder;
  SqliteDatabase database(folder / "orders.db");
  generateOrders(database, 400);
  saveOrdersReport({folder / "orders.db"}, folder / "orders.rpt");
  OpenReport report(folder / "orders.rpt");

  RecordedExport exported;
  exported.formatLibrary = std::make_shared<ExportFormatDll>(moduleFolder() + "/k7mpdf.so");
  exported.recorder.format = {.formatId = 0, .feed = ExportFeed::Pages};
  ExportPageRangeOptions allPages;  // Without options the user is asked.
  exported.formatOptions = &allPages;
  must(exported.run(report.document()));
  REQUIRE(exported.delivered.size() == 1);
  writeFile(folder / "exported.pdf", exported.delivered[0]);
  report.printTo(folder / "printed.pdf");
  CHECK(linesOfPdf(folder / "exported.pdf") == linesOfPdf(folder / "printed.pdf"));
}
