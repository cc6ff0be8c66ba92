// What follows from the order in which a dialog's controls are written.
#pragma once
#include "platform/res/layout.h"

namespace vr {

LayoutPart blockOf(LayoutRow);  // one part that holds this row

// Completes the rules of a dialog that was read: the role of each part, which rows line up and how far apart
// they stand, and which units and spin controls stay with their fields. Of the alternatives for one place,
// all but the first that is not hidden become hidden.
void arrangeDialog(LayoutPart& dialog, std::vector<ControlTemplate>& controls);

}  // namespace vr
