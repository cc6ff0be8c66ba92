// How deep the user is in dialogs.
#pragma once

namespace vr {

// The number of modal dialogs, message boxes included, whose loops run in this thread.
int openModalDialogs();

}  // namespace vr
