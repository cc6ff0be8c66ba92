// What follows each change of a cross-tab by a client.
#pragma once
#include "report/definition/change.h"

namespace vr {

class RDCrossTabObject;

// Lays the cross-tab out anew, lets its section grow with it and its charts follow, and tells the report.
// Only ChangeObjectContent says which object it is about.
void crossTabChanged(RDCrossTabObject&, ChangeCode = ChangeObjectContent);

}  // namespace vr
