/*
 * Checks day numbers, seconds of the day, and the periods and named ranges built on them. Most
 * tests are tables: a date becomes a day number, the function under test works on that number, and
 * the result is compared as a number or turned back into text. Dates and times are thus plain
 * integers throughout, with kNoDate and kNoTime for what does not exist. Wherever a range is
 * given, its first and its last day both belong to it.
 */
#include "framework/base/date.h"

#include <cmath>
#include <ctime>

#include "framework/base/calendar.h"
#include "framework/base/number_text.h"

using namespace vr;

namespace {
int32_t day(int year, int month, int dayOfMonth) {
  return QMDateToDayNumber(year, month, dayOfMonth);
}
std::string textOf(int32_t number) {
  CalendarDate date = QMDayNumberToDate(number);
  return formatPadded(date.year) + "-" + formatPadded(date.month, true, 2) + "-" +
         formatPadded(date.day, true, 2);
}
std::string textOf(int32_t first, int32_t last) {
  return textOf(first) + " " + textOf(last);
}
}  // namespace

TEST_CASE("Dates have their day numbers") {
  // 4 and 15 October 1582 have neighbouring numbers, as the calendar leaves out the days between.
  // Before that every fourth year is a leap year, so 29 February exists in 1500 but not in 1900.
  // There is no year 0: the last day of -1 is 1721422 and the first of 1 is 1721423. Counting
  // starts with day 0 in -4713, and earlier dates have no number.
  struct {
    int year, month, day;
    int32_t number;
  } cases[] = {
      {1899, 12, 30, 2415018}, {1582, 10, 4, 2299159}, {1582, 10, 15, 2299160}, {-1, 12, 31, 1721422},
      {1, 1, 1, 1721423},      {-4713, 1, 1, 0},       {2000, 2, 29, 2451603},  {1500, 2, 29, 2268991},
      {1900, 2, 29, kNoDate},  {2100, 2, 29, kNoDate}, {2001, 13, 1, kNoDate},  {2001, 4, 31, kNoDate},
      {2001, 0, 1, kNoDate},   {2001, 1, 0, kNoDate},  {-4714, 1, 1, kNoDate},  {40000, 1, 1, kNoDate},
  };
  for (auto& c : cases) {
    CAPTURE(c.year);
    CHECK(day(c.year, c.month, c.day) == c.number);
  }
  // Days of the week run from 1 for Sunday to 7 for Saturday, which 30 December 1899 was.
  CHECK(QMDayOfWeek(2415018) == 7);
  // Here the month counts from 0, so 1 is February, unlike in QMDateToDayNumber, where January is
  // 1.
  CHECK(QMDaysInMonth(2024, 1) == 29);
  CHECK(QMDaysInYear(1900) == 365);
}

TEST_CASE("Every day up to the year 9999 has one date") {
  int32_t number = 0, last = day(9999, 12, 31);
  for (; number <= last; ++number) {
    CalendarDate date = QMDayNumberToDate(number);
    // Year 0 does not exist, so it marks a number without a date. The loop stops at the first
    // number that fails to come back, and only a full run ends at last + 1.
    if (!date.year || day(date.year, date.month, date.day) != number) break;
  }
  CHECK(number == last + 1);
}

TEST_CASE("The clock tells today and now") {
  int64_t before = std::time(nullptr);
  int64_t days = QMGetToday() - day(1970, 1, 1), seconds = QMGetNow();
  int64_t after = std::time(nullptr) + 1;
  if (before / kSecondsPerDay != after / kSecondsPerDay) return;  // midnight came between
  CHECK(days * kSecondsPerDay + seconds >= before);
  CHECK(days * kSecondsPerDay + seconds <= after);
}

TEST_CASE("Times of day are seconds, and none is lost as a fraction of a day") {
  CHECK(QMTimeToSeconds(23, 59, 59) == 86399);
  CHECK(QMTimeToSeconds(24, 0, 0) == kNoTime);
  CHECK(QMTimeToSeconds(1, -1, 0) == kNoTime);
  CHECK(QMSecondsToTime(45296) == TimeOfDay{12, 34, 56});
  int lost = 0;
  for (int32_t second = 0; second < kSecondsPerDay; ++second)
    for (int sign : {1, -1}) {
      int32_t whole = 0, seconds = 0;
      // A second is no exact fraction of a day in binary, so simply cutting off could give the
      // second before. Every second is tried with both signs, and for a negative value both parts
      // must be negative.
      QMSplitDays(sign * QMDateTimeToDays({2451603, second}), whole, seconds);
      lost += whole != sign * 2451603 || seconds != sign * second;
    }
  CHECK(lost == 0);
}

TEST_CASE("Seconds outside the day move the date") {
  struct {
    // Whole days are moved until the seconds lie from 0 to 86399: -86401 needs two days, which
    // gives 86399 on day 8. Half a day from noon reaches the next midnight, so 1.5 days after day
    // 10 is day 12 at 0. A sum too large stops at INT32_MAX, and NAN changes nothing.
    DateTime got, expected;
  } cases[] = {
      {QMNormalizeDateTime({10, -1}), {9, 86399}},
      {QMNormalizeDateTime({10, 86400}), {11, 0}},
      {QMNormalizeDateTime({10, -86400}), {9, 0}},
      {QMNormalizeDateTime({10, -86401}), {8, 86399}},
      {QMAddDays({10, 43200}, 1.5), {12, 0}},
      {QMAddDays({10, 0}, 0.9 / kSecondsPerDay), {10, 0}},  // parts of a second are dropped
      {QMSubtractDays({10, 0}, 0.25), {9, 64800}},
      {QMAddDays({10, 5}, 1e300), {INT32_MAX, 5}},
      {QMAddDays({10, 5}, NAN), {10, 5}},
  };
  for (auto& c : cases) {
    CHECK(c.got.day == c.expected.day);
    CHECK(c.got.seconds == c.expected.seconds);
  }
  CHECK(QMDateTimeDifference({12, 0}, {10, 43200}) == 1.5);
  int32_t seconds = -90000;
  // Two days are added, -90000 + 172800 = 82800, yet the answer is 1, so it is no count of days.
  CHECK(QMNormalizeSeconds(seconds) == 1);
  CHECK(seconds == 82800);
}

TEST_CASE("A period holds the days that compare as equal") {
  using enum DatePeriod;
  // Weeks start on Sunday: 20 February 2024 is a Tuesday, and its week starts on the 18th. The
  // 15th still belongs to the first half of a month, whatever the month's length.
  struct {
    int32_t day;
    DatePeriod period;
    const char* span;
  } cases[] = {
      {day(2024, 2, 20), Day, "2024-02-20 2024-02-20"},
      {day(2024, 2, 20), Week, "2024-02-18 2024-02-24"},
      {day(2024, 2, 20), TwoWeeks, "2024-02-18 2024-03-02"},
      {day(2024, 2, 15), HalfMonth, "2024-02-01 2024-02-15"},
      {day(2024, 2, 20), HalfMonth, "2024-02-16 2024-02-29"},
      {day(2024, 12, 5), Month, "2024-12-01 2024-12-31"},
      {day(-1, 12, 5), Month, "-1-12-01 -1-12-31"},  // year 1 follows
      {day(1582, 10, 20), HalfMonth, "1582-10-16 1582-10-31"},
      {day(2024, 2, 20), Quarter, "2024-01-01 2024-03-31"},
      {day(2024, 9, 30), Quarter, "2024-07-01 2024-09-30"},
      {day(2024, 7, 1), HalfYear, "2024-07-01 2024-12-31"},
      {day(2024, 2, 20), Year, "2024-01-01 2024-12-31"},
  };
  for (auto& c : cases) {
    CAPTURE(c.span);
    int32_t first = 0, last = 0;
    QMGetDatePeriod(c.day, c.period, first, last);
    CHECK(textOf(first, last) == c.span);
    CHECK(QMCompareDatesInPeriod(first, last, c.period) == 0);
    // The days just outside the span must differ from the day inside, which ties the limits of
    // QMGetDatePeriod to the comparison.
    CHECK(QMCompareDatesInPeriod(first - 1, c.day, c.period) == -1);
    CHECK(QMCompareDatesInPeriod(last + 1, c.day, c.period) == 1);
  }
  int32_t first = 0, last = 0;
  // An unknown period gives no dates at all, whereas an unknown period of the day gives the second
  // itself.
  QMGetDatePeriod(100, DatePeriod(8), first, last);
  CHECK((first == kNoDate && last == kNoDate));
  // The index counts half months from year 0: 2024 * 24 + 1 * 2 + 1 = 48579, with February as
  // month 1 and its second half as 1. The month's index below is 2024 * 12 + 1.
  CHECK(QMGetHalfMonthIndex(day(2024, 2, 20)) == 48579);
  CHECK(QMGetMonthIndex(day(2024, 2, 20)) == 24289);
}

TEST_CASE("Periods of the day, and the conditions of groups") {
  using enum TimePeriod;
  // 45296 is 12:34:56, so its minute starts at 45240, its hour and its half of the day at 43200.
  struct {
    TimePeriod period;
    int32_t first, last;
  } periods[] = {{Second, 45296, 45296},
                 {Minute, 45240, 45299},
                 {Hour, 43200, 46799},
                 {HalfDay, 43200, 86399},
                 {TimePeriod(4), 45296, 45296}};
  for (auto& c : periods) {
    int32_t first = 0, last = 0;
    QMGetTimePeriod(45296, c.period, first, last);
    CHECK(first == c.first);
    CHECK(last == c.last);
  }
  // Conditions 8 to 11 compare by second, minute, hour and half day, and the day counts before the
  // time: the same minute on day 11 comes after that on day 10. Condition 0 looks at the day
  // alone. For 12 and -1 even different days are equal.
  struct {
    DateTime a, b;
    int condition, order;
  } conditions[] = {
      {{10, 5}, {10, 9}, 0, 0},         {{10, 5}, {10, 9}, 8, -1},        {{10, 36900}, {10, 36959}, 9, 0},
      {{11, 36959}, {10, 36959}, 9, 1}, {{10, 3599}, {10, 3600}, 10, -1}, {{10, 43199}, {10, 0}, 11, 0},
      {{11, 0}, {10, 0}, 12, 0},        {{11, 0}, {10, 0}, -1, 0},
  };
  for (auto& c : conditions) {
    CAPTURE(c.condition);
    CHECK(QMCompareDateTimesByCondition(c.a, c.b, c.condition) == c.order);
  }
}

TEST_CASE("Formulas name ranges of dates") {
  auto span = [](int code, int32_t today) {
    int32_t first = 0, last = 0;
    namedDateRange(code).range(today, first, last);
    return namedDateRange(code).name + (" " + textOf(first, last));
  };
  // Today counts in Last7Days, so it starts six days back, on the 23rd. Aged0To30Days spans 31
  // days, as both 0 and 30 belong to it. A year before 29 February the ranges end on the 28th.
  const char* onLeapDay[kDateRanges] = {
      // a Thursday
      "WeekToDateFromSun 2024-02-25 2024-02-29",    "MonthToDate 2024-02-01 2024-02-29",
      "YearToDate 2024-01-01 2024-02-29",           "Last7Days 2024-02-23 2024-02-29",
      "Last4WeeksToSun 2024-01-29 2024-02-25",      "LastFullWeek 2024-02-18 2024-02-24",
      "LastFullMonth 2024-01-01 2024-01-31",        "AllDatesToToday -4713-01-01 2024-02-29",
      "AllDatesToYesterday -4713-01-01 2024-02-28", "AllDatesFromToday 2024-02-29 9999-12-31",
      "AllDatesFromTomorrow 2024-03-01 9999-12-31", "Aged0To30Days 2024-01-30 2024-02-29",
      "Aged31To60Days 2023-12-31 2024-01-29",       "Aged61To90Days 2023-12-01 2023-12-30",
      "Over90Days -4713-01-01 2023-11-30",          "Next30Days 2024-02-29 2024-03-30",
      "Next31To60Days 2024-03-31 2024-04-29",       "Next61To90Days 2024-04-30 2024-05-29",
      "Next91To365Days 2024-05-30 2025-02-28",      "Calendar1stQtr 2024-01-01 2024-03-31",
      "Calendar2ndQtr 2024-04-01 2024-06-30",       "Calendar3rdQtr 2024-07-01 2024-09-30",
      "Calendar4thQtr 2024-10-01 2024-12-31",       "Calendar1stHalf 2024-01-01 2024-06-30",
      "Calendar2ndHalf 2024-07-01 2024-12-31",      "LastYearMTD 2023-02-01 2023-02-28",
      "LastYearYTD 2023-01-01 2023-02-28",
  };
  for (int i = 0; i < kDateRanges; ++i) CHECK(span(kFirstDateRange + i, day(2024, 2, 29)) == onLeapDay[i]);
  CHECK(span(142, day(2024, 1, 15)) == "LastFullMonth 2023-12-01 2023-12-31");
  CHECK_THROWS(namedDateRange(kFirstDateRange - 1));
}

TEST_CASE("The region's calendars are listed") {
  REQUIRE(GetCalendarCount() > 0);
  CHECK(GetCalendarId(0) == 1);
  CHECK(GetCalendarName(0) == "Gregorian Calendar");
  // This takes an id, while the two calls above take a position in the list: position 0 and id 1
  // are the same calendar.
  CHECK(IsCalendarInstalled(1));
  CHECK_FALSE(IsCalendarInstalled(3));
}
