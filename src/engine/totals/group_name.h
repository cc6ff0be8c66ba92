// The names of groups, as the group tree shows them.
#pragma once
#include <array>
#include <optional>
#include <string>

#include "framework/base/error.h"
#include "framework/base/ref.h"
#include "values/field_type.h"

namespace vr {

class DSDataValue;
class RDGroupOptions;

// Formats the value in its type's default format; with a group condition, the first or last moment of the
// period that it lies in. A null value gives an empty text.
ErrorCode FormatGroupValue(FieldType, const void* value, std::optional<int32_t> condition, std::string&,
                           bool byLast = false);

// The key is what the group's ordering formula says, where it has a say: see DSGroupSubtotalInfo.
ErrorCode MakeGroupNameText(const RDGroupOptions&, std::optional<double> key, const void* conditionValue,
                            std::string&);

// The place in RDGroupOptions::groupFlags of the flag by which periods are called by their last dates.
inline constexpr size_t kLastDateFlag = 0;

// What labels a row or column of a cross-tab, from the values of its DSGridNode; null for a null value. The
// result has the type of the group's name field, and is the first moment of a period, or its last one if the
// options say so. A name that does not fit this type is a text without a field.
using GridNodeValues = std::array<Ref<DSDataValue>, 3>;
ErrorCode GetGroupNameValue(const RDGroupOptions&, const GridNodeValues&, bool isOthers,
                            Ref<DSDataValue>& name);
// The name of a group as a text, which names the whole period.
ErrorCode GetGroupNameText(const RDGroupOptions&, const GridNodeValues&, bool isOthers, std::string&);

}  // namespace vr
