// Stands while pages go to the printer, and lets the user cancel that.
#pragma once
#include "framework/dialogs/modeless_dialog.h"
#include "report/saved/read_progress.h"

namespace vr {

class OutputTarget;

// Whoever prints creates its window, and destroys it when the printing has ended: no button closes it.
class PrintProgressDialog : public QMModelessDialog, public ProgressDialog {
 public:
  // The target must live as long as the dialog. Without a parent the desktop owns the window.
  PrintProgressDialog(CWnd* parent, OutputTarget& target);

  void SetStatusText(const std::string&);
  void SetCopyText(const std::string&);
  void SetLine(Line, const std::string&) override;  // The dialog has no other lines than those two.

 protected:
  void OnOK() override {}  // The Enter key
  void OnCancel() override;

 private:
  OutputTarget& target_;
};

// Opens the dialog, which stands as long as somebody holds the answer. Null without a display.
ProgressListener showPrintProgress(CWnd* parent, OutputTarget&);

}  // namespace vr
