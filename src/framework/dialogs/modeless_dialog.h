// A dialog that stays open beside its owner, and tells it by QM_MODELESS_CLOSED when it closes.
#pragma once
#include "framework/dialogs/dialog.h"

namespace vr {

struct ModelessOptions {
  bool followOwner = false;   // QM_OWNER_SHOWN shows and hides the dialog, unless it disables its owner.
  bool autoDelete = false;    // The object was made with new, and goes with its window.
  bool disableOwner = false;  // The owner is disabled as long as the dialog is open.
};

class QMModelessDialog : public QMDialog {
 public:
  QMModelessDialog(uint16_t templateId, CWnd* owner, ModelessOptions = {});
  ~QMModelessDialog() override;

  bool Create();  // Makes the window, which ShowWindow shows. False: that failed, and the owner is as it was.
  using QMDialog::Create;
  bool DestroyWindow() override;
  // Without a window it means the one that was disabled, or else the owner. False: there is no such window.
  bool EnableOwner(bool enable, CWnd* window = nullptr);
  intptr_t NotifyOwner(uint32_t message, uintptr_t wParam, intptr_t lParam);  // 0 without an owner

 protected:
  intptr_t OnMessage(const Msg&) override;
  void OnOK() override;
  void OnCancel() override { DestroyWindow(); }
  void PostNcDestroy() override;
  // Enables what EnableOwner has disabled; the end of the dialog does so too. What was disabled before stays
  // so: somebody else will enable it.
  void GiveOwnerBack();

 private:
  void tellOwnerClosed();

  ModelessOptions options_;
  HWND owner_, disabled_ = 0;
};

}  // namespace vr
