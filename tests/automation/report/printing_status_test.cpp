/*
 * Checks what a client reads from a printing status before, during and after a run. statusOf makes
 * a status over a document, and describe puts its progress and three record counts into one text,
 * so that a single check compares them all. A status made before the printing follows it, and one
 * made after an export still tells its counts. The last test covers a null pointer, a subreport
 * and an empty document.
 */
#include "automation/report/printing_status.h"

#include "output/formatting/book.h"
#include "output/print/print_export_job.h"
#include "support/folder.h"
#include "support/orders_report.h"

using namespace vr;

namespace {

// The object is reached through a query for its interface, as a client would do it, and the
// pointer returned keeps the reference which that query added.
ComPtr<IPrintingStatus> statusOf(RDReportDocument& document) {
  ComPtr<IPrintingStatus> status;
  REQUIRE((new CMPrintingStatus(document))
              ->ExternalQueryInterface(IPrintingStatus::iid, reinterpret_cast<void**>(status.out())) == S_OK);
  return status;
}

// "progress: read selected printed"
std::string describe(IPrintingStatus& status) {
  VRPrintingProgress progress{};
  // No count can be -1, so a getter that succeeds without writing its result is noticed.
  int32_t read = -1, selected = -1, printed = -1;
  CHECK(status.get_Progress(&progress) == S_OK);
  CHECK(status.get_NumberOfRecordRead(&read) == S_OK);
  CHECK(status.get_NumberOfRecordSelected(&selected) == S_OK);
  CHECK(status.get_NumberOfRecordPrinted(&printed) == S_OK);
  return std::to_string(progress) + ": " + std::to_string(read) + " " + std::to_string(selected) + " " +
         std::to_string(printed);
}

// The call must be set before the job runs, since an empty std::function throws when called.
struct PageHook : DSReadProgressListener {
  std::function<void(uint32_t)> call;
  void OnPrintingPage(uint32_t page) override { call(page); }
};

}  // namespace

TEST_CASE("A client follows a printing") {
  Book book;
  TestFolder folder;
  choosePdf(book.report.definition(), folder / "book.pdf");
  // The last margin takes all of the paper's height except 720 and five lines, so that the few
  // records need several pages.
  book.report.definition().SetPageMargins(
      {720, 720, 720, book.report.definition().GetPrinter()->GetPaperSize().cy - 720 - 5 * Book::kLine});
  book.fillTables();
  // One of the eight records is left out, which makes the count read, 8, differ from the count
  // selected, 7.
  book.report.definition().GetRecordSelectionFormula()->SetFormulaTextAndSyntax("{T.Item} <> 'a2'",
                                                                                FLSyntax::Vantrel);
  PrintExportJob* job = nullptr;
  must(book.report.document().GetPrintExportJob(job));
  const auto listener = std::make_shared<PageHook>();
  job->progressListener = listener;

  const ComPtr<IPrintingStatus> status = statusOf(book.report.document());
  CHECK(describe(*status) == "1: 0 0 0");
  int32_t pages = -1;
  listener->call = [&](uint32_t page) {
    // The record counts depend on how far the run has read by then, so only the progress is
    // compared.
    if (page == 1) CHECK(describe(*status).starts_with("2: "));
    CHECK(status->get_NumberOfPages(&pages) == E_ACCESSDENIED);
    CHECK(pages == -1);  // a refused call leaves it
  };
  const Variant none;
  CHECK(job->PrintOut(Variant(false), none, none, none, none, IPrintingStatus::iid) == S_OK);
  CHECK(describe(*status) == "3: 8 7 7");
  CHECK(status->get_NumberOfPages(&pages) == S_OK);
  CHECK(pages == 3);
  // Asking for the number of pages must not disturb the counts, so they are read once more.
  CHECK(describe(*status) == "3: 8 7 7");
}

TEST_CASE("A client learns how many records an export had") {
  for (const VRExportFormatType format : {vrEFTPortableDocFormat, vrEFTCommaSeparatedValues, vrEFTExcel80}) {
    CAPTURE(int(format));
    Book book;
    const TestFolder folder;
    book.fillTables();
    PrintExportJob* job = nullptr;
    must(book.report.document().GetPrintExportJob(job));
    job->displayProgress = false;
    job->exportOptions.diskFileName = folder / "book";
    CHECK(job->exportOptions.SetFormatType(format) == S_OK);
    CHECK(job->exportOptions.SetDestinationType(vrEDTDiskFile) == S_OK);
    CHECK(job->Export(Variant(false), IPrintingStatus::iid) == S_OK);
    // Without a selection formula all eight records are read, selected and printed, whichever of
    // the three formats is written.
    CHECK(describe(*statusOf(book.report.document())) == "3: 8 8 8");
  }
}

TEST_CASE("What has no status, or no pages of its own") {
  const TestReport report;
  int32_t pages = -1;
  CHECK(statusOf(report.document())->get_NumberOfPages(nullptr) == E_POINTER);
  CHECK(statusOf(*report.document().CreateSubreport())->get_NumberOfPages(&pages) == E_NOTIMPL);

  // This document holds no report. E_POINTER is the answer here although the pointers passed are
  // valid.
  const Kept<RDReportDocument> empty = makeKept<RDReportDocument>();
  VRPrintingProgress progress{};
  CHECK(statusOf(*empty)->get_Progress(&progress) == E_POINTER);
  CHECK(statusOf(*empty)->get_NumberOfPages(&pages) == E_POINTER);
}
