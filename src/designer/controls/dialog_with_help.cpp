/*
 * Centres a designer dialog that has no parent, lets CanClose() veto the saving of its values, and
 * looks up its first and last tab stops.
 */
#include "designer/controls/dialog_with_help.h"

#include "framework/dialogs/dialog_helpers.h"
#include "platform/window/application.h"

namespace vr {

void DialogWithHelp::SetupDialog() {
  if (GetParent()) return;
  const Size size = GetWindowRect().size();
  // On a screen 1920 wide, a dialog 600 wide starts at x = 660.
  const Point corner{(GetSystemMetrics(SM_CXSCREEN) - size.cx) / 2,
                     (GetSystemMetrics(SM_CYSCREEN) - size.cy) / 2};
  MoveWindow(Rect{0, 0, size.cx, size.cy}.moved(corner));
}

// A dialog that is closing has asked CanClose already.
bool DialogWithHelp::TransferData(bool save) {
  return !save || IsClosing() || CanClose();
}

CWnd* DialogWithHelp::GetFirstTabStop() const {
  return ControlFinder::FindFirst(*this);
}

CWnd* DialogWithHelp::GetLastTabStop() const {
  return ControlFinder::FindLast(*this);
}

}  // namespace vr
