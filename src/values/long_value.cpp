#include "values/long_value.h"

#include "framework/base/date.h"
#include "values/format.h"

namespace vr {

std::string FLValue::TextOfLongValue(FieldType type, const RDFieldFormatInstance& format) {
  const DateTime late{QMDateToDayNumber(1999, 12, 29), QMTimeToSeconds(22, 58, 58)};
  constexpr uint16_t kFalse = 0;
  const void* value = type == FieldType::Boolean    ? &kFalse
                      : type == FieldType::Date     ? static_cast<const void*>(&late.day)
                      : type == FieldType::Time     ? static_cast<const void*>(&late.seconds)
                      : type == FieldType::DateTime ? static_cast<const void*>(&late)
                                                    : nullptr;
  FLValueFormat text;
  return value && !FormatPlain(text, type, value, format) ? text.GetKeyText() : "";
}

}  // namespace vr
