/*
 * Shows one end of a parameter's limits as text, takes typed text back, and compares the two ends.
 * A string's length is shown and read as a plain integer, while other limits pass through a
 * ValueBytes of their type. SetLimitText asks LimitText first, to tell an untouched field from a
 * changed one. It looks at one end alone, so CheckLimits is needed once both are in.
 */
#include "designer/parameters/values/limit_text.h"

#include <charconv>

#include "designer/parameters/values/value_text.h"
#include "designer/parameters/values/value_validator.h"
#include "framework/app/message.h"
#include "framework/base/decimal.h"
#include "framework/base/text.h"
#include "report/fields/pick_list_order.h"
#include "text_ids.h"
#include "values/typed_text.h"

namespace vr {
namespace {

constexpr int kLongestLimitedText = 255;

// Lengths of a string and plain numbers are handled as Number; a currency, a date or a time keeps
// its own type.
FieldType typeOfLimit(FieldType type) {
  const bool isPlainNumber = IsNumericType(type) && type != FieldType::Currency;
  return isPlainNumber || type == FieldType::String ? FieldType::Number : type;
}

// A limit as a value of its type.
ValueBytes limitValue(const ParameterLimits& limits, FieldType type, LimitEnd end) {
  const bool lowest = end == LimitEnd::Minimum;
  switch (type) {
    case FieldType::Date: return ValueBytes::Of(lowest ? limits.minimumDate : limits.maximumDate);
    case FieldType::Time: return ValueBytes::Of(lowest ? limits.minimumTime : limits.maximumTime);
    case FieldType::DateTime: return ValueBytes::Of(lowest ? limits.minimumDateTime : limits.maximumDateTime);
    default: return ValueBytes::Of(toHundredths(lowest ? limits.minimum : limits.maximum));
  }
}

void setLimitValue(ParameterLimits& limits, FieldType type, LimitEnd end, const ValueBytes& value) {
  const bool lowest = end == LimitEnd::Minimum;
  const auto set = [&]<class T>(T& minimum, T& maximum) {
    (lowest ? minimum : maximum) = valueAs<T>(value.data());
  };
  switch (type) {
    case FieldType::Date: return set(limits.minimumDate, limits.maximumDate);
    case FieldType::Time: return set(limits.minimumTime, limits.maximumTime);
    case FieldType::DateTime: return set(limits.minimumDateTime, limits.maximumDateTime);
    // Values hold hundredths, limits do not.
    default: set(limits.minimum, limits.maximum); (lowest ? limits.minimum : limits.maximum) /= kNumberScale;
  }
}

// Zero is a real limit for a number, so numbers count as set. A date or a time does when it
// differs from that of fresh ParameterLimits.
bool isLimitSet(const ParameterLimits& limits, FieldType type, LimitEnd end) {
  const ParameterLimits none;
  return IsNumericType(typeOfLimit(type)) || limitValue(limits, type, end) != limitValue(none, type, end);
}

}  // namespace

std::string LimitText(const ParameterLimits& limits, FieldType type, LimitEnd end) {
  if (type == FieldType::String)
    return std::to_string(LengthLimit(end == LimitEnd::Minimum ? limits.minimum : limits.maximum));
  // Limits that are off still show a number, or a date that was set before; an unset date or time
  // gives nothing.
  if (!limits.enabled && !isLimitSet(limits, type, end)) return {};
  return ParameterValueText(typeOfLimit(type), limitValue(WithAllDateLimits(limits), type, end));
}

std::optional<std::string> SetLimitText(ParameterLimits& limits, FieldType type, LimitEnd end,
                                        std::string_view text) {
  // An unset date may be shown as the first or last that can be picked. Storing that text again
  // would turn it into a date that was set.
  if (text == LimitText(limits, type, end)) return {};
  if (type != FieldType::String) {
    // The limits change only after the check and the reading have both succeeded, so a refused
    // text leaves them as they were.
    bool isValue = IsValidParameterValueText(typeOfLimit(type), text);
    ValueBytes value;
    if (isValue) value = ReadParameterValueText(typeOfLimit(type), text, isValue);
    if (!isValue) return ExpectedValueText(type);
    setLimitValue(limits, type, end, value);
    return {};
  }

  std::string digits(text);
  QMString::Trim(digits);
  int length = -1;
  const auto [rest, failure] = std::from_chars(digits.data(), digits.data() + digits.size(), length);
  // The whole trimmed text must be a number from 0 to 255: " 40 " gives 40, while "12a" leaves a
  // rest, "-1" is below 0 and an empty text fails in from_chars.
  if (failure != std::errc() || rest != digits.data() + digits.size() || length < 0 ||
      length > kLongestLimitedText)
    return QMFormatMessage(end == LimitEnd::Minimum ? textId::minimumOutOfRange : textId::maximumOutOfRange,
                           kLongestLimitedText);
  (end == LimitEnd::Minimum ? limits.minimum : limits.maximum) = length;
  return {};
}

std::optional<std::string> CheckLimits(const ParameterLimits& limits, FieldType type) {
  if (type == FieldType::String && limits.minimum == 0 && limits.maximum == 0)
    return resourceText(textId::bothLimitsZero);
  const ParameterLimits all = WithAllDateLimits(limits);
  const ValueBytes minimum = limitValue(all, type, LimitEnd::Minimum),
                   maximum = limitValue(all, type, LimitEnd::Maximum);
  // Equal ends are allowed. Lengths of 5 and 3 are compared as 500 and 300 hundredths, and
  // refused.
  if (ValueOrder::Exact(typeOfLimit(type), nullptr)(minimum.data(), maximum.data()) <= 0) return {};
  return resourceText(textId::minimumAboveMaximum);
}

}  // namespace vr
