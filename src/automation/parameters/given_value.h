// What a client gives for a parameter: checked against its limits, and in the form in which fields hold
// values.
#pragma once
#include "automation/served/body.h"
#include "platform/com/variant.h"
#include "report/fields/parameter_field.h"

namespace vr {

// The types that a parameter can ask for.
bool isParameterType(FieldType);

// A value that is empty or missing is null. One of another type answers DISP_E_TYPEMISMATCH: numbers are
// never converted to booleans, nor dates with a time of day to dates.
Result<ValueBytes> ParameterValueFrom(const VARIANT&, FieldType);

// Limits hold for what a value measures: a number's amount, a text's length in characters, a date's day. Null
// and booleans have none.
bool IsWithinLimits(FieldType, const ValueBytes&, const ParameterLimits&);
// The same for a range. A start behind its end answers error::parameterMinimumAboveMaximum, and an end beyond
// the limits error::parameterOutOfRange.
Status CheckRange(FieldType, const ValueBytes& start, const ValueBytes& end, const ParameterLimits&);

enum class LimitEnd { Minimum, Maximum };
// Sets one of the limits of a parameter of this type. A client gives a text's length as a number, up to 255.
// A limit that would leave the minimum above the maximum answers error::parameterMinimumAboveMaximum.
Status SetLimit(ParameterLimits&, FieldType, LimitEnd, const VARIANT&);
Variant LimitOf(const ParameterLimits&, FieldType, LimitEnd);

}  // namespace vr
