// The names of groups, as the group tree shows them.
#pragma once
#include <optional>
#include <string>

#include "framework/base/error.h"
#include "values/field_type.h"

namespace vr {

class RDGroupOptions;

// Formats the value in its type's default format; with a group condition, the period that it lies in. A null
// value gives an empty text.
ErrorCode FormatGroupValue(FieldType, const void* value, std::optional<int32_t> condition, std::string&);

// The key is what the group's ordering formula says, where it has a say: see DSGroupSubtotalInfo.
ErrorCode MakeGroupNameText(const RDGroupOptions&, std::optional<double> key, const void* conditionValue,
                            std::string&);

}  // namespace vr
