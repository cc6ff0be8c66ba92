// For a class of controls that tells its parent of something itself. As with all notifications, the control's
// own OnChildNotify sees it first. The window may be gone afterwards.
#pragma once
#include "platform/window/window.h"

namespace vr {

void NotifyParent(CWnd& control, uint16_t code);  // by WM_COMMAND
// By WM_NOTIFY; fills in the header. Answers what the parent answers, whose meaning belongs to the code.
intptr_t NotifyParent(CWnd& control, NotifyHeader&, int32_t code);

}  // namespace vr
