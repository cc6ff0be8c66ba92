#include "framework/dialogs/dialog_frame.h"

#include "framework/controls/main_window.h"
#include "platform/base/error.h"
#include "platform/window/application.h"
#include "platform/window/style.h"

namespace vr {

// A message may make and destroy windows, so they are held by their handles.
static void sendToDescendants(const CWnd& window, uint32_t message) {
  std::vector<HWND> handles;
  for (CWnd* child : window.children()) handles.push_back(child->handle());
  for (HWND handle : handles) {
    if (CWnd* child = windowFrom(handle)) child->SendMessage(message);
    if (CWnd* child = windowFrom(handle)) sendToDescendants(*child, message);
  }
}

QMECDialogFrame::QMECDialogFrame(CWnd* owner, uint16_t id) : CFrameWnd(id, owner ? owner : GetMainWindow()) {}

int QMECDialogFrame::DoModal() {
  try {
    return CFrameWnd::DoModal();
  } catch (const CException&) {
    return -1;
  }
}

bool QMECDialogFrame::OnInitDialog() {
  if (OnCreateClient())
    sendToDescendants(*this, WM_INITIALUPDATE);
  else
    EndModal(-1);
  return true;
}

// Ctrl+F4 would close the host's document behind the frame. A message with a character does not count: the
// letter "s" has the code of VK_F4.
bool QMECDialogFrame::PreTranslateMessage(const Msg& m) {
  bool isKey = m.id >= WM_KEYFIRST && m.id <= WM_KEYLAST && m.id != WM_CHAR && m.id != WM_SYSCHAR;
  if (isKey && m.wParam == VK_F4 && GetKeyState(VK_CONTROL) < 0) return true;
  return CFrameWnd::PreTranslateMessage(m);
}

intptr_t QMECDialogFrame::OnMessage(const Msg& m) {
  // While nothing else is to do, the bars and panes bring their commands up to date.
  if (m.id == WM_KICKIDLE) sendToDescendants(*this, WM_IDLEUPDATECMDUI);
  return CFrameWnd::OnMessage(m);
}

bool ChildHostBar::Create(std::string_view caption) {
  return owner_ && CreateEx(0, windowClass(), caption, WS_CHILD | WS_VISIBLE, {}, owner_, id_);
}

intptr_t ChildHostBar::OnMessage(const Msg& m) {
  if (m.id == WM_SIZE && hosted_) hosted_->MoveWindow(GetClientRect());
  bool forFrame = m.id == WM_COMMAND || m.id == WM_NOTIFY || m.id >= WM_USER;
  return forFrame && owner_ ? owner_->SendMessage(m.id, m.wParam, m.lParam) : CWnd::OnMessage(m);
}

}  // namespace vr
