/*
 * Finds long values of a type and measures their texts in a given format. longValuesOf picks the
 * values, textOf formats them, and WidthOfLongValue takes the widest of the texts that
 * TextsOfLongValues answers. Dates depend on the letters too, since widestDay measures candidates
 * to find one.
 */
#include "values/long_value.h"

#include "framework/base/date.h"
#include "platform/draw/advances.h"
#include "values/format.h"
#include "values/value_bytes.h"

namespace vr {

// A true answer from FormatPlain means failure and gives an empty text.
static std::string textOf(FieldType type, const ValueBytes& value, const RDFieldFormatInstance& format) {
  FLValueFormat text;
  return FLValue::FormatPlain(text, type, value.data(), format) ? "" : text.GetKeyText();
}

// Which month and which day of the week have the widest names depends on the user's language. So this looks
// for the widest month first, always with a Wednesday from the 22nd on, and then through the six days before.
static int32_t widestDay(const RDFieldFormatInstance& format, const Advances& letters) {
  const int32_t wednesday = QMDateToDayNumber(1999, 1, 6);
  // Starting at -1 lets the first day win even if its text has no width, so the answer is a real
  // day.
  int32_t widest = 0, most = -1;
  const auto consider = [&](int32_t day) {
    const int32_t width = letters.width(textOf(FieldType::Date, ValueBytes::Of(day), format));
    if (width <= most) return;
    most = width;
    widest = day;
  };
  for (int month = 12; month; --month) {
    const int32_t late = QMDateToDayNumber(1999, month, 28);
    // Goes back from the 28th to the nearest Wednesday. In 1999, December 28 lies 356 days after
    // January 6; the remainder by 7 is 6, which leads to December 22.
    consider(late - (late - wednesday) % 7);
  }
  // Both bounds are set before the loop, so a new widest day does not move them. The six days lie
  // between the 16th and the 27th, and so keep the month and two digits.
  for (int32_t day = widest, first = day - 6; day > first;) consider(--day);
  return widest;
}

static std::vector<ValueBytes> longValuesOf(FieldType type, const RDFieldFormatInstance& format,
                                            const Advances& letters) {
  constexpr double kAmount = -88'888'888.88 * kNumberScale;
  // Morning and evening are both needed, as their markers may differ in width.
  const int32_t times[] = {QMTimeToSeconds(10, 58, 58), QMTimeToSeconds(22, 58, 58)};
  switch (type) {
    case FieldType::Int8s: return {ValueBytes::Of<int8_t>(-128)};
    case FieldType::Int8u: return {ValueBytes::Of<uint8_t>(255)};
    // The values must fit their types: 16 bits with a sign end at -32,768, so just the digits
    // behind the first can be eights.
    case FieldType::Int16s: return {ValueBytes::Of<int16_t>(-28'888)};
    case FieldType::Int16u: return {ValueBytes::Of<uint16_t>(58'888)};
    case FieldType::Int32s: return {ValueBytes::Of<int32_t>(-88'888'888)};
    case FieldType::Int32u: return {ValueBytes::Of<uint32_t>(888'888'888)};
    case FieldType::Number:
    case FieldType::Currency: return {ValueBytes::Of(kAmount)};
    case FieldType::Boolean: return {ValueBytes::Of<uint16_t>(false)};
    case FieldType::Date: return {ValueBytes::Of(widestDay(format, letters))};
    case FieldType::Time: return {ValueBytes::Of(times[0]), ValueBytes::Of(times[1])};
    case FieldType::DateTime: {
      const int32_t day = widestDay(format, letters);
      return {ValueBytes::Of(DateTime{day, times[0]}), ValueBytes::Of(DateTime{day, times[1]})};
    }
    default: return {};
  }
}

std::vector<std::string> FLValue::TextsOfLongValues(FieldType type, const RDFieldFormatInstance& format,
                                                    const Advances& letters) {
  std::vector<std::string> texts;
  for (const ValueBytes& value : longValuesOf(type, format, letters))
    texts.push_back(textOf(type, value, format));
  return texts;
}

int32_t FLValue::WidthOfLongValue(FieldType type, const RDFieldFormatInstance& format,
                                  const Advances& letters) {
  int32_t width = 0;
  for (const std::string& text : TextsOfLongValues(type, format, letters))
    width = std::max(width, letters.width(text));
  return width;
}

}  // namespace vr
