// How long a value can get as text, where its sample does not tell.
#pragma once
#include <string>

#include "values/field_type.h"

namespace vr {

struct RDFieldFormatInstance;

namespace FLValue {

// A date, a time or both with as many digits as any has, "False", or a long number: -88,888,888.88. Their
// samples are an early moment of the first of March, "True" and -55,555.56. Answers an empty text for all
// other types.
std::string TextOfLongValue(FieldType, const RDFieldFormatInstance&);

}  // namespace FLValue
}  // namespace vr
