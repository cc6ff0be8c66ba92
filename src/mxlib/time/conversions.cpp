#include "mxlib/time/conversions.h"

#include "mxlib/log/assertion.h"

namespace vr {
namespace {

constexpr int kFirstYearOfTm = 1900;

bool isConvertible(const SDateTime& moment) {
  return SAssert(moment.IsValid(), "Input SDateTime value is NULL or not valid");
}

}  // namespace

SDateTime SDateTimeFromTimeT(time_t seconds, const STimeZone&) {
  // SDate counts days in 32 bits.
  constexpr time_t kFarthest = INT32_MAX * (STimeSpan::kDay / STimeSpan::kSecond);
  if (seconds == -1 || seconds > kFarthest || seconds < -kFarthest) return {};
  return SDateTime::Epoch() + STimeSpan(seconds * STimeSpan::kSecond);
}

SDateTime SDateTimeFromTm(const tm* local, const STimeZone& zone) {
  if (!local) return {};
  // STimeZone::Universal() takes the hours as they are; ToUniversal then moves the whole moment.
  return zone.ToUniversal(
      {SDate(local->tm_year + kFirstYearOfTm, local->tm_mon + 1, local->tm_mday),
       STimeOfDay(local->tm_hour, local->tm_min, local->tm_sec, 0, STimeZone::Universal())});
}

SDateTime SDateTimeFromSystemTime(const SYSTEMTIME* local, const STimeZone& zone) {
  if (!local) return {};
  return zone.ToUniversal({SDate(local->wYear, local->wMonth, local->wDay),
                           STimeOfDay(local->wHour, local->wMinute, local->wSecond, local->wMilliseconds,
                                      STimeZone::Universal())});
}

SDateTime SDateTimeFromOleDate(DATE date, const STimeZone& zone) {
  constexpr DATE kEarliest = -657434, kLatest = 2958465;  // 1 January 100 and 31 December 9999
  std::optional<SYSTEMTIME> local = systemTime(date);
  return local && date >= kEarliest && date <= kLatest ? SDateTimeFromSystemTime(&*local, zone) : SDateTime();
}

time_t SDateTimeToTimeT(const SDateTime& moment, const STimeZone&) {
  if (!isConvertible(moment)) return -1;
  STimeSpan wholeSeconds = moment - SDateTime::Epoch() - STimeSpan(moment.GetTime().GetMillisecond());
  return wholeSeconds.GetMilliseconds() / STimeSpan::kSecond;
}

tm SDateTimeToTm(const SDateTime& moment, const STimeZone& zone) {
  if (!isConvertible(moment)) return {};
  SYSTEMTIME local = SDateTimeToSystemTime(moment, zone);
  SDate date = zone.ToLocal(moment).GetDate();  // SYSTEMTIME has no years before 1.
  return {.tm_sec = local.wSecond,
          .tm_min = local.wMinute,
          .tm_hour = local.wHour,
          .tm_mday = local.wDay,
          .tm_mon = local.wMonth - 1,
          .tm_year = date.GetYear() - kFirstYearOfTm,
          .tm_wday = local.wDayOfWeek,
          .tm_yday = date.GetDayNumber() - SDate(date.GetYear(), 1, 1).GetDayNumber(),
          .tm_isdst = zone.IsDaylight(moment)};
}

SYSTEMTIME SDateTimeToSystemTime(const SDateTime& moment, const STimeZone& zone) {
  if (!isConvertible(moment)) return {};
  SDateTime local = zone.ToLocal(moment);
  SDate date = local.GetDate();
  STimeOfDay time = local.GetTime();
  return {.wYear = uint16_t(date.GetYear()),
          .wMonth = uint16_t(date.GetMonth()),
          .wDayOfWeek = uint16_t(date.GetDayOfWeek()),
          .wDay = uint16_t(date.GetDay()),
          .wHour = uint16_t(time.GetHour(STimeZone::Universal())),
          .wMinute = uint16_t(time.GetMinute(STimeZone::Universal())),
          .wSecond = uint16_t(time.GetSecond()),
          .wMilliseconds = uint16_t(time.GetMillisecond())};
}

DATE SDateTimeToOleDate(const SDateTime& moment, const STimeZone& zone) {
  return dateOf(SDateTimeToSystemTime(moment, zone)).value_or(0);
}

}  // namespace vr
