// What tests do beyond the steps of DialogScript: functions for DialogScript::step, and the mouse in any
// window.
#pragma once
#include <functional>
#include <vector>

#include "platform/window/script.h"

namespace vr {

// Opens the context menu of a control, 0: of the dialog, by the keyboard. DialogScript::answer chooses in it.
std::function<bool(CDialog&)> contextMenu(uint16_t control = 0);

// Presses the left button at the first point, and releases it at the last. Client coordinates.
void dragMouse(CWnd&, const std::vector<Point>& path);

}  // namespace vr
