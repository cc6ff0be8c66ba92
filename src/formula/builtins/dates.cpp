// Reckoning with dates and times by intervals, weeks, and the names of days and months. Either half of a
// date-time may be null. Where several arguments are wrong, the error is that of the last.
#include <algorithm>

#include "formula/builtins/builtin.h"
#include "formula/builtins/numbers.h"
#include "formula/compile/text_length.h"
#include "platform/system/locale.h"
#include "platform/system/names.h"

namespace vr {
namespace {

// Adds intervals to dates and times, counts the intervals between two of them, takes parts out of
// them, and names days and months. A date is a day number and a time the seconds of its day, so
// either half can be reckoned with alone. An interval's code leads through intervalOf to a
// constant that holds its unit, its size and the functions for its part and its difference; adding
// needs only the unit and the size. Week reckoning also takes WeekRules, read from optional
// arguments or from the system's regional settings.
constexpr int kDaysPerWeek = 7, kMonthsPerYear = 12, kLastYear = 9999;

// ---- Weeks

constexpr int kUseSystem = 0, kSunday = 1, kSaturday = 7;
// The values follow on kUseSystem = 0, so that firstWeekArgument can check them as one range from
// 0 to 3.
enum FirstWeek { WithJanuary1 = 1, WithFourDays, FirstFullWeek };

// Callers that give only a first day leave firstWeek at its default. That is enough for dayOfWeek
// and weekBoundaries, which do not read it.
struct WeekRules {
  int firstDay = kSunday, firstWeek = WithJanuary1;
};

// Takes the first character for a digit without checking it, so the callers must deal with values
// outside their range. A setting that is missing or empty gives no value.
std::optional<int> regionalDigit(LocaleItem item) {
  const auto setting = GetLocaleInfo(LOCALE_USER_DEFAULT, item);
  if (!setting || setting->empty()) return {};
  return setting->front() - '0';
}

std::optional<int> firstDayArgument(FLCall& call, int index) {
  const auto day = FLWholeArgument(call, index, kSunday, kUseSystem, kSaturday);
  // An empty optional also differs from kUseSystem, so a bad argument leaves here as empty and the
  // caller reports it.
  if (day != kUseSystem) return day;
  const auto fromMonday = regionalDigit(LOCALE_IFIRSTDAYOFWEEK);
  if (!fromMonday || *fromMonday < 0 || *fromMonday >= kDaysPerWeek) return {};
  // Monday, 0, becomes 1 % 7 + 1 = 2, and Sunday, 6, becomes 7 % 7 + 1 = 1.
  return (*fromMonday + 1) % kDaysPerWeek + 1;  // from Monday = 0 to Sunday = 1
}

std::optional<int> firstWeekArgument(FLCall& call, int index) {
  const auto week = FLWholeArgument(call, index, WithJanuary1, kUseSystem, FirstFullWeek);
  if (week != kUseSystem) return week;
  const auto regional = regionalDigit(LOCALE_IFIRSTWEEKOFYEAR);
  if (!regional) return {};
  // The system numbers the rules in another order than FirstWeek: 0 is the week of 1 January, 1
  // the first full week, 2 the first with four days. Adding 1 would therefore swap two of them.
  // Other values count as the week of 1 January.
  return *regional == 1 ? FirstFullWeek : *regional == 2 ? WithFourDays : WithJanuary1;
}

// From 0 on the first day of the week to 6 on its last. The added 7 keeps the difference from
// going below 0: day 1 in a week that starts on day 2 gives (1 - 2 + 7) % 7 = 6.
int daysIntoWeek(int32_t day, int firstDay) {
  return (QMDayOfWeek(day) - firstDay + kDaysPerWeek) % kDaysPerWeek;
}

// The result may lie in the year before, or even before the first valid date, so it is a plain
// 64-bit number and not a day to convert back.
int64_t startOfWeek(int32_t day, int firstDay) {
  return int64_t(day) - daysIntoWeek(day, firstDay);
}

int64_t startOfFirstWeek(int year, WeekRules rules) {
  const int32_t newYear = QMDateToDayNumber(year, 1, 1);
  // How many days of the week that holds 1 January belong to the new year. If that day is a Friday
  // and weeks start on Sunday, these are 7 - 5 = 2. That is too few for the rule of four days, so
  // the first week starts a week later, on 3 January.
  const int daysInYear = kDaysPerWeek - daysIntoWeek(newYear, rules.firstDay);
  const int needed = rules.firstWeek == FirstFullWeek  ? kDaysPerWeek
                     : rules.firstWeek == WithFourDays ? 4
                                                       : 1;
  return startOfWeek(newYear, rules.firstDay) + (daysInYear < needed ? kDaysPerWeek : 0);
}

// Days before the first week lie in the last one of the year before. By the rule of four days, which
// calendars follow, the last days of a year may lie in the first week of the next.
int64_t weekOfYear(int32_t day, WeekRules rules) {
  const int year = QMDayNumberToDate(day).year;
  // Only this rule needs the test. A first full week cannot start before 1 January, and with
  // WithJanuary1 the last days of December keep their high number, although the same week starts
  // again as 1 in January.
  if (rules.firstWeek == WithFourDays && day >= startOfFirstWeek(year + 1, rules)) return 1;
  int64_t start = startOfFirstWeek(year, rules);
  // Under the rule of full weeks with Sunday first, 1 January 2021 comes before the start on 3
  // January. It is counted from 5 January 2020 instead: 362 / 7 + 1 = week 52.
  if (day < start) start = startOfFirstWeek(year - 1, rules);
  return (day - start) / kDaysPerWeek + 1;
}

// ---- Intervals

enum class Unit { Months, Days, Seconds };

// A function that takes a part out of a day, or out of a time of day, as the unit says.
using Part = int64_t(int32_t value, WeekRules);
using Difference = int64_t(int32_t from, int32_t to, WeekRules);

// The member is a template argument, so that each instance is a plain function that fits Part and
// can stand in the constants below.
template <auto member>
int64_t ofDate(int32_t day, WeekRules) {
  return QMDayNumberToDate(day).*member;
}

template <auto member>
int64_t ofTime(int32_t seconds, WeekRules) {
  return QMSecondsToTime(seconds).*member;
}

int64_t quarterOfYear(int32_t day, WeekRules) {
  return (QMDayNumberToDate(day).month - 1) / 3 + 1;
}

// The first of January is day 1, so 1 February is 31 + 1 = 32.
int64_t dayOfYear(int32_t day, WeekRules) {
  return int64_t(day) - QMDateToDayNumber(QMDayNumberToDate(day).year, 1, 1) + 1;
}

int64_t dayOfWeek(int32_t day, WeekRules rules) {
  return daysIntoWeek(day, rules.firstDay) + 1;
}

// 31 January and 1 February lie a month apart.
template <int kMonths>
int64_t monthBoundaries(int32_t from, int32_t to, WeekRules) {
  const CalendarDate a = QMDayNumberToDate(from), b = QMDayNumberToDate(to);
  // Each date is reduced to the number of its period before subtracting, so boundaries count and
  // not lengths. In quarters, 31 December to 1 January gives 4 * 1 + 0 - 3 = 1.
  return kMonthsPerYear / kMonths * (b.year - a.year) + (b.month - 1) / kMonths - (a.month - 1) / kMonths;
}

// Counts full runs of days and drops the rest towards 0, whatever weekday they start on. With runs
// of 7, both 6 and -6 days give 0.
template <int kDays>
int64_t wholeRuns(int32_t from, int32_t to, WeekRules) {
  return (int64_t(to) - from) / kDays;
}

// Counts how often a week starts between the dates, so Saturday to the next day is 1 if weeks
// start on Sunday. Both starts fall on the same weekday, which makes the division exact in either
// direction.
int64_t weekBoundaries(int32_t from, int32_t to, WeekRules rules) {
  return (startOfWeek(to, rules.firstDay) - startOfWeek(from, rules.firstDay)) / kDaysPerWeek;
}

// The unit decides which half of a value the interval works on, and so what `part` may be given.
// As `difference` is null for seconds, the unit must be looked at before it is called.
struct FLDateIntervalCode {
  std::string_view code;
  Unit unit;  // one of it adds `size` of these
  int size;
  Part* part;
  Difference* difference = nullptr;  // Only for dates. Times all count the boundaries between them.
};

// clang-format off
constexpr FLDateIntervalCode
    kYear      {"yyyy", Unit::Months,  12,   ofDate<&CalendarDate::year>,  monthBoundaries<12>},
    kQuarter   {"q",    Unit::Months,  3,    quarterOfYear,                monthBoundaries<3>},
    kMonth     {"m",    Unit::Months,  1,    ofDate<&CalendarDate::month>, monthBoundaries<1>},
    kDayOfYear {"y",    Unit::Days,    1,    dayOfYear,                    wholeRuns<1>},
    kDay       {"d",    Unit::Days,    1,    ofDate<&CalendarDate::day>,   wholeRuns<1>},
    kWeekday   {"w",    Unit::Days,    1,    dayOfWeek,                    wholeRuns<7>},
    kWeek      {"ww",   Unit::Days,    7,    weekOfYear,                   weekBoundaries},
    kHour      {"h",    Unit::Seconds, 3600, ofTime<&TimeOfDay::hour>},
    kMinute    {"n",    Unit::Seconds, 60,   ofTime<&TimeOfDay::minute>},
    kSecond    {"s",    Unit::Seconds, 1,    ofTime<&TimeOfDay::second>};
// clang-format on

const FLDateIntervalCode* intervalOf(const FLRunValue& code) {
  // The codes all differ, so the order of the search does not change what is found.
  for (auto* interval :
       {&kDay, &kMonth, &kYear, &kQuarter, &kDayOfYear, &kWeekday, &kWeek, &kHour, &kMinute, &kSecond})
    if (equalNames(code.text(), interval->code)) return interval;
  return nullptr;
}

// ---- Adding. False: the date left the years 1 to 9999.

// Small enough for 64 bits to hold as many hours in seconds.
int64_t wholePart(const FLRunValue& number) {
  constexpr double kMost = 1e15;
  // Fractions are cut towards 0, so -1.5 counts as -1. The limit does not change whether a date
  // stays in range: 1e15 of even the smallest unit leads far beyond the year 9999.
  return int64_t(std::fmax(-kMost, std::fmin(number.amount(), kMost)));
}

// A day that the new month lacks becomes its last.
bool addMonths(int32_t& day, int64_t months) {
  const CalendarDate date = QMDayNumberToDate(day);
  // Months counted from January of year 0. For 31 January 2023 plus one month this is 2023 * 12 +
  // 0 + 1 = 24277, which splits into year 2023 and month 1 from 0, February, where the day becomes
  // 28.
  const int64_t index = date.year * kMonthsPerYear + date.month - 1 + months;
  // An index below 12 would lie in year 0 or earlier. Turning it away here also means that the
  // division and remainder below have no negative numbers to deal with.
  if (index < kMonthsPerYear || index / kMonthsPerYear > kLastYear) return false;
  const int year = int(index / kMonthsPerYear), monthFrom0 = int(index % kMonthsPerYear);
  // QMDateToDayNumber counts months from 1, but QMDaysInMonth from 0.
  day = QMDateToDayNumber(year, monthFrom0 + 1, std::min<int>(date.day, QMDaysInMonth(year, monthFrom0)));
  return true;
}

// The sum is formed in 64 bits and checked before `days` is narrowed. On failure the day stays as
// it was.
bool addDays(int32_t& day, int64_t days) {
  if (!FLIsDateInRange(day + days)) return false;
  day += int32_t(days);
  return true;
}

// Without a date the time goes round the clock; without a time only whole days count.
bool addSeconds(DateTime& value, int64_t seconds) {
  int64_t days = seconds / kSecondsPerDay;
  if (value.seconds != kNoTime) {
    const int64_t sum = value.seconds + seconds;
    // The remainder of a negative sum is negative, hence the added day and the second remainder.
    // Two hours before 01:00 the sum is -3600, which gives 82800, or 23:00, and the next line
    // gives (-3600 - 82800) / 86400 = -1 day.
    value.seconds = int32_t((sum % kSecondsPerDay + kSecondsPerDay) % kSecondsPerDay);
    days = (sum - value.seconds) / kSecondsPerDay;
  }
  // If the day cannot move, the time has already changed, so a caller must discard the value when
  // this returns false.
  return value.day == kNoDate || addDays(value.day, days);
}

// Expects a count from wholePart, which keeps the product within 64 bits. A value without the half
// that the interval needs stays unchanged, and that is a success.
bool FLAddInterval(const FLDateIntervalCode& interval, int64_t count, DateTime& value) {
  const int64_t units = count * interval.size;
  if (interval.unit == Unit::Seconds) return addSeconds(value, units);
  if (value.day == kNoDate) return true;
  return interval.unit == Unit::Months ? addMonths(value.day, units) : addDays(value.day, units);
}

bool dateAdd(FLCall& call) {
  const FLDateIntervalCode* interval = intervalOf(call[0]);
  if (!interval) return call.ReportArgumentOutOfRange("DateAdd", 1);
  DateTime value = call[2].when();
  if (!FLAddInterval(*interval, wholePart(call[1]), value)) return call.Fail(error::yearOutOfRange);
  return call.Return(FLRunValue::DateTime(value));
}

// Month 13 is the next January, day 0 the last of the month before.
bool dateSerial(FLCall& call) {
  const int64_t year = wholePart(call[0]);
  // This check has to precede the narrowing to int.
  if (year < 1 || year > kLastYear) return call.Fail(error::yearOutOfRange);
  DateTime value{QMDateToDayNumber(int(year), 1, 1)};
  // Months go before days, and from the first of January no day is cut to a month's end. For 2024,
  // 3, 0 the date moves to 1 March and then back to 29 February.
  if (!FLAddInterval(kMonth, wholePart(call[1]) - 1, value) ||
      !FLAddInterval(kDay, wholePart(call[2]) - 1, value))
    return call.Fail(error::yearOutOfRange);
  return call.Return(FLRunValue::Date(value.day));
}

bool timeSerial(FLCall& call) {
  // Without a date the steps cannot fail, so their results are not looked at, and the time goes
  // round the clock: 25 hours and -30 minutes make 00:30.
  DateTime value{kNoDate, 0};
  FLAddInterval(kHour, wholePart(call[0]), value);
  FLAddInterval(kMinute, wholePart(call[1]), value);
  FLAddInterval(kSecond, wholePart(call[2]), value);
  return call.Return(FLRunValue::Time(value.seconds));
}

// ---- Differences and parts. What needs a null half is 0.

// A half that both lack is the same in both.
int64_t timeBoundaries(DateTime from, DateTime to, int size) {
  if ((from.day == kNoDate) != (to.day == kNoDate) || (from.seconds == kNoTime) != (to.seconds == kNoTime))
    return 0;
  // Each time is divided on its own, so that boundaries count: 10:59:59 to 11:00:00 is one hour.
  // Halves that both values lack cancel out. The sizes 3600, 60 and 1 all divide a day evenly.
  return (int64_t(to.day) - from.day) * (kSecondsPerDay / size) + to.seconds / size - from.seconds / size;
}

bool dateDiff(FLCall& call) {
  // The first day is checked even for intervals that make no use of it.
  const auto firstDay = firstDayArgument(call, 3);
  if (!firstDay) return call.ReportArgumentOutOfRange("DateDiff", 4);
  const FLDateIntervalCode* interval = intervalOf(call[0]);
  if (!interval) return call.ReportArgumentOutOfRange("DateDiff", 1);
  const DateTime from = call[1].when(), to = call[2].when();
  if (interval->unit == Unit::Seconds)
    return call.ReturnNumber(double(timeBoundaries(from, to, interval->size)));
  if (from.day == kNoDate || to.day == kNoDate) return call.ReturnNumber(0);
  return call.ReturnNumber(double(interval->difference(from.day, to.day, {*firstDay})));
}

bool returnPart(FLCall& call, const FLDateIntervalCode& interval, const FLRunValue& value, WeekRules rules) {
  // One comparison below serves both halves, so the two marks for null must be equal.
  static_assert(kNoDate == kNoTime);
  const int32_t half = interval.unit == Unit::Seconds ? value.seconds() : value.day();
  return call.ReturnNumber(half == kNoDate ? 0 : uint16_t(interval.part(half, rules)));
}

bool datePart(FLCall& call) {
  // Both are read before either is reported, and the later argument is reported first.
  const auto firstDay = firstDayArgument(call, 2), firstWeek = firstWeekArgument(call, 3);
  if (!firstWeek) return call.ReportArgumentOutOfRange("DatePart", 4);
  if (!firstDay) return call.ReportArgumentOutOfRange("DatePart", 3);
  const FLDateIntervalCode* interval = intervalOf(call[0]);
  if (!interval) return call.ReportArgumentOutOfRange("DatePart", 1);
  return returnPart(call, *interval, call[1], {*firstDay, *firstWeek});
}

// Gives the same number as DatePart with the code "w".
bool weekday(FLCall& call) {
  const auto firstDay = firstDayArgument(call, 1);
  if (!firstDay) return call.ReportArgumentOutOfRange("Weekday/DayOfWeek", 2);
  return returnPart(call, kWeekday, call[0], {*firstDay});
}

// ---- Names. The second argument asks for the short ones.

bool returnName(FLCall& call, LocaleItem longNames, LocaleItem shortNames, int index) {
  const bool abbreviate = call.count > 1 && call[1].boolean();
  // Relies on the system numbering the names of days and of months one after another, days from
  // Monday and months from January.
  const auto name =
      GetLocaleInfo(LOCALE_USER_DEFAULT, (abbreviate ? shortNames : longNames) + uint32_t(index));
  return name ? call.ReturnString(*name) : call.Fail(error::memoryFull);
}

bool weekdayName(FLCall& call) {
  const auto firstDay = firstDayArgument(call, 2), day = FLWholeNumber(call[0], 1, kDaysPerWeek);
  if (!firstDay) return call.ReportArgumentOutOfRange("WeekdayName", 3);
  if (!day) return call.ReportArgumentOutOfRange("WeekdayName", 1);
  // May run past one week, up to 12, which the remainder in the next line takes back. If weeks
  // start on Monday, day 1 gives 1 from Sunday and (1 + 6) % 7 = 0 from Monday. Sunday itself
  // gives 6.
  const int fromSunday = *firstDay - kSunday + *day - 1;
  const int fromMonday = (fromSunday + kDaysPerWeek - 1) % kDaysPerWeek;
  return returnName(call, LOCALE_SDAYNAME1, LOCALE_SABBREVDAYNAME1, fromMonday);
}

bool monthName(FLCall& call) {
  const auto month = FLWholeNumber(call[0], 1, kMonthsPerYear);
  if (!month) return call.Fail(error::monthOutOfRange);
  return returnName(call, LOCALE_SMONTHNAME1, LOCALE_SABBREVMONTHNAME1, *month - 1);
}

using Id = FLFunctionId;
using Type = FLValueType;

// Arguments in brackets may be missing, so the functions read them through a helper with a default
// or look at call.count first.
constexpr FLBuiltin kDatesFunctions[] = {
    FLPureFunction(Id::MonthName, "N [B]", Type::String, monthName, textLength::calendarName),
    FLPureFunction(Id::WeekdayName, "N [B] [N]", Type::String, weekdayName, textLength::calendarName),
    FLPureFunction(Id::DateAdd, "S N DT", Type::DateTime, dateAdd),
    FLPureFunction(Id::DateDiff, "S DT DT [N]", Type::Number, dateDiff),
    FLPureFunction(Id::DatePart, "S DT [N] [N]", Type::Number, datePart),
    FLPureFunction(Id::DateSerial, "N N N", Type::Date, dateSerial),
    FLPureFunction(Id::TimeSerial, "N N N", Type::Time, timeSerial),
    FLPureFunction(Id::DayOfWeek, "D [N]", Type::Number, weekday),
};

}  // namespace

std::span<const FLBuiltin> FLDateFunctions() {
  return kDatesFunctions;
}

}  // namespace vr
