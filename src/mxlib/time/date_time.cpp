#include "mxlib/time/date_time.h"

#include <chrono>

#include "mxlib/log/assertion.h"
#include "mxlib/time/conversions.h"

namespace vr {

// ---- times of day

STimeOfDay::STimeOfDay(int hour, int minute, int second, int millisecond, const STimeZone& zone) {
  auto isBelow = [](int value, int limit) {
    return value >= 0 && value < limit;
  };
  if (SAssert(isBelow(hour, 24) && isBelow(minute, 60) && isBelow(second, 60) && isBelow(millisecond, 1000),
              "(hour < 24) && (minute < 60) && (second < 60) && (millisecond < 1000)"))
    *this = Midnight() + STimeSpan(0, hour, minute, second, millisecond) + zone.GetOffset(SDateTime::Now());
}

STimeOfDay::STimeOfDay(int hour, int minute, int second, int millisecond, const SString& zoneDescription)
    : STimeOfDay(hour, minute, second, millisecond, STimeZone(zoneDescription)) {}

STimeOfDay STimeOfDay::Midnight() {
  STimeOfDay time;
  time.milliseconds_ = 0;
  return time;
}

STimeOfDay STimeOfDay::in(const STimeZone& zone) const {
  return IsValid() ? *this - zone.GetOffset(SDateTime::Now()) : *this;
}

int STimeOfDay::count(int64_t unit, int64_t within) const {
  return SAssert(IsValid(), "IsValid()") ? int(milliseconds_ % within / unit) : 0;
}

int STimeOfDay::GetHour(const STimeZone& zone) const {
  return in(zone).count(STimeSpan::kHour, STimeSpan::kDay);
}

int STimeOfDay::GetMinute(const STimeZone& zone) const {
  return in(zone).count(STimeSpan::kMinute, STimeSpan::kHour);
}

int STimeOfDay::GetSecond() const {
  return count(STimeSpan::kSecond, STimeSpan::kMinute);
}

int STimeOfDay::GetMillisecond() const {
  return count(1, STimeSpan::kSecond);
}

STimeOfDay STimeOfDay::operator+(STimeSpan span) const {
  constexpr int64_t kDay = STimeSpan::kDay;
  STimeOfDay sum;
  if (SAssert(IsValid(), "IsValid()"))
    sum.milliseconds_ = int32_t((milliseconds_ + span.GetMilliseconds() % kDay + kDay) % kDay);
  return sum;
}

STimeSpan STimeOfDay::operator-(STimeOfDay other) const {
  if (!SAssert(IsValid() && other.IsValid(), "IsValid() && timeOfDay.IsValid()")) return STimeSpan();
  return STimeSpan(milliseconds_ - other.milliseconds_);
}

SString STimeOfDay::Format(const SString& picture, const STimeZone& zone) const {
  return SDateTime(SDateTime::Epoch().GetDate(), in(zone)).Format(picture, STimeZone::Universal());
}

// ---- moments

SDateTime::SDateTime(time_t seconds) : SDateTime(SDateTimeFromTimeT(seconds)) {
  SAssert(seconds != -1, "time_t is invalid");
}

SDateTime::SDateTime(const tm* fields) : SDateTime(SDateTimeFromTm(fields)) {
  SAssert(fields != nullptr, "pTm is NULL");
}

SDateTime::SDateTime(const SYSTEMTIME* fields) : SDateTime(SDateTimeFromSystemTime(fields)) {
  SAssert(fields != nullptr, "pST is NULL");
}

SDateTime::SDateTime(DATE date) : SDateTime(SDateTimeFromOleDate(date)) {}

SDateTime SDateTime::Epoch() {
  return {SDate(1970, 1, 1), STimeOfDay::Midnight()};
}

SDateTime SDateTime::Now() {
  return Epoch() +
         STimeSpan(std::chrono::system_clock::now().time_since_epoch() / std::chrono::milliseconds(1));
}

SDateTime SDateTime::operator+(STimeSpan span) const {
  if (!SAssert(IsValid(), "IsValid()")) return {};
  STimeOfDay time = time_ + span;
  // What the change of the clock does not account for is whole days.
  return {date_ + (span - (time - time_)), time};
}

STimeSpan SDateTime::operator-(const SDateTime& other) const {
  if (!SAssert(IsValid() && other.IsValid(), "IsValid() && datetime.IsValid()")) return STimeSpan();
  return (date_ - other.date_) + (time_ - other.time_);
}

time_t SDateTime::ToTimeT() const {
  return SDateTimeToTimeT(*this);
}

bool SDateTime::ToSystemTime(SYSTEMTIME* fields) const {
  if (!SAssert(fields != nullptr, "0")) return false;
  *fields = SDateTimeToSystemTime(*this);
  return true;
}

DATE SDateTime::ToOleDate() const {
  return SDateTimeToOleDate(*this);
}

}  // namespace vr
