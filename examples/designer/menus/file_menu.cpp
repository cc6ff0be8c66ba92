#include "designer/menus/menus.h"
#include "platform/window/message_box.h"
#include "viewer/cancelled.h"
#include "viewer/choose_report.h"

using namespace vr;
using client::DReport;

// The gallery asks what to make of a new report, which is shown only when it is finished. Nothing may stop it
// then, so the user is asked before whether to save the present one. The gallery gives the same answer,
// `isEmpty`, to who cancels it and to who wants an empty report.
static void newReport(DesignWindow& w) {
  if (!w.file().mayClose(w)) return;
  std::unique_ptr<ReportFile> file = w.newFile();
  // The last argument, {}: this host's project has no report designers.
  const bool isEmpty = file->report().as<DReport>().reportExpert(int32_t(w.handle()), file->project(), {});
  if (isEmpty && !w.file().isUntouched() &&
      MessageBox(&w, "Go on with an empty report?", "Designer", MB_YESNO | MB_ICONQUESTION | MB_DEFBUTTON2) !=
          IDYES)
    return;
  w.open(std::move(file));
}

static void openReport(DesignWindow& w) {
  const std::string path = chooseReport(&w);
  if (path.empty()) return;
  std::unique_ptr<ReportFile> file = w.newFile(path);  // A damaged one leaves the window as it is.
  const bool isInUse = w.file().uses(path);
  if (isInUse) file.reset();  // It is the present report's file, so that one must be closed first.
  if (!w.file().mayClose(w)) return;
  if (isInUse) {
    w.open(w.newFile());
    file = w.newFile(path);
  }
  w.open(std::move(file));
}

// Saves a copy. SaveAs tells the user by itself what fails.
static void saveCopy(DesignWindow& w) try {
  w.file().report().as<DReport>().SaveAs();
} catch (const client::Failure&) {
}

// Printing and exporting with `true` ask the user how.
static void print(DesignWindow& w) {
  w.prepareRun();
  w.file().report().PrintOut(true);
  w.tellAlerts();
}

static void exportPages(DesignWindow& w) {
  w.prepareRun();
  w.file().report().Export(true);
  afterExport(w.file().report());
  w.tellAlerts();
}

// These commands can also be chosen in the preview, which then shows the changed pages.
template <auto member>
static void dialogAboutPages(DesignWindow& w) {
  dialog<member>(w);
  w.followReport();
}
static bool showsMainReportOrPages(DesignWindow& w) {
  return isFree(w) && (!w.surface() || showsMainReport(w));
}

std::span<const Command> fileCommands() {
  static const Command kCommands[] = {
      {.text = "&New...", .run = newReport, .can = isFree, .key = "Ctrl+N", .picture = ToolPicture::New},
      {.text = "&Open...", .run = openReport, .can = isFree, .key = "Ctrl+O", .picture = ToolPicture::Open},
      {""},
      {.text = "&Save",
       .run =
           [](DesignWindow& w) {
             if (w.file().save(w)) w.showTitle();
           },
       .can = isFree,
       .contexts = KeepsText,
       .key = "Ctrl+S",
       .picture = ToolPicture::Save},
      {.text = "Save &As...",
       .run =
           [](DesignWindow& w) {
             if (w.file().saveAs(w)) w.showTitle();
           },
       .can = isFree},
      {.text = "Save a &Copy...", .run = saveCopy, .can = isFree},
      {""},
      {.text = "Pa&ge Setup...", .run = dialogAboutPages<&DReport::changePageSetup>, .can = isFree},
      {.text = "P&rinter Setup...", .run = dialogAboutPages<&DReport::PrinterSetup>, .can = isFree},
      {.text = "&Print...", .run = print, .can = isFree, .key = "Ctrl+P", .picture = ToolPicture::Print},
      {.text = "&Export...", .run = exportPages, .can = isFree},
      {""},
      {.text = "&Document Properties...",
       .run = dialogAboutPages<&DReport::changeSummaryInfo>,
       .can = showsMainReportOrPages},
      {.text = "Report Op&tions...", .run = dialogAboutPages<&DReport::changeReportOptions>, .can = isFree},
      {.text = "Opt&ions...",
       .run =
           [](DesignWindow& w) {
             w.design().fileOptions(int32_t(w.handle()));
             w.readAgain();
             w.followReport();
           },
       .can = isFree},
      {""},
      {.text = "E&xit", .run = [](DesignWindow& w) { w.SendMessage(WM_CLOSE); }, .can = always},
  };
  return kCommands;
}
