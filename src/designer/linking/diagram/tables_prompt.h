// Tells the user where tables come from, while the diagram has none.
#pragma once
#include "framework/dialogs/control_dialog.h"

namespace vr {

class VLinkTablesPrompt : public TDialog {
 public:
  explicit VLinkTablesPrompt(CWnd& diagram) : TDialog(&diagram, kTemplate), diagram_(diagram) {}
  // In the middle of the diagram.
  void Show(bool);
  void Recentre() {
    if (*this && IsWindowVisible()) Show(true);
  }

 private:
  static constexpr uint16_t kTemplate = 16660;
  void OnOK() override { Show(false); }
  void OnCancel() override { Show(false); }
  intptr_t OnMessage(const Msg&) override;

  CWnd& diagram_;
};

}  // namespace vr
