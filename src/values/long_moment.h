// How long a moment can get as text.
#pragma once
#include <string>

#include "values/field_type.h"

namespace vr {

struct RDFieldFormatInstance;

namespace FLValue {

// A date, a time or both with as many digits as any has. The sample of these types is an early moment of the
// first of March, so most values are longer. Answers an empty text for all other types.
std::string TextOfLongMoment(FieldType, const RDFieldFormatInstance&);

}  // namespace FLValue
}  // namespace vr
