// How deep the user is in dialogs.
#pragma once

namespace vr {

// The number of modal dialogs, message boxes included, whose loops run in this thread.
int openModalDialogs();

// Whether the user has closed the innermost one while it still works on what it was told before.
bool hasModalDialogEnded();

}  // namespace vr
