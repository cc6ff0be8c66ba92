/*
 * Looks up the user's regional names by adding an index to the first locale item of a series; a
 * failed lookup gives the empty text.
 */
#include "mxlib/time/names.h"

#include "platform/system/locale.h"

namespace vr {

static SString regionalName(uint32_t item) {
  return GetLocaleInfo(LOCALE_USER_DEFAULT, item).value_or("");
}

SString STimeNames::GetWeekday(int index, Form form) {
  if (index < 0 || index > 6) return {};
  // The system's day names begin with Monday: Sunday, 0, becomes (0 + 6) % 7 = 6, and Monday
  // becomes 0.
  int fromMonday = (index + 6) % 7;
  return regionalName((form == Long ? LOCALE_SDAYNAME1 : LOCALE_SABBREVDAYNAME1) + fromMonday);
}

SString STimeNames::GetMonth(int index, Form form) {
  if (index < 0 || index > 11) return {};
  return regionalName((form == Long ? LOCALE_SMONTHNAME1 : LOCALE_SABBREVMONTHNAME1) + index);
}

SString STimeNames::GetMarker(int index, Form form) {
  if (index < 0 || index > 1) return {};
  SString marker = regionalName(index ? LOCALE_S2359 : LOCALE_S1159);
  return form == Long ? marker : marker.getLeft(1);
}

}  // namespace vr
