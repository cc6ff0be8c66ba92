#include "framework/controls/relay_tool_tip.h"

namespace vr {

void QMRelayToolTip::RelayEvent(const ToolTipOwner& owner, const Msg& m) {
  switch (m.id) {
    case WM_MOUSEMOVE:
    case WM_LBUTTONUP:
    case WM_RBUTTONUP:
    case WM_MBUTTONUP:
      if (!(m.wParam & (MK_LBUTTON | MK_RBUTTON | MK_MBUTTON))) followMouse(owner, m);
      return;
    case WM_MOUSEWHEEL: return ForgetTool();
  }
  bool isKey = m.id >= WM_KEYFIRST && m.id <= WM_KEYLAST;
  bool isPress = m.id >= WM_MOUSEFIRST && m.id <= WM_MOUSELAST;
  if (isKey || isPress) Deactivate();
}

void QMRelayToolTip::Deactivate() {
  Activate(false);
}

void QMRelayToolTip::ForgetTool() {
  if (lastHit_ < 0) return;
  Deactivate();
  DelTool(lastTool_.window, lastTool_.id);
  lastHit_ = -1;
}

void QMRelayToolTip::followMouse(const ToolTipOwner& owner, const Msg& m) {
  TOOLINFO tool;
  int hit = owner.OnToolHitTest(m.point(), tool);
  if (hit == lastHit_) {
    if (hit >= 0) CToolTipCtrl::RelayEvent(m);
    return;
  }
  ForgetTool();
  if (hit < 0) return;
  lastHit_ = hit;
  lastTool_ = tool;
  AddTool(tool);
  Activate(true);
  CToolTipCtrl::RelayEvent(m);
  // A window that has captured the mouse shows the tip at once.
  if (CWnd* holder = GetCapture(); holder && holder->handle() == tool.window) TrackActivate(true, tool);
}

}  // namespace vr
