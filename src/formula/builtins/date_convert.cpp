// Dates and times out of numbers, texts and parts; their parts; business days. A single number counts days
// from 1899-12-30, and its fraction is the time of day.
#include <algorithm>

#include "formula/builtins/builtin.h"
#include "formula/builtins/business_calendar.h"
#include "formula/builtins/numbers.h"
#include "formula/compile/calls.h"
#include "values/date_text.h"

namespace vr {
namespace {

using Mode = FLDateTextMode;

constexpr int32_t kPrintDateField = 0;  // its kind among the special fields

// ---- From one number or text

std::optional<DateTime> readDateTime(const FLRunValue& value, Mode mode) {
  // Empty means unreadable. A text is parsed under the user's locale, so the same text may read
  // differently elsewhere.
  if (value.is(FLRunKind::String)) return FLParseDateTime(value.text(), mode, LOCALE_USER_DEFAULT);
  // For a time the whole days are dropped: 45000.75 leaves 0.75, which is 18:00:00. fmod keeps the
  // sign, so -1.25 leaves -0.25.
  return FLDateTimeOfDays(mode == Mode::TimeOnly ? std::fmod(value.amount(), 1) : value.amount());
}

// Asks the reader that convert uses, in the same mode, so the answer agrees with what the
// conversion of the same number or text would do.
template <Mode mode>
bool isReadable(FLCall& call) {
  return call.ReturnBoolean(readDateTime(call[0], mode).has_value());
}

ErrorCode convert(const FLRunValue& value, Mode mode, DateTime& result) {
  // A DateTime is taken as it is. Anything else must be a text or have an amount.
  const auto read = value.is(FLRunKind::DateTime) ? value.when() : readDateTime(value, mode);
  result = read.value_or(DateTime{});
  if (read) return 0;
  // The error follows the mode and the source. Any failed time is a bad time, a failed number lies
  // outside the years that can be shown, and a failed text is a bad date or a bad date with time.
  if (mode == Mode::TimeOnly) return error::badTimePicture;
  if (!value.is(FLRunKind::String)) return error::yearOutOfRange;
  return mode == Mode::DateOnly ? error::badDatePicture : error::badDateTimePicture;
}

// ---- From parts

bool areWhole(std::span<const FLRunValue> numbers) {
  return std::ranges::all_of(numbers, [](const FLRunValue& part) { return FLGetInteger(part).has_value(); });
}

ErrorCode timeOfParts(std::span<const FLRunValue> parts, int32_t& seconds) {
  // Parts that are not whole are turned away first, so the three errors below can only mean a part
  // out of its range.
  if (!areWhole(parts)) return error::numericOverflow;
  // Hour 24 and second 60 are refused. When several parts are wrong, the first in the order hour,
  // minute, second is reported.
  const auto hour = FLWholeNumber(parts[0], 0, 23), minute = FLWholeNumber(parts[1], 0, 59),
             second = FLWholeNumber(parts[2], 0, 59);
  if (!hour) return error::hourOutOfRange;
  if (!minute) return error::minuteOutOfRange;
  if (!second) return error::secondOutOfRange;
  seconds = QMTimeToSeconds(*hour, *minute, *second);
  return 0;
}

// Year, month and day, and perhaps the three of a time. When all are 0 the date is null.
ErrorCode dateTimeOfParts(std::span<const FLRunValue> parts, DateTime& result) {
  if (!areWhole(parts)) return error::yearOutOfRange;
  result = {kNoDate, 0};
  // The time parts count here too. Six zeros give the null date, but 0, 0, 0, 12, 0, 0 goes on and
  // fails with yearOutOfRange.
  if (std::ranges::all_of(parts, [](const FLRunValue& part) { return part.scaled() == 0; })) return 0;
  // The time is checked before the date, so with both an hour and a year out of range the hour is
  // reported.
  if (parts.size() > 3)
    if (auto e = timeOfParts(parts.subspan(3), result.seconds)) return e;
  const auto year = FLWholeNumber(parts[0], 1, 9999), month = FLWholeNumber(parts[1], 1, 12);
  if (!year) return error::yearOutOfRange;
  if (!month) return error::monthOutOfRange;
  // Year and month must have passed their checks, since both are dereferenced here. For February
  // 2023 the month is passed as 1 and the limit is 28, so day 29 gives dayOutOfRange.
  const auto day = FLWholeNumber(parts[2], 1, QMDaysInMonth(*year, *month - 1));  // Its months count from 0.
  if (!day) return error::dayOutOfRange;
  result.day = QMDateToDayNumber(*year, *month, *day);
  return 0;
}

// One argument is read as a number, text or DateTime, and more are taken as parts. Of the result
// only the day is kept, so a time of day is dropped.
bool toDate(FLCall& call) {
  DateTime value;
  const ErrorCode e =
      call.count == 1 ? convert(call[0], Mode::DateOnly, value) : dateTimeOfParts(call.arguments(), value);
  return e ? call.Fail(e) : call.Return(FLRunValue::Date(value.day));
}

bool toTime(FLCall& call) {
  DateTime value;
  // Several arguments are hour, minute and second. The day in value is not used either way.
  const ErrorCode e = call.count == 1 ? convert(call[0], Mode::TimeOnly, value)
                                      : timeOfParts(call.arguments(), value.seconds);
  return e ? call.Fail(e) : call.Return(FLRunValue::Time(value.seconds));
}

bool toDateTime(FLCall& call) {
  // A date must be caught before the arguments are counted, because its second argument is a time
  // and not a month. Without one the result is midnight of that day.
  if (call[0].is(FLRunKind::Date))
    return call.Return(FLRunValue::DateTime({call[0].day(), call.count > 1 ? call[1].seconds() : 0}));
  DateTime value;
  const ErrorCode e =
      call.count == 1 ? convert(call[0], Mode::DateAndTime, value) : dateTimeOfParts(call.arguments(), value);
  return e ? call.Fail(e) : call.Return(FLRunValue::DateTime(value));
}

// ---- Into parts

template <auto member>
bool partOfDate(FLCall& call) {
  // The null date gives 0 for the part asked for and is never handed to the calendar conversion.
  return call.ReturnNumber(call[0].day() == kNoDate ? 0 : QMDayNumberToDate(call[0].day()).*member);
}

template <auto member>
bool partOfTime(FLCall& call) {
  // The null time gives 0 as well, the same answer as midnight.
  return call.ReturnNumber(call[0].seconds() == kNoTime ? 0 : QMSecondsToTime(call[0].seconds()).*member);
}

// ---- Business days
// No report has a calendar of them, so these two fail there, and the formula editor does not offer them.

bool isBusinessDay(FLCall& call) {
  // A missing calendar fails even for a null date. With a calendar the null date is simply no
  // business day, while a day beyond its ends is an error.
  const RDBusinessCalendar* calendar = call.evaluation.host.GetBusinessCalendar();
  if (!calendar) return call.Fail(error::noBusinessCalendar);
  if (call[0].day() == kNoDate) return call.ReturnBoolean(false);
  const std::optional<bool> open = calendar->IsBusinessDay(call[0].day());
  return open ? call.ReturnBoolean(*open) : call.Fail(error::dateOutsideBusinessCalendar);
}

// Gives the print date of the record that is being read, else today.
ErrorCode readPrintDate(FLFormulaInterface& host, int32_t& day) {
  FLField* field = nullptr;
  if (auto e = host.CreateSpecialVarField(kPrintDateField, field)) return e;
  // The value is declared after the hold, so it is destroyed before the hold ends.
  const FLFieldHold hold(field);
  FLDataValue value;
  if (auto e = field ? host.GetFieldData(*field, value) : 0) return e;
  const void* data = nullptr;
  if (auto e = value ? value->GetValuePtr(data) : 0) return e;
  // No field, no value and null data all lead to today. Only an error reported by the host stops
  // the function.
  day = data ? valueAs<int32_t>(data) : QMGetToday();
  return 0;
}

bool nextBusinessDays(FLCall& call) {
  const RDBusinessCalendar* calendar = call.evaluation.host.GetBusinessCalendar();
  if (!calendar) return call.Fail(error::noBusinessCalendar);
  // The lower limit of 1 keeps zero and negative counts from the calendar, which would search
  // backwards for the latter.
  const auto count = FLWholeNumber(call[0], 1);
  if (!count) return call.Fail(error::dayCountOutOfRange);
  int32_t start = kNoDate;
  if (auto e = readPrintDate(call.evaluation.host, start)) return call.evaluation.failForHost(e);

  // Nothing comes back when the start itself lies outside the calendar. That is a different error
  // from running out of days.
  const auto days = calendar->GetBusinessDays(start, *count);
  if (!days) return call.Fail(error::businessCalendarFailed);
  // If 5 days are wanted and the calendar ends after 3, the call fails and does not return the 3.
  if (std::ssize(*days) < *count) return call.Fail(error::dateOutsideBusinessCalendar);
  std::vector<FLRunValue> dates;
  for (int32_t day : *days) dates.push_back(FLRunValue::Date(day));
  // A count above the evaluator's stack size still fails here, with formulaTooComplex.
  return call.ReturnArray(dates);
}

using Id = FLFunctionId;
using Type = FLValueType;

// The last two leave folds unset because they ask the host, whose calendar and print date are not
// known from the arguments.
constexpr FLBuiltin kDateConvertFunctions[] = {
    {.id = Id::CDate, .result = Type::Date, .check = check::dateOrTime, .folds = true, .run = toDate},
    {.id = Id::CTime, .result = Type::Time, .check = check::dateOrTime, .folds = true, .run = toTime},
    {.id = Id::CDateTime,
     .result = Type::DateTime,
     .check = check::dateTime,
     .folds = true,
     .run = toDateTime},
    FLPureFunction(Id::IsDate, "NS", Type::Boolean, isReadable<Mode::DateOnly>),
    FLPureFunction(Id::IsTime, "NS", Type::Boolean, isReadable<Mode::TimeOnly>),
    FLPureFunction(Id::IsDateTime, "NS", Type::Boolean, isReadable<Mode::DateAndTime>),
    FLPureFunction(Id::Hour, "T", Type::Number, partOfTime<&TimeOfDay::hour>),
    FLPureFunction(Id::Minute, "T", Type::Number, partOfTime<&TimeOfDay::minute>),
    FLPureFunction(Id::Second, "T", Type::Number, partOfTime<&TimeOfDay::second>),
    FLPureFunction(Id::Year, "D", Type::Number, partOfDate<&CalendarDate::year>),
    FLPureFunction(Id::Month, "D", Type::Number, partOfDate<&CalendarDate::month>),
    FLPureFunction(Id::Day, "D", Type::Number, partOfDate<&CalendarDate::day>),
    {.id = Id::NextNBusinessDays, .arguments = "N!", .result = Type::DateArray, .run = nextBusinessDays},
    {.id = Id::IsBusinessDay, .arguments = "D!", .result = Type::Boolean, .run = isBusinessDay},
};

}  // namespace

std::span<const FLBuiltin> FLDateConversionFunctions() {
  return kDateConvertFunctions;
}

}  // namespace vr
