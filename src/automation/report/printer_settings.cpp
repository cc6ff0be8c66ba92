/*
 * Reads and changes a report's printer, its DEVMODE settings and its page margins. Readers
 * describe the printer anew on each call, so nothing is cached here. A setting is not altered in
 * place: ChangePrinterSettings copies the settings, lets its caller edit the copy and builds a new
 * printer from it, which adopt hands to the report definition. Margins take another path, where
 * setMargin checks one side against the paper and then writes all four back.
 */
#include "automation/report/printer_settings.h"

#include "automation/report/report.h"
#include "framework/print/printer.h"
#include "platform/window/application.h"
#include "platform/window/window.h"
#include "report/definition/report_definition.h"
#include "report/document/report_document.h"
#include "text_ids.h"

namespace vr {
namespace {

// A printer may come without settings. PrinterSetting::get then answers 0, and
// ChangePrinterSettings starts from a zeroed DEVMODE.
struct PrinterInUse {
  DEVNAMES names;
  std::optional<DEVMODE> settings;
};

Printer* printerOf(const ServedBody& body) {
  return body.document()->GetReportDefinition()->GetPrinter();
}

// Empty without a printer.
PrinterInUse describePrinter(const Printer* printer) {
  PrinterInUse used;
  if (printer && !printer->GetDeviceNames(used.names, used.settings)) throw std::bad_alloc();
  return used;
}

ErrorCode adopt(RDReportDocument& report, std::unique_ptr<Printer> printer) {
  // The check comes before SetPrinter, so a printer without a device context never replaces the
  // present one.
  if (!printer || !printer->HasDC()) return QMSetError(error::invalidPrinter);
  report.GetReportDefinition()->SetPrinter(std::move(printer), /*notify=*/true);
  return 0;
}

}  // namespace

Status ApplyPrinter(RDReportDocument& report, const DEVNAMES& names, const DEVMODE* settings) {
  // An empty device name skips the search, because it asks for the default printer.
  if (!names.device.empty() && !FindInstalledPrinter(names.device)) return QMSetError(error::invalidPrinter);
  return adopt(report, CreatePrinterForReport(names.driver, names.device, names.port, settings,
                                              /*strict=*/false));
}

// A report for the default printer, or for none, stays one, and so does one for a printer that is missing.
ErrorCode ChangePrinterSettings(RDReportDocument& report, const std::function<void(DEVMODE&)>& change) {
  const Printer* printer = report.GetReportDefinition()->GetPrinter();
  if (!printer) return 0;
  const PrinterInUse used = describePrinter(printer);
  DEVMODE settings = used.settings.value_or(ZeroedDevMode());
  change(settings);
  if (!printer->IsNamedPrinter()) return adopt(report, std::make_unique<UnPrinter>(&settings));
  if (used.names.isDefault) return adopt(report, CreateDefaultPrinterWithDevMode(&settings));
  return adopt(report, CreatePrinterForReport(used.names.driver, used.names.device, used.names.port,
                                              &settings, /*strict=*/false));
}

// ---- Settings

int32_t PrinterSetting::get(const ServedBody& body) const {
  const PrinterInUse used = describePrinter(printerOf(body));
  return used.settings ? (*used.settings).*value : 0;
}

Status PrinterSetting::put(const ServedBody& body, int32_t wanted) const {
  // The range is checked before the value is narrowed to int16_t. With the default range 40000 is
  // refused, where the cast would have made it -25536.
  if (auto s = range.check(wanted)) return s;
  // Without a printer the put succeeds and records no change.
  if (!printerOf(body)) return {};
  body.RecordChange();
  return ChangePrinterSettings(*body.document(), [&](DEVMODE& settings) {
    settings.*value = int16_t(wanted);
    // The bit in fields says whether the value counts. Thus 0 clears it and leaves the choice to
    // the printer, while another value sets it.
    settings.fields = wanted ? settings.fields | bit : settings.fields & ~bit;
    // The paper's code rules out lengths and a name from before.
    if (bit == DM_PAPERSIZE && wanted != DMPAPER_USER)
      settings.fields &= ~(DM_PAPERLENGTH | DM_PAPERWIDTH | DM_FORMNAME);
  });
}

// ---- The printer

std::string CMReport::PrinterName() const {
  return describePrinter(printerOf(*this)).names.device;
}
std::string CMReport::DriverName() const {
  return describePrinter(printerOf(*this)).names.driver;
}
std::string CMReport::PortName() const {
  return describePrinter(printerOf(*this)).names.port;
}

// The report stays laid out for its paper.
Status CMReport::SelectPrinter(Ready, std::string driver, std::string printer, std::string port) {
  // This copy must live until ApplyPrinter returns, since that gets a pointer into it.
  const std::optional<DEVMODE> settings = describePrinter(printerOf(*this)).settings;
  return ApplyPrinter(*document(), {std::move(driver), std::move(printer), std::move(port)},
                      settings ? &*settings : nullptr);
}

Status CMReport::PrinterSetup(Ready, uint32_t parentWindow) {
  CWnd* parent = windowFrom(parentWindow);
  // A handle that belongs to no known window is taken as one of the host's and adopted. A handle
  // of 0 skips both steps and means no parent.
  if (parentWindow && !parent) parent = windowFrom(adoptHostWindow(parentWindow));
  if (parentWindow && !parent) return QMSetError(error::invalidParentWindow);
  if (!hasDisplay()) return QMSetError(ErrorCode(textId::nobodyToAsk));
  // Without a printer from the dialog the report keeps its own, and the call still succeeds.
  if (auto printer = CreatePrinterFromPrintDialog(parent, printerOf(*this)))
    definition().SetPrinter(std::move(printer), /*notify=*/true);
  return {};
}

// ---- Margins

static PageMargins marginsOf(const RDReportDefinition& report) {
  PageMargins margins;
  report.GetPageMargins(margins);
  return margins;
}

int32_t CMReport::LeftMargin() const {
  return marginsOf(definition()).left;
}
int32_t CMReport::RightMargin() const {
  return marginsOf(definition()).right;
}
int32_t CMReport::TopMargin() const {
  return marginsOf(definition()).top;
}
int32_t CMReport::BottomMargin() const {
  return marginsOf(definition()).bottom;
}

Status CMReport::SetLeftMargin(Ready, int32_t value) {
  return setMargin(&PageMargins::left, value);
}
Status CMReport::SetRightMargin(Ready, int32_t value) {
  return setMargin(&PageMargins::right, value);
}
Status CMReport::SetTopMargin(Ready, int32_t value) {
  return setMargin(&PageMargins::top, value);
}
Status CMReport::SetBottomMargin(Ready, int32_t value) {
  return setMargin(&PageMargins::bottom, value);
}

// A right or bottom margin leaves an eighth of an inch (180 twips) between itself and the opposite one. A
// left or top margin leaves as much of the whole paper, and may meet the opposite one.
Status CMReport::setMargin(int32_t PageMargins::*side, int32_t value) {
  constexpr int32_t kLeastRoom = 180;
  if (value < 0 && value != PageMargins::kNotSet) return E_INVALIDARG;
  PageMargins margins = marginsOf(definition());
  // The printer's own margin replaces kNotSet here, so it has to pass the same limit as a number
  // from the client.
  if (value == PageMargins::kNotSet) {
    PageMargins ofPrinter;
    definition().GetPrinterMargins(ofPrinter);
    value = ofPrinter.*side;
  }
  Printer* printer = printerOf(*this);
  if (!printer) return E_FAIL;
  const Size paper = printer->GetPaperSize();
  const bool across = side == &PageMargins::left || side == &PageMargins::right;
  const int32_t length = across ? paper.cx : paper.cy;
  // Only right and bottom subtract their opposite side. On paper 12240 twips wide with a left
  // margin of 1440, the right one may reach 12240 - 180 - 1440 = 10620, but the left one 12240 -
  // 180 = 12060.
  const int32_t opposite = side == &PageMargins::right    ? margins.left
                           : side == &PageMargins::bottom ? margins.top
                                                          : 0;
  // On paper shorter than 180 twips std::min keeps the room from exceeding the length, so a left
  // or top margin of 0 still passes.
  if (value > length - std::min(length, kLeastRoom) - opposite) return E_INVALIDARG;
  margins.*side = value;
  RecordChange();
  definition().SetPageMargins(margins);
  return {};
}

}  // namespace vr
