#include "output/print/printer_output_target.h"

#include "framework/app/message.h"
#include "framework/print/printer.h"
#include "platform/system/file.h"
#include "report/definition/report_definition.h"
#include "report/document/report_document.h"
#include "report/sources/data_source_manager.h"

namespace vr {

// The document on its way to the printer. It is aborted with its device context, unless it was ended.
struct PrinterOutputTarget::Sheets {
  Sheets(Printer& printer, std::unique_ptr<CDC> device, const PageMargins& margins)
      : dc(std::move(device)), context(*dc), measuring(printer.GetDrawContext()) {
    context.SetReferenceContext(&measuring);
    context.SetPrinterContext(true);
    dc->SetBkOpaque(false);
    const Size paper = context.GetPhysicalPageSize();
    printable = {between(paper.cx, margins.left, margins.right),
                 between(paper.cy, margins.top, margins.bottom)};
    origin = Point{margins.left, margins.top} - context.GetPrintableOffset();
  }

  static int32_t between(int64_t paper, int32_t before, int32_t behind) {
    return int32_t(std::clamp<int64_t>(paper - before - behind, 0, INT32_MAX));
  }

  // What is too wide for one sheet goes on at the left edge of the next.
  ErrorCode print(PFFormattedPage& page) {
    const int32_t width = page.WidenToGrids();
    for (int64_t left = 0; left < width; left += printable.cx) {
      if (!context.StartPage()) return failure();
      dc->SetViewportOrg(context.TwipsToDevice(origin));
      context.SelectClipRgn({});
      context.IntersectClipRect({0, 0, printable.cx, printable.cy});
      page.Draw(context, {int32_t(-left), 0});
      if (!context.EndPage()) return failure();
      any = true;
    }
    return 0;
  }

  // "/srv/out/orders.pdf: Disk full."
  ErrorCode failure() const { return QMSetError(QMGetCurrentError().code(), {}, place); }

  bool areOnPaper() const {
    const auto* job = dynamic_cast<const PrintJob*>(dc.get());
    return job && job->goesToPaper();
  }

  std::unique_ptr<CDC> dc;
  QMDrawContext context;
  QMDrawContext& measuring;
  Size printable;     // the paper between the margins, in twips
  Point origin;       // where that begins, from the corner of what the printer can reach
  std::string place;  // the file, or the folder in which pages wait for the printer
  bool any = false;
};

ErrorCode PrinterOutputTarget::FormatPage(uint32_t& number, QMDrawContext& measuring,
                                          Ref<PFFormattedPage>& page) {
  page = nullptr;
  bool statesChanged = false;
  if (auto e = FormatAllPages(measuring, statesChanged)) return e;
  // Cached pages were made before their states changed.
  if (PFReportFormatter* formatter = statesChanged ? findFormatter() : nullptr) formatter->DropCachedPages();
  return PageOutputTarget::FormatPage(number, measuring, page);
}

// "/srv/out/orders.pdf: Access denied." A reason is about the file or the port. Without one the printer is
// named.
static ErrorCode notStarted(const Printer& printer, const PrintJobSettings& settings,
                            const std::string& reason = {}) {
  std::string place = settings.outputFile;
  if (const std::optional<DEVNAMES> names = printer.GetDevNamesHandle(); names && place.empty())
    place = reason.empty() ? names->device : names->port;
  return QMSetError(error::printJobNotStarted, {}, reason.empty() ? place : place + ": " + reason);
}

std::string PrintedTitleOf(RDReportDocument& document) {
  const std::string title = document.IsSubreport() ? document.GetReportName() : document.GetSummaryTitle();
  return title.empty() ? document.GetTitle() : title;
}

static bool usesBothSides(const Printer& printer) {
  const std::optional<DEVMODE>& mode = printer.GetDevModeHandle();
  return mode && (mode->fields & DM_DUPLEX) && mode->duplex > DMDUP_SIMPLEX;
}

ErrorCode PrinterOutputTarget::PrintPages(const PrintJobSettings& wanted) {
  if (auto e = prepareData()) return e;
  const WholeReading wholeOrNothing(*source_);
  PrintJobSettings settings = wanted;
  Printer& printer = *document_.GetReportDefinition()->GetPrinter();
  std::unique_ptr<CDC> device = printer.MakeDC();
  if (!device && !printer.IsNamedPrinter())  // Printer setup offers that, for reports that are only viewed.
    return reported(QMSetError(error::printJobNotStarted, {}, resourceText(error::invalidPrinter.value)));
  if (!device) return reported(notStarted(printer, settings));
  Sheets sheets(printer, std::move(device), margins());
  if (sheets.printable.cx <= 0 || sheets.printable.cy <= 0) return reported(QMSetError(error::noRoomForBody));
  // Where each page is printed several times in a row, a sheet would have the same page on both sides.
  if (usesBothSides(printer) && settings.outputFile.empty() && sheets.areOnPaper()) settings.collate = true;

  sheets.place = settings.outputFile;
  if (const std::optional<DEVNAMES> names = printer.GetDevNamesHandle(); names && sheets.place.empty())
    sheets.place = sheets.areOnPaper() ? temporaryFolder() : names->port;
  const std::string name = PrintedTitleOf(document_);
  needsAllValues = true;
  formatsPagesOnce = (!settings.collate || settings.copies == 1) && !document_.IsSaveDataWithReport();
  uint32_t toGo = settings.collate ? settings.copies : 1;
  do {
    if (!sheets.context.StartDoc(name, settings.outputFile))
      return reported(notStarted(printer, settings, QMGetCurrentError()->GetMessage()));
    // A file holds all copies. On paper each is a document of its own, so that none begins on the back of the
    // last page of the copy before.
    const uint32_t others = sheets.areOnPaper() ? toGo - 1 : 0;
    for (; toGo > others && !IsCancelled(); --toGo) {
      if (listener_) listener_->OnPrintingCopy(toGo);
      if (auto e = printPass(sheets, settings)) return e;
    }
    if (!sheets.context.EndDoc(IsCancelled() || !sheets.any)) {
      // Of a printer that takes no documents, the name says more than the error does.
      const bool wasRefused = sheets.areOnPaper() && QMGetCurrentError().code() == error::hardwareError;
      return wasRefused ? notStarted(printer, settings) : sheets.failure();
    }
  } while (toGo && !IsCancelled());
  return 0;
}

ErrorCode PrinterOutputTarget::prepareData() {
  DSDataSourceBase* source = source_.get();
  if (auto e = document_.GetDataSourceManager()->PrepareDataSources(
          source, {.parameters = parameters_.get(), .prompt = promptForParameters}))
    return e;
  source_.Set(source);
  return 0;
}

ErrorCode PrinterOutputTarget::printPass(Sheets& sheets, const PrintJobSettings& settings) {
  for (uint32_t wanted = settings.firstPage; wanted <= settings.lastPage && !IsCancelled(); ++wanted) {
    uint32_t reached = wanted;
    Ref<PFFormattedPage> page;
    if (auto e = FormatPage(reached, sheets.measuring, page)) return reported(e);
    if (IsCancelled()) break;
    if (reached < settings.firstPage) return QMSetError(error::firstPageBeyondReport);
    if (!page || reached < wanted) {  // The report has fewer pages.
      // A client's handler may have cancelled it, as it has no records.
      cancelled_ |= isDeclined_.value_or(false);
      break;
    }
    if (listener_) document_.PumpMessages();  // The user can cancel while progress is shown.

    for (uint32_t copy = settings.collate ? 1 : settings.copies; copy && !IsCancelled(); --copy) {
      if (listener_) listener_->OnPrintingPage(reached);
      if (auto e = sheets.print(*page)) return e;
    }
    if (page->lastPage) break;
  }
  return 0;
}

// What a program's own handler has thrown is the program's, and nothing to show to people.
static bool isFromHandler(const QMErrorInfo& chain) {
  const QMErrorInfo* root = &chain;
  while (root->cause()) root = root->cause().get();
  return root->status() == DISP_E_EXCEPTION;
}

ErrorCode PrinterOutputTarget::reported(ErrorCode code) {
  QMErrorInfoPtr chain = QMMakeCurrentError(code);
  if (!chain->HasCode(error::userCancelled) && !isFromHandler(*chain)) document_.ReportError(code);
  return QMSetCurrentError(std::move(chain));  // whoever was told may have cleared it
}

}  // namespace vr
