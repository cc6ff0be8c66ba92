// The limits of a parameter as people read and type them. Those of a text are its lengths.
#pragma once
#include <optional>
#include <string>

#include "automation/parameters/given_value.h"

namespace vr {

// A date or a time that is not set is the first or the last that can be picked; empty while the limits are
// off.
std::string LimitText(const ParameterLimits&, FieldType, LimitEnd);

// Takes what was typed, and answers what is wrong with it. A limit that still has its text stays as it is.
std::optional<std::string> SetLimitText(ParameterLimits&, FieldType, LimitEnd, std::string_view);

// What is wrong with the two together.
std::optional<std::string> CheckLimits(const ParameterLimits&, FieldType);

}  // namespace vr
