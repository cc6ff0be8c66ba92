// The dialogs for the report as a whole: its date and properties, pages, printer and alerts, and the search.
#include <algorithm>

#include "designer/experts/alerts/alert_list.h"
#include "designer/host/report_design.h"
#include "designer/options/page_setup.h"
#include "designer/options/print_date.h"
#include "designer/search/text_search.h"
#include "framework/app/message.h"
#include "framework/choosers/document_properties.h"
#include "framework/options/designer_options.h"
#include "framework/options/options_store.h"
#include "framework/print/printer.h"
#include "platform/window/message_box.h"
#include "report/bands/areas.h"
#include "report/definition/report_definition.h"
#include "report/objects/report_object.h"
#include "text_ids.h"

namespace vr {

constexpr ChangeCode kSummaryInfoChanged{1054};  // Hosts get notices by their numbers.
constexpr uint32_t kAskCutObjects = 50104;       // a text

// Whether objects that are on the page now would lie beyond its right edge. Columns keep their own width.
static bool losesObjects(const RDReportDefinition& report, int32_t twipsLess) {
  return std::ranges::any_of(report.GetSections(), [&](const RDSection* section) {
    if (section->GetArea()->IsMultiColumn() && report.settings.layout.width) return false;
    const int32_t width = section->GetWidth();
    return std::ranges::any_of(section->GetObjects(), [&](const auto& object) {
      const int32_t right = object->GetFullRect().right;
      return right <= width && right > width - twipsLess;
    });
  });
}

static bool mayBecomeNarrower(CWnd* parent, const RDReportDefinition& report, int32_t twipsLess) {
  return !losesObjects(report, twipsLess) ||
         QMMessageBoxFmt(parent, textId::setPageMargins, kAskCutObjects,
                         MB_YESNO | MB_DEFBUTTON2 | MB_ICONEXCLAMATION) == IDYES;
}

// Subreports have neither a date nor properties of their own.
Status ReportDesign::setPrintDate(Ready) {
  const RDReportDocument& document = object();
  if (document.IsSubreport()) return E_NOTIMPL;
  const ReportDate before{document.GetPrintDate(), document.GetPrintTime(), document.IsPrintDateFixed()};
  const std::optional<ReportDate> date = askForPrintDate(nullptr, before);
  return date && *date != before ? submit<SetReportDateCommand>(*date) : Status();
}

Status ReportDesign::changeSummaryInfo(Ready, HostWindow parent) {
  if (object().IsSubreport()) return E_NOTIMPL;
  if (!editDocumentProperties(parent, object())) return {};
  requireReady();
  object().ApplyDocumentProperties();
  object().UpdateAllViews(nullptr, kSummaryInfoChanged);
  object().SetModified(true);
  return {};
}

Status ReportDesign::changePageSetup(Ready, HostWindow parent) {
  PageMargins printers;
  Printer* const printer = report().GetPrinter();
  if (!printer || !report().GetPrinterMargins(printers)) return {};
  const Size paper = printer->GetPaperSize();
  const auto takenOfWidth = [&](const PageMargins& own) {
    const PageMargins all = PageMargins(printers).Merge(own);
    return all.left + all.right;
  };
  const PageMargins before = report().GetOwnPageMargins();
  std::optional<PageMargins> margins = before;
  do {
    margins = askForPageMargins(parent, *margins, printers, paper);
    if (!margins) return {};
  } while (!mayBecomeNarrower(parent, report(), takenOfWidth(*margins) - takenOfWidth(before)));
  if (*margins == before) return {};
  return submit<SetPageMarginsCommand>(*margins);
}

Status ReportDesign::PrinterSetup(Ready, HostWindow parent) {
  RDReportDefinition& main = *object().GetMainReport().GetReportDefinition();
  std::unique_ptr<Printer> printer = CreatePrinterFromPrintDialog(parent, main.GetPrinter());
  if (!printer) return {};
  const int32_t before = main.GetPrinter() ? main.GetPrinter()->GetPaperSize().cx : 0;
  if (!mayBecomeNarrower(parent, main, before - printer->GetPaperSize().cx)) return {};
  requireReady();
  main.SetPrinter(std::move(printer), /*notify=*/true);
  return {};
}

Status ReportDesign::setReportAlerts(Ready, HostWindow parent) {
  RunAlertsDialog(parent, object());
  return {};
}

// ---- Finding texts

Status ReportDesign::findTextInDesigner(RDReportObject* object, HostWindow parent) {
  DesignerFind(this->object(), object).Run(parent);
  return {};
}

// Where the design shows samples in place of the fields' names, there is nothing to find.
bool ReportDesign::canFindTextInDesigner() const {
  const auto hasObjects = [](const RDSection* section) {
    return !section->GetObjects().IsEmpty();
  };
  return GetNewReportOptions().ShowFields && std::ranges::any_of(report().GetSections(), hasObjects);
}

}  // namespace vr
