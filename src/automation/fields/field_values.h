// How clients see the types and the values of fields.
#pragma once
#include "model/enums.h"
#include "platform/com/variant.h"
#include "values/field_type.h"

namespace vr {

VRFieldValueType ToAutomationValueType(FieldType);
FieldType FromAutomationValueType(VRFieldValueType);  // Unknown for a number that is no type.

// A value as it lies in memory, null included. Memos, blobs and pictures stay empty, as null does.
Variant ValueToVariant(FieldType, const void* bytesOrNull);

}  // namespace vr
