/*
 * Converts known moments between DATE, file time, broken-down time and local time, and compares
 * them with values worked out by hand. Most cases are tables whose rows sit on borders: first and
 * last valid day, negative fractions, leap days and the hours when clocks change. Cases that
 * depend on a time zone set it for the whole process through Zone.
 */
#include "platform/system/time.h"

#include <cmath>

using namespace vr;

static SYSTEMTIME at(int year, int month, int day, int hour = 0, int minute = 0, int second = 0) {
  SYSTEMTIME t;
  t.wYear = uint16_t(year);
  t.wMonth = uint16_t(month);
  t.wDay = uint16_t(day);
  t.wHour = uint16_t(hour);
  t.wMinute = uint16_t(minute);
  t.wSecond = uint16_t(second);
  // Day 0 is a Thursday, 4 when Sunday is 0. The second modulo keeps days before it in range: -5
  // gives -1, then 6, a Saturday.
  t.wDayOfWeek = uint16_t(((dayNumber(year, month, day) + 4) % 7 + 7) % 7);
  return t;
}

TEST_CASE("a DATE counts days from 1899-12-30, its fraction always forwards") {
  struct {
    DATE date;
    SYSTEMTIME time;
  } cases[] = {
      {0, at(1899, 12, 30)},        {36526.5, at(2000, 1, 1, 12)},
      {-1.25, at(1899, 12, 29, 6)}, {-0.5, at(1899, 12, 30, 12)},
      {-657434, at(100, 1, 1)},     {2958465 + 86399 / 86400.0, at(9999, 12, 31, 23, 59, 59)},
      {60, at(1900, 2, 28)},  // 1900 had no 29 February
  };
  for (auto& c : cases) {
    CAPTURE(c.date);
    CHECK(systemTime(c.date) == c.time);
    // -0.5 and 0.5 both mean noon on the first day, and dateOf answers with the positive one. From
    // -1 downwards the sign stays: -1.25 is one day back and then 6 hours forwards.
    CHECK(std::abs(*dateOf(c.time) - std::abs(c.date) * (c.date < 0 && c.date > -1 ? 1
                                                         : c.date < 0              ? -1
                                                                                   : 1)) < 1e-9);
  }
  CHECK(systemTime(0.999999) == at(1899, 12, 31));  // rounded to the second
  // The first two lie one day outside of the limits in the table above.
  for (DATE bad : {-657435.0, 2958466.0, 1e300, DATE(NAN)}) CHECK_FALSE(systemTime(bad));
  CHECK_FALSE(dateOf(at(1900, 2, 29)));
  CHECK_FALSE(dateOf(at(99, 12, 31)));
}

TEST_CASE("file times count 100 ns from 1601") {
  CHECK(fileTime(at(1601, 1, 1)) == 0);
  CHECK(fileTime(at(1970, 1, 1)) == 116444736000000000);
  CHECK(systemTime(FILETIME(125911584000000000)) == at(2000, 1, 1));
  CHECK_FALSE(fileTime(at(2001, 2, 29)));
  CHECK_FALSE(systemTime(FILETIME(UINT64_MAX)));
  for (int64_t day = -1'000'000; day < 3'000'000; day += 997) {
    Day d = dayFromNumber(day);
    REQUIRE(dayNumber(d.year, d.month, d.day) == day);
  }
}

// Sets the zone while it lives and leaves UTC behind; without tzset the C library could go on with
// the old zone.
struct Zone {
  explicit Zone(const char* name) {
    setenv("TZ", name, 1);
    tzset();
  }
  ~Zone() {
    setenv("TZ", "UTC", 1);
    tzset();
  }
};

TEST_CASE("the time zone tells when clocks change") {
  struct {
    const char* name;
    int bias, daylight;
    // A date without a year is a rule: {0, 3, 0, 5, 2} means March, Sunday, the fifth or last
    // week, 2 o'clock, as M3.5.0 says.
    SYSTEMTIME toDaylight, toStandard;  // month, weekday, week, hour
  } cases[] = {
      {"CET-1CEST,M3.5.0,M10.5.0/3", -60, -60, {0, 3, 0, 5, 2}, {0, 10, 0, 5, 3}},
      {"EST5EDT,M3.2.0,M11.1.0", 300, -60, {0, 3, 0, 2, 2}, {0, 11, 0, 1, 2}},
      {"AEST-10AEDT,M10.1.0,M4.1.0/3", -600, -60, {0, 10, 0, 1, 2}, {0, 4, 0, 1, 3}},
      {"IST-5:30", -330, 0, {}, {}},
  };
  for (auto& c : cases) {
    CAPTURE(c.name);
    Zone zone(c.name);
    TimeZone found = localTimeZone();
    CHECK(found.bias == c.bias);
    CHECK(found.daylightBias == c.daylight);
    CHECK(found.daylightDate == c.toDaylight);
    CHECK(found.standardDate == c.toStandard);
    // The name ends before the first digit or minus: "CET" of "CET-1CEST".
    CHECK(found.standardName == std::string(c.name, strcspn(c.name, "-0123456789")));
  }
}

TEST_CASE("times become local, also when clocks change") {
  Zone zone("CET-1CEST,M3.5.0,M10.5.0/3");
  struct {
    SYSTEMTIME local, universal;
  } cases[] = {
      {at(2024, 1, 15, 12), at(2024, 1, 15, 11)},
      {at(2024, 7, 15, 12), at(2024, 7, 15, 10)},
      {at(2024, 10, 27, 2, 30), at(2024, 10, 27, 0, 30)},
      {at(2024, 10, 27, 2, 30), at(2024, 10, 27, 1, 30)},  // there twice
      {at(2024, 10, 27, 3), at(2024, 10, 27, 2)},
      {at(2024, 3, 31, 3, 30), at(2024, 3, 31, 1, 30)},
  };
  for (auto& c : cases) {
    CAPTURE(c.local.wMonth);
    CHECK(localTime(*fileTime(c.universal)) == c.local);
  }
}
