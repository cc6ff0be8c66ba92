// Keys as messages name them.
#pragma once
#include <cstdint>

class QKeyEvent;

namespace vr {

uint16_t keyCode(const QKeyEvent&);  // a VK_ code; 0 for keys that have none
int toolkitKey(uint16_t keyCode);    // a Qt::Key; letters and digits have the same code there
bool isDialogKey(uint16_t keyCode);  // Tab, Enter, Escape, arrows

}  // namespace vr
