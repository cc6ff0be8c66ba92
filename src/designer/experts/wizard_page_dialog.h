// A page of an expert. The expert creates it within itself when its tab becomes current, asks it by
// QM_QUERY_CLOSE whether it may be left, and then calls UpdateData(true) and destroys its window.
//
// A page holds only what it shows: what the user chooses lives in the settings with which the expert was
// started.
#pragma once
#include "framework/dialogs/modeless_dialog.h"
#include "framework/dialogs/private_messages.h"

namespace vr {

class VWizardPageDialog : public QMModelessDialog {  // made with new; goes with its window
 public:
  VWizardPageDialog(uint16_t templateId, CWnd* expert)
      : QMModelessDialog(templateId, expert, {.autoDelete = true}) {}

  virtual intptr_t SendToParent(uint32_t message, uintptr_t wParam = 0, intptr_t lParam = 0) {
    CWnd* parent = GetParent();
    return parent ? parent->SendMessage(message, wParam, lParam) : 0;
  }

 protected:
  intptr_t OnMessage(const Msg& m) override {
    return m.id == QM_QUERY_CLOSE ? OnMayLeave() : QMModelessDialog::OnMessage(m);
  }
  virtual bool OnMayLeave() { return true; }
  // A page does not end itself.
  void OnOK() override {}
  void OnCancel() override { SendToParent(WM_COMMAND, IDCANCEL); }
};

}  // namespace vr
