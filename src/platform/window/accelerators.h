// Keys that stand for commands, from the resources' tables.
#pragma once
#include "platform/window/window.h"

namespace vr {

// For PreTranslateMessage. True when the table has the key: its command goes to the window, unless that has
// disabled it (window/command_ui.h).
bool TranslateAccelerator(CWnd& to, uint16_t table, const Msg&);

}  // namespace vr
