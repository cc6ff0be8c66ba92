// Pages on a printer that has paper, which it cannot print up to the edge.
#include <filesystem>

#include "framework/base/variant.h"
#include "framework/objects/automation_error.h"
#include "model/IReport.h"
#include "output/formatting/book.h"
#include "output/print/pdf_pages.h"
#include "output/print/print_export_job.h"
#include "platform/com/error_info.h"
#include "support/print_programs.h"

using namespace vr;

namespace {

// A book whose report is set to the installed printer "Office". The tests create their
// PrintPrograms before it, so the printer is looked up with those programs in place. Settings may
// be null, which gives none of the caller's own.
struct OfficeBook : Book {
  explicit OfficeBook(const DEVMODE* settings = nullptr) {
    const std::optional<PrinterInfo> office = FindInstalledPrinter("Office");
    REQUIRE(office);
    report.definition().SetPrinter(
        CreatePrinterForReport(office->driver, office->name, office->port, settings, false), true);
  }
  // The tables are filled before the job is fetched. Copies or collation that the caller leaves
  // out are passed on as missing.
  HRESULT print(const Variant& copies = Variant::missing(), const Variant& collated = Variant::missing()) {
    fillTables();
    PrintExportJob* job = nullptr;
    must(report.document().GetPrintExportJob(job));
    const Variant missing;
    return job->PrintOut(Variant(false), copies, collated, missing, missing, IReport::iid);
  }
};

}  // namespace

TEST_CASE("A page stands at the report's margins, whatever the printer leaves white") {
  PrintPrograms programs;
  OfficeBook book;
  RDReportDefinition& report = book.report.definition();
  // The test means something only for a printer that leaves an edge white, so this is checked
  // first.
  CHECK(report.GetPrinter()->GetDrawContext().GetPrintableOffset().x > 0);
  report.SetPageMargins({1440, 1440, 1440, 1440});
  REQUIRE(book.print() == S_OK);

  const std::string words = outputOf({"pdftotext", "-bbox", programs / "printed", "-"});
  // Margins of 1440 units are one inch, or 72 points. Both searches must end at the same place, so
  // it is the first word that stands at 72 across and between 72 and 73 down.
  CHECK(words.find(R"(<word xMin="72.000000" yMin="72.)") == words.find("<word"));  // points
}

// A copy would else begin on the back of the last one's end, or a sheet have the same page on both sides.
TEST_CASE("On both sides of the paper, each copy is a document of its own") {
  for (bool collated : {true, false}) {
    CAPTURE(collated);
    PrintPrograms programs;
    // The loop ends with the last argument, the file to print, in "last". Each call copies it
    // under a new random ending, so that the calls can be counted, and answers with a request
    // line.
    programs.write("lp", "for last; do :; done; cp \"$last\" \"$(mktemp " + programs.path +
                             "/copy.XXXXXX)\"; echo 'request id is Office-1 (1 file(s))'");
    DEVMODE bothSides;
    // The flag marks the duplex member as set.
    bothSides.fields = DM_DUPLEX;
    bothSides.duplex = DMDUP_VERTICAL;
    OfficeBook book(&bothSides);
    REQUIRE(book.print(2, collated) == S_OK);

    std::vector<size_t> pages;
    for (const auto& file : std::filesystem::directory_iterator(programs.path))
      if (file.path().stem() == "copy") pages.push_back(linesOfPdf(file.path()).size());
    // Two files mean that each copy was sent by itself, collated or not.
    REQUIRE(pages.size() == 2);
    // Equal counts alone would also hold for two empty documents.
    CHECK(pages[0] > 0);
    CHECK(pages[0] == pages[1]);
  }
}

TEST_CASE("Who prints on a printer that takes nothing reads its name") {
  PrintPrograms programs;
  OfficeBook book;
  // With this file present, printing cannot start, and the message must name the printer.
  writeFile(programs / "broken", "");
  CHECK(book.print(2) == automationStatus(31569));
  CHECK(takeErrorInfo().description == "The print job could not be started: Office");
}
