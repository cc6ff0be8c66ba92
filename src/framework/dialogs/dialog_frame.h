// A frame with docking bars that runs like a modal dialog, as the formula editors do.
#pragma once
#include "platform/window/frame.h"

namespace vr {

class QMECDialogFrame : public CFrameWnd {
 public:
  // Without an owner the thread's main window owns it, or else the dialog that is open. Scripts know the
  // frame by `id`.
  explicit QMECDialogFrame(CWnd* owner = nullptr, uint16_t id = 0);

  // Answers what EndModal was given: IDCANCEL after Cancel or the close box. -1: it could not be made, or one
  // of its messages threw a CException.
  int DoModal() override;
  virtual void EndModal(int result) { EndDialog(result); }
  bool PreTranslateMessage(const Msg&) override;

 protected:
  // Makes the content and the bars. False: the frame does not open.
  virtual bool OnCreateClient() { return true; }
  intptr_t OnMessage(const Msg&) override;
  bool OnInitDialog() override;
  void OnCancel() override { EndModal(IDCANCEL); }
};

// A bar that one window fills. What that window tells its parent goes on to the frame.
//
//   bar_.Create("Fields");
//   tree_.Create(&bar_, {}, kFieldTree);
//   DockControlBar(bar_, DockSide::Left, 200);
class ChildHostBar : public CWnd {
 public:
  ChildHostBar(CWnd* owner, uint16_t id, CWnd* hosted) : owner_(owner), id_(id), hosted_(hosted) {}
  virtual bool Create(std::string_view caption);  // within the owner; false when that has no window
  using CWnd::Create;
  virtual CWnd* GetHostedWindow() const { return hosted_; }

 protected:
  intptr_t OnMessage(const Msg&) override;

 private:
  CWnd* owner_;
  uint16_t id_;
  CWnd* hosted_;
};

}  // namespace vr
