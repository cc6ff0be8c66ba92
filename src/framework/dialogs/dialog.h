// The plain dialogs of the framework (docs/dialogs.md).
#pragma once
#include "framework/dialogs/dialog_base.h"
#include "framework/dialogs/dialog_layout.h"

namespace vr {

// A dialog with an Apply button, one check that OK and Apply both pass, and controls that may be anchored.
class CNSFlexDialog : public DialogBase<CDialog> {
 public:
  // `applyContext` is a value of the owner's, which ValidateChanges gets.
  explicit CNSFlexDialog(uint16_t templateId, CWnd* parent = nullptr, uintptr_t applyContext = 0)
      : DialogBase(templateId, parent), applyContext_(applyContext) {}

  // Call it before OnInitDialog. From the first call on, only anchored controls move: the template's rules
  // are off. For `atEnd` see QMDialogLayout::Add. Only tests call it.
  void AddLayoutControl(uint16_t id, QMHorzAnchor, QMVertAnchor, bool atEnd = true);
  void SetModified(bool modified);  // enables the Apply button, if there is one
  bool IsModified() const { return modified_; }
  virtual void SetApplyContext(uintptr_t context) { applyContext_ = context; }  // Nothing here calls it.

 protected:
  // Checks and applies the values after they were taken from the controls. False: the dialog stays as it is.
  virtual bool ValidateChanges(uintptr_t applyContext) { return true; }

  intptr_t OnMessage(const Msg&) override;
  bool OnInitDialog() override;
  void OnOK() override;
  void OnApplyNow();
  bool LaysOutControls() const override { return layout_.IsEmpty(); }

 private:
  QMDialogLayout layout_{*this};
  Size minimumSize_;  // of the window, when controls are anchored
  bool modified_ = false;
  uintptr_t applyContext_;
};

// The name by which dialogs know their base. It adds nothing.
class QMDialog : public CNSFlexDialog {
 public:
  using CNSFlexDialog::CNSFlexDialog;
};

}  // namespace vr
