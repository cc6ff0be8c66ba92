// Dialogs whose controls are objects of their own (dialog_items.h), and which may refuse to be closed.
#pragma once
#include "framework/dialogs/dialog.h"

namespace vr {

class TDialogControl;

class TDialog : public CNSFlexDialog {
 public:
  TDialog(CWnd* parent, uint16_t templateId) : CNSFlexDialog(templateId, parent) {}
  ~TDialog() override;

  int DoModal() override;
  void SetCaption(std::optional<std::string>);  // the title in place of the template's
  // Ends the dialog with this result, if it may be closed and its values are accepted.
  virtual void CloseDialog(int result);
  intptr_t WindowProc(const Msg&) override;

 protected:
  virtual void SetupDialog() {}  // at the end of the initialisation
  // Asked for every way of closing but Cancel in a modal dialog. False: it stays open.
  virtual bool CanClose() { return true; }
  virtual void Destroy();  // ends it without asking, as cancelled
  // Moves the values from the controls (`save`) or into them. False while saving: the dialog stays open.
  virtual bool TransferData(bool save) { return true; }
  bool IsClosing() const { return closing_; }  // CanClose has agreed, and the values are being saved.

  intptr_t OnMessage(const Msg&) override;
  void DoDataExchange(CDataExchange&) override;
  bool OnInitDialog() override;
  void OnOK() override { closeWith(IDOK); }
  void OnCancel() override;

  bool focusSet_ = false;  // A derived dialog has given the focus to a control itself.

 private:
  friend class TDialogControl;
  void closeWith(int result);
  void OnSysClose();

  std::optional<std::string> caption_;
  std::vector<TDialogControl*> controls_;  // in the order in which they registered
  bool modal_ = false, beforeInit_ = true, closing_ = false;
};

}  // namespace vr
