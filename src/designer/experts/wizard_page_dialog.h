// A page of an expert. expert_messages.h tells how the expert's sheet deals with its pages.
#pragma once
#include "designer/experts/expert_messages.h"
#include "framework/dialogs/modeless_dialog.h"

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
    return m.id == EXPERT_MSG_MAY_LEAVE ? OnMayLeave() : QMModelessDialog::OnMessage(m);
  }
  virtual bool OnMayLeave() { return true; }
  // A page does not end itself.
  void OnOK() override {}
  void OnCancel() override { SendToParent(WM_COMMAND, IDCANCEL); }
};

}  // namespace vr
