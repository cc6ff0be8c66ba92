// What a field's type is called: "Number", "Date".
#pragma once
#include "values/field_type.h"

namespace vr {

uint32_t typeWord(FieldType);  // The id of a text; 0: the type has no name.

}  // namespace vr
