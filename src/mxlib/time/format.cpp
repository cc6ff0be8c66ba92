// Writes a moment by a picture; date_time.h lists the elements.
#include "mxlib/time/conversions.h"
#include "mxlib/time/names.h"
#include "platform/system/locale.h"

namespace vr {
namespace {

// One letter writes the plain number; more letters fill it up with zeros.
SString numberElement(int number, int run, size_t width = 2) {
  std::string digits = std::to_string(number);
  // The width belongs to the element, not to the run: both "SS" and "SSS" write 5 as 005. A longer
  // number is not cut.
  if (run > 1 && digits.size() < width) digits.insert(0, width - digits.size(), '0');
  return digits;
}

SString pictureElement(char32_t letter, int run, const SYSTEMTIME& local, int year) {
  auto form = run > 3 ? STimeNames::Long : STimeNames::Short;
  switch (letter) {
    case 'd':
      return run > 2 ? STimeNames::GetWeekday(local.wDayOfWeek, form) : numberElement(local.wDay, run);
    case 'M':
      return run > 2 ? STimeNames::GetMonth(local.wMonth - 1, form) : numberElement(local.wMonth, run);
    case 'y': return run > 2 ? SString(std::to_string(year)) : numberElement(year % 100, run);
    // Noon and midnight both give 0 here. The marker tells them apart: 12 / 12 is 1, and 0 / 12 is
    // 0.
    case 'h': return numberElement(local.wHour % 12, run);
    case 'H': return numberElement(local.wHour, run);
    case 'm': return numberElement(local.wMinute, run);
    case 's': return numberElement(local.wSecond, run);
    case 'S': return numberElement(local.wMilliseconds, run, 3);
    case 't': return STimeNames::GetMarker(local.wHour / 12, run > 1 ? STimeNames::Long : STimeNames::Short);
    // Only "g" is left. The system names the era.
    default: return GetDateFormat(LOCALE_USER_DEFAULT, local, "gg").value_or("");
  }
}

}  // namespace

// Each pass takes one quoted passage, one run of a letter or one other character. So elements need
// no separator: "HHmm" is a run of two H and then one of two m.
SString SDateTime::Format(const SString& picture, const STimeZone& zone) const {
  constexpr std::u32string_view kLetters = U"dMyhHmsStg";
  // An invalid value is not converted. The zeros that stand in for it are not read, because no
  // element is written then.
  SYSTEMTIME local = IsValid() ? SDateTimeToSystemTime(*this, zone) : SYSTEMTIME();
  int year = IsValid() ? zone.ToLocal(*this).GetDate().GetYear() : 0;  // SYSTEMTIME has no years before 1.
  SString text;
  for (SStringIterator walk(picture); !walk.isAtEnd();) {
    const SStringIterator here = walk;
    SStringChar first = *walk;
    ++walk;
    if (first == '\'' || first == '"') {
      SStringIterator start = walk;
      // Only the same kind of quote ends the passage, so an apostrophe can stand between double
      // quotes.
      text += picture.getSubString(start, walk.find(first));
      walk.advance(1);
    } else if (kLetters.find(first.value()) != kLetters.npos) {
      int run = 1;
      for (; *walk == first; ++walk) ++run;
      // The run has been passed even if the value is invalid, so what lies between the elements
      // remains: "HH:mm" gives ":".
      if (IsValid()) text += pictureElement(first.value(), run, local, year);
    } else {
      text += picture.getSubString(here, walk);
    }
  }
  return text;
}

}  // namespace vr
