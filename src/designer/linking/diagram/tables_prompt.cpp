/*
 * Puts a child dialog on top of a bordered window in the middle of the diagram; both are created
 * at the first showing and merely hidden later.
 */
#include "designer/linking/diagram/tables_prompt.h"

#include <algorithm>

namespace vr {

constexpr int kBorder = 1;  // pixels, around the prompt

void VLinkTablesPrompt::Show(bool shown) {
  if (!shown) {
    if (ground_) ground_.ShowWindow(SW_HIDE);
    return;
  }
  if (!*this && (!ground_.Create() || !CreateChild(&ground_))) return;
  const Size room = diagram_.GetClientRect().size(), size = GetWindowRect().size();
  // Zero is the least, so a prompt of 200 pixels in a diagram of 150 starts at 0 and not at -25.
  const Point corner{std::max(0, (room.cx - size.cx) / 2), std::max(0, (room.cy - size.cy) / 2)};
  ground_.MoveWindow(Rect{0, 0, size.cx, size.cy}.inflated(kBorder, kBorder).moved(corner));
  MoveWindow({0, 0, size.cx, size.cy});
  ShowWindow(SW_SHOWNA);
  ground_.ShowWindow(SW_SHOWNA);
  ground_.BringWindowToTop();
}

intptr_t VLinkTablesPrompt::OnMessage(const Msg& m) {
  if (m.id == WM_LBUTTONDOWN) ground_.BringWindowToTop();
  return TDialog::OnMessage(m);
}

}  // namespace vr
