/*
 * Turns a client's variants into the bytes that fields hold, and keeps values and limits in order.
 * To compare them, measureOf and limitMeasure reduce a value and a limit to the same Measure, so
 * one comparison serves numbers, text lengths, dates and times. Conversion and limit checks are
 * separate steps: ParameterValueFrom does not look at limits, and its callers ask IsWithinLimits
 * or CheckRange afterwards.
 */
#include "automation/parameters/given_value.h"

#include <limits>

#include "automation/served/arguments.h"
#include "errors.h"
#include "framework/base/decimal.h"
#include "framework/base/error.h"
#include "framework/base/number_text.h"
#include "framework/base/text.h"
#include "framework/base/variant.h"
#include "platform/base/text.h"
#include "platform/system/time.h"
#include "values/value_order.h"

namespace vr {
namespace {

constexpr double kLongestText = 255;

// What limits compare: one number, and for a date-time its seconds besides.
struct Measure {
  // `main` decides, and `seconds` counts only between equal days: day 10 at 5 seconds lies above
  // day 10 at 0 seconds.
  double main = 0, seconds = 0;
  auto operator<=>(const Measure&) const = default;
};

bool isNumber(FieldType type) {
  return type == FieldType::Number || type == FieldType::Currency;
}

// Fifteen digits drop what a multiplication by 100 has added, so that a limit itself lies within the limits.
double amountIn(double units) {
  // Values and limits both pass through here, so the same rounding applies to each side of a
  // comparison. If the text cannot be parsed back, the number stays as it was.
  return QMParseNumber(formatNumber(units, 15, /*fixed=*/false)).value_or(units);
}

// The value must not be null, since its bytes are read at once. IsWithinLimits returns before this
// for nulls.
Measure measureOf(FieldType type, const ValueBytes& value) {
  switch (type) {
    case FieldType::String: return {double(characterCount(valueText(value.data())))};
    case FieldType::Date:
    case FieldType::Time: return {double(valueAs<int32_t>(value.data()))};
    case FieldType::DateTime: {
      const DateTime time = valueAs<DateTime>(value.data());
      return {double(time.day), double(time.seconds)};
    }
    // Stored numbers are scaled and limits are not, so the scale is divided out first.
    default: return {amountIn(valueAs<double>(value.data()) / kNumberScale)};
  }
}

// A date or time that was never set is no limit.
Measure limitMeasure(const ParameterLimits& limits, FieldType type, LimitEnd end) {
  const bool lowest = end == LimitEnd::Minimum;
  const auto orNone = [&](int32_t value, int32_t seconds = 0) -> Measure {
    if (value != kNoDate) return {double(value), double(seconds)};
    // An infinite limit lets every date pass at the end that was not set, and keeps checkOrder
    // content when just one end is set.
    return {lowest ? -std::numeric_limits<double>::infinity() : std::numeric_limits<double>::infinity()};
  };
  switch (type) {
    case FieldType::Date: return orNone(lowest ? limits.minimumDate : limits.maximumDate);
    case FieldType::Time: return orNone(lowest ? limits.minimumTime : limits.maximumTime);
    case FieldType::DateTime: {
      const DateTime& limit = lowest ? limits.minimumDateTime : limits.maximumDateTime;
      return orNone(limit.day, limit.seconds);
    }
    default: return {amountIn(lowest ? limits.minimum : limits.maximum)};
  }
}

Status checkOrder(const ParameterLimits& limits, FieldType type) {
  // The order is checked even while the limits are disabled. To move limits of 1 to 5 up to 10 to
  // 20, a client must set the maximum first, because a minimum of 10 is refused against the old
  // maximum of 5.
  const bool ordered =
      limitMeasure(limits, type, LimitEnd::Minimum) <= limitMeasure(limits, type, LimitEnd::Maximum);
  return ordered ? Status() : QMSetError(error::parameterMinimumAboveMaximum);
}

// Day 0 is a time alone. A date that the calendar lacks answers error::invalidDate.
Result<DateTime> dateFrom(const VARIANT& given) {
  const DATE date = given.vt & VT_BYREF ? *given.pdate : given.date;
  if (!systemTime(date)) return QMSetError(error::invalidDate);
  return VariantToDateTime(given);
}

// False for a type that takes no such limit.
bool storeDate(ParameterLimits& limits, FieldType type, LimitEnd end, DateTime value) {
  const bool lowest = end == LimitEnd::Minimum;
  // The parts must fit the type: a Time has no day, and a Date has a day but no seconds. A
  // DateTime needs a day and may have 0 seconds, so a midnight fits both Date and DateTime.
  if (type == FieldType::Time && value.day == 0)
    (lowest ? limits.minimumTime : limits.maximumTime) = value.seconds;
  else if (type == FieldType::Date && value.day && !value.seconds)
    (lowest ? limits.minimumDate : limits.maximumDate) = value.day;
  else if (type == FieldType::DateTime && value.day)
    (lowest ? limits.minimumDateTime : limits.maximumDateTime) = value;
  else
    return false;
  return true;
}

}  // namespace

bool isParameterType(FieldType type) {
  using enum FieldType;
  return isNumber(type) || type == Boolean || type == Date || type == Time || type == String ||
         type == DateTime;
}

Result<ValueBytes> ParameterValueFrom(const VARIANT& given, FieldType type) {
  if (isMissing(given)) return ValueBytes();
  // A true is stored as 1, not as the -1 of VARIANT_TRUE.
  if (type == FieldType::Boolean && IsVariantBool(given))
    return ValueBytes::Of(int16_t(VariantToBool(given) ? 1 : 0));
  if (isNumber(type) && IsVariantNumber(given)) return ValueBytes::Of(toHundredths(VariantToDouble(given)));
  if (type == FieldType::String && IsVariantString(given)) return ValueBytes::OfText(VariantToString(given));
  if (IsVariantDate(given)) {
    const auto [status, value] = dateFrom(given);
    if (status) return status;
    // A date whose parts do not fit the type, such as one with a time of day for a Date parameter,
    // falls through to the type error at the end.
    if (type == FieldType::Time && value.day == 0) return ValueBytes::Of(value.seconds);
    if (type == FieldType::Date && value.day && !value.seconds) return ValueBytes::Of(value.day);
    if (type == FieldType::DateTime && value.day) return ValueBytes::Of(value);
  }
  return DISP_E_TYPEMISMATCH;
}

bool IsWithinLimits(FieldType type, const ValueBytes& value, const ParameterLimits& limits) {
  // Disabled limits let everything pass, so a caller that wants the check regardless must set
  // `enabled` in its own copy.
  if (!limits.enabled || value.IsNull() || type == FieldType::Boolean) return true;
  const Measure measured = measureOf(type, value);
  return measured >= limitMeasure(limits, type, LimitEnd::Minimum) &&
         measured <= limitMeasure(limits, type, LimitEnd::Maximum);
}

Status CheckRange(FieldType type, const ValueBytes& start, const ValueBytes& end,
                  const ParameterLimits& limits) {
  if (!IsWithinLimits(type, start, limits)) return QMSetError(error::parameterOutOfRange);
  // With limits of 1 to 10, a range of 5 to 3 is refused for its order and one of 5 to 20 for its
  // end. Texts are ordered by content here, although their limits measure length. A null bound is
  // not compared.
  if (!start.IsNull() && !end.IsNull() && ValueOrder::Exact(type, QMStrCmp)(start.data(), end.data()) > 0)
    return QMSetError(error::parameterMinimumAboveMaximum);
  return IsWithinLimits(type, end, limits) ? Status() : QMSetError(error::parameterOutOfRange);
}

Status SetLimit(ParameterLimits& limits, FieldType type, LimitEnd end, const VARIANT& given) {
  // The new limit goes into a copy, which replaces the caller's limits after the last check, so a
  // refusal leaves them untouched.
  ParameterLimits changed = limits;
  if (IsVariantNumber(given) && (isNumber(type) || type == FieldType::String)) {
    const double value = VariantToDouble(given);
    // The negated form also refuses a NaN, for which both comparisons are false.
    if (type == FieldType::String && !(value >= 0 && value <= kLongestText)) return E_INVALIDARG;
    (end == LimitEnd::Minimum ? changed.minimum : changed.maximum) = value;
  } else if (IsVariantDate(given)) {
    const auto [status, value] = dateFrom(given);
    if (status) return status;
    if (!storeDate(changed, type, end, value)) return DISP_E_TYPEMISMATCH;
  } else {
    return DISP_E_TYPEMISMATCH;
  }
  if (auto s = checkOrder(changed, type)) return s;
  limits = changed;
  return {};
}

Variant LimitOf(const ParameterLimits& limits, FieldType type, LimitEnd end) {
  const bool lowest = end == LimitEnd::Minimum;
  switch (type) {
    case FieldType::Number:
    case FieldType::Currency:
    case FieldType::String: return Variant(lowest ? limits.minimum : limits.maximum);
    // A boolean has no stored limits: its lowest value is false and its highest is true.
    case FieldType::Boolean: return Variant(!lowest);
    case FieldType::Date: return DateToVariant(lowest ? limits.minimumDate : limits.maximumDate);
    case FieldType::Time: return TimeToVariant(lowest ? limits.minimumTime : limits.maximumTime);
    case FieldType::DateTime: {
      const DateTime& limit = lowest ? limits.minimumDateTime : limits.maximumDateTime;
      return DateTimeToVariant(limit.day, limit.seconds);
    }
    default: return {};
  }
}

}  // namespace vr
