/*
 * Turns field values into shown text and finds the periods that date and time groups cover.
 * FormatForPage sorts out values that show nothing and passes the rest to FormatShownValue, which
 * may add decimals before it calls FormatValue. GroupValueForCondition splits a condition into a
 * date or a time period, and its helpers also strip the finer parts from a format that is given.
 */
#include "report/formats/value_formatting.h"

#include <cmath>

#include "framework/base/date.h"
#include "report/fields/field_definition.h"
#include "report/formats/field_format.h"
#include "values/data_value.h"
#include "values/default_format.h"
#include "values/format_date.h"
#include "values/object_look.h"

namespace vr {
namespace {

// Compared only for fields that hold the total page count; elsewhere the same number is an
// ordinary value.
constexpr uint32_t kUnknownPageCount = UINT32_MAX;

FieldType typeOf(const DSDataValue& value) {
  return value.GetField() ? value.GetField()->GetValueType() : FieldType::Unknown;
}

// The format is adjusted even when there is no day. For 17 May 2024 by month the result is 1 May,
// or 31 May with `useEnd`, and the format loses day and weekday; by year it loses the month too.
int32_t dateOfPeriod(int32_t day, DatePeriod period, bool useEnd, RDFieldFormat* adjusted) {
  if (adjusted && period >= DatePeriod::Month && period <= DatePeriod::Year) {
    RDDateFieldFormatInstance& date = adjusted->date.edit();
    date.dayType = vrNoDay;
    date.dayOfWeekType = vrNoLeadingDay;
    if (period == DatePeriod::Year) date.monthType = vrNoMonth;
  }
  int32_t first = kNoDate, last = kNoDate;
  if (day != kNoDate) QMGetDatePeriod(day, period, first, last);
  return useEnd ? last : first;
}

// The format loses only its seconds, also for periods longer than a minute.
int32_t timeOfPeriod(int32_t seconds, TimePeriod period, bool useEnd, RDFieldFormat* adjusted) {
  if (adjusted && period >= TimePeriod::Minute && period <= TimePeriod::HalfDay)
    adjusted->time.edit().secondType = vrNumericNoSecond;
  int32_t first = kNoTime, last = kNoTime;
  if (seconds != kNoTime) QMGetTimePeriod(seconds, period, first, last);
  return useEnd ? last : first;
}

// Whether a format that follows the system shows whole numbers, though the value has a fraction that two
// decimals would show.
bool losesDecimals(const void* data, const RDFieldFormatInstance& format) {
  if (!data || !format.common->useSystemDefaults || format.number->decimalPlaces ||
      format.number->roundingType != vrRoundToUnit)
    return false;
  const double units = valueAs<double>(data) / kNumberScale;
  // Numbers are stored multiplied by kNumberScale. If that is 100, a stored 250 is 2.5 and counts,
  // while 200.4 is 2.004 and does not, being less than 0.005 from a whole number.
  return std::fabs(units - std::round(units)) >= 0.5 / kNumberScale;
}

}  // namespace

ErrorCode FLValue::FormatShownValue(FLValueFormat& out, FieldType type, const void* data,
                                    const RDFieldFormatInstance& format, FLValueBox& box) {
  if (type != FieldType::Number || !losesDecimals(data, format))
    return FormatValue(out, type, data, format, box);
  RDFieldFormatInstance withDecimals = format;
  // The caller's format is const and the plain copy still points to the same number part, so the
  // change needs a part of its own.
  auto number = std::make_shared<RDNumericFieldFormatInstance>(*format.number);
  number->SetDecimalPlaces(defaultAmountFormat(/*currency=*/false).decimalPlaces);
  // Depends on the decimals set just before.
  number->SetRoundingFromDecimals(number->decimalPlaces);
  withDecimals.number = std::move(number);
  return FormatValue(out, type, data, withDecimals, box);
}

ErrorCode FLValue::FormatForPage(FLValueFormat& out, const RDFieldDefinition& field, FieldType type,
                                 const DSDataValueBase* value, const RDReportObjectFormatInstance& object,
                                 const RDFieldFormatInstance& format, FLValueBox& box) {
  const void* data = nullptr;
  // For a hidden object the value is not even read, so it cannot fail here; `data` stays null and
  // the result has no value.
  if (value && object.shown)
    if (auto e = value->GetValuePtr(data)) return QMSetError(error::fieldValueNotFormatted, e);
  if (!data || (field.IsTotalPageCount() && valueAs<uint32_t>(data) == kUnknownPageCount)) {
    out.HasValue = false;
    return 0;
  }
  PlaceInObject(out, object, box);
  return FormatShownValue(out, type, data, format, box);
}

ErrorCode FLValue::FormatFieldValue(FLValueFormat& out, const DSDataValue& value,
                                    const RDFieldFormatInstance& format, bool showSymbol) {
  // Belongs to no object and only carries the choice about the symbol; it ends with this call.
  FLValueBox nowhere{.showSymbol = showSymbol};
  return FormatValue(out, typeOf(value), value, format, nowhere);
}

std::optional<std::string> FLValue::FormatWithDefaults(const DSDataValue* value) {
  if (!value) return "";
  const void* data = nullptr;
  // A failed read gives no string at all, unlike the empty string for a missing value.
  if (value->GetValuePtr(data)) return {};
  return FormatWithDefaults(typeOf(*value), data);
}

ValueBytes FLValue::GroupValueForCondition(const void* data, FieldType type, int32_t condition, bool useEnd,
                                           RDFieldFormat* adjusted) {
  if (!data) return {};
  if (type == FieldType::Date)
    return ValueBytes::Of(dateOfPeriod(valueAs<int32_t>(data), DatePeriod(condition), useEnd, adjusted));
  if (type == FieldType::Time)
    return ValueBytes::Of(timeOfPeriod(valueAs<int32_t>(data), TimePeriod(condition), useEnd, adjusted));
  if (type != FieldType::DateTime) return ValueBytes::Copy(type, data);

  const auto [day, seconds] = valueAs<DateTime>(data);
  if (condition >= kDateTimeBySecond) {
    // One number covers both kinds of period: conditions from kDateTimeBySecond on are time
    // periods shifted by that amount, lower ones are date periods.
    const auto period = TimePeriod(condition - kDateTimeBySecond);
    // The day stays, so the same hour on two days makes two groups.
    return ValueBytes::Of(DateTime{day, timeOfPeriod(seconds, period, useEnd, adjusted)});
  }
  if (adjusted) adjusted->dateTime.edit().order = DateTimeOrder::DateOnly;
  // Both the first and the last moment of a date period come without a time.
  return ValueBytes::Of(DateTime{dateOfPeriod(day, DatePeriod(condition), useEnd, adjusted), kNoTime});
}

}  // namespace vr
