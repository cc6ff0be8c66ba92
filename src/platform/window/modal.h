// How deep the user is in dialogs, and a program in loops.
#pragma once

namespace vr {

// The number of loops that serve messages in this thread: those of dialogs and menus, of waits, and of
// whoever lets others work now and then.
int openMessageLoops();

// Whether the innermost modal dialog has been closed, but still works on what it was told before.
bool hasModalDialogEnded();

}  // namespace vr
