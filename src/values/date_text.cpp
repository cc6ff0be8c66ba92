/*
 * Reads text as a count of days, turns that into a day and seconds, then blanks the parts that
 * were not named or not wanted.
 */
#include "values/date_text.h"

#include "platform/com/variant_text.h"

namespace vr {
namespace {

constexpr int32_t kDayOfTimesAlone = 2415018;  // 1899-12-30

}  // namespace

std::optional<DateTime> FLParseDateTime(std::string_view text, FLDateTextMode mode, LCID locale) {
  const auto read = mode == FLDateTextMode::TimeOnly ? timeFromText : dateFromText;
  const auto days = read(text, locale, LOCALE_NOUSEROVERRIDE);
  auto when = days ? FLDateTimeOfDays(*days) : std::nullopt;
  if (!when) return {};
  // A time alone counts as a fraction: 10:30 is 0.4375, which lies on day 2415018, so that day
  // stands for no date.
  const bool namesNoDate = when->day == kDayOfTimesAlone && text.find("1899") == text.npos;
  if (namesNoDate || mode == FLDateTextMode::TimeOnly) when->day = kNoDate;
  if (mode == FLDateTextMode::DateOnly) when->seconds = 0;
  return when;
}

std::optional<DateTime> FLDateTimeOfDays(double days) {
  const auto moment = systemTime(DATE(days));
  return moment ? std::optional(dateTimeOf(*moment)) : std::nullopt;
}

}  // namespace vr
