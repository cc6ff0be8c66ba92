// The dialogs in which the user chooses a printer, and what to print.
#pragma once
#include "framework/print/print_job_settings.h"
#include "platform/window/print_dialog.h"

namespace vr {

// After OK, devNames and devMode hold the choice.
class QMPrintSetupDialog : public CPrintDialog {
 public:
  QMPrintSetupDialog(CWnd* parent, std::optional<DEVNAMES>, std::optional<DEVMODE>, bool customProperties,
                     bool noPrinter);

  bool IsDefaultPrinter() const { return !devNames || devNames->isDefault; }
  // If false, the printer's own properties are to apply.
  bool HasCustomProperties() const { return customProperties_; }
  bool IsNoPrinter() const { return noPrinter_; }

 protected:
  bool OnInitDialog() override;
  intptr_t OnMessage(const Msg&) override;

 private:
  void enablePrinterControls();
  void setCustomProperties(bool);
  bool customProperties_, noPrinter_;
};

class QMPrintDialog : public CPrintDialog {
 public:
  QMPrintDialog(CWnd* parent, std::optional<DEVMODE>, std::optional<DEVNAMES>, const PrintJobSettings&,
                int lowestPage, int highestPage);

  const PrintJobSettings& GetSettings() const { return job_; }  // after OK, as they were chosen
  // -1: all pages. Nothing here asks for these two; GetSettings has the pages too.
  int GetFromPage() const { return PrintRange() ? fromPage : -1; }
  int GetToPage() const { return PrintRange() ? toPage : -1; }
  int DoModal() override;

 protected:
  bool OnInitDialog() override;
  intptr_t OnMessage(const Msg&) override;

 private:
  PrintJobSettings job_;
};

}  // namespace vr
