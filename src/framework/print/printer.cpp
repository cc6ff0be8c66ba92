#include "framework/print/printer.h"

#include "framework/draw/shared_gdi.h"
#include "framework/print/print_dialogs.h"
#include "platform/system/names.h"

namespace vr {
namespace {

constexpr const char* kDisplayDriver = "DISPLAY";

bool isComplete(const DEVNAMES& names) {
  return !names.driver.empty() && !names.device.empty() && !names.port.empty();
}

DEVNAMES namesOf(const std::optional<PrinterInfo>& printer) {
  return printer ? DEVNAMES{printer->driver, printer->name, printer->port} : DEVNAMES{};
}

// Before and behind what a device can reach of one side of the paper. Devices may claim more than there is.
std::pair<int32_t, int32_t> marginsAlong(int32_t paper, int32_t printable, int32_t offset) {
  offset = std::max(offset, 0);
  if (printable + offset <= paper) return {offset, paper - printable - offset};
  return {offset < paper ? offset : 0, 0};
}

DEVMODE withOtherSettings(DEVMODE chosen, const DEVMODE& before) {
  DEVMODE others = WithoutPaper(before);
  others.fields &= ~chosen.fields;
  CopyPublicFields(chosen, others);
  return chosen;
}

// The default printer in place of one that is not installed here. The report still asks for that one, and is
// stored so, until somebody chooses another.
class StandInPrinter : public DefaultPrinter {
 public:
  StandInPrinter(DEVNAMES missing, const DEVMODE* settings)
      : StandInPrinter(std::move(missing), settings, namesOf(defaultPrinter())) {}
  std::unique_ptr<Printer> With(const DEVMODE* settings) const {
    return std::make_unique<StandInPrinter>(missing_, settings);
  }

  bool GetDeviceNames(DEVNAMES& names, std::optional<DEVMODE>& settings) const override {
    DefaultPrinter::GetDeviceNames(names, settings);
    names = missing_;
    return true;
  }
  ErrorCode SaveTSLV(QMTSLVStream& stream) override {
    return SpecificPrinter(missing_.driver, missing_.device, missing_.port, devMode_ ? &*devMode_ : nullptr)
        .SaveTSLV(stream);
  }

 protected:
  // The settings stay those for the missing printer: what this one cannot do of them, or has of its own, is
  // not stored. Pages are printed on the other one as soon as it is back.
  std::unique_ptr<CDC> CreateDCOrIC(bool isDC) override {
    const std::optional<DEVMODE> asked = devMode_;
    const std::optional<PrinterInfo> back = isDC ? FindInstalledPrinter(missing_.device) : std::nullopt;
    std::unique_ptr<CDC> dc = back ? open(namesOf(back), isDC) : DefaultPrinter::CreateDCOrIC(isDC);
    devMode_ = asked;
    return dc;
  }

 private:
  StandInPrinter(DEVNAMES missing, const DEVMODE* settings, const DEVNAMES& usual)
      : DefaultPrinter(usual.driver, usual.device, usual.port, settings), missing_(std::move(missing)) {}

  DEVNAMES missing_;
};

std::unique_ptr<Printer> makeNamed(const DEVNAMES& names, const DEVMODE* settings) {
  if (names.isDefault)
    return std::make_unique<DefaultPrinter>(names.driver, names.device, names.port, settings);
  return std::make_unique<SpecificPrinter>(names.driver, names.device, names.port, settings);
}

}  // namespace

std::optional<PrinterInfo> FindInstalledPrinter(std::string_view device) {
  // Asking the system for its printers takes a while, and mostly it is this one.
  if (auto usual = defaultPrinter(); usual && usual->name == device) return usual;
  for (auto& printer : printers())
    if (equalNames(printer.name, device)) return printer;
  return {};
}

// ---- All printers

bool Printer::SetDevMode(const DEVMODE* settings) {
  constexpr int16_t kHighQuality = -4;
  // Stored settings of no bytes at all are none.
  if (!settings || (!settings->size && settings->driverExtra.empty())) {
    devMode_.reset();
    return false;
  }
  DEVMODE mode = *settings;
  mode.driverExtra.clear();  // They belong to a driver that is not here.
  if (!(mode.fields & DM_SCALE)) mode.scale = 100;
  // Without a quality the value reads "high", but does not count: its bit is off.
  if (!mode.printQuality) {
    mode.printQuality = kHighQuality;
    mode.fields &= ~DM_PRINTQUALITY;
  }
  devMode_ = std::move(mode);
  return true;
}

bool Printer::SetDevModeFromHandle(std::string_view bytes) {
  const std::optional<DEVMODE> settings = DEVMODE::fromBytes(bytes);
  return SetDevMode(settings ? &*settings : nullptr);
}

QMDrawContext& Printer::GetDrawContext() {
  if (!dc_ && (dc_ = MakeIC())) {
    drawContext_.AttachDC(*dc_);
    drawContext_.SetPrinterContext(true);
  }
  return drawContext_;
}

std::unique_ptr<CDC> Printer::MakePreparedIC() {
  std::unique_ptr<CDC> dc = MakeIC();
  if (dc) SetTwipsMapping(*dc);
  return dc;
}

Size Printer::GetPaperSize() {
  return GetDrawContext().GetPhysicalPageSize();
}

bool Printer::GetPrintableMargins(PageMargins& margins) {
  const QMDrawContext& context = GetDrawContext();
  const Size paper = context.GetPhysicalPageSize(), printable = context.GetPrintableSize();
  const Point offset = context.GetPrintableOffset();
  std::tie(margins.left, margins.right) = marginsAlong(paper.cx, printable.cx, offset.x);
  std::tie(margins.top, margins.bottom) = marginsAlong(paper.cy, printable.cy, offset.y);
  return true;
}

bool Printer::RunPrintDialog(CWnd* parent, PrintJobSettings& job) const {
  std::optional<DEVMODE> settings = GetDevModeHandle();
  if (settings) settings->copies = int16_t(job.copies);
  QMPrintDialog dialog(parent, std::move(settings), GetDevNamesHandle(), job, /*lowestPage=*/1,
                       /*highestPage=*/INT32_MAX);
  if (dialog.DoModal() != IDOK) return false;
  job = dialog.GetSettings();
  return true;
}

// ---- A printer with a name

SpecificPrinter::SpecificPrinter(std::string driver, std::string device, std::string port,
                                 const DEVMODE* settings)
    : Printer(settings), names_{std::move(driver), std::move(device), std::move(port)} {}

const std::string& SpecificPrinter::driverModel() {
  if (!driverModel_) driverModel_ = namesOf(FindInstalledPrinter(GetDeviceName())).driver;
  return *driverModel_;
}

bool SpecificPrinter::IsBlackIceDriver() {
  return equalNames(driverModel(), "Black Ice Printer Driver");
}

bool SpecificPrinter::GetDeviceNames(DEVNAMES& names, std::optional<DEVMODE>& settings) const {
  names = {names_.driver, names_.device, names_.port, IsDefaultPrinter()};
  settings = devMode_ ? std::optional(NormalisedCopy(*devMode_)) : std::nullopt;
  return true;
}

bool SpecificPrinter::GetDeviceNamesEx(DEVNAMES& names, DEVMODE& settings) {
  names = {driverModel(), GetDeviceName(), GetPortName(), IsDefaultPrinter()};
  const DEVMODE* mode = GetDevMode();
  if (!isComplete(names) || !mode) return false;
  settings = NormalisedCopy(*mode);
  return true;
}

std::optional<DEVNAMES> SpecificPrinter::GetDevNamesHandle() const {
  if (!isComplete(names_)) return {};
  return DEVNAMES{names_.driver, names_.device, names_.port, IsDefaultPrinter()};
}

std::unique_ptr<CDC> SpecificPrinter::CreateDCOrIC(bool isDC) {
  return open(names_, isDC);
}

std::unique_ptr<CDC> SpecificPrinter::open(const DEVNAMES& names, bool isDC) {
  const std::optional<PrinterInfo> device =
      isComplete(names) ? FindInstalledPrinter(names.device) : std::nullopt;
  if (!device) return nullptr;
  if (devMode_) devMode_ = CompleteDevMode(*device, *devMode_);
  DEVMODE settings = devMode_.value_or(DEVMODE{});
  settings.copies = 1;  // who prints makes the copies
  if (isDC) return std::make_unique<PrintJob>(device->name, names.port, settings);
  return std::make_unique<CDC>(printerInformation(device->name, settings));
}

// A printer has one port, so that a stored one either is that or does not count. One that is not installed
// here keeps its name, for whoever looks for another in its place.
void SpecificPrinter::adoptLoadedNames() {
  if (const std::optional<PrinterInfo> installed = FindInstalledPrinter(names_.device))
    names_ = namesOf(installed);
  else
    names_.port.clear();
}

// ---- The default printer

std::string DefaultPrinter::GetDeviceName() const {
  return names_.device.empty() ? namesOf(defaultPrinter()).device : names_.device;
}

std::string DefaultPrinter::GetPortName() const {
  return names_.port.empty() ? namesOf(defaultPrinter()).port : names_.port;
}

const DEVMODE* DefaultPrinter::GetDevMode() {
  const std::optional<PrinterInfo> device = defaultPrinter();
  if (!device) return SpecificPrinter::GetDevMode();
  completedDevMode_ = CompleteDevMode(*device, devMode_.value_or(DEVMODE{}));
  return &*completedDevMode_;
}

std::unique_ptr<CDC> DefaultPrinter::CreateDCOrIC(bool isDC) {
  return open(isComplete(names_) ? names_ : namesOf(defaultPrinter()), isDC);
}

// Like one that CreateDefaultPrinterWithDevMode makes, it has names only if it has settings.
void DefaultPrinter::adoptLoadedNames() {
  if (devMode_) names_ = namesOf(defaultPrinter());
}

// ---- No printer

Size UnPrinter::GetPaperSize() {
  return paperTwips(devMode_.value_or(DEVMODE{}));
}

bool UnPrinter::GetPrintableMargins(PageMargins& margins) {
  margins = {0, 0, 0, 0};
  return true;
}

bool UnPrinter::GetDeviceNames(DEVNAMES& names, std::optional<DEVMODE>& settings) const {
  names = {kDisplayDriver};
  settings = devMode_;
  return true;
}

bool UnPrinter::GetDeviceNamesEx(DEVNAMES& names, DEVMODE& settings) {
  names = {kDisplayDriver};
  if (devMode_) {
    settings = NormalisedCopy(*devMode_);
  } else {
    settings = ZeroedDevMode();
    settings.take({.fields = DM_ORIENTATION | DM_PAPERSIZE,
                   .orientation = DMORIENT_PORTRAIT,
                   .paperSize = DMPAPER_LETTER});
  }
  return true;
}

std::unique_ptr<CDC> UnPrinter::CreateDCOrIC(bool isDC) {
  return isDC ? nullptr : std::make_unique<CDC>(CDC::forMeasuring(kTwipsPerInch));
}

// ---- Making printers

std::unique_ptr<Printer> CreateDefaultPrinter() {
  auto printer = std::make_unique<DefaultPrinter>();
  if (printer->HasDC()) return printer;
  return std::make_unique<UnPrinter>();
}

std::unique_ptr<Printer> CreateDefaultPrinterWithDevMode(const DEVMODE* settings) {
  if (!settings) return CreateDefaultPrinter();
  DEVMODE copy = ZeroedDevMode();
  CopyPublicFields(copy, *settings);
  const DEVNAMES names = namesOf(defaultPrinter());
  auto printer = std::make_unique<DefaultPrinter>(names.driver, names.device, names.port, &copy);
  if (printer->HasDC()) return printer;
  return std::make_unique<UnPrinter>(settings);
}

std::unique_ptr<Printer> CreatePrinterForReport(std::string_view driver, std::string_view device,
                                                std::string_view port, const DEVMODE* settings, bool strict) {
  DEVNAMES names{std::string(driver), std::string(device), std::string(port)};
  // Printers that were missing have no port. This one may have come back.
  if (port.empty() && !device.empty())
    if (const std::optional<PrinterInfo> installed = FindInstalledPrinter(device)) names = namesOf(installed);
  if (isComplete(names)) {
    if (strict) names = namesOf(FindInstalledPrinter(device));
    if (auto printer = makeNamed(names, settings); printer->HasDC()) return printer;
    if (strict) return nullptr;
  }
  if (!device.empty() && !FindInstalledPrinter(device)) {
    auto standIn = std::make_unique<StandInPrinter>(DEVNAMES{names.driver, names.device}, settings);
    if (standIn->HasDC()) return standIn;
  }
  return CreateDefaultPrinterWithDevMode(settings);
}

std::unique_ptr<Printer> CreatePrinterFromPrintDialog(CWnd* parent, const Printer* current) {
  const std::optional<DEVMODE> settings = current ? current->GetDevModeHandle() : std::nullopt;
  // A default printer without settings has no properties but its own.
  const bool keepSettings = !current || !current->IsDefaultPrinter() || settings;
  QMPrintSetupDialog dialog(parent, current ? current->GetDevNamesHandle() : std::nullopt, settings,
                            keepSettings, current && !current->IsNamedPrinter());
  if (dialog.DoModal() != IDOK) return nullptr;
  if (dialog.IsNoPrinter()) {  // Who had none before keeps his paper, which the dialog does not show.
    const bool hadNone = settings && !current->IsNamedPrinter();
    return std::make_unique<UnPrinter>(hadNone ? &*settings : nullptr);
  }
  // Who leaves the default printer as it was has not chosen it in place of a missing one.
  const auto* standIn = dialog.IsDefaultPrinter() ? dynamic_cast<const StandInPrinter*>(current) : nullptr;
  if (dialog.IsDefaultPrinter() && !dialog.HasCustomProperties())
    return standIn ? standIn->With(nullptr) : CreateDefaultPrinter();
  const DEVMODE chosen = withOtherSettings(*dialog.devMode, settings.value_or(DEVMODE{}));
  if (standIn) return standIn->With(&chosen);
  const DEVNAMES& names = *dialog.devNames;
  if (auto printer = makeNamed(names, &chosen); printer->HasDC()) return printer;
  // It has gone while the dialog was open.
  if (names.isDefault) return CreateDefaultPrinterWithDevMode(&chosen);
  return CreatePrinterForReport(names.driver, names.device, names.port, &chosen, /*strict=*/false);
}

}  // namespace vr
