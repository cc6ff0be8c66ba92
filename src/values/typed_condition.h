// What people type as the value of a condition.
#pragma once
#include "values/typed_text.h"

namespace vr {

// The type by which a text is read for a field of the given type. A day alone is a date also for date-times:
// as in formulas, it then stands for all of the day.
inline FieldType TypeOfConditionText(FieldType type, std::string_view text) {
  if (IsIntegerType(type)) return FieldType::Number;
  if (type != FieldType::DateTime) return type;
  bool isDay = false;
  FLValue::FromText(FieldType::Date, text, &isDay);
  return isDay ? FieldType::Date : type;
}

}  // namespace vr
