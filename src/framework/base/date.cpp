// Day numbers are counted in years that begin on 1 March, so that the leap day is the last of its year. From
// year 1 on a day number is the Julian Day Number less 1. Before that, the leap years are -4, -8 and so on,
// which makes 1 January 4713 BC day 0.
#include "framework/base/date.h"

#include <algorithm>
#include <cmath>
#include <stdexcept>
#include <tuple>

#include "platform/base/numbers.h"
#include "platform/system/time.h"

namespace vr {
namespace {

constexpr int kFirstYear = -4713, kReformYear = 1582;
// The first Gregorian day is 15 October 1582. The last Julian one, 4 October, has the number just
// before it, 2299159.
constexpr int32_t kFirstDayOfYear1 = 1721423, kFirstGregorianDay = 2299160;
constexpr int32_t kLastDay = 5373483;  // 9999-12-31
constexpr int32_t kSecondsPerMinute = 60, kSecondsPerHour = 3600, kNoon = kSecondsPerDay / 2;
constexpr int kLastDayOfFirstHalfMonth = 15;

// A month outside 0 to 11 has length 0, so no day fits into it. QMDateToDayNumber relies on this
// to refuse months above 12.
int monthLength(int monthFrom0, bool leapYear) {
  constexpr int kLengths[] = {31, 28, 31, 30, 31, 30, 31, 31, 30, 31, 30, 31};
  if (monthFrom0 < 0 || monthFrom0 >= 12) return 0;
  return kLengths[monthFrom0] + (monthFrom0 == 1 && leapYear);
}

// Months count from March, 3, to February, 14. The days before each grow by 30.6.
int64_t daysBeforeMonth(int64_t month) {
  // Month 3 gives 122 and month 4 gives 153, so March has 31 days. The constants in dayNumberOf
  // and QMDayNumberToDate allow for the 122 at the start.
  return (month + 1) * 306001 / 10000;
}

// Checks nothing, so the date must exist. 1 January 2000 becomes month 13 of 1999: 730134 + 428 +
// 1 + 1720994 = 2451557, and the century step takes off 13, which leaves 2451544.
int32_t dayNumberOf(int year, int month, int day) {
  // Dates have no year 0. Moving -1 to 0 closes the gap, so that years can be multiplied.
  if (year < 0) ++year;
  if (month <= 2) {
    --year;
    month += 12;
  }
  // The division rounds toward zero. For years below 0 this is what puts the leap days into -4, -8
  // and so on.
  int32_t number = year * 1461 / 4 + int32_t(daysBeforeMonth(month)) + day + 1720994;
  // Compared after the shift to March years: January 1583 is month 13 of 1582 and counts as
  // Gregorian, January 1582 is month 13 of 1581 and does not.
  if (std::tuple(year, month, day) < std::tuple(kReformYear, 10, 15)) return number;
  int century = year / 100;
  // Takes out the leap days of century years, except each fourth: for century 19 it adds 2 - 19 +
  // 4 = -13.
  return number + 2 - century + century / 4;
}

// Month 0 is the December before the year, 13 the January after it.
int32_t firstOfMonth(int year, int month) {
  // The year before 1 is -1, as there is no year 0.
  if (month < 1) return dayNumberOf(year == 1 ? -1 : year - 1, month + 12, 1);
  if (month > 12) return dayNumberOf(year == -1 ? 1 : year + 1, month - 12, 1);
  return dayNumberOf(year, month, 1);
}

// Rounds down where plain division rounds toward zero: -1 by 7 gives -1, not 0. The divisor must
// be positive.
int64_t dividedDown(int64_t value, int64_t by) {
  return value / by - (value % by < 0);
}

// Brings the seconds into one day and carries whole days over: day 10 with -1 second becomes day 9
// with 86399.
DateTime normalized(int64_t day, int64_t seconds) {
  int64_t days = dividedDown(seconds, kSecondsPerDay);
  return {within32Bits(day + days), int32_t(seconds - days * kSecondsPerDay)};
}

// Runs of days that begin on a Sunday, as day -2 was one.
void runOf(int32_t day, int length, int32_t& index, int& position) {
  // In 64 bits, as the sum could overflow for the greatest day numbers. Day 2451544 gives 2451546,
  // which in weeks is index 350220 and position 7, a Saturday.
  int64_t fromSunday = int64_t(day) + 2;
  index = int32_t(dividedDown(fromSunday, length));
  position = int(fromSunday - int64_t(index) * length) + 1;
}

template <int kLength>
int32_t runIndex(int32_t day) {
  return int32_t(dividedDown(int64_t(day) + 2, kLength));
}
template <int kLength>
void runSpan(int32_t day, int32_t& first, int32_t& last) {
  // Turns the index back into a first day: 350220 * 7 - 2 = 2451538, so that week ends at 2451544.
  // With length 1 both ends are the day itself.
  int64_t sunday = int64_t(runIndex<kLength>(day)) * kLength - 2;
  first = within32Bits(sunday);
  last = within32Bits(sunday + kLength - 1);
}

// Runs of months that begin with the year.
template <int kMonths>
int32_t monthsIndex(int32_t day) {
  CalendarDate date = QMDayNumberToDate(day);
  // In quarters, May 2000 is 4 * 2000 + 4 / 3 = 8001.
  return 12 / kMonths * date.year + (date.month - 1) / kMonths;
}
template <int kMonths>
void monthsSpan(int32_t day, int32_t& first, int32_t& last) {
  CalendarDate date = QMDayNumberToDate(day);
  // Goes back to the first month of the run: in quarters, November gives 11 - 10 % 3 = 10. Its end
  // is then the day before month 13, which firstOfMonth takes as January.
  int month = date.month - (date.month - 1) % kMonths;
  first = firstOfMonth(date.year, month);
  last = firstOfMonth(date.year, month + kMonths) - 1;
}

void halfMonthSpan(int32_t day, int32_t& first, int32_t& last) {
  // Starts from the whole month and moves one end to the middle, so the second half ends on the
  // 28th to 31st, as the month does.
  monthsSpan<1>(day, first, last);
  CalendarDate date = QMDayNumberToDate(day);
  int32_t middle = dayNumberOf(date.year, date.month, kLastDayOfFirstHalfMonth);
  if (date.day > kLastDayOfFirstHalfMonth)
    first = middle + 1;
  else
    last = middle;
}

struct DatePeriodKind {
  int32_t (*index)(int32_t day);  // the same for all days of a period, and higher for later ones
  void (*span)(int32_t day, int32_t& first, int32_t& last);
};
// A row's place is the number of its DatePeriod. QMCompareDateTimesByCondition numbers its time
// conditions from the count of these rows, so another row would shift them.
constexpr DatePeriodKind kDatePeriods[] = {
    {[](int32_t day) { return day; }, runSpan<1>},
    {runIndex<7>, runSpan<7>},
    {runIndex<14>, runSpan<14>},
    {QMGetHalfMonthIndex, halfMonthSpan},
    {QMGetMonthIndex, monthsSpan<1>},
    {QMGetQuarterIndex, monthsSpan<3>},
    {QMGetHalfYearIndex, monthsSpan<6>},
    {monthsIndex<12>, monthsSpan<12>},
};
constexpr int32_t kTimePeriodSeconds[] = {1, kSecondsPerMinute, kSecondsPerHour, kNoon};

// Kinds come from stored reports, and may be any number.
template <class Row, size_t kCount>
const Row* rowOf(const Row (&rows)[kCount], auto kind) {
  // A negative kind becomes a huge size_t, so one comparison refuses both ends.
  return size_t(kind) < kCount ? &rows[size_t(kind)] : nullptr;
}

// Compares rather than subtracts, because a difference of two 32-bit numbers can overflow.
int order(int32_t a, int32_t b) {
  return (a > b) - (a < b);
}

// ---- The days at which named ranges begin and end

using Bound = int32_t (*)(int32_t today);

// Ignores its argument, so that a fixed end has the same type as the ones that move with today.
template <int32_t kDay>
int32_t fixedDay(int32_t) {
  return kDay;
}
template <int kDays>
int32_t fromToday(int32_t today) {
  return today + kDays;
}
// QMDayOfWeek counts Sunday as 1, so 0 means the Sunday on or before today, and -1 the Saturday
// before that.
template <int kDays>
int32_t fromSunday(int32_t today) {
  return today - (QMDayOfWeek(today) - 1) + kDays;
}
template <int kMonths>  // 0: this month, -1: the one before
int32_t monthStart(int32_t today) {
  CalendarDate date = QMDayNumberToDate(today);
  // In January, -1 asks for month 0, which firstOfMonth turns into December of the year before.
  return firstOfMonth(date.year, date.month + kMonths);
}
template <int kMonth>
int32_t firstOf(int32_t today) {
  return firstOfMonth(QMDayNumberToDate(today).year, kMonth);
}
template <Bound kBound>
int32_t dayBefore(int32_t today) {
  return kBound(today) - 1;
}
template <Bound kBound>
int32_t yearBefore(int32_t today) {
  CalendarDate date = QMDayNumberToDate(kBound(today));
  // The year before a leap year has no 29 February, so that day becomes the 28th.
  bool leapDay = date.month == 2 && date.day == 29;
  return dayNumberOf(date.year == 1 ? -1 : date.year - 1, date.month, date.day - leapDay);
}

template <Bound kFirst, Bound kLast>
void range(int32_t today, int32_t& first, int32_t& last) {
  first = kFirst(today);
  last = kLast(today);
}

// namedDateRange finds a row by its place, so the rows must keep the order of the operation codes.
// The aged ranges meet without overlap: on day 1000 they are 970 to 1000, 940 to 969, 910 to 939
// and 0 to 909.
constexpr NamedDateRange kNamedRanges[kDateRanges] = {
    {"WeekToDateFromSun", range<fromSunday<0>, fromToday<0>>},
    {"MonthToDate", range<monthStart<0>, fromToday<0>>},
    {"YearToDate", range<firstOf<1>, fromToday<0>>},
    {"Last7Days", range<fromToday<-6>, fromToday<0>>},
    {"Last4WeeksToSun", range<fromSunday<-27>, fromSunday<0>>},
    {"LastFullWeek", range<fromSunday<-7>, fromSunday<-1>>},
    {"LastFullMonth", range<monthStart<-1>, dayBefore<monthStart<0>>>},
    {"AllDatesToToday", range<fixedDay<0>, fromToday<0>>},
    {"AllDatesToYesterday", range<fixedDay<0>, fromToday<-1>>},
    {"AllDatesFromToday", range<fromToday<0>, fixedDay<kLastDay>>},
    {"AllDatesFromTomorrow", range<fromToday<1>, fixedDay<kLastDay>>},
    {"Aged0To30Days", range<fromToday<-30>, fromToday<0>>},
    {"Aged31To60Days", range<fromToday<-60>, fromToday<-31>>},
    {"Aged61To90Days", range<fromToday<-90>, fromToday<-61>>},
    {"Over90Days", range<fixedDay<0>, fromToday<-91>>},
    {"Next30Days", range<fromToday<0>, fromToday<30>>},
    {"Next31To60Days", range<fromToday<31>, fromToday<60>>},
    {"Next61To90Days", range<fromToday<61>, fromToday<90>>},
    {"Next91To365Days", range<fromToday<91>, fromToday<365>>},
    {"Calendar1stQtr", range<firstOf<1>, dayBefore<firstOf<4>>>},
    {"Calendar2ndQtr", range<firstOf<4>, dayBefore<firstOf<7>>>},
    {"Calendar3rdQtr", range<firstOf<7>, dayBefore<firstOf<10>>>},
    {"Calendar4thQtr", range<firstOf<10>, dayBefore<firstOf<13>>>},
    {"Calendar1stHalf", range<firstOf<1>, dayBefore<firstOf<7>>>},
    {"Calendar2ndHalf", range<firstOf<7>, dayBefore<firstOf<13>>>},
    {"LastYearMTD", range<yearBefore<monthStart<0>>, yearBefore<fromToday<0>>>},
    {"LastYearYTD", range<yearBefore<firstOf<1>>, yearBefore<fromToday<0>>>},
};

}  // namespace

// ---- The clock

CalendarDate QMGetLocalDate() {
  SYSTEMTIME clock = localNow();
  return {int16_t(clock.wYear), clock.wMonth, clock.wDay};
}

TimeOfDay QMGetLocalTimeOfDay() {
  SYSTEMTIME clock = localNow();
  return {clock.wHour, clock.wMinute, clock.wSecond};
}

// Day and seconds come from one reading of the clock. QMGetToday and QMGetNow read it separately,
// so midnight can fall between them.
DateTime dateTimeOf(const SYSTEMTIME& clock) {
  return {QMDateToDayNumber(clock.wYear, clock.wMonth, clock.wDay),
          QMTimeToSeconds(clock.wHour, clock.wMinute, clock.wSecond)};
}

int32_t QMGetToday() {
  CalendarDate date = QMGetLocalDate();
  return QMDateToDayNumber(date.year, date.month, date.day);
}

int32_t QMGetNow() {
  TimeOfDay time = QMGetLocalTimeOfDay();
  return QMTimeToSeconds(time.hour, time.minute, time.second);
}

// ---- Dates and times, and their numbers

bool QMIsLeapYear(int year) {
  return year % 400 == 0 || (year % 4 == 0 && year % 100 != 0);
}

int QMDaysInMonth(int year, int monthFrom0) {
  return monthLength(monthFrom0, QMIsLeapYear(year));
}

int QMDaysInYear(int year) {
  return QMIsLeapYear(year) ? 366 : 365;
}

int32_t QMDateToDayNumber(int year, int month, int day) {
  // Earlier years would lie before day 0, and later ones do not fit into the 16 bits that a
  // CalendarDate has for them.
  if (year < kFirstYear || year > INT16_MAX || month < 1) return kNoDate;
  // Before the reform every fourth year is a leap year: 29 February 1500 is a date, 29 February
  // 1700 is not.
  bool leapYear = year >= kReformYear ? QMIsLeapYear(year) : year % 4 == 0;
  if (day < 1 || day > monthLength(month - 1, leapYear)) return kNoDate;
  return dayNumberOf(year, month, day);
}

// In whole numbers: a century has 146097 / 4 days, a year 7305 / 20 or 1461 / 4, and a month 306001 / 10000.
// The other constants move a count to where its centuries or years begin.
CalendarDate QMDayNumberToDate(int32_t day) {
  // Day 2451544 is 2451545 here. The century step makes it 2451558, and adding 1524 gives 2453082.
  // That holds 6715 years and 429 days, hence month 13 and day 429 - 428 = 1: 1 January 2000.
  int64_t julian = int64_t(day) + 1;
  if (day >= kFirstGregorianDay) {  // with the leap days that the centuries left out
    int64_t centuries = (4 * julian - 7468865) / 146097;
    julian += 1 + centuries - centuries / 4;
  }
  if (day < kFirstDayOfYear1) julian -= 366;  // over the year 0
  int64_t days = julian + 1524;
  int64_t years = dividedDown(20 * days - 2442, 7305);
  days -= dividedDown(years * 1461, 4);
  int64_t month = days * 10000 / 306001 - 1;
  // Months 13 and 14 are January and February, which belong to the next calendar year.
  bool nextYear = month > 12;
  return {int16_t(years - 4716 + nextYear), uint16_t(nextYear ? month - 12 : month),
          uint16_t(days - daysBeforeMonth(month))};
}

int QMDayOfWeek(int32_t day) {
  int32_t week = 0;
  int dayOfWeek = 0;
  QMGetWeek(day, week, dayOfWeek);
  return dayOfWeek;
}

int32_t QMTimeToSeconds(int hour, int minute, int second) {
  // As unsigned numbers, negative parts exceed the limits too. Hour 24 and second 60 are refused
  // as well.
  if (unsigned(hour) > 23 || unsigned(minute) > 59 || unsigned(second) > 59) return kNoTime;
  return hour * kSecondsPerHour + minute * kSecondsPerMinute + second;
}

TimeOfDay QMSecondsToTime(int32_t seconds) {
  // The hour is not cut at 24, so the seconds should be those of one day: 90000 would give hour
  // 25.
  return {uint16_t(QMGetHours(seconds)), uint16_t(QMGetMinutes(seconds) % 60), uint16_t(seconds % 60)};
}

int QMGetHours(int32_t seconds) {
  return seconds / kSecondsPerHour;
}

int QMGetMinutes(int32_t seconds) {
  return seconds / kSecondsPerMinute;
}

bool QMGetHalfDay(int32_t seconds) {
  return seconds >= kNoon;
}

// ---- Arithmetic

DateTime QMNormalizeDateTime(DateTime value) {
  return normalized(value.day, value.seconds);
}

void QMSplitDays(double days, int32_t& whole, int32_t& seconds) {
  // Few times of day are exact as a fraction: without the millisecond, half of them would lose a second.
  constexpr double kMillisecond = 0.001 / kSecondsPerDay, kMostDays = INT32_MAX;
  // NaN counts as 0, and the limits keep the cast to 32 bits defined. The millisecond takes the
  // sign of the days, so negative values also move away from 0.
  days = std::isnan(days) ? 0 : std::clamp(days + std::copysign(kMillisecond, days), -kMostDays, kMostDays);
  whole = int32_t(days);
  // Both parts carry the sign: -1.5 days are -1 and -43200 seconds.
  seconds = int32_t((days - whole) * kSecondsPerDay);
}

double QMDateTimeToDays(DateTime value) {
  return value.day + value.seconds * (1.0 / kSecondsPerDay);
}

DateTime QMAddDays(DateTime value, double days) {
  int32_t whole = 0, seconds = 0;
  QMSplitDays(days, whole, seconds);
  // Day 10 at 18:00 plus 0.5 has 64800 + 43200 = 108000 seconds, which becomes day 11 at 06:00.
  // Negative seconds borrow a day in the same way.
  return normalized(int64_t(value.day) + whole, int64_t(value.seconds) + seconds);
}

DateTime QMSubtractDays(DateTime value, double days) {
  return QMAddDays(value, -days);
}

double QMDateTimeDifference(DateTime a, DateTime b) {
  return QMDateTimeToDays(a) - QMDateTimeToDays(b);
}

int32_t QMNormalizeSeconds(int32_t& seconds) {
  // Counted first, as the next step overwrites the seconds: 90000 becomes 3600, and the answer is
  // 1.
  int32_t days = std::abs(seconds / kSecondsPerDay);
  seconds = normalized(0, seconds).seconds;
  return days;
}

// ---- Periods

void QMGetWeek(int32_t day, int32_t& week, int& dayOfWeek) {
  runOf(day, 7, week, dayOfWeek);
}

void QMGetTwoWeeks(int32_t day, int32_t& index, int& position) {
  runOf(day, 14, index, position);
}

int32_t QMGetHalfMonthIndex(int32_t day) {
  CalendarDate date = QMDayNumberToDate(day);
  // Each year has 24 halves: 20 May 2000 gives 2 * (24000 + 4) + 1 = 48009.
  return 2 * (12 * date.year + date.month - 1) + (date.day > kLastDayOfFirstHalfMonth);
}

int32_t QMGetMonthIndex(int32_t day) {
  return monthsIndex<1>(day);
}

int32_t QMGetQuarterIndex(int32_t day) {
  return monthsIndex<3>(day);
}

int32_t QMGetHalfYearIndex(int32_t day) {
  return monthsIndex<6>(day);
}

int QMCompareDatesInPeriod(int32_t a, int32_t b, DatePeriod period) {
  const DatePeriodKind* kind = rowOf(kDatePeriods, period);
  // Two days of one period have the same index and so compare as equal. A period that is not in
  // the table makes all days equal.
  return kind && a != b ? order(kind->index(a), kind->index(b)) : 0;
}

int QMCompareTimesInPeriod(int32_t a, int32_t b, TimePeriod period) {
  const int32_t* length = rowOf(kTimePeriodSeconds, period);
  // In hours, 09:10 and 09:50 are both 9 and so equal.
  return length ? order(a / *length, b / *length) : 0;
}

int QMCompareDateTimesByCondition(DateTime a, DateTime b, int condition) {
  // Conditions 0 to 7 are the date periods; 8 to 11 are second, minute, hour and half day.
  constexpr int kFirstTimeCondition = std::size(kDatePeriods);
  if (condition < kFirstTimeCondition) return QMCompareDatesInPeriod(a.day, b.day, DatePeriod(condition));
  auto period = TimePeriod(condition - kFirstTimeCondition);
  if (!rowOf(kTimePeriodSeconds, period)) return 0;
  // The day decides first, so the same hour on two days is not equal.
  return a.day != b.day ? order(a.day, b.day) : QMCompareTimesInPeriod(a.seconds, b.seconds, period);
}

void QMGetDatePeriod(int32_t day, DatePeriod period, int32_t& first, int32_t& last) {
  // Both ends stay kNoDate when the period is unknown.
  first = last = kNoDate;
  if (const DatePeriodKind* kind = rowOf(kDatePeriods, period)) kind->span(day, first, last);
}

void QMGetTimePeriod(int32_t seconds, TimePeriod period, int32_t& first, int32_t& last) {
  const int32_t* known = rowOf(kTimePeriodSeconds, period);
  // An unknown period counts as one second, so both ends are the time itself. In hours, 33000
  // gives 32400 to 35999.
  int32_t length = known ? *known : 1;
  first = seconds - seconds % length;
  last = within32Bits(int64_t(first) + length - 1);
}

const NamedDateRange& namedDateRange(int operationCode) {
  // A code below the first becomes negative here, which rowOf refuses like one past the end.
  const NamedDateRange* named = rowOf(kNamedRanges, operationCode - kFirstDateRange);
  if (!named) throw std::out_of_range("no date range has this code");
  return *named;
}

}  // namespace vr
