// Spans of time and calendar days. An operation that needs a valid value and meets an invalid one logs an
// assertion; its result is invalid or 0.
#pragma once
#include <compare>
#include <cstdint>

#include "mxlib/text/string.h"

namespace vr {

class STimeZone;

class STimeSpan {
 public:
  static constexpr int64_t kSecond = 1000, kMinute = 60 * kSecond, kHour = 60 * kMinute, kDay = 24 * kHour;

  constexpr explicit STimeSpan(int64_t milliseconds = 0) : milliseconds_(milliseconds) {}
  // The parts must not differ in sign.
  STimeSpan(int32_t days, int32_t hours, int32_t minutes, int32_t seconds, int32_t milliseconds);

  int64_t GetMilliseconds() const { return milliseconds_; }  // Answers the whole span.
  STimeSpan operator+(STimeSpan other) const { return STimeSpan(milliseconds_ + other.milliseconds_); }
  STimeSpan operator-(STimeSpan other) const { return STimeSpan(milliseconds_ - other.milliseconds_); }
  STimeSpan operator-() const { return STimeSpan(-milliseconds_); }
  auto operator<=>(const STimeSpan&) const = default;

 private:
  int64_t milliseconds_;
};

// A day of the Gregorian calendar, and before 15 October 1582 of the Julian one. The year before 1 is -1.
class SDate {
 public:
  static constexpr int lastDayOfMonth = 100;  // for the constructor, in place of a day

  SDate() = default;                    // invalid
  SDate(int year, int month, int day);  // A day that does not exist is invalid, with an assertion.
  static SDate Today(const STimeZone&);
  static bool IsLeapYear(int year);
  static int GetDaysInMonth(int year, int month);

  bool IsValid() const { return dayNumber_ != kInvalid; }
  int32_t GetDayNumber() const { return dayNumber_; }  // 1 January 2000 is 2451544.
  int GetYear() const { return fields().year; }
  int GetMonth() const { return fields().month; }
  int GetDay() const { return fields().day; }
  int GetDayOfWeek() const;  // 0: Sunday

  // Only the whole days of a span count.
  SDate operator+(STimeSpan) const;
  SDate operator-(STimeSpan span) const { return *this + -span; }
  STimeSpan operator-(SDate) const;
  auto operator<=>(const SDate&) const = default;

  SString Format(const SString& picture) const;  // as SDateTime::Format writes its midnight

 private:
  static constexpr int32_t kInvalid = INT32_MIN;
  struct Fields {
    int year, month, day;
  };
  static SDate withNumber(int64_t);
  Fields fields() const;

  int32_t dayNumber_ = kInvalid;
};

}  // namespace vr
