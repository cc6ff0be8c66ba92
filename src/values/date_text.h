// Dates and times that people write, and those that count days from 1899-12-30.
#pragma once
#include <optional>
#include <string_view>

#include "framework/base/date.h"
#include "platform/system/locale.h"

namespace vr {

enum class FLDateTextMode { DateAndTime, TimeOnly, DateOnly };  // which parts the caller wants

// Takes numeric dates in the locale's order, year-month-day, month names, two-digit years as 1930 to 2029,
// times of 12 and of 24 hours, and either part alone; the user's own replacements of the locale do not count.
// Without a date the day is kNoDate, as it is for 30 December 1899 unless the text holds "1899". Without a
// time the seconds are 0. Answers nothing for a text that is not understood.
std::optional<DateTime> FLParseDateTime(std::string_view, FLDateTextMode, LCID);

// The fraction is the time of day, forwards also where the days count backwards. Answers nothing outside the
// years 100 to 9999.
std::optional<DateTime> FLDateTimeOfDays(double days);

}  // namespace vr
