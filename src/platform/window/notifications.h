// For a class of controls that tells its parent of something itself. As with all notifications, the control's
// own OnChildNotify sees it first. The window may be gone afterwards.
#pragma once
#include "platform/window/window.h"

namespace vr {

void NotifyParent(CWnd& control, uint16_t code);                    // by WM_COMMAND
intptr_t NotifyParent(CWnd& control, NotifyHeader&, int32_t code);  // by WM_NOTIFY; fills in the header

}  // namespace vr
