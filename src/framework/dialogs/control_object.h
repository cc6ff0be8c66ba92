// An object for one control of a dialog. As a member of a TDialog it takes its control over when the dialog
// opens:
//
//   class AliasDialog : public TDialog {
//     TDialogComboBoxItem alias_{this, kAlias, 41};
//     ControlObject<CListBox> tables_{this, kTables};
//
// With an owner of another class, or when it is made later, whoever makes it calls Setup or Create.
#pragma once
#include "platform/window/window.h"

namespace vr {

class TDialog;

// What a dialog knows of its control objects.
class TDialogControl {
 public:
  TDialogControl(CWnd* owner, uint16_t id, uint32_t flags);
  TDialogControl(const TDialogControl&) = delete;
  virtual ~TDialogControl();

  // Takes the control over. False: the owner has no such control, or the object is not sound.
  virtual bool Setup() = 0;
  uint16_t GetControlId() const { return controlId_; }
  CWnd* GetOwnerDialog() const { return ownerDialog_; }
  uint32_t GetFlags() const { return flags_; }  // as they were given; nothing here reads them

 protected:
  int status_ = 0;  // Any value but 0 makes Setup fail, a positive one Create too.

 private:
  friend class TDialog;
  uint16_t controlId_;
  CWnd* ownerDialog_;
  TDialog* registeredWith_;
  uint32_t flags_;
};

// `Window` is the control's class.
template <class Window>
class ControlObject : public Window, public TDialogControl {
 public:
  ControlObject(CWnd* owner, uint16_t id, uint32_t flags = 0) : TDialogControl(owner, id, flags) {}

  bool Setup() override {
    if (!GetOwnerDialog() || !this->SubclassDlgItem(GetControlId(), *GetOwnerDialog())) return false;
    SetupWindow();
    return status_ == 0;
  }

 protected:
  virtual void SetupWindow() {}  // The object has got its window, by Setup or by Create.

  intptr_t OnMessage(const Msg& m) override {
    if (m.id != WM_CREATE) return Window::OnMessage(m);
    if (Window::OnMessage(m) == -1) return -1;
    SetupWindow();
    return status_ > 0 ? -1 : 0;
  }
};

}  // namespace vr
