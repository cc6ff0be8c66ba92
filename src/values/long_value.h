// How long a value can get as text, where its sample does not tell.
#pragma once
#include <string>
#include <vector>

#include "values/field_type.h"

namespace vr {

class Advances;
struct RDFieldFormatInstance;

namespace FLValue {

// "False", a long number such as -88,888,888.88, and dates and times as wide as any gets, in the morning and
// in the evening. Their samples are "True", -55,555.56 and an early moment of the first of March. Answers
// nothing for all other types.
std::vector<std::string> TextsOfLongValues(FieldType, const RDFieldFormatInstance&, const Advances&);
int32_t WidthOfLongValue(FieldType, const RDFieldFormatInstance&, const Advances&);  // of the widest

}  // namespace FLValue
}  // namespace vr
