/*
 * Writes dates and times as text, and adapts their formats to what people can type. For a date,
 * partsOf makes year, month, day and weekday as separate texts, first from numbers and regional
 * names, then, for some calendars, from the system where it has an answer. FLAppendDate puts them
 * in order and joins them, and an empty part takes its separator with it. FLAppendDateTime sets a
 * date and a time side by side. Format types serve as table indexes, so they are checked before
 * the parts are made.
 */
#include "values/format_date.h"

#include <algorithm>
#include <charconv>

#include "framework/base/calendar.h"
#include "framework/base/error.h"
#include "framework/base/text.h"
#include "framework/draw/logical_font.h"
#include "platform/base/ascii.h"
#include "platform/base/enum_size.h"
#include "platform/draw/font.h"
#include "platform/system/region.h"
#include "platform/system/time.h"

namespace vr {
namespace {

// The languages whose names of months and days the calendars have, from vrGregorianCalendar on.
constexpr LCID kCalendarLocales[] = {LOCALE_USER_DEFAULT,
                                     LOCALE_ENGLISH_US,
                                     17,                 // Japanese
                                     1028,               // Chinese (Taiwan)
                                     1042,               // Korean
                                     1025,               // Arabic
                                     30,                 // Thai
                                     13,                 // Hebrew
                                     1036,               // French
                                     1025,               // Arabic
                                     LOCALE_ENGLISH_US,  // transliterated English
                                     1036};              // transliterated French
// The table is indexed by the calendar's distance from vrGregorianCalendar, so a calendar added
// without a locale must not compile.
static_assert(vrGregorianCalendar + std::size(kCalendarLocales) == enumSize<VRDateCalendarType, 1>());

struct Enclosure {
  std::string_view opening, closing;
};
constexpr Enclosure kEnclosures[] = {{"", ""}, {"(", ")"}, {"（", "）"}, {"[", "]"}, {"［", "］"}};
static_assert(std::size(kEnclosures) == enumSize<DayOfWeekEnclosure>());

// The pictures of each part of a date, by the part's type; the last of each is "none".
constexpr std::string_view kYearPictures[] = {"yy", "yyyy", ""};
constexpr std::string_view kYearOfEraPictures[] = {"y", "yy", ""};
constexpr std::string_view kMonthPictures[] = {"M", "MM", "MMM", "MMMM", ""};
constexpr std::string_view kDayPictures[] = {"d", "dd", ""};
static_assert(std::size(kYearPictures) == enumSize<VRYearType>() &&
              std::size(kYearOfEraPictures) == enumSize<VRYearType>() &&
              std::size(kMonthPictures) == enumSize<VRMonthType>() &&
              std::size(kDayPictures) == enumSize<VRDayType>());

// A thread keeps the region that it used last, so that a name takes no lock.
const Region* lastRegion(LCID locale) {
  // The shared pointer kept here is what keeps the returned raw pointer alive, until this thread
  // asks for another locale or the version has changed.
  thread_local struct {
    LCID locale = 0;
    uint32_t version = 0;
    std::shared_ptr<const Region> region;
  } last;
  // The version is read before the region. If the region changes in between, the older version is
  // stored with it, and the next call fetches it again.
  if (const uint32_t version = regionVersion(); locale != last.locale || version != last.version)
    last = {locale, version, regionOf(locale)};
  return last.region.get();
}

std::string_view regionalName(LCID locale, uint32_t item) {
  const Region* region = lastRegion(locale);
  return region ? std::string_view(region->item(item)) : "";
}

bool hasKnownParts(const RDDateFieldFormatInstance& format) {
  // The "none" types are the highest valid ones, and the casts turn negative values into large
  // ones, so one comparison refuses both ends. The picture tables are indexed by the year, month
  // and day types.
  return uint32_t(format.yearType) <= vrNoYear && uint32_t(format.monthType) <= vrNoMonth &&
         uint32_t(format.dayType) <= vrNoDay && uint32_t(format.dayOfWeekType) <= vrNoLeadingDay;
}

struct DateParts {
  std::string year, month, day, weekday;
};

DateParts plainParts(int32_t day, CalendarDate date, const RDDateFieldFormatInstance& format, LCID locale) {
  DateParts parts;
  if (format.yearType != vrNoYear)
    parts.year = format.yearType == vrShortYear ? FLShortYear(date.year) : FLDatePart(date.year);
  // A long month name beside a day takes the form used within dates, which differs in some
  // languages. Alone, or shortened, it takes the plain form. The names are copied at once, because
  // the next request may replace the region that they lie in.
  if (format.monthType <= vrLeadingZeroMonth)
    parts.month = FLDatePart(date.month, format.monthType == vrLeadingZeroMonth ? '0' : 0);
  else if (format.monthType == vrLongMonth && format.dayType != vrNoDay)
    parts.month = FLMonthNameOfDay(date.month, locale);
  else if (format.monthType != vrNoMonth)
    parts.month = FLMonthName(date.month, format.monthType == vrShortMonth, locale);
  if (format.dayType != vrNoDay)
    parts.day = FLDatePart(date.day, format.dayType == vrLeadingZeroDay ? '0' : 0);
  if (format.dayOfWeekType != vrNoLeadingDay)
    parts.weekday = FLWeekdayName(day, format.dayOfWeekType == vrShortLeadingDay, locale);
  return parts;
}

// The system counts Gregorian days also for the time before that calendar.
SYSTEMTIME gregorianDay(int32_t day) {
  constexpr int32_t kDay1970 = 2440587;
  const Day date = dayFromNumber(int64_t(day) - kDay1970);
  return {.wYear = uint16_t(date.year), .wMonth = uint16_t(date.month), .wDay = uint16_t(date.day)};
}

// Takes the parts of a date from calendars with years or months of their own. A part that the system cannot
// write stays, and so does the day of the week.
void takeFromCalendar(DateParts& parts, int32_t day, const RDDateFieldFormatInstance& format, LCID locale) {
  const CalendarDate date = QMDayNumberToDate(day);
  // SYSTEMTIME has an unsigned year, so earlier dates keep their plain parts.
  if (date.year < 1) return;
  const bool hasOwnYearsOnly = format.calendarType == vrKoreanCalendar;
  const SYSTEMTIME when =
      hasOwnYearsOnly ? SYSTEMTIME{.wYear = uint16_t(date.year), .wMonth = date.month, .wDay = date.day}
                      : gregorianDay(day);
  // An empty picture stands for a part that is not wanted and asks the system for nothing. The
  // answer tells whether the part was replaced.
  auto take = [&](std::string& part, std::string_view picture) {
    auto text = picture.empty() ? std::nullopt : GetDateFormat(locale, when, picture, format.calendarType);
    if (text) part = std::move(*text);
    return text.has_value();
  };

  const bool shortEra = format.eraType == vrShortEra;
  if (IsEraCalendar(format.calendarType) && (shortEra || format.eraType == vrLongEra)) {
    // A short era and a short year give "gg y". With no year type the picture still holds the era.
    // The character is deleted only after a successful take, as a plain "2001" left in place would
    // lose a digit.
    const std::string picture =
        std::string(shortEra ? "gg " : "gggg ").append(kYearOfEraPictures[format.yearType]);
    // The short name of a Japanese era is the first character of its long one: "平 13" for "平成 13".
    if (take(parts.year, picture) && shortEra && format.calendarType == vrJapaneseCalendar)
      QMString::DeleteCharAt(parts.year, 1);
  } else {
    take(parts.year, kYearPictures[format.yearType]);
  }
  take(parts.month, kMonthPictures[format.monthType]);
  take(parts.day, kDayPictures[format.dayType]);
}

DateParts partsOf(int32_t day, const RDDateFieldFormatInstance& format) {
  // A calendar that the system lacks falls back to the Gregorian one, with the user's own names.
  const bool offered = format.calendarType == vrGregorianCalendar || IsCalendarInstalled(format.calendarType);
  const VRDateCalendarType calendar = offered ? format.calendarType : vrGregorianCalendar;
  const LCID locale = kCalendarLocales[calendar - vrGregorianCalendar];
  const CalendarDate date = QMDayNumberToDate(day);
  DateParts parts = plainParts(day, date, format, locale);
  // The calendars outside this range differ only in the language of their names, which plainParts
  // has already applied. The fallback stays outside too, so format.calendarType is the calendar in
  // use here.
  if (calendar >= vrJapaneseCalendar && calendar <= vrHebrewCalendar)
    takeFromCalendar(parts, day, format, locale);
  return parts;
}

void appendEnclosed(std::string& text, std::string_view weekday, DayOfWeekEnclosure kind,
                    const LogicalFont* font) {
  // Full-width brackets are kept only for a font of the Japanese character set. Without a font
  // they become narrow ones.
  if (!font || font->GetCharSet() != SHIFTJIS_CHARSET) {
    if (kind == DayOfWeekEnclosure::WideParentheses) kind = DayOfWeekEnclosure::Parentheses;
    if (kind == DayOfWeekEnclosure::WideBrackets) kind = DayOfWeekEnclosure::Brackets;
  }
  // An unknown kind takes the first entry, which has no brackets.
  const Enclosure& around = kEnclosures[size_t(kind) < std::size(kEnclosures) ? size_t(kind) : 0];
  text.append(around.opening).append(weekday).append(around.closing);
}

// Hours, minutes and seconds number their types alike.
std::string timePart(int number, int32_t type) {
  // 7 becomes "07" or, without the leading zero, " 7" with a blank. Other types give an empty
  // part, which FLAppendJoined skips along with its separator.
  if (type == vrNumericHour) return FLDatePart(number, '0');
  return type == vrNumericHourNoLeadingZero ? FLDatePart(number, ' ') : std::string();
}

// ---- What people type

// Blanks, digits and letters do not part numbers well: "03 1, 1999". Units such as those of "2001年3月5日"
// do.
bool partsNumbers(std::string_view separator) {
  const auto isPlain = [](char c) {
    return isAsciiDigit(c) || isAsciiLetter(c);
  };
  return !QMIsAllWhiteSpace(separator) && std::ranges::none_of(separator, isPlain);
}

bool isTypedEasily(const RDDateFieldFormatInstance& date) {
  return date.yearType != vrNoYear && date.monthType != vrNoMonth && date.dayType != vrNoDay &&
         partsNumbers(date.firstSeparator) && partsNumbers(date.secondSeparator);
}

RDDateFieldFormatInstance plainDateFormat() {
  RDDateFieldFormatInstance date;
  date.monthType = vrNumericMonth;
  date.firstSeparator = date.secondSeparator = "/";
  return date;
}

// The user's region has a short date also where the default format is another.
RDDateFieldFormatInstance shortDateOfRegion() {
  RDDateFieldFormatInstance date;
  const auto picture = GetLocaleInfo(userLocale(), LOCALE_SSHORTDATE);
  // The later tests read what ApplyWindowsPicture has filled in, so it must come first. If one
  // fails, the partly filled date is dropped for the plain format.
  const bool isUsable = picture && date.ApplyWindowsPicture(*picture) &&
                        date.calendarType == vrGregorianCalendar && isTypedEasily(date);
  return isUsable ? date : plainDateFormat();
}

bool tellsHalvesOfDay(const RDTimeFieldFormatInstance& time) {
  return !QMIsAllWhiteSpace(time.amString) && !QMIsAllWhiteSpace(time.pmString) &&
         QMStrCmpI(time.amString, time.pmString) != 0;
}

}  // namespace

ErrorCode FLAppendDate(std::string& text, int32_t day, const RDDateFieldFormatInstance& format,
                       const LogicalFont* font) {
  if (day == kNoDate) return 0;
  // Tested before anything is appended, so a failure leaves the text as it was. A null date has
  // already succeeded by then, whatever its format.
  if (!hasKnownParts(format)) return QMSetError(error::dateNotFormatted);
  const DateParts parts = partsOf(day, format);
  const bool hasWeekday = format.dayOfWeekType != vrNoLeadingDay;
  const bool weekdayLeads = format.dayOfWeekPosition == vrLeadingDayOfWeek;

  // The weekday stands outside the prefix and suffix, with its separator on the side of the date:
  // "Mon, 3/1/1999" or "3/1/1999 (Mon)".
  if (hasWeekday && weekdayLeads) {
    appendEnclosed(text, parts.weekday, format.dayOfWeekEnclosure, font);
    text += format.dayOfWeekSeparator;
  }
  text += format.prefixSeparator;
  FLAppendJoined(text, FLInDateOrder(format.order, parts.year, parts.month, parts.day), format.firstSeparator,
                 format.secondSeparator);
  text += format.suffixSeparator;
  if (hasWeekday && !weekdayLeads) {
    text += format.dayOfWeekSeparator;
    appendEnclosed(text, parts.weekday, format.dayOfWeekEnclosure, font);
  }
  return 0;
}

void FLAppendTime(std::string& text, int32_t seconds, const RDTimeFieldFormatInstance& format) {
  // This must come before FLTimeOfDay, whose wrapping would make an ordinary time of the null
  // value.
  if (seconds == kNoTime) return;
  const TimeOfDay time = FLTimeOfDay(seconds);
  const bool twelveHours = format.timeBase == vr12Hour;
  // Chosen by the 24-hour value, because the twelve-hour clock shows both 0 and 12 as 12.
  const std::string& halfOfDay = time.hour < 12 ? format.amString : format.pmString;

  if (twelveHours && format.amPmType == vrAmPmBefore) text += halfOfDay;
  // The parts are views of temporary strings, which live until this call has ended.
  FLAppendJoined(text,
                 {timePart(twelveHours ? FLOnTwelveHourClock(time.hour) : time.hour, format.hourType),
                  timePart(time.minute, format.minuteType), timePart(time.second, format.secondType)},
                 format.hourMinuteSeparator, format.minuteSecondSeparator);
  if (twelveHours && format.amPmType != vrAmPmBefore) text += halfOfDay;
}

ErrorCode FLAppendDateTime(std::string& text, DateTime when, const RDFieldFormatInstance& format,
                           const LogicalFont* font) {
  const DateTimeOrder order = format.dateTime->order;
  const size_t start = text.size();
  if (order == DateTimeOrder::TimeThenDate) FLAppendTime(text, when.seconds, *format.time);
  size_t between = text.size();
  if (order != DateTimeOrder::TimeOnly)
    if (auto e = FLAppendDate(text, when.day, *format.date, font)) return e;
  if (order == DateTimeOrder::DateThenTime || order == DateTimeOrder::TimeOnly) {
    between = text.size();
    FLAppendTime(text, when.seconds, *format.time);
  }
  // The separator goes in afterwards, and only if there is text on both sides of `between`. A date
  // of 8 characters and a time of 4 in an empty text give 8 and 12, so it is inserted at 8. With a
  // null time both are 8, and with a single half `between` equals `start`; neither gets one.
  if (start < between && between < text.size()) text.insert(between, format.dateTime->separator);
  return 0;
}

RDDateFieldFormatInstance FLDateFormatForEntry(RDDateFieldFormatInstance date) {
  if (date.calendarType != vrGregorianCalendar)
    date = plainDateFormat();
  else if (!isTypedEasily(date))
    date = shortDateOfRegion();
  // These changes come after the choice of format, so that they also hold for the region's short
  // date and the plain one.
  date.yearType = vrLongYear;
  date.dayOfWeekType = vrNoLeadingDay;
  date.prefixSeparator.clear();
  if (date.monthType != vrNumericMonth) date.monthType = vrLeadingZeroMonth;
  return date;
}

RDTimeFieldFormatInstance FLTimeFormatForEntry(RDTimeFieldFormatInstance time) {
  // Without distinct words for the halves of the day, a typed 1:00 could mean either, so the time
  // goes to 24 hours.
  if (time.timeBase == vr12Hour && !tellsHalvesOfDay(time)) time.timeBase = vr24Hour;
  if (time.hourType == vrNoHour) time.hourType = vrNumericHourNoLeadingZero;
  if (time.minuteType == vrNoMinute) time.minuteType = vrNumericMinute;
  for (std::string* separator : {&time.hourMinuteSeparator, &time.minuteSecondSeparator})
    if (QMIsAllWhiteSpace(*separator)) *separator = ":";
  return time;
}

// ---- Pieces

FLThreeParts FLInDateOrder(VRDateOrder order, std::string_view year, std::string_view month,
                           std::string_view day) {
  if (order == vrDayMonthYear) return {day, month, year};
  if (order == vrMonthDayYear) return {month, day, year};
  return {year, month, day};
}

void FLAppendJoined(std::string& text, const FLThreeParts& parts, std::string_view first,
                    std::string_view second) {
  text += parts[0];
  // If the middle part is missing, the first separator alone joins the outer two. If the first
  // part is missing, only the second separator is written: "", "3", "1" with "/" give "3/1".
  if (!parts[0].empty() && (!parts[1].empty() || !parts[2].empty())) text += first;
  text += parts[1];
  if (!parts[1].empty() && !parts[2].empty()) text += second;
  text += parts[2];
}

// The filler stands before the digits, and is part of the answer only where there is a single one.
std::string FLDatePart(int number, char filler) {
  // One place for the filler and eleven for the longest int, "-2147483648". There is no end mark,
  // so the answer is built from two pointers.
  char digits[12] = {filler};
  char* const first = digits + 1;
  char* const end = std::to_chars(first, std::end(digits), number).ptr;
  // 5 with the filler '0' gives "05", and 12 stays "12". The sign counts as a character, so -5
  // gets no filler.
  return {filler && end - first < 2 ? digits : first, end};
}

std::string FLShortYear(int year) {
  // 2001 gives "01". The remainder of a negative year is negative, hence the absolute value: -44
  // gives "44".
  return FLDatePart(std::abs(year % 100), '0');
}

TimeOfDay FLTimeOfDay(int32_t seconds) {
  QMNormalizeSeconds(seconds);
  return QMSecondsToTime(seconds);
}

std::string_view FLMonthName(int month, bool abbreviated, LCID locale) {
  // The items of the months follow one another from January, so the month must count from 1.
  return regionalName(locale,
                      (abbreviated ? LOCALE_SABBREVMONTHNAME1 : LOCALE_SMONTHNAME1) + uint32_t(month - 1));
}

std::string_view FLMonthNameOfDay(int month, LCID locale) {
  const Region* region = lastRegion(locale);
  return region ? std::string_view(region->monthsInDates[size_t(month - 1)]) : "";
}

std::string_view FLWeekdayName(int32_t day, bool abbreviated, LCID locale) {
  // The system's day names begin with Monday: Monday, 2, becomes 0, and Sunday, 1, becomes 6.
  const auto fromMonday = uint32_t((QMDayOfWeek(day) + 5) % 7);  // Sunday is 1 there
  return regionalName(locale, (abbreviated ? LOCALE_SABBREVDAYNAME1 : LOCALE_SDAYNAME1) + fromMonday);
}

}  // namespace vr
