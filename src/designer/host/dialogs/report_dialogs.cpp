#include <algorithm>

#include "designer/experts/alerts/alert_list.h"
#include "designer/host/report_design.h"
#include "designer/options/page_setup.h"
#include "designer/options/print_date.h"
#include "designer/search/text_search.h"
#include "framework/choosers/document_properties.h"
#include "framework/options/designer_options.h"
#include "framework/options/options_store.h"
#include "framework/print/printer.h"
#include "report/definition/report_definition.h"

namespace vr {

constexpr ChangeCode kSummaryInfoChanged{1054};

// Subreports have neither a date nor properties of their own.
Status ReportDesign::setPrintDate(Ready) {
  const RDReportDocument& document = object();
  if (document.IsSubreport()) return E_NOTIMPL;
  const std::optional<ReportDate> date = askForPrintDate(
      nullptr, {document.GetPrintDate(), document.GetPrintTime(), document.IsPrintDateFixed()});
  return date ? submit<SetReportDateCommand>(*date) : Status();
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
  const std::optional<PageMargins> margins =
      askForPageMargins(parent, report().GetOwnPageMargins(), printers, printer->GetPaperSize());
  return margins ? submit<SetPageMarginsCommand>(*margins) : Status();
}

Status ReportDesign::PrinterSetup(Ready, HostWindow parent) {
  RDReportDefinition& main = *object().GetMainReport().GetReportDefinition();
  std::unique_ptr<Printer> printer = CreatePrinterFromPrintDialog(parent, main.GetPrinter());
  if (!printer) return {};
  requireReady();
  main.SetPrinter(std::move(printer), true);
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

bool ReportDesign::canFindTextInDesigner() const {
  const auto hasObjects = [](const RDSection* section) {
    return !section->GetObjects().IsEmpty();
  };
  return GetNewReportOptions().ShowFields && std::ranges::any_of(report().GetSections(), hasObjects);
}

}  // namespace vr
