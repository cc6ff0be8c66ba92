// The printer that a report is laid out for, also when it is only shown or exported. Where the one that is
// wanted cannot be had, the default printer stands in, and for that one no printer.
//
// The port of the printer "PDF" is the path that printing writes to. A report file must not choose it: names
// that come from a file go through the readers below, or through the strict CreatePrinterForReport.
#pragma once
#include <memory>
#include <optional>

#include "framework/draw/draw_context.h"
#include "framework/print/dev_mode.h"
#include "framework/print/page_margins.h"
#include "framework/print/print_job_settings.h"

namespace vr {

class CWnd;

class Printer : public QMObject {
 public:
  explicit Printer(const DEVMODE* settings = nullptr) { SetDevMode(settings); }

  virtual bool IsNamedPrinter() const { return false; }
  virtual bool IsDefaultPrinter() const { return false; }
  virtual bool IsBlackIceDriver() { return false; }  // Nothing here asks.

  virtual Size GetPaperSize();                     // twips, as it is turned
  virtual bool GetPrintableMargins(PageMargins&);  // what the device cannot reach

  // The names as they were given, which a default printer may lack. No settings: the device's own apply.
  virtual bool GetDeviceNames(DEVNAMES&, std::optional<DEVMODE>& settings) const { return false; }
  // Complete names, with the driver's model in place of the driver. False when anything is missing.
  virtual bool GetDeviceNamesEx(DEVNAMES&, DEVMODE& settings) { return false; }
  virtual std::optional<DEVNAMES> GetDevNamesHandle() const { return {}; }  // for dialogs
  const std::optional<DEVMODE>& GetDevModeHandle() const { return devMode_; }
  // Measuring goes on with the old settings: for new paper make a new printer. Answers false if it has no
  // settings now.
  bool SetDevMode(const DEVMODE*);
  bool SetDevModeFromHandle(std::string_view bytes);  // as DEVMODE::toBytes has them

  // Made when it is first needed. While that fails, the drawing context is not attached.
  QMDrawContext& GetDrawContext();
  bool HasDC() { return GetDrawContext().GetDC() != nullptr; }

  // Contexts for the caller; null when there is no such device. Also: CreateIC, CreateDC.
  std::unique_ptr<CDC> MakeIC() { return CreateDCOrIC(false); }  // The context is for measuring.
  std::unique_ptr<CDC> MakeDC() {
    return CreateDCOrIC(true);
  }                                       // prints one copy, see QMDrawContext::StartDoc
  std::unique_ptr<CDC> MakePreparedIC();  // measures, and takes twips itself. Also: MakePreparedDC

  bool RunPrintDialog(CWnd* parent, PrintJobSettings&) const;  // Answers false if the user cancels.

  ErrorCode SerializeEx(QMArchive&) override;
  ErrorCode SaveTSLV(QMTSLVStream&) override;

 protected:
  virtual std::unique_ptr<CDC> CreateDCOrIC(bool isDC) { return nullptr; }
  virtual ErrorCode transferNames(FieldSink&) { return 0; }  // what a kind stores beside its settings
  virtual void adoptLoadedNames() {}

  std::optional<DEVMODE> devMode_;

 private:
  friend ErrorCode LoadPrinterFromStream(QMTSLVStream&, std::unique_ptr<Printer>&);
  ErrorCode transferSettings(FieldSink&, bool present);
  ErrorCode transferHeadAndSettings(FieldSink&);

  std::unique_ptr<CDC> dc_;
  QMDrawContext drawContext_;
};

class SpecificPrinter : public Printer {
 public:
  SpecificPrinter() = default;
  SpecificPrinter(std::string driver, std::string device, std::string port, const DEVMODE* settings);

  bool IsNamedPrinter() const override { return true; }
  bool IsBlackIceDriver() override;
  bool GetDeviceNames(DEVNAMES&, std::optional<DEVMODE>& settings) const override;
  bool GetDeviceNamesEx(DEVNAMES&, DEVMODE& settings) override;
  std::optional<DEVNAMES> GetDevNamesHandle() const override;

  virtual std::string GetDeviceName() const { return names_.device; }
  virtual std::string GetPortName() const { return names_.port; }
  virtual const DEVMODE* GetDevMode() { return devMode_ ? &*devMode_ : nullptr; }

  ErrorCode SerializeEx(QMArchive&) override;

 protected:
  std::unique_ptr<CDC> CreateDCOrIC(bool isDC) override;
  std::unique_ptr<CDC> open(const DEVNAMES&, bool isDC);
  ErrorCode transferNames(FieldSink&) override;
  void adoptLoadedNames() override;

  DEVNAMES names_;

 private:
  const std::string& driverModel();
  std::optional<std::string> driverModel_;
};

// Whichever printer the system names as the default one. It looks up the names that it lacks.
class DefaultPrinter : public SpecificPrinter {
 public:
  using SpecificPrinter::SpecificPrinter;

  bool IsDefaultPrinter() const override { return true; }
  std::string GetDeviceName() const override;
  std::string GetPortName() const override;
  const DEVMODE* GetDevMode() override;  // completed by the default printer

 protected:
  std::unique_ptr<CDC> CreateDCOrIC(bool isDC) override;
  ErrorCode transferNames(FieldSink&) override { return 0; }
  void adoptLoadedNames() override;

 private:
  std::optional<DEVMODE> completedDevMode_;
};

// No printer. It measures as finely as the real ones, so that lines break at the same places.
class UnPrinter : public Printer {
 public:
  using Printer::Printer;

  Size GetPaperSize() override;
  bool GetPrintableMargins(PageMargins&) override;
  bool GetDeviceNames(DEVNAMES&, std::optional<DEVMODE>& settings) const override;
  bool GetDeviceNamesEx(DEVNAMES&, DEVMODE& settings) override;

 protected:
  std::unique_ptr<CDC> CreateDCOrIC(bool isDC) override;
};

std::optional<PrinterInfo> FindInstalledPrinter(std::string_view device);  // whatever the letter case

// ---- Making printers. Each can measure; only the last two may answer null. Also: DeletePrinter, for reset.

std::unique_ptr<Printer> CreateDefaultPrinter();
std::unique_ptr<Printer> CreateDefaultPrinterWithDevMode(const DEVMODE* settings);
// With an empty name, the default printer with these settings; so too for a device that is not installed,
// unless strict: then null. Strict also takes driver and port from the list of printers.
// Also: CreatePrinter (strict), CreatePrinterByName.
std::unique_ptr<Printer> CreatePrinterForReport(std::string_view driver, std::string_view device,
                                                std::string_view port, const DEVMODE* settings, bool strict);
// Answers null if the user cancels.
std::unique_ptr<Printer> CreatePrinterFromPrintDialog(CWnd* parent, const Printer* current);

// ---- Reading. A printer that is not installed here comes without names and cannot measure, but has its
// settings. After a failure there is none.

ErrorCode LoadPrinterFromStream(QMTSLVStream&, std::unique_ptr<Printer>&);
ErrorCode ReadPrinterObject(QMArchive&, std::unique_ptr<Printer>&);

void registerPrinterClasses();  // Makes the classes of printers known to archives. Called once, at start.

}  // namespace vr
