// What an object shows of its field.
#pragma once
#include "report/sources/record_reader.h"

namespace vr {

// The field's value for the reader's current record. A group may be called by a text whatever the type of its
// field is, such as "Others" or what a formula says; that value has no field.
ErrorCode ReadShownValue(DSRecordReader&, RDFieldDefinition&, Ref<DSDataValue>&);

}  // namespace vr
