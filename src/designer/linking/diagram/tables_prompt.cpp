#include "designer/linking/diagram/tables_prompt.h"

#include <algorithm>

namespace vr {

void VLinkTablesPrompt::Show(bool shown) {
  if (!shown) {
    if (*this) ShowWindow(SW_HIDE);
    return;
  }
  if (!*this && !CreateChild(&diagram_)) return;
  const Size room = diagram_.GetClientRect().size(), size = GetWindowRect().size();
  const Point corner{std::max(0, (room.cx - size.cx) / 2), std::max(0, (room.cy - size.cy) / 2)};
  MoveWindow(Rect{0, 0, size.cx, size.cy}.moved(corner));
  BringWindowToTop();
  ShowWindow(SW_SHOWNA);
}

intptr_t VLinkTablesPrompt::OnMessage(const Msg& m) {
  if (m.id == WM_LBUTTONDOWN) BringWindowToTop();
  return TDialog::OnMessage(m);
}

}  // namespace vr
