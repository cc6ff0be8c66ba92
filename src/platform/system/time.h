// Points in time as the system stores them, and the local clock.
#pragma once
#include <cstdint>
#include <optional>
#include <string>

#include "platform/com/basics.h"

struct timespec;

namespace vr {

using FILETIME = uint64_t;  // 100 ns since 1601-01-01 UTC
struct SYSTEMTIME {
  uint16_t wYear = 0, wMonth = 0, wDayOfWeek = 0, wDay = 0;  // 0: Sunday
  uint16_t wHour = 0, wMinute = 0, wSecond = 0, wMilliseconds = 0;
  bool operator==(const SYSTEMTIME&) const = default;
};

FILETIME now();
FILETIME fileTime(const timespec&);
SYSTEMTIME localNow();
uint32_t GetTickCount();  // milliseconds; starts again from 0 after 49.7 days

// Nothing for dates that the other form cannot hold, such as 30 February.
std::optional<SYSTEMTIME> systemTime(FILETIME);  // UTC
std::optional<FILETIME> fileTime(const SYSTEMTIME&);
std::optional<SYSTEMTIME> localTime(FILETIME);

// A DATE counts days from 1899-12-30, from year 100 to 9999. The time of day is its fraction, also before
// that day: -1.25 is 06:00 on the 29th. Times are whole seconds.
std::optional<SYSTEMTIME> systemTime(DATE);
std::optional<DATE> dateOf(const SYSTEMTIME&);

int64_t dayNumber(int year, int month, int day);  // days since 1970-01-01; the day may lie outside the month
struct Day {
  int year, month, day;
};
Day dayFromNumber(int64_t);
int daysInMonth(int year, int month);

// Universal time is local time plus the bias (minutes), plus one of the other two. The dates tell when each
// begins: wDay is the week (5: the last) and wDayOfWeek the day, or with wYear the date itself. Without
// summer time wMonth is 0.
struct TimeZone {
  int32_t bias = 0, standardBias = 0, daylightBias = 0;
  std::string standardName, daylightName;
  SYSTEMTIME standardDate, daylightDate;
};
TimeZone localTimeZone();

}  // namespace vr
