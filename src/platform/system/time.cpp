#include "platform/system/time.h"

#include <cmath>
#include <ctime>

namespace vr {
namespace {

constexpr int64_t kTicks = 10'000'000;                   // a second
constexpr int64_t kUnixStart = 11'644'473'600 * kTicks;  // 1970-01-01
constexpr int64_t kSecondsADay = 86400;
constexpr int64_t kDateStart = -25569;  // 1899-12-30 as a day number
constexpr int64_t kLastDate = 2958465;  // 9999-12-31 as a DATE
constexpr int64_t kFirstDate = -657434;

struct Seconds {  // since 1970, and the rest
  int64_t seconds;
  int64_t ticks;
};
Seconds secondsOf(FILETIME t) {
  int64_t ticks = int64_t(t) - kUnixStart, rest = ticks % kTicks;
  if (rest < 0) rest += kTicks;
  return {(ticks - rest) / kTicks, rest};
}

SYSTEMTIME fields(int64_t seconds, int milliseconds) {
  int64_t day = (seconds - ((seconds % kSecondsADay) + kSecondsADay) % kSecondsADay) / kSecondsADay;
  int64_t second = seconds - day * kSecondsADay;
  Day d = dayFromNumber(day);
  return {uint16_t(d.year),      uint16_t(d.month),       uint16_t(((day + 4) % 7 + 7) % 7),
          uint16_t(d.day),       uint16_t(second / 3600), uint16_t(second / 60 % 60),
          uint16_t(second % 60), uint16_t(milliseconds)};
}

bool possible(const SYSTEMTIME& t) {
  return t.wMonth >= 1 && t.wMonth <= 12 && t.wDay >= 1 && t.wDay <= daysInMonth(t.wYear, t.wMonth) &&
         t.wHour < 24 && t.wMinute < 60 && t.wSecond < 60 && t.wMilliseconds < 1000;
}

tm localFields(time_t t) {
  tm local = {};
  localtime_r(&t, &local);
  return local;
}

struct Change {
  SYSTEMTIME local;  // as the clock showed until then
  bool toDaylight;
  long offset;
};

std::vector<Change> changesIn(int year) {
  std::vector<Change> changes;
  time_t end = dayNumber(year + 1, 1, 1) * kSecondsADay, at = dayNumber(year, 1, 1) * kSecondsADay;
  for (tm before = localFields(at); at < end;) {
    time_t next = at + kSecondsADay;
    tm after = localFields(next);
    if (after.tm_gmtoff != before.tm_gmtoff) {
      time_t low = at, high = next;  // the first moment with the new offset
      while (high - low > 1) {
        time_t middle = low + (high - low) / 2;
        (localFields(middle).tm_gmtoff == before.tm_gmtoff ? low : high) = middle;
      }
      changes.push_back({fields(high + before.tm_gmtoff, 0), after.tm_isdst > 0, after.tm_gmtoff});
    }
    at = next;
    before = after;
  }
  return changes;
}

// The month, week and weekday on which clocks change in all years; else the date in the first of them. Some
// change on a Sunday from the 2nd to the 8th, which is no week.
SYSTEMTIME ruleFor(bool toDaylight, int year) {
  constexpr int kYears = 8;  // enough for a weekday to reach both ends of its week
  SYSTEMTIME first;
  bool sameWeek = true, alwaysLast = true;
  const auto weekOf = [](const SYSTEMTIME& date) {
    return (date.wDay - 1) / 7 + 1;
  };
  for (int y = year; y < year + kYears; ++y) {
    for (const Change& change : changesIn(y)) {
      const SYSTEMTIME& date = change.local;
      if (change.toDaylight != toDaylight) continue;
      if (!first.wMonth) first = date;
      if (date.wMonth != first.wMonth || date.wDayOfWeek != first.wDayOfWeek) return first;
      sameWeek = sameWeek && weekOf(date) == weekOf(first);
      alwaysLast = alwaysLast && date.wDay + 7 > daysInMonth(date.wYear, date.wMonth);
    }
  }
  if (!first.wMonth || (!sameWeek && !alwaysLast)) return first;
  first.wDay = uint16_t(sameWeek ? weekOf(first) : 5);
  first.wYear = 0;
  return first;
}

}  // namespace

// Counts years from March, so that the leap day is a year's last day. 400 years have 146097 days, and 719468
// lie between 1 March of the year 0 and 1970. From March on, any five months in a row have 153 days.
int64_t dayNumber(int year, int month, int day) {
  int64_t months = int64_t(year) * 12 + month - 3, y = months >= 0 ? months / 12 : (months - 11) / 12,
          m = months - y * 12;
  int64_t era = (y >= 0 ? y : y - 399) / 400, inEra = y - era * 400;
  return era * 146097 + inEra * 365 + inEra / 4 - inEra / 100 + (153 * m + 2) / 5 + day - 1 - 719468;
}

Day dayFromNumber(int64_t number) {
  int64_t days = number + 719468, era = (days >= 0 ? days : days - 146096) / 146097,
          inEra = days - era * 146097;
  int64_t year = (inEra - inEra / 1460 + inEra / 36524 - inEra / 146096) / 365;
  int64_t inYear = inEra - (365 * year + year / 4 - year / 100), month = (5 * inYear + 2) / 153;
  int64_t january = month >= 10;
  return {int(era * 400 + year + january), int(month < 10 ? month + 3 : month - 9),
          int(inYear - (153 * month + 2) / 5 + 1)};
}

int daysInMonth(int year, int month) {
  return int(dayNumber(year, month + 1, 1) - dayNumber(year, month, 1));
}

FILETIME fileTime(const timespec& t) {
  return FILETIME(kUnixStart + int64_t(t.tv_sec) * kTicks + t.tv_nsec / 100);
}

FILETIME now() {
  timespec t;
  clock_gettime(CLOCK_REALTIME, &t);
  return fileTime(t);
}

SYSTEMTIME localNow() {
  return localTime(now()).value_or(SYSTEMTIME{});
}

uint32_t GetTickCount() {
  timespec t;
  clock_gettime(CLOCK_MONOTONIC, &t);
  return uint32_t(t.tv_sec * 1000 + t.tv_nsec / 1'000'000);
}

std::optional<SYSTEMTIME> systemTime(FILETIME t) {
  if (t > uint64_t(INT64_MAX)) return {};
  auto [seconds, ticks] = secondsOf(t);
  return fields(seconds, int(ticks / 10'000));
}

std::optional<FILETIME> fileTime(const SYSTEMTIME& t) {
  if (!possible(t) || t.wYear < 1601 || t.wYear > 30827) return {};  // 63 bits hold no more
  int64_t seconds =
      dayNumber(t.wYear, t.wMonth, t.wDay) * kSecondsADay + t.wHour * 3600 + t.wMinute * 60 + t.wSecond;
  return FILETIME(kUnixStart + seconds * kTicks + t.wMilliseconds * 10'000);
}

std::optional<SYSTEMTIME> localTime(FILETIME t) {
  if (t > uint64_t(INT64_MAX)) return {};
  auto [seconds, ticks] = secondsOf(t);
  return fields(seconds + localFields(seconds).tm_gmtoff, int(ticks / 10'000));
}

std::optional<SYSTEMTIME> systemTime(DATE date) {
  if (!(date > kFirstDate - 1.0 && date < kLastDate + 1.0)) return {};  // also not a number
  double whole = std::trunc(date);
  int64_t day = int64_t(whole), second = std::llround(std::fabs(date - whole) * kSecondsADay);
  if (second == kSecondsADay) {
    ++day;
    second = 0;
  }
  if (day > kLastDate || day < kFirstDate) return {};
  return fields((day + kDateStart) * kSecondsADay + second, 0);
}

std::optional<DATE> dateOf(const SYSTEMTIME& t) {
  if (!possible(t) || t.wYear < 100 || t.wYear > 9999) return {};
  int64_t day = dayNumber(t.wYear, t.wMonth, t.wDay) - kDateStart;
  double part = (t.wHour * 3600 + t.wMinute * 60 + t.wSecond) / double(kSecondsADay);
  return day < 0 ? day - part : day + part;
}

TimeZone localTimeZone() {
  time_t present = time(nullptr);
  tm today = localFields(present);
  int year = today.tm_year + 1900;
  TimeZone zone;
  zone.daylightDate = ruleFor(true, year);
  if (zone.daylightDate.wMonth) zone.standardDate = ruleFor(false, year);
  if (!zone.standardDate.wMonth) zone.daylightDate = {};
  // A day in each half of the year, so that each name and offset is seen once.
  for (int month : {1, 7}) {
    tm at = localFields(dayNumber(year, month, 1) * kSecondsADay);
    if (!zone.daylightDate.wMonth) at = today;
    (at.tm_isdst > 0 ? zone.daylightName : zone.standardName) = at.tm_zone;
    if (at.tm_isdst <= 0) zone.bias = int32_t(-at.tm_gmtoff / 60);
  }
  if (zone.standardName.empty()) {
    zone.standardName = zone.daylightName;
    zone.bias = int32_t(-today.tm_gmtoff / 60);
  }
  if (zone.daylightName.empty()) zone.daylightName = zone.standardName;
  for (auto& change : changesIn(year))
    if (change.toDaylight) zone.daylightBias = int32_t(-change.offset / 60) - zone.bias;
  return zone;
}

}  // namespace vr
