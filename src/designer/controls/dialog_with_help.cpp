#include "designer/controls/dialog_with_help.h"

#include "platform/window/application.h"

namespace vr {

void DialogWithHelp::SetupDialog() {
  if (GetParent()) return;
  const Size size = GetWindowRect().size();
  const Point corner{(GetSystemMetrics(SM_CXSCREEN) - size.cx) / 2,
                     (GetSystemMetrics(SM_CYSCREEN) - size.cy) / 2};
  MoveWindow(Rect{0, 0, size.cx, size.cy}.moved(corner));
}

bool DialogWithHelp::TransferData(bool save) {
  return !save || IsClosing() || CanClose();
}

std::vector<CWnd*> DialogWithHelp::tabStops() const {
  std::vector<CWnd*> stops = children();
  std::erase_if(stops, [](const CWnd* control) {
    return (control->GetStyle() & (WS_VISIBLE | WS_DISABLED | WS_TABSTOP)) != (WS_VISIBLE | WS_TABSTOP);
  });
  return stops;
}

CWnd* DialogWithHelp::GetFirstTabStop() const {
  const std::vector<CWnd*> stops = tabStops();
  return stops.empty() ? nullptr : stops.front();
}

CWnd* DialogWithHelp::GetLastTabStop() const {
  const std::vector<CWnd*> stops = tabStops();
  return stops.empty() ? nullptr : stops.back();
}

}  // namespace vr
