// The dialog that stands while a report is printed, and its button that ends that.
#include <filesystem>

#include "dialogs/print-progress.h"
#include "framework/app/module_app.h"
#include "model/IReport.h"
#include "output/formatting/book.h"
#include "output/print/print_export_job.h"
#include "platform/window/application.h"
#include "platform/window/script.h"
#include "support/dialog_look.h"
#include "support/orders_report.h"
#include "support/without_display.h"

using namespace vr;

namespace {

// Looks at the screen whenever the printing lets messages through.
struct Onlooker : QMModuleApp {
  std::string seen;
  std::function<void(CDialog&, const std::string& page)> look;

  // Goes from the window with the focus up to its top-level parent. The result is null when
  // nothing has the focus or when that parent is no dialog.
  static CDialog* dialog() {
    const CWnd* focus = CWnd::GetFocus();
    return focus ? dynamic_cast<CDialog*>(focus->GetTopLevelParent()) : nullptr;
  }
  // Logs page and copy only when they differ from the last entry, since idle calls come more often
  // than changes. The entry is made before look runs, so that an idle call during look finds it
  // there and does not call look again. Returning false asks for no further idle time.
  bool OnIdle(int32_t) override {
    CDialog* shown = dialog();
    if (!shown || shown->templateId() != printProgressDialog::kTemplate) return false;
    const std::string page = shown->GetDlgItem(printProgressDialog::kStatusText)->GetWindowText();
    const std::string now =
        page + ", " + shown->GetDlgItem(printProgressDialog::kCopyText)->GetWindowText() + "; ";
    if (seen.ends_with(now)) return false;
    seen += now;
    if (look) look(*shown, page);
    return false;
  }
};

// Ten pages of five lines.
struct TenPages : Book {
  // 48 rows with the group's header and footer are 50 lines, which fill ten pages of five.
  TenPages() : Book(std::vector<std::string>(48, "a")) {
    choosePdf(report.definition(), path);
    const int32_t paper = report.definition().GetPrinter()->GetPaperSize().cy;
    report.definition().SetPageMargins({720, 720, 720, paper - 720 - 5 * kLine});
    fillTables();
    must(report.document().GetPrintExportJob(job));
  }
  HRESULT print(int32_t copies = 1) {
    return job->PrintOut(Variant(false), Variant(copies), Variant(), Variant(), Variant(), IReport::iid);
  }

  Onlooker onlooker;
  TestFolder folder;
  const std::string path = folder / "book.pdf";
  PrintExportJob* job = nullptr;
};

}  // namespace

TEST_CASE("Cancel Printing on page 3 leaves no file") {
  TenPages book;
  book.onlooker.look = [&](CDialog& dialog, const std::string& page) {
    if (page != "Printing Page 3") return;
    DialogScript(printProgressDialog::kTemplate).step("look", looksRight()).press(IDCANCEL).run(dialog);
    // Pressing the button does not close the dialog at once; it goes only when the job stops, as
    // the check after the run shows.
    CHECK(dialog.IsWindowVisible());
  };
  CHECK(book.print() == S_OK);
  CHECK(book.onlooker.seen ==
        "Printing Page 1, Copy:  1; Generating Page 1, Copy:  1; Printing Page 1, Copy:  1; "
        "Generating Page 2, Copy:  1; Printing Page 2, Copy:  1; "
        "Generating Page 3, Copy:  1; Printing Page 3, Copy:  1; ");
  CHECK(DialogScript::failures() == "");
  CHECK(book.job->GetState() == vrPrintingCancelled);
  // No file was there before the run, so the folder must be empty again.
  CHECK(std::filesystem::is_empty(book.folder.path));
  CHECK_FALSE(Onlooker::dialog());

  book.onlooker.look = nullptr;
  book.onlooker.seen.clear();
  CHECK(book.print(2) == S_OK);
  // The copies are counted down: the first one is shown as 2, so its page 9 must come before the
  // first mention of copy 1.
  CHECK(book.onlooker.seen.find("Printing Page 9, Copy:  2; ") < book.onlooker.seen.find("Copy:  1"));
  CHECK(linesOfPdf(book.path).size() == 20);
}

TEST_CASE("Without a display a report prints without the dialog") {
  // As the title is used to select the test in the run without a display, the pattern must match
  // its beginning.
  if (hasDisplay()) {
    CHECK_NOTHROW(runWithoutDisplay("Without a display*"));
    return;
  }
  TenPages book;
  CHECK(book.print() == S_OK);
  CHECK(book.onlooker.seen == "");
  CHECK(linesOfPdf(book.path).size() == 10);
}
