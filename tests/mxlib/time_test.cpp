#include <sstream>

#include "mxlib/time/conversions.h"
#include "support/region.h"
#include "test_machine.h"

using namespace vr;

static const char kCentralEurope[] = "CET,-60,CEST;3,5,0/2:00,10,5,0/3:00";

static SDateTime universal(int year, int month, int day, int hour = 0, int minute = 0, int second = 0) {
  return {SDate(year, month, day), STimeOfDay(hour, minute, second, 0, STimeZone::Universal())};
}

TEST_CASE("day numbers and weekdays agree with Python's") {
  std::istringstream days(outputOf({"/usr/bin/python3", "-c", R"(
from datetime import date
for n in [*range(date(1582, 10, 15).toordinal(), date.max.toordinal(), 97),
          *range(date(1899, 1, 1).toordinal(), date(2101, 1, 1).toordinal())]:
    d = date.fromordinal(n)
    print(n, d.year, d.month, d.day, d.isoweekday() % 7))"}));
  constexpr int kNumberOfOrdinalZero = 1721424;
  int count = 0, wrong = 0;
  for (int ordinal, year, month, day, weekday; days >> ordinal >> year >> month >> day >> weekday; ++count) {
    SDate date(year, month, day);
    wrong += date.GetDayNumber() != ordinal + kNumberOfOrdinalZero || date.GetDayOfWeek() != weekday ||
             date.GetYear() != year || date.GetMonth() != month || date.GetDay() != day;
  }
  CHECK(count > 100'000);
  CHECK(wrong == 0);
}

TEST_CASE("the changes to daylight time agree with Python's zoneinfo") {
  const int present = localNow().wYear;
  struct {
    const char *name, *description;
    int firstYear, lastYear;
  } zones[] = {{"America/New_York", "EST,300,EDT", 1987, 2006},
               {"America/Los_Angeles", "PST,480,PDT;3,2,0,11,1,0", 2007, 2024},
               {"Europe/Berlin", kCentralEurope, 1996, 2024},
               {"Australia/Sydney", "AEST,-600,AEDT;10,1,0/2:00,4,1,0/3:00", 2008, 2024},
               {"Australia/Lord_Howe", "+1030,-630,+11,-30;10,1,0,4,1,0", 2008, 2024},
               {"Europe/Berlin", "", 1996, 2024},  // as the machine's zone
               {"Australia/Sydney", "", 2008, 2024},
               {"America/Santiago", "", present, present}};  // The days are in no week that all years share.
  // The script prints the last second before each change and the first one after it.
  const char* script = R"(
import sys
from datetime import datetime
from zoneinfo import ZoneInfo
zone = ZoneInfo(sys.argv[1])
at = lambda t: datetime.fromtimestamp(t, zone)
first, end = (int(datetime(int(year) + n, 1, 1).timestamp()) for n, year in enumerate(sys.argv[2:]))
for day in range(first, end, 86400):
    if at(day).utcoffset() != at(day + 86400).utcoffset():
        change = next(t for t in range(day, day + 86401, 1800) if at(t).utcoffset() != at(day).utcoffset())
        for t in (change - 1, change):
            print(t, at(t).strftime("%Y-%m-%dT%H:%M:%S %Z"), int(at(t).replace(fold=0).timestamp())))";
  for (auto& z : zones) {
    CAPTURE(std::string(z.name));
    setenv("TZ", z.name, 1);
    tzset();
    STimeZone zone(z.description);
    setenv("TZ", "UTC", 1);
    tzset();
    std::istringstream lines(outputOf(
        {"/usr/bin/python3", "-c", script, z.name, std::to_string(z.firstYear), std::to_string(z.lastYear)}));
    int count = 0;
    std::string clock, name;
    for (time_t seconds, firstReading; lines >> seconds >> clock >> name >> firstReading; ++count) {
      SDateTime moment = SDateTimeFromTimeT(seconds, zone);
      CHECK(moment.Format("yyyy-MM-ddTHH:mm:ss", zone) == clock);
      CHECK(zone.GetName(moment) == name);
      tm local = SDateTimeToTm(moment, zone);
      CHECK(SDateTimeToTimeT(SDateTimeFromTm(&local, zone), zone) == firstReading);
    }
    CHECK(count == 4 * (z.lastYear - z.firstYear + 1));
  }
}

TEST_CASE("the calendar is Julian before its reform, and has no year 0") {
  struct {
    SDate date;
    int days;
    const char* result;
  } cases[] = {{SDate(1582, 10, 4), 1, "1582-10-15"},
               {SDate(1500, 2, SDate::lastDayOfMonth), 0, "1500-02-29"},
               {SDate(1900, 2, SDate::lastDayOfMonth), 0, "1900-02-28"},
               {SDate(2000, 3, 1), -1, "2000-02-29"},
               {SDate(1, 1, 1), -1, "-1-12-31"},
               {SDate(-44, 3, 1), 14, "-44-03-15"}};
  for (auto& c : cases) CHECK((c.date + STimeSpan(c.days, 0, 0, 0, 0)).Format("yyyy-MM-dd") == c.result);
}

TEST_CASE("spans move times across midnight") {
  const STimeZone& utc = STimeZone::Universal();
  SDateTime midnight = universal(2000, 1, 1);
  CHECK((midnight + STimeSpan(-1)).Format("yyyy-M-d H:m:s.SS", utc) == "1999-12-31 23:59:59.999");
  CHECK(universal(2000, 2, 27, 23) + STimeSpan(2, 2, 0, 0, 0) == universal(2000, 3, 1, 1));
  CHECK(universal(2000, 3, 1, 1) - universal(2000, 2, 27, 23) == STimeSpan(0, 50, 0, 0, 0));
  CHECK(midnight < midnight + STimeSpan(1));

  STimeZone india("IST,-330");
  STimeOfDay early(2, 15, 0, 0, india);
  CHECK(early.Format("H:mm", utc) == "20:45");
  CHECK((early - STimeSpan(3, 3, 0, 0, 0)).GetHour(india) == 23);
  // At any time of the year one of these zones has daylight time.
  for (STimeZone zone : {STimeZone("N,0,D;3,1,0,11,1,0"), STimeZone("S,0,D;10,1,0,4,1,0")})
    CHECK(STimeOfDay(14, 0, 0, 0, zone).Format("H", zone) == "14");
}

TEST_CASE("pictures write local time") {
  struct {
    const char *picture, *text;
  } cases[] = {{"M'/'d'/'yy'   'h':'mm':'sstt'    '", "3/7/01   2:05:09PM    "},
               {"dd ddd dddd MM MMM MMMM", "07 Wed Wednesday 03 Mar March"},
               {"y yyy hh H m s S SSSS t", "1 2001 02 14 5 9 0 000 P"},
               {"\"it's\" ä 'day", "it's ä day"}};
  STimeZone eastern(300, true);
  SDateTime moment = universal(2001, 3, 7, 19, 5, 9);
  for (auto& c : cases) CHECK(moment.Format(c.picture, eastern) == c.text);
  CHECK(universal(2001, 7, 1, 16).Format("h tt", eastern) == "0 PM");
  CHECK(SDateTime().Format("d.M. 'at' H", eastern) == ".. at ");
  CHECK_FALSE(moment.Format("g", eastern).isEmpty());
  UserRegion german("de_DE");
  CHECK(moment.Format("dddd, d. MMMM", eastern) == "Mittwoch, 7. März");
}

TEST_CASE("automation dates and records show the local time of a zone") {
  struct {
    DATE date;
    const char* local;
  } cases[] = {{0, "1899-12-30 00:00"},
               {36526.5, "2000-01-01 12:00"},
               {36708.25, "2000-07-01 06:00"},
               {-1.25, "1899-12-29 06:00"},
               {-657434, "100-01-01 00:00"}};
  STimeZone zone(kCentralEurope);
  for (auto& c : cases) {
    SDateTime moment = SDateTimeFromOleDate(c.date, zone);
    CHECK(moment.Format("yyyy-MM-dd HH:mm", zone) == c.local);
    CHECK(SDateTimeToOleDate(moment, zone) == c.date);
  }
  CHECK(SDateTimeFromOleDate(-0.5, zone) == universal(1899, 12, 30, 11));
  for (DATE outside : {-657435.0, 2958466.0}) CHECK_FALSE(SDateTimeFromOleDate(outside, zone).IsValid());

  SDateTime moment = universal(2000, 6, 30, 23) + STimeSpan(250);
  SYSTEMTIME record = SDateTimeToSystemTime(moment, zone);
  CHECK(record == SYSTEMTIME{2000, 7, 6, 1, 1, 0, 0, 250});
  CHECK(SDateTimeFromSystemTime(&record, zone) == moment);
  tm fields = SDateTimeToTm(moment, zone);
  CHECK(fields.tm_yday == 182);
  CHECK(fields.tm_isdst == 1);
  CHECK(std::abs(SDateTime::Now().ToTimeT() - time(nullptr)) < 5);
}

TEST_CASE("impossible dates and times are invalid, and logged") {
  struct {
    bool (*isValid)();
    const char* assertion;
  } cases[] = {{[] { return SDate(2001, 13, 1).IsValid(); }, "(nMonth > 0) && (nMonth < 13)"},
               {[] { return SDate(2001, 2, 31).IsValid(); },
                "((nDay > 0) && (nDay <= cDaysInMonth)) || nDay==lastDayOfMonth"},
               {[] { return STimeOfDay(24, 0, 0, 0, "UTC,0").IsValid(); }, "(hour < 24) && (minute < 60)"},
               {[] { return (SDateTime() + STimeSpan(1)).IsValid(); }, "IsValid()"},
               {[] { return SDateTime(time_t(-1)).IsValid(); }, "time_t is invalid"},
               {[] { return SDateTime(static_cast<const tm*>(nullptr)).IsValid(); }, "pTm is NULL"},
               {[] { return SDateTime().ToTimeT() != -1; }, "Input SDateTime value is NULL or not valid"}};
  TestMachine machine;
  machine.listen();
  for (auto& c : cases) {
    CHECK_FALSE(c.isValid());
    LogLines logged = machine.assertions();
    REQUIRE(logged.size() == 1);
    CHECK(logged[0].starts_with(c.assertion));
  }
  CHECK(STimeSpan(1, -1, 0, 0, 0) == STimeSpan(0, 23, 0, 0, 0));
  CHECK(machine.assertions().size() == 1);
}
