// Copies between reports of the same design.
#pragma once
#include "client/Report.h"

namespace vr {

// Replaces the objects of the second report by pasted copies of the first one's. Charts and maps stay, as
// they can be pasted only into their own report, and so do lines and boxes.
void pasteObjectsOf(const client::Report& from, const client::Report& to);

}  // namespace vr
