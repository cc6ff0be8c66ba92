// Times of day and moments, both in universal time. Invalid values behave as in date.h.
#pragma once
#include <ctime>

#include "mxlib/time/date.h"
#include "platform/system/time.h"

namespace vr {

// Having no date, it is read in a zone with the offset that is in force now.
class STimeOfDay {
 public:
  STimeOfDay() = default;  // invalid
  // A time that no clock shows is invalid, with an assertion.
  STimeOfDay(int hour, int minute, int second, int millisecond, const STimeZone&);
  STimeOfDay(int hour, int minute, int second, int millisecond, const SString& zoneDescription);
  static STimeOfDay Midnight();

  bool IsValid() const { return milliseconds_ != kInvalid; }
  int GetHour(const STimeZone&) const;
  int GetMinute(const STimeZone&) const;
  int GetSecond() const;
  int GetMillisecond() const;

  // The result wraps around midnight.
  STimeOfDay operator+(STimeSpan) const;
  STimeOfDay operator-(STimeSpan span) const { return *this + -span; }
  STimeSpan operator-(STimeOfDay) const;
  auto operator<=>(const STimeOfDay&) const = default;

  SString Format(const SString& picture, const STimeZone&) const;  // as SDateTime::Format, on 1 January 1970

 private:
  static constexpr int32_t kInvalid = INT32_MIN;
  STimeOfDay in(const STimeZone&) const;
  int count(int64_t unit, int64_t within) const;

  int32_t milliseconds_ = kInvalid;  // since midnight
};

class SDateTime {
 public:
  SDateTime() = default;  // invalid
  SDateTime(SDate date, STimeOfDay time) : date_(date), time_(time) {}
  // The next four constructors read local time, but a time_t as universal time (conversions.h). -1 and null
  // give the invalid value, with an assertion.
  explicit SDateTime(time_t);
  explicit SDateTime(const tm*);
  explicit SDateTime(const SYSTEMTIME*);
  explicit SDateTime(DATE);
  static SDateTime Epoch();  // 1 January 1970, 00:00
  static SDateTime Now();

  bool IsValid() const { return date_.IsValid() && time_.IsValid(); }
  SDate GetDate() const { return date_; }
  STimeOfDay GetTime() const { return time_; }

  SDateTime operator+(STimeSpan) const;
  SDateTime operator-(STimeSpan span) const { return *this + -span; }
  STimeSpan operator-(const SDateTime&) const;
  auto operator<=>(const SDateTime&) const = default;

  // Writes the local time of a zone, with the names of the user's language. A run of one letter is an
  // element:
  //
  //   d dd ddd dddd   day: 7, 07, Wed, Wednesday      m mm   minute
  //   M MM MMM MMMM   month: 3, 03, Mar, March        s ss   second
  //   y yy yyy        year: 1, 01, 2001               S SS   millisecond: 5, 005
  //   h hh            hour from 0 to 11               t tt   P, PM
  //   H HH            hour from 0 to 23               g      era
  //
  // Other characters, and all between single or double quotes, are copied. An invalid value has no elements.
  SString Format(const SString& picture, const STimeZone&) const;

  time_t ToTimeT() const;
  bool ToSystemTime(SYSTEMTIME*) const;  // in local time; answers false for null
  DATE ToOleDate() const;                // in local time

 private:
  SDate date_;
  STimeOfDay time_;
};

}  // namespace vr
