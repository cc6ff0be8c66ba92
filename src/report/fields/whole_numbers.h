#pragma once
#include "model/enums.h"
#include "values/field_type.h"

namespace vr {

class RDFieldDefinition;

// The type whose default format suits the field's values. It is the field's own; but a number whose column
// holds nothing but whole numbers, a total of such, and a parameter are shown as whole numbers. Where one of
// their values has decimals nevertheless, it shows them (FLValue::FormatShownValue).
FieldType formatTypeOf(const RDFieldDefinition&);
// The same for a total of the field that is still to be made.
FieldType formatTypeOfTotal(VRSummaryType, const RDFieldDefinition& summarized);

}  // namespace vr
