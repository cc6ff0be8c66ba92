// The base of the designer's modal dialogs (docs/dialogs.md).
#pragma once
#include "framework/dialogs/control_dialog.h"
#include "platform/window/controls.h"

namespace vr {

// Values are saved only if CanClose agrees. Without a parent it opens in the middle of the screen.
class DialogWithHelp : public TDialog {
 public:
  using TDialog::TDialog;

  // Among its own controls that are shown and enabled (ControlFinder). Null: none of them is a tab stop.
  // Only tests call these two.
  virtual CWnd* GetFirstTabStop() const;
  virtual CWnd* GetLastTabStop() const;

 protected:
  void SetupDialog() override;  // Derived dialogs call it first.
  bool TransferData(bool save) override;
};

}  // namespace vr
