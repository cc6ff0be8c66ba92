#include "values/long_value.h"

#include "framework/base/date.h"
#include "values/format.h"
#include "values/value_bytes.h"

namespace vr {

static ValueBytes longValueOf(FieldType type) {
  constexpr double kAmount = -88'888'888.88 * kNumberScale;
  const DateTime late{QMDateToDayNumber(1999, 12, 29), QMTimeToSeconds(22, 58, 58)};
  switch (type) {
    case FieldType::Int8s: return ValueBytes::Of<int8_t>(-128);
    case FieldType::Int8u: return ValueBytes::Of<uint8_t>(255);
    case FieldType::Int16s: return ValueBytes::Of<int16_t>(-28'888);
    case FieldType::Int16u: return ValueBytes::Of<uint16_t>(58'888);
    case FieldType::Int32s: return ValueBytes::Of<int32_t>(-88'888'888);
    case FieldType::Int32u: return ValueBytes::Of<uint32_t>(888'888'888);
    case FieldType::Number:
    case FieldType::Currency: return ValueBytes::Of(kAmount);
    case FieldType::Boolean: return ValueBytes::Of<uint16_t>(false);
    case FieldType::Date: return ValueBytes::Of(late.day);
    case FieldType::Time: return ValueBytes::Of(late.seconds);
    case FieldType::DateTime: return ValueBytes::Of(late);
    default: return {};
  }
}

std::string FLValue::TextOfLongValue(FieldType type, const RDFieldFormatInstance& format) {
  const ValueBytes value = longValueOf(type);
  FLValueFormat text;
  return !value.IsNull() && !FormatPlain(text, type, value.data(), format) ? text.GetKeyText() : "";
}

}  // namespace vr
