// Day numbers follow the astronomers' count. Their years begin in March, so that the leap day comes last, and
// 30.6001 days for each month give the lengths from March to January.
#include "mxlib/time/date.h"

#include <algorithm>

#include "mxlib/log/assertion.h"
#include "mxlib/time/time_zone.h"

namespace vr {
namespace {

constexpr double kDaysAYear = 365.25, kDaysAMonth = 30.6001;
constexpr int kReformYear = 1582;

int64_t dayNumberOf(int64_t year, int month, int day) {
  constexpr int64_t kFirstGregorianDate = 1582'10'15, kNumberBeforeYearZero = 1720994;
  if (year < 0) ++year;
  if (month <= 2) {
    --year;
    month += 12;
  }
  int64_t centuries = year / 100;
  bool isJulian = year * 10000 + month * 100 + day < kFirstGregorianDate;
  int64_t correction = isJulian ? 0 : 2 - centuries + centuries / 4;
  return int64_t(kDaysAYear * year) + int64_t(kDaysAMonth * (month + 1)) + day + correction +
         kNumberBeforeYearZero;
}

}  // namespace

STimeSpan::STimeSpan(int32_t days, int32_t hours, int32_t minutes, int32_t seconds, int32_t milliseconds)
    : milliseconds_(days * kDay + hours * kHour + minutes * kMinute + seconds * kSecond + milliseconds) {
  auto [least, most] = std::minmax({days, hours, minutes, seconds, milliseconds});
  SAssert(least >= 0 || most <= 0,
          "((nDays >= 0) && (nHours >= 0) && (nMinutes >= 0) && (nSeconds >= 0) && (nMilliseconds >= 0)) || "
          "((nDays <= 0) && (nHours <= 0) && (nMinutes <= 0) && (nSeconds <= 0) && (nMilliseconds <= 0))");
}

SDate::SDate(int year, int month, int day) {
  if (!SAssert(month > 0 && month < 13, "(nMonth > 0) && (nMonth < 13)")) return;
  int length = GetDaysInMonth(year, month);
  if (day == lastDayOfMonth) day = length;
  if (!SAssert(day > 0 && day <= length, "((nDay > 0) && (nDay <= cDaysInMonth)) || nDay==lastDayOfMonth"))
    return;
  *this = withNumber(dayNumberOf(year, month, day));
}

// A number that does not fit gives the invalid date.
SDate SDate::withNumber(int64_t number) {
  SDate date;
  if (number == int32_t(number)) date.dayNumber_ = int32_t(number);
  return date;
}

SDate SDate::Today(const STimeZone& zone) {
  return zone.ToLocal(SDateTime::Now()).GetDate();
}

bool SDate::IsLeapYear(int year) {
  return year % 4 == 0 && (year < kReformYear || year % 100 != 0 || year % 400 == 0);
}

int SDate::GetDaysInMonth(int year, int month) {
  constexpr int kLengths[] = {31, 28, 31, 30, 31, 30, 31, 31, 30, 31, 30, 31};
  if (month < 1 || month > 12) return 0;
  return kLengths[month - 1] + (month == 2 && IsLeapYear(year));
}

// Undoes dayNumberOf. The odd constants shift the count so that rounding down finds the right century, year
// and month.
SDate::Fields SDate::fields() const {
  constexpr int64_t kFirstGregorianDay = 2299161, kLastDayBeforeYearOne = 1721423;
  if (!SAssert(IsValid(), "IsValid()")) return {};
  int64_t julian = int64_t(dayNumber_) + 1;
  if (julian >= kFirstGregorianDay) {
    auto centuries = int64_t((julian - 1867216.25) / 36524.25);
    julian += 1 + centuries - centuries / 4;
  }
  int64_t days = julian + (julian > kLastDayBeforeYearOne ? 1524 : 1158);  // 366 less: no year 0
  auto years = int64_t((days - 122.1) / kDaysAYear);
  int64_t inYear = days - int64_t(kDaysAYear * years);
  int months = int(inYear / kDaysAMonth);
  int month = months <= 13 ? months - 1 : months - 13;
  return {.year = int(years - (month > 2 ? 4716 : 4715)),
          .month = month,
          .day = int(inYear - int64_t(kDaysAMonth * months))};
}

// Day 0 is a Tuesday. The first 7 is for the negative days before it.
int SDate::GetDayOfWeek() const {
  return SAssert(IsValid(), "IsValid()") ? (dayNumber_ % 7 + 7 + 2) % 7 : 0;
}

SDate SDate::operator+(STimeSpan span) const {
  if (!SAssert(IsValid(), "IsValid()")) return {};
  return withNumber(dayNumber_ + span.GetMilliseconds() / STimeSpan::kDay);
}

STimeSpan SDate::operator-(SDate other) const {
  if (!SAssert(IsValid() && other.IsValid(), "IsValid() && date.IsValid()")) return STimeSpan();
  return STimeSpan((int64_t(dayNumber_) - other.dayNumber_) * STimeSpan::kDay);
}

SString SDate::Format(const SString& picture) const {
  return SDateTime(*this, STimeOfDay::Midnight()).Format(picture, STimeZone::Universal());
}

}  // namespace vr
