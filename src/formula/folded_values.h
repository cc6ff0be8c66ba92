// What is known when a formula compiles stands in its code as a value, and from there in the code of formulas
// that name it (compile/substituter.h).
#pragma once
#include "formula/host.h"

namespace vr {

// Makes the formulas with this property stale, and those that use them: what their values rest on has changed.
void FLDropFoldedValues(FLFormulaInterface&, bool FLProperties::*property);

}  // namespace vr
