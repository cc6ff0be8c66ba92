/*
 * Formats one fixed late moment as a date, a time or both. Other types, and a moment that
 * FormatPlain cannot write, give an empty text.
 */
#include "values/long_moment.h"

#include "framework/base/date.h"
#include "values/format.h"

namespace vr {

std::string FLValue::TextOfLongMoment(FieldType type, const RDFieldFormatInstance& format) {
  // Day, month and hour all have two digits, and 22 still has two as 10 on a clock of twelve
  // hours.
  const DateTime late{QMDateToDayNumber(1999, 12, 29), QMTimeToSeconds(22, 58, 58)};
  const void* value = type == FieldType::Date       ? static_cast<const void*>(&late.day)
                      : type == FieldType::Time     ? static_cast<const void*>(&late.seconds)
                      : type == FieldType::DateTime ? static_cast<const void*>(&late)
                                                    : nullptr;
  FLValueFormat text;
  return value && !FormatPlain(text, type, value, format) ? text.GetKeyText() : "";
}

}  // namespace vr
