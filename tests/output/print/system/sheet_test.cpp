// Pages on a printer that cannot print up to the edge of its paper.
#include "framework/base/variant.h"
#include "model/IReport.h"
#include "output/formatting/book.h"
#include "output/print/print_export_job.h"
#include "support/print_programs.h"

using namespace vr;

TEST_CASE("A page stands at the report's margins, whatever the printer leaves white") {
  PrintPrograms programs;
  Book book;
  RDReportDefinition& report = book.report.definition();
  const std::optional<PrinterInfo> office = FindInstalledPrinter("Office");
  REQUIRE(office);
  report.SetPrinter(CreatePrinterForReport(office->driver, office->name, office->port, nullptr, false), true);
  CHECK(report.GetPrinter()->GetDrawContext().GetPrintableOffset().x > 0);
  report.SetPageMargins({1440, 1440, 1440, 1440});
  book.fillTables();
  PrintExportJob* job = nullptr;
  must(book.report.document().GetPrintExportJob(job));
  const Variant missing;
  REQUIRE(job->PrintOut(Variant(false), missing, missing, missing, missing, IReport::iid) == S_OK);

  const std::string words = outputOf({"pdftotext", "-bbox", programs / "printed", "-"});
  CHECK(words.find(R"(<word xMin="72.000000" yMin="72.)") == words.find("<word"));  // points
}
