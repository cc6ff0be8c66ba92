// Values as texts, as ToText and the operator & write them.
#pragma once
#include "formula/values/run_value.h"

namespace vr {

// Converts in place, with the default format of its type. A text stays; what is no scalar answers
// error::badFormulaInstruction.
ErrorCode FLConvertToText(FLRunValue&);

}  // namespace vr
