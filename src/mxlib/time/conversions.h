// Between SDateTime and the other forms of a moment. These show the local time of a zone; only a time_t is
// universal time in every zone.
#pragma once
#include "mxlib/time/time_zone.h"

namespace vr {

// -1, null, a day that does not exist and an automation date outside the years 100 to 9999 give an invalid
// value.
SDateTime SDateTimeFromTimeT(time_t, const STimeZone& = STimeZone::Universal());
SDateTime SDateTimeFromTm(const tm*, const STimeZone& = STimeZone::Local());  // Does not read tm_isdst.
SDateTime SDateTimeFromSystemTime(const SYSTEMTIME*, const STimeZone& = STimeZone::Local());
SDateTime SDateTimeFromOleDate(DATE, const STimeZone& = STimeZone::Local());  // to the nearest second

// An invalid value logs an assertion and gives zeros, or the time_t -1.
time_t SDateTimeToTimeT(const SDateTime&, const STimeZone& = STimeZone::Universal());
tm SDateTimeToTm(const SDateTime&, const STimeZone& = STimeZone::Local());
SYSTEMTIME SDateTimeToSystemTime(const SDateTime&, const STimeZone& = STimeZone::Local());
// A day that automation dates cannot tell gives 0.
DATE SDateTimeToOleDate(const SDateTime&, const STimeZone& = STimeZone::Local());

}  // namespace vr
