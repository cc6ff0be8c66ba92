// Dates are day numbers, times of day seconds since midnight; -1 is none of either. 1899-12-30 is day
// 2415018. The Julian calendar holds up to 1582-10-04, the Gregorian one from 1582-10-15 on; no year 0 lies
// between -1 and 1.
#pragma once
#include <cstdint>

namespace vr {

struct SYSTEMTIME;

inline constexpr int32_t kNoDate = -1, kNoTime = -1, kSecondsPerDay = 86400;

struct CalendarDate {
  int16_t year = 0;
  uint16_t month = 0, day = 0;  // from 1
  bool operator==(const CalendarDate&) const = default;
};
struct TimeOfDay {
  uint16_t hour = 0, minute = 0, second = 0;
  bool operator==(const TimeOfDay&) const = default;
};
struct DateTime {
  int32_t day = kNoDate, seconds = kNoTime;
  bool operator==(const DateTime&) const = default;
};

CalendarDate QMGetLocalDate();
TimeOfDay QMGetLocalTimeOfDay();
int32_t QMGetToday();
int32_t QMGetNow();
DateTime dateTimeOf(const SYSTEMTIME&);

int32_t QMDateToDayNumber(int year, int month, int day);  // kNoDate for a date that does not exist
CalendarDate QMDayNumberToDate(int32_t day);
int32_t QMTimeToSeconds(int hour, int minute, int second);  // Answers kNoTime for a time that does not exist.
TimeOfDay QMSecondsToTime(int32_t seconds);
// The same four by other names, which nothing here uses.
inline int32_t DateToJulianDay(int year, int month, int day) {
  return QMDateToDayNumber(year, month, day);
}
inline CalendarDate JulianDayToDate(int32_t day) {
  return QMDayNumberToDate(day);
}
inline int32_t TimeToSeconds(int hour, int minute, int second) {
  return QMTimeToSeconds(hour, minute, second);
}
inline TimeOfDay SecondsToTime(int32_t seconds) {
  return QMSecondsToTime(seconds);
}
int QMGetHours(int32_t seconds);
int QMGetMinutes(int32_t seconds);   // since midnight
bool QMGetHalfDay(int32_t seconds);  // true from noon on
int QMDaysInMonth(int year, int monthFrom0);
bool QMIsLeapYear(int year);  // by the Gregorian rule
int QMDaysInYear(int year);
int QMDayOfWeek(int32_t day);  // 1: Sunday

DateTime QMNormalizeDateTime(DateTime);  // seconds outside the day move the date
void QMSplitDays(double days, int32_t& whole, int32_t& seconds);
double QMDateTimeToDays(DateTime);
DateTime QMAddDays(DateTime, double days);
DateTime QMSubtractDays(DateTime, double days);
double QMDateTimeDifference(DateTime a, DateTime b);
// Brings the seconds into one day, and answers how many whole days they had, without its sign: -90000 seconds
// become 82800, and had 1 day. Also: QMWrapSeconds.
int32_t QMNormalizeSeconds(int32_t& seconds);

// ---- Periods, by which records are grouped
enum class DatePeriod { Day, Week, TwoWeeks, HalfMonth, Month, Quarter, HalfYear, Year };
enum class TimePeriod { Second, Minute, Hour, HalfDay };

// Each week or pair of weeks begins on a Sunday, whose place in it is 1. The numbers of periods, here and
// below, only tell them apart and in which order they come.
void QMGetWeek(int32_t day, int32_t& week, int& dayOfWeek);
void QMGetTwoWeeks(int32_t day, int32_t& index, int& position);
int32_t QMGetHalfMonthIndex(int32_t day);
int32_t QMGetMonthIndex(int32_t day);
int32_t QMGetQuarterIndex(int32_t day);
int32_t QMGetHalfYearIndex(int32_t day);
// Comparing answers -1 or 1, and 0 if both values lie in one period.
int QMCompareDatesInPeriod(int32_t a, int32_t b, DatePeriod);  // Also called QMCompareDates.
int QMCompareTimesInPeriod(int32_t a, int32_t b, TimePeriod);  // Also called QMCompareTimes.
// Conditions 0 to 7 are the date periods; 8 to 11 the time periods of one day. Also: QMCompareDateTimes.
int QMCompareDateTimesByCondition(DateTime a, DateTime b, int condition);
void QMGetDatePeriod(int32_t day, DatePeriod, int32_t& first, int32_t& last);
void QMGetTimePeriod(int32_t seconds, TimePeriod, int32_t& first, int32_t& last);

// ---- Ranges that formulas name, such as LastFullMonth
struct NamedDateRange {
  const char* name;
  void (*range)(int32_t today, int32_t& first, int32_t& last);  // both included
};
inline constexpr int kFirstDateRange = 136, kDateRanges = 27;  // the operation codes of formulas
const NamedDateRange& namedDateRange(int operationCode);

}  // namespace vr
