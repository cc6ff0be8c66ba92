// Keys that stand for commands, from the resources' tables or from a program's own.
#pragma once
#include <span>

#include "platform/window/window.h"

namespace vr {

struct Accelerator;

// For PreTranslateMessage. True when the table has the key: its command goes to the window, unless that has
// disabled it (window/command_ui.h).
bool TranslateAccelerator(CWnd& to, uint16_t table, const Msg&);
bool TranslateAccelerator(CWnd& to, std::span<const Accelerator>, const Msg&);

}  // namespace vr
