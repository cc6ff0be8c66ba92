/*
 * Checks a typed text against a value type, its limits and an edit mask, and returns the message
 * for the user with the position of the fault. ValidateText hands strings to checkString, which
 * looks at the mask before the length limits. For other types the text is read into a value, which
 * is then compared with the limits; the first step that fails gives the fault.
 */
#include "designer/parameters/values/value_validator.h"

#include <algorithm>

#include "automation/parameters/given_value.h"
#include "designer/parameters/values/value_text.h"
#include "framework/app/message.h"
#include "framework/base/decimal.h"
#include "framework/base/text.h"
#include "text_ids.h"
#include "values/literal.h"
#include "values/typed_text.h"

namespace vr {
namespace {

struct ValueEditSettings {
  FieldType type;
  uint32_t outOfRange;  // the message, with both limits
};
// Apart from strings, a type without a row here passes ValidateText unchecked. Integers use the
// row of Number.
constexpr ValueEditSettings kValueEditSettings[] = {
    {FieldType::Number, textId::valueOutOfRange},      {FieldType::Currency, textId::valueOutOfRange},
    {FieldType::Date, textId::dateOutOfRange},         {FieldType::Time, textId::timeOutOfRange},
    {FieldType::DateTime, textId::dateTimeOutOfRange},
};

ValueFault missingValue() {
  return {0, resourceText(textId::valueMissing)};
}

// Where a number has a bad character, that is the fault.
ValueFault wrongForm(FieldType type, std::string_view text) {
  if (!IsNumericType(type)) return {0, ExpectedValueText(type)};
  int32_t bad = 0;
  FLValue::CleanNumberText(text, true, type == FieldType::Currency, &bad);
  return {std::max(bad, 0), resourceText(textId::digitExpected)};
}

// A limit as it may be typed.
std::string shownLimit(FieldType type, const ParameterLimits& limits, LimitEnd end) {
  const bool lowest = end == LimitEnd::Minimum;
  // WriteFormulaLiteral gets no more than an address, so the value behind it must have the layout
  // that the type implies.
  const auto shown = [&](const auto& value) {
    return FLValue::WriteFormulaLiteral(type == FieldType::Currency ? FieldType::Number : type, &value,
                                        FLLiteralStyle::Entry);
  };
  switch (type) {
    case FieldType::Date: return shown(lowest ? limits.minimumDate : limits.maximumDate);
    case FieldType::Time: return shown(lowest ? limits.minimumTime : limits.maximumTime);
    case FieldType::DateTime: return shown(lowest ? limits.minimumDateTime : limits.maximumDateTime);
    default: return shown(toHundredths(lowest ? limits.minimum : limits.maximum));
  }
}

}  // namespace

void ValueTextValidator::SetEditMask(std::string_view mask) {
  isPassword_ = isPasswordMask(mask);
  // A password's mask is not kept, so checkString sees none and goes straight to the limits.
  mask_ = isPassword_ ? EditMask() : EditMask(mask);
}

std::optional<ValueFault> ValueTextValidator::ValidateText(std::string_view text) const {
  if (IsStringOrMemoType(type_)) return checkString(text);
  const FieldType type = IsIntegerType(type_) ? FieldType::Number : type_;
  const auto settings = std::ranges::find(kValueEditSettings, type, &ValueEditSettings::type);
  if (settings == std::end(kValueEditSettings)) return {};
  // Unlike a string, a number or date may not be empty even while the limits are off.
  if (text.empty()) return missingValue();

  bool isValue = false;
  const ValueBytes value = ReadParameterValueText(type, text, isValue);
  if (!isValue) return wrongForm(type, text);
  if (IsWithinLimits(type, value, limits)) return {};
  // The message names both ends, so a date limit that was not set needs a value to show. The check
  // above uses the limits as they were given.
  const ParameterLimits all = WithAllDateLimits(limits);
  return ValueFault{0, QMFormatMessage(settings->outOfRange, shownLimit(type, all, LimitEnd::Minimum),
                                       shownLimit(type, all, LimitEnd::Maximum))
                           .value_or("")};
}

std::optional<ValueFault> ValueTextValidator::checkString(std::string_view text) const {
  const int32_t length = QMString::GetLength(text);
  const auto tooLong = [](int64_t most) {
    // Counted from 0, position 5 is the sixth character, the first one too many when 5 are
    // allowed.
    return ValueFault{int32_t(most), QMFormatMessage(textId::valueTooLong, most).value_or("")};
  };
  if (mask_) {
    if (length > mask_.GetPositionCount()) return tooLong(mask_.GetPositionCount());
    if (auto fault = mask_.Check(text, limits.enabled)) return fault;
  }
  if (!limits.enabled) return {};
  if (text.empty()) return missingValue();

  const int64_t least = LengthLimit(limits.minimum), most = LengthLimit(limits.maximum);
  if (least == 0 && most == 0) return {};
  if (length < least) return ValueFault{0, QMFormatMessage(textId::valueTooShort, least).value_or("")};
  if (length > most) return tooLong(most);
  return {};
}

int64_t LengthLimit(double limit) {
  // The cap comes before the conversion, because the default maximum, the largest double, does not
  // fit an int64_t. 2.7 becomes 2 and -1 becomes 0.
  return limit > 0 ? int64_t(std::min<double>(limit, UINT32_MAX)) : 0;  // 0 for what is no number, too
}

ParameterLimits WithAllDateLimits(ParameterLimits limits) {
  const DateTime first{QMDateToDayNumber(1601, 1, 1), 0};
  const DateTime last{QMDateToDayNumber(9999, 12, 31), kSecondsPerDay - 1};
  const auto fill = [](int32_t& limit, int32_t value) {
    if (limit == kNoDate) limit = value;  // kNoTime is the same number.
  };
  fill(limits.minimumDate, first.day);
  fill(limits.maximumDate, last.day);
  fill(limits.minimumTime, first.seconds);
  fill(limits.maximumTime, last.seconds);
  // The day alone tells whether a moment is set; an unset one is replaced whole, its seconds
  // included.
  if (limits.minimumDateTime.day == kNoDate) limits.minimumDateTime = first;
  if (limits.maximumDateTime.day == kNoDate) limits.maximumDateTime = last;
  return limits;
}

}  // namespace vr
