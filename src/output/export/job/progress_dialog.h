// The window that shows how far an export has come, and lets the user cancel it.
#pragma once
#include "dialogs/export-progress.h"
#include "framework/dialogs/modeless_dialog.h"
#include "report/saved/read_progress.h"

namespace vr {

class OutputTarget;

// Whoever exports creates its window, and destroys it when the export has ended: no button closes it.
class ExportProgressDialog : public QMModelessDialog, public ProgressDialog {
 public:
  // The export must live as long as the dialog. Without a parent the desktop owns the window.
  ExportProgressDialog(CWnd* parent, OutputTarget& exported);

  void SetTotalText(const std::string& text) { setLine(kTotal, text); }
  void SetCurrentText(const std::string& text) { setLine(kCurrent, text); }
  void SetPercentText(const std::string& text) { setLine(kPercent, text); }
  void SetStatusText(const std::string& text) { setLine(kStatus, text); }
  void SetLine(Line, const std::string&) override;

  // In between, the owner takes no clicks. The mouse is not captured: that would stop all other programs too.
  void BeginBusy();
  void EndBusy();

 protected:
  void OnOK() override {}  // The Enter key
  void OnCancel() override;

 private:
  using enum exportProgressDialog::Id;
  void setLine(uint16_t id, const std::string&);

  OutputTarget& exported_;
  bool isBusy_ = false;
};

}  // namespace vr
