#include "values/long_value.h"

#include "framework/base/date.h"
#include "platform/draw/advances.h"
#include "values/format.h"
#include "values/value_bytes.h"

namespace vr {

static std::vector<ValueBytes> longValuesOf(FieldType type) {
  constexpr double kAmount = -88'888'888.88 * kNumberScale;
  // Wednesdays, of which one has more digits and the other more letters.
  const int32_t days[] = {QMDateToDayNumber(1999, 12, 29), QMDateToDayNumber(1999, 9, 29)};
  const int32_t times[] = {QMTimeToSeconds(10, 58, 58), QMTimeToSeconds(22, 58, 58)};
  switch (type) {
    case FieldType::Int8s: return {ValueBytes::Of<int8_t>(-128)};
    case FieldType::Int8u: return {ValueBytes::Of<uint8_t>(255)};
    case FieldType::Int16s: return {ValueBytes::Of<int16_t>(-28'888)};
    case FieldType::Int16u: return {ValueBytes::Of<uint16_t>(58'888)};
    case FieldType::Int32s: return {ValueBytes::Of<int32_t>(-88'888'888)};
    case FieldType::Int32u: return {ValueBytes::Of<uint32_t>(888'888'888)};
    case FieldType::Number:
    case FieldType::Currency: return {ValueBytes::Of(kAmount)};
    case FieldType::Boolean: return {ValueBytes::Of<uint16_t>(false)};
    case FieldType::Date: return {ValueBytes::Of(days[0]), ValueBytes::Of(days[1])};
    case FieldType::Time: return {ValueBytes::Of(times[0]), ValueBytes::Of(times[1])};
    case FieldType::DateTime: {
      std::vector<ValueBytes> moments;
      for (const int32_t day : days)
        for (const int32_t time : times) moments.push_back(ValueBytes::Of(DateTime{day, time}));
      return moments;
    }
    default: return {};
  }
}

std::vector<std::string> FLValue::TextsOfLongValues(FieldType type, const RDFieldFormatInstance& format) {
  std::vector<std::string> texts;
  for (const ValueBytes& value : longValuesOf(type))
    if (FLValueFormat text; !FormatPlain(text, type, value.data(), format))
      texts.push_back(text.GetKeyText());
  return texts;
}

int32_t FLValue::WidthOfLongValue(FieldType type, const RDFieldFormatInstance& format,
                                  const Advances& letters) {
  int32_t width = 0;
  for (const std::string& text : TextsOfLongValues(type, format))
    width = std::max(width, letters.width(text));
  return width;
}

}  // namespace vr
