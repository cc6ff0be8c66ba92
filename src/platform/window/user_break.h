// How the user ends a long operation that keeps the program's windows from their messages.
#pragma once

namespace vr {

// Serves the windows, but for the keys and clicks that wait for them: those are lost. Answers whether Escape
// was among them.
bool escapeWasPressed();

}  // namespace vr
