/*
 * Runs print jobs into a PDF file in a temporary folder and checks the status, the job's state,
 * the printed text, the progress steps and what remains on disk. Printed sets up a three-page
 * book, its job and a Progress listener. The listener logs each step of a run and can call back
 * into the test at a chosen step, which is how cancels and a full disk are brought about in
 * mid-run. After a run that fails or stops, the tests check that the old file still stands, then
 * mostly print again with the same job. Endless does the like for a query that keeps the server
 * busy until it is cancelled.
 */
#include <sys/resource.h>

#include <csignal>
#include <filesystem>
#include <thread>

#include "database/access/server/query_text.h"
#include "database/definition/database_definition.h"
#include "dialogs/print.h"
#include "framework/objects/automation_error.h"
#include "model/IReport.h"
#include "output/formatting/book.h"
#include "output/formatting/subreport/customers.h"
#include "output/print/view_context.h"
#include "pdf_pages.h"
#include "platform/com/error_info.h"
#include "platform/window/application.h"
#include "platform/window/script.h"
#include "platform/window/window.h"
#include "report/bands/layout_edits.h"
#include "support/orders_pages.h"
#include "support/timed_work.h"
#include "support/without_display.h"

using namespace vr;

namespace {

// A Variant that a test does not set stays empty, which PrintOut takes as an omitted argument:
// with nothing set, one copy of all three pages is printed. The prompt alone starts as false, so
// that no dialog waits for an answer.
struct Arguments {
  Variant copies, collated, first, last;
  Variant prompt = false;
};

// In the log, f stands before a page that is formatted without being printed, p before one that is
// printed, and c before the number of copies still to go, the current one included.
struct Progress : DSReadProgressListener {
  void OnFormattingPage(uint32_t page) override { note("f", page); }
  void OnPrintingPage(uint32_t page) override { note("p", page); }
  void OnPrintingCopy(uint32_t toGo) override { note("c", toGo); }
  // The number is appended to step itself, so that the comparison below sees the whole word, such
  // as "p2". The step is logged before act runs, so it is the last one in the log when act cancels
  // the run. An empty at matches no step, as each has at least a letter and a digit.
  void note(std::string step, uint32_t number) {
    steps += (step += std::to_string(number)) + " ";
    if (step == at) act();
  }
  std::string steps, at;
  std::function<void()> act;
};

// Three pages, which begin with "A", "B" and "/B", into a file that is there already.
struct Printed : Book {
  // The old content "before" shows later whether a run that failed has touched the file. With
  // countsPages, a footer shows the total page count, so the pages must be formatted once (f1 f2
  // f3) before the first can be printed. The body is then one line higher, so that the footer does
  // not move the page breaks.
  explicit Printed(bool countsPages = false) {
    writeFile(path, "before");
    choosePdf(report.definition(), path);
    setBodyHeight((5 + countsPages) * kLine);
    if (countsPages) show(pageFooter(), "ToText(TotalPageCount, 0)");
    must(report.document().GetPrintExportJob(job));
    job->progressListener = progress;
  }
  // Sets the bottom margin to what the paper leaves below a body of this height. At five lines,
  // the first page holds A, a1 to a3 and /A, the second B and b1 to b4, and /B begins the third.
  // The expected words and counts of the tests rest on this.
  void setBodyHeight(int32_t height) {
    report.definition().SetPageMargins(
        {720, 720, 720, report.definition().GetPrinter()->GetPaperSize().cy - 720 - height});
  }
  // The tables are filled before each call, also before one that a progress step makes while a run
  // is going on.
  HRESULT print(const Arguments& with = {}) {
    fillTables();
    return job->PrintOut(with.prompt, with.copies, with.collated, with.first, with.last, IReport::iid);
  }
  // Joins the first line of each page, which may have more than one word. A page without text
  // makes at() throw and so fails the test.
  std::string firstWords() const {
    std::string words;
    for (auto& page : linesOfPdf(path)) words += (words.empty() ? "" : " ") + page.at(0);
    return words;
  }
  // The old file must be unchanged and the sole entry in the folder, so that a temporary file left
  // beside it is noticed too. The document must also no longer count itself as being formatted for
  // print.
  void checkNothingIsLeft() const {
    CHECK(readFile(path) == "before");
    CHECK(std::distance(std::filesystem::directory_iterator(folder.path), {}) == 1);
    CHECK_FALSE(report.document().IsPrintFormatting());
  }
  // Clears the step at which act would interfere again, then prints all pages with the same job.
  // This shows that the earlier outcome has left nothing behind in the job or the document.
  void checkNextRunWorks() {
    progress->at.clear();
    CHECK(print() == S_OK);
    CHECK(job->GetState() == vrPrintingCompleted);
    CHECK(firstWords() == "A B /B");
  }

  // Must stand before path, which is built from it when the members are initialised.
  TestFolder folder;
  const std::string path = folder / "book.pdf";
  PrintExportJob* job = nullptr;
  std::shared_ptr<Progress> progress = std::make_shared<Progress>();
};

// Grows to the right as a grid does, and shows a mark at the same place of each of three sheets.
struct WideObject : RDFieldObject {
  // The width of the body on one sheet. The object is 2 * 9000 + 4000 = 22000 wide, so it fills
  // two sheets and reaches into a third. The marks stand at 3000, 12000 and 21000, each 3000 from
  // the left edge of its sheet.
  static constexpr int32_t kSheet = 9000;
  using RDFieldObject::RDFieldObject;

  struct Formatted : PFFormattedObject {
    explicit Formatted(RDReportObject& object) : PFFormattedObject(object) {}
    bool IsSimpleObject() const override { return false; }
    ErrorCode Save(PageContentWriter&, Point) override { return error::notSupported; }
    // The width is set after the placing, so that it replaces the much smaller width of the
    // design.
    ErrorCode Format(bool&, const FormatRequest& request) override {
      must(PlaceAtDesignBounds(request.reader));
      size_.cx = 2 * kSheet + 4000;
      return 0;
    }
    void DrawContent(QMDrawContext& context, const Rect&, Point offset) override {
      context.SelectFont(GetReportObject().GetFont());
      for (int32_t sheet = 0; sheet < 3; ++sheet)
        context.TextOutString(offset + Point{sheet * kSheet + 3000, 0}, "sheet" + std::to_string(sheet + 1));
    }
  };
  ErrorCode CreateFormattedObject(std::unique_ptr<PFFormattedObject>& made, DSRecordReader&) override {
    made = std::make_unique<Formatted>(*this);
    return 0;
  }
};

}  // namespace

TEST_CASE("Ranges and copies") {
  // Integers of different sizes are taken for pages. A last page of -1, of 65,535 or beyond the
  // end means up to the end. 65,537 is 65,536 + 1, so a page number cut to sixteen bits would
  // print page 1 alone. Pages before the first one wanted still have to be formatted: from page 3
  // the log is f1 f2 p3. Collated copies take one pass each, from c3 down to c1, while uncollated
  // ones repeat each page within a single pass.
  const struct {
    Arguments arguments;
    const char *pages, *steps;
  } cases[] = {
      {{}, "A B /B", "c1 p1 p2 p3 "},
      {{.first = 2}, "B /B", "c1 f1 p2 p3 "},
      {{.first = int16_t(2), .last = 2}, "B", "c1 f1 p2 "},
      {{.first = 3, .last = 70'000}, "/B", "c1 f1 f2 p3 "},
      {{.last = -1}, "A B /B", "c1 p1 p2 p3 "},
      {{.last = 65'537}, "A B /B", "c1 p1 p2 p3 "},  // is not page 1
      {{.copies = 3, .last = 2}, "A B A B A B", "c3 p1 p2 c2 p1 p2 c1 p1 p2 "},
      {{.copies = 3, .collated = false, .last = 2}, "A A A B B B", "c1 p1 p1 p1 p2 p2 p2 "},
      {{Variant::missing(), Variant::missing(), Variant::missing(), 65'535}, "A B /B", "c1 p1 p2 p3 "},
  };
  for (auto& c : cases) {
    CAPTURE(std::string(c.steps));
    // A new book for each case, so that the state begins as not started and the log is empty.
    Printed book;
    CHECK(book.job->GetState() == vrPrintingNotStarted);
    CHECK(book.print(c.arguments) == S_OK);
    CHECK(book.job->GetState() == vrPrintingCompleted);
    CHECK(book.firstWords() == c.pages);
    CHECK(book.progress->steps == c.steps);
  }
}

TEST_CASE("Pages beyond 65,535") {
  // Each page holds one line: 65,539 rows and the group's footer "/A" make 65,540 pages. Cut to
  // sixteen bits, the last number would be 4.
  constexpr int32_t kPages = 65'540;
  Book book(std::vector<std::string>(kPages - 1, "a"));
  RDReportDefinition& report = book.report.definition();
  while (!book.header().GetObjects().IsEmpty()) must(RemoveObject(report, *book.header().GetObjects()[0]));
  // Without objects and height the header takes no line, which would otherwise add a page to the
  // count.
  book.header().SetHeight(0);
  TestFolder folder;
  choosePdf(report, folder / "book.pdf");
  report.SetPageMargins({720, 720, 720, report.GetPrinter()->GetPaperSize().cy - 720 - Book::kLine});
  book.fillTables();
  PrintExportJob* job = nullptr;
  must(book.report.document().GetPrintExportJob(job));
  const Variant missing;
  // Asks for the last two pages, 65,539 and 65,540, which are the last row and the footer.
  CHECK(job->PrintOut(Variant(false), missing, missing, Variant(kPages - 1), Variant(kPages), IReport::iid) ==
        S_OK);
  CHECK(linesOfPdf(folder / "book.pdf") == std::vector<std::vector<std::string>>{{"a"}, {"/A"}});
  uint32_t last = 0;
  // The last page number is that of the whole report, not of the range that was printed.
  CHECK(job->GetLastPageNumber({}, "", last, IReport::iid) == S_OK);
  CHECK(last == kPages);
}

TEST_CASE("Arguments that print nothing") {
  // Types are checked before values: in the first case the text for the copies decides the status,
  // although page 0 would be refused as well. Flags take no numbers, and pages no floating-point
  // values, not even 2.0.
  const struct {
    const char* what;
    Arguments arguments;
    HRESULT status;
    // Arguments that are refused for their type or value leave the job as if it had not been
    // called. A first page beyond the report is noticed only when the pages run out, so that run
    // has begun and ends as failed. A range whose end lies before its start completes, yet leaves
    // the old file alone.
    VRPrintingProgress state = vrPrintingNotStarted;
  } cases[] = {
      {"a text for the copies, whatever else is wrong", {.copies = "2", .first = 0}, DISP_E_TYPEMISMATCH},
      {"a number for a flag", {.collated = 1}, DISP_E_TYPEMISMATCH},
      {"another one", {.prompt = 0}, DISP_E_TYPEMISMATCH},
      {"a fraction for a page", {.last = 2.0}, DISP_E_TYPEMISMATCH},
      {"no copies", {.copies = 0}, E_INVALIDARG},
      {"more copies than can be counted", {.copies = 65'537}, E_INVALIDARG},
      {"from page 0", {.first = 0}, E_INVALIDARG},
      {"to page 0", {.last = 0}, E_INVALIDARG},
      {"to page -2", {.last = -2}, E_INVALIDARG},
      {"beyond the report", {.first = 5, .last = 7}, automationStatus(31571), vrPrintingFailed},
      {"far beyond it", {.copies = 2, .first = 65'537}, automationStatus(31571), vrPrintingFailed},
      {"an empty range", {.first = 3, .last = 2}, S_OK, vrPrintingCompleted},
  };
  for (auto& c : cases) {
    CAPTURE(std::string(c.what));
    Printed book;
    CHECK(book.print(c.arguments) == c.status);
    CHECK(book.job->GetState() == c.state);
    book.checkNothingIsLeft();
    book.checkNextRunWorks();
  }
}

TEST_CASE("The print dialog chooses the pages, or cancels") {
  using enum printDialog::Id;
  Printed book;
  // The script is queued first, because PrintOut returns only after the dialog has been answered.
  DialogScript(kTemplate).press(IDCANCEL).queue();
  // An empty prompt shows the dialog just as true does. Cancelling it is no error for the caller:
  // the status is S_OK, and only the state tells.
  CHECK(book.print({.prompt = Variant()}) == S_OK);
  CHECK(book.job->GetState() == vrPrintingCancelled);
  book.checkNothingIsLeft();

  DialogScript(kTemplate).setText(kFrom, "2").setText(kTo, "2").press(IDOK).queue();
  CHECK(book.print({.prompt = true}) == S_OK);
  CHECK(book.firstWords() == "B");
}

TEST_CASE("Where nobody can be asked, a program hears that nothing is printed or exported") {
  // With a display, the test starts itself again without one and selects itself by the beginning
  // of its own title, so the pattern must change along with the title. The run without a display
  // goes on below.
  if (hasDisplay()) {
    CHECK_NOTHROW(runWithoutDisplay("Where nobody can be asked*"));
    return;
  }
  Printed book;
  const std::string reason = "There is no display to ask the user on.";
  CHECK(TakeDescription(book.print({.prompt = true})) == reason);
  CHECK(book.job->GetState() == vrPrintingFailed);
  CHECK(TakeDescription(book.job->Export(Variant(), IReport::iid)) == reason);
  CHECK(TakeDescription(book.job->PromptForExportOptions(IReport::iid)) == reason);
  book.checkNothingIsLeft();
  book.checkNextRunWorks();
}

TEST_CASE("A group that a viewer has drilled into prints alone") {
  Printed book;
  book.fillTables();
  // Group indexes count from 0, so the path {1} is group B, which takes the two pages "B" and
  // "/B". The path {7} further down leads to no group.
  const ViewContext second{.groupPath = {1, {1}}};
  DialogScript(printDialog::kTemplate).press(IDCANCEL).queue();
  CHECK(book.job->Output(second, IReport::iid) == S_OK);
  CHECK(book.job->GetState() == vrPrintingCancelled);
  book.checkNothingIsLeft();

  DialogScript(printDialog::kTemplate).press(IDOK).queue();
  CHECK(book.job->Output(second, IReport::iid) == S_OK);
  CHECK(book.firstWords() == "B /B");
  DialogScript(printDialog::kTemplate).press(IDOK).queue();
  CHECK(book.job->Output({.groupPath = {1, {7}}}, IReport::iid) != S_OK);
  CHECK(book.job->GetState() == vrPrintingFailed);
  // The whole book is printed again, so the drilled group does not stick to the job.
  book.checkNextRunWorks();
}

TEST_CASE("Margins that leave no room") {
  // The first two cases exceed the paper in one direction each. In the last two, the sum of both
  // margins does not fit into 32 bits, so adding them plainly would overflow.
  const PageMargins cases[] = {
      {9000, 9000, 0, 0}, {0, 0, 9000, 9000}, {INT32_MAX, INT32_MAX, 0, 0}, {0, 0, INT32_MAX, INT32_MAX}};
  for (const PageMargins& margins : cases) {
    Printed book(true);
    book.report.definition().SetPageMargins(margins);
    CHECK(book.print() == automationStatus(29762));
    CHECK(book.job->GetState() == vrPrintingFailed);
    book.checkNothingIsLeft();
    // Six lines, not five, because this book has the footer with the page count.
    book.setBodyHeight(6 * Book::kLine);
    book.checkNextRunWorks();
  }
}

TEST_CASE("A file that cannot be made") {
  Printed book;
  choosePdf(book.report.definition(), book.folder / "missing/book.pdf");
  CHECK(book.print({.copies = 2}) == automationStatus(31569));
  CHECK(takeErrorInfo().description.find("missing/book.pdf: ") != std::string::npos);
  CHECK(book.job->GetState() == vrPrintingFailed);
  // The run fails before the first copy is announced, so not even "c2" is logged, and the error is
  // reported once rather than once for each copy.
  CHECK(book.progress->steps == "");
  CHECK(book.report.errors == std::vector<ErrorCode>{31569});
  book.checkNothingIsLeft();
}

TEST_CASE("A report without a printer") {
  Printed book;
  book.report.definition().SetPrinter(std::make_unique<UnPrinter>(), true);
  CHECK(book.print() == automationStatus(31569));
  CHECK(takeErrorInfo().description == "The print job could not be started: Invalid printer specified.");
  book.checkNothingIsLeft();
}

TEST_CASE("A full disk, at the end or on the way") {
  // One copy fits into the buffer, so the error comes when the file is finished. With 3000 copies,
  // writing fails while pages are still being printed.
  constexpr int32_t kMoreThanIsBuffered = 3000;
  for (int32_t copies : {1, kMoreThanIsBuffered}) {
    Printed book;
    rlimit before;
    getrlimit(RLIMIT_FSIZE, &before);
    // Only the soft limit is lowered. The hard one is kept, as a process without privileges could
    // not raise it again.
    const rlimit small{1000, before.rlim_max};
    // Writing beyond the limit raises this signal, which ends the process by default. When it is
    // ignored, the write fails with an error instead, as the test needs.
    signal(SIGXFSZ, SIG_IGN);
    // The limit is set at the first printed page, when the run is under way, and lifted right
    // after PrintOut, before the checks and the next run write files of their own.
    book.progress->at = "p1";
    book.progress->act = [&] {
      setrlimit(RLIMIT_FSIZE, &small);
    };
    const HRESULT status = book.print({.copies = copies});
    setrlimit(RLIMIT_FSIZE, &before);
    CHECK(status == automationStatus(error::diskFull));
    CHECK(takeErrorInfo().description == book.path + ": Disk full.");
    CHECK(book.job->GetState() == vrPrintingFailed);
    // The blank after "c1" keeps steps such as "c1000 " from matching.
    if (copies > 1) CHECK(book.progress->steps.find("c1 ") == std::string::npos);  // no further pass
    book.checkNothingIsLeft();
    book.checkNextRunWorks();
  }
}

TEST_CASE("A cancel in mid-run") {
  // A cancel while the pages are being counted comes back as an error, but one during the printing
  // as S_OK. The state is cancelled in each case. The log ends at the step that cancelled, so no
  // further page or copy is begun.
  const struct {
    const char* at;
    HRESULT status;
    const char* steps;
  } cases[] = {
      {"f1", automationStatus(error::userCancelled), "c2 f1 "},  // while the pages are counted
      {"p2", S_OK, "c2 f1 f2 f3 p1 p2 "},
      {"c1", S_OK, "c2 f1 f2 f3 p1 p2 p3 c1 "},
  };
  for (auto& c : cases) {
    CAPTURE(std::string(c.at));
    Printed book(true);
    book.progress->at = c.at;
    book.progress->act = [&] {
      CHECK(book.job->GetState() == vrPrintingInProgress);
      CHECK(book.report.document().IsPrintFormatting());
      // A job that is running refuses a second run, and the refusal must not disturb the first,
      // which is cancelled only afterwards.
      CHECK(book.print() == E_ACCESSDENIED);
      book.job->CancelPrinting();
    };
    CHECK(book.print({.copies = 2}) == c.status);
    CHECK(book.job->GetState() == vrPrintingCancelled);
    CHECK(book.progress->steps == c.steps);
    book.checkNothingIsLeft();
    book.checkNextRunWorks();
  }
}

namespace {

// A report whose query never ends.
struct Endless {
  Endless() {
    choosePdf(design, folder / "orders.pdf");
    std::string query;
    must(database.GetQueryText(query));
    // The condition is put at the end of the text, which works as long as the report's query has
    // no WHERE or ORDER BY of its own. The recursion has no end, so the server is busy until it is
    // interrupted.
    query +=
        " WHERE (WITH RECURSIVE n(i) AS (SELECT 1 UNION ALL SELECT i + 1 FROM n) SELECT count(*) FROM n) > 0";
    SQLQueryChange change;
    must(database.SetQueryText(query, change));
  }
  HRESULT print() {
    const Variant none;
    return report.job().PrintOut(Variant(false), none, none, none, none, IReport::iid);
  }
  // The order of these members matters: the report is made in the folder, and each reference is
  // taken from the member before it. The constructor uses them all.
  TestFolder folder;
  OpenReport report = ordersReport(folder / "orders", 50);
  RDReportDefinition& design = *report.document().GetReportDefinition();
  DBDatabaseDefinition& database = design.GetDatabaseDefinition();
};

}  // namespace

TEST_CASE_FIXTURE(Endless, "Who cancels while the server works on the query reads no message") {
  database.options().asyncQuery = true;
  std::jthread user([&](std::stop_token stop) {
    // Waits until the query is running, since an earlier cancel would test something else. Should
    // print() return without having waited, the thread's destructor requests a stop, so that the
    // loop ends and the test does not hang.
    while (!database.IsWaitingForQuery() && !stop.stop_requested())
      std::this_thread::sleep_for(std::chrono::milliseconds(10));
    database.RequestCancel();
  });
  CHECK(print() == automationStatus(error::userCancelled));
  CHECK(report.job().GetState() == vrPrintingCancelled);
  CHECK(DialogScript::failures() == "");
}

TEST_CASE_FIXTURE(Endless, "A report that is made while another one's query runs has the user's options") {
  const DBReportOptions before;
  // One option is turned round, so that the report's options differ from those that a new object
  // starts with.
  database.options().sqlDataCaseSensitive = !before.sqlDataCaseSensitive;
  const DBReportOptions own = database.options();
  std::optional<DBReportOptions> made;
  DBReportOptions reportsOwn;
  const TimedWork user(10, [&] {
    // The query may not be running yet, in which case this leaves the work to a later call. Once
    // it runs, new options are made and the report's are read in mid-query, before the cancel ends
    // it.
    if (!database.IsWaitingForQuery()) return;
    made.emplace();
    reportsOwn = database.options();
    database.RequestCancel();
  });
  CHECK(print() == automationStatus(error::userCancelled));
  CHECK(made == before);
  CHECK(reportsOwn == own);  // A host may save it meanwhile.
}

TEST_CASE("After a cancel, subreports print again") {
  Customers book({{"Ana", 2}, {"Bo", 1}});
  TestFolder folder;
  choosePdf(book.report.definition(), folder / "book.pdf");
  book.fillTables();
  PrintExportJob* job = nullptr;
  must(book.report.document().GetPrintExportJob(job));
  const auto progress = std::make_shared<Progress>();
  job->progressListener = progress;
  progress->at = "p1";
  progress->act = [&] {
    job->CancelPrinting();
  };
  // The first run is cancelled at page 1. The step is cleared after it, so the second run of the
  // same job goes through, and its file must show the rows of both subreports.
  for (VRPrintingProgress state : {vrPrintingCancelled, vrPrintingCompleted}) {
    const Variant none;
    CHECK(job->PrintOut(Variant(false), none, none, none, none, IReport::iid) == S_OK);
    CHECK(job->GetState() == state);
    progress->at.clear();
  }
  CHECK(linesOfPdf(folder / "book.pdf") == std::vector<std::vector<std::string>>{{"Ana a1", "a2", "Bo b1"}});
}

TEST_CASE("The counts follow a run, and stay") {
  Printed book;
  book.progress->at = "p2";
  book.progress->act = [&] {
    // When page 2 is printed, a1 to a3 and b1 to b4 have been used, which makes 7. The eighth
    // record, c1, stands on page 3.
    CHECK(book.job->GetRecordsPrinted() == 7);
  };
  CHECK(book.print() == S_OK);
  CHECK(book.job->GetRecordsRead() == 8);
  CHECK(book.job->GetRecordsPrinted() == 8);

  book.job->displayProgress = false;
  book.progress->steps.clear();
  book.checkNextRunWorks();
  // With displayProgress off the listener hears nothing, although the run completes.
  CHECK(book.progress->steps == "");
}

TEST_CASE("Each run has today's date, unless a client has fixed another") {
  Printed book;
  book.show(book.header(), "ToText(Year(CurrentDate) = 1999)");
  // A fixed date survives the start of a run, so the formula sees 1999. One that is not fixed is
  // replaced by the present date, and the same formula gives False.
  for (bool fixed : {true, false}) {
    book.report.document().SetPrintDate(QMDateToDayNumber(1999, 5, 1), fixed);
    book.report.document().SetPrintTime(0, fixed);
    CHECK(book.print({.last = 1}) == S_OK);
    CHECK(book.firstWords() == (fixed ? "A True" : "A False"));
  }
}

TEST_CASE("A page stands at the margins, and what is too wide goes on at further sheets") {
  Printed book;
  RDReportDefinition& report = book.report.definition();
  PageMargins margins = report.GetOwnPageMargins();
  // Leaves a body exactly one sheet of the object wide, so that each mark falls on a sheet of its
  // own.
  margins.right = report.GetPrinter()->GetPaperSize().cx - margins.left - WideObject::kSheet;
  report.SetPageMargins(margins);
  RDSection& header = book.header();
  header.AddObject(std::make_unique<WideObject>(&header, nullptr, header.GetObjects()[0]->GetFont()))
      .SetRect({0, 0, 1000, Book::kLine});
  CHECK(book.print({.last = 1}) == S_OK);
  CHECK(book.firstWords() == "A sheet1 sheet2 sheet3");

  const std::string places = outputOf({"pdftotext", "-bbox", book.path, "-"});
  // Finds the word between its tags, goes back to the nearest xMin before it and skips the six
  // characters up to the number, the quotation mark included.
  auto leftOf = [&](const std::string& word) {  // points
    return std::stod(places.substr(places.rfind("xMin=", places.find(">" + word + "<")) + 6));
  };
  // Lengths are in twips, twenty to a point: the margin of 720 is 36 points, and a mark's 3000 are
  // 150 more. The second and third sheets repeat the left margin.
  CHECK(leftOf("A") == doctest::Approx(36));
  for (const char* mark : {"sheet1", "sheet2", "sheet3"}) CHECK(leftOf(mark) == doctest::Approx(36 + 150));
}
