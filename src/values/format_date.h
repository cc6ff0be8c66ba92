// Dates and times, put together from the parts that their formats ask for. Null ones add nothing.
#pragma once
#include <array>

#include "framework/base/date.h"
#include "platform/system/locale.h"
#include "values/format_values.h"

namespace vr {

class LogicalFont;

// The font tells whether there are full-width brackets. Failures answer error::dateNotFormatted.
ErrorCode FLAppendDate(std::string&, int32_t day, const RDDateFieldFormatInstance&,
                       const LogicalFont* = nullptr);
void FLAppendTime(std::string&, int32_t seconds, const RDTimeFieldFormatInstance&);
ErrorCode FLAppendDateTime(std::string&, DateTime, const RDFieldFormatInstance&,
                           const LogicalFont* = nullptr);

// The form of a default format in which people type dates: with a long year and without names. A format that
// lacks a part, such as "March 1999", or has only blanks between them takes the region's short date. Other
// calendars than the Gregorian take "2001/3/05".
RDDateFieldFormatInstance FLDateFormatForEntry(RDDateFieldFormatInstance);
// The form in which people type times. It has hours and minutes, and 24 hours where nothing would tell
// morning from afternoon.
RDTimeFieldFormatInstance FLTimeFormatForEntry(RDTimeFieldFormatInstance);

// ---- Pieces, also for pictures

using FLThreeParts = std::array<std::string_view, 3>;
FLThreeParts FLInDateOrder(VRDateOrder, std::string_view year, std::string_view month, std::string_view day);
// A separator is written only between parts that are not empty.
void FLAppendJoined(std::string&, const FLThreeParts&, std::string_view first, std::string_view second);

// A number, filled from the left to two characters unless the filler is 0.
std::string FLDatePart(int number, char filler = 0);
std::string FLShortYear(int year);
TimeOfDay FLTimeOfDay(int32_t seconds);  // Seconds outside the day wrap around.
constexpr int FLOnTwelveHourClock(int hour) {
  return (hour + 11) % 12 + 1;
}

// The answer is good until this thread asks for the next name.
std::string_view FLMonthName(int month, bool abbreviated, LCID = LOCALE_USER_DEFAULT);
std::string_view FLMonthNameOfDay(int month, LCID = LOCALE_USER_DEFAULT);  // "2 января", not "январь"
std::string_view FLWeekdayName(int32_t day, bool abbreviated, LCID = LOCALE_USER_DEFAULT);

}  // namespace vr
