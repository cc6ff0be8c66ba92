// The dialogs for printers, print jobs and pages. Their templates are in res/dialogs/print.res. What a
// template leaves out does not work, and what it has carries the ids that it has there.
#pragma once
#include <optional>
#include <string>
#include <vector>

#include "platform/print/printer.h"
#include "platform/res/resource.h"
#include "platform/window/window.h"

namespace vr {

// PD_NOSELECTION and PD_NOPAGENUMS disable these choices. PD_HIDEPRINTTOFILE changes nothing: the dialog has
// no box for that.
inline constexpr uint32_t PD_ALLPAGES = 0, PD_SELECTION = 1, PD_PAGENUMS = 2, PD_NOSELECTION = 4,
                          PD_NOPAGENUMS = 8, PD_COLLATE = 0x10, PD_HIDEPRINTTOFILE = 0x100000;

class CPrintDialog : public CDialog {
 public:
  CPrintDialog(bool setupOnly, uint16_t templateId, CWnd* parent = nullptr)
      : CDialog(templateId, parent), setupOnly_(setupOnly) {}

  // What it begins with, and after OK what was chosen.
  uint32_t flags = PD_ALLPAGES;
  std::optional<DEVNAMES> devNames;  // none: the default printer
  std::optional<DEVMODE> devMode;    // none: the printer's own settings
  // The last page, while nobody knows how many there are. The user sees an empty field, and can leave it so.
  static constexpr int kUncounted = 0xFFFF;
  int minPage = 1, maxPage = kUncounted, fromPage = 1, toPage = 1, copies = 1;

  bool PrintRange() const { return flags & PD_PAGENUMS; }

 protected:
  intptr_t OnMessage(const Msg&) override;
  bool OnInitDialog() override;
  void OnOK() override;
  CPrintDialog(bool setupOnly, const DialogTemplate& t, CWnd* parent)
      : CDialog(t, parent), setupOnly_(setupOnly) {}
  const DEVMODE& settings() const { return settings_; }  // as they are chosen now
  void takePrinterDefaults();  // in place of what was chosen, also as the paper shown

 private:
  const PrinterInfo& printer() const { return printers_[size_t(chosen_)]; }
  void showPrinter();
  void showPaper();
  void showPages();
  bool readPages();
  void editProperties();
  bool setupOnly_;
  std::vector<PrinterInfo> printers_;
  int chosen_ = 0;
  DEVMODE settings_;
  std::shared_ptr<Bitmap> sheet_;
};

}  // namespace vr
