// Values as texts, as ToText and the operator & write them.
#pragma once
#include "formula/values/run_value.h"

namespace vr {

class FLFormulaInterface;

// Converts in place, with the default format of its type, and an amount in the report's currency. A text
// stays; what is no scalar answers error::badFormulaInstruction.
ErrorCode FLConvertToText(FLRunValue&, FLFormulaInterface&);

}  // namespace vr
