// Dates and times written by pictures such as "dddd, d MMMM yyyy", also in calendars with other years and
// months.
#include <unicode/ucal.h>
#include <unicode/udat.h>
#include <unicode/uloc.h>

#include <cmath>

#include "platform/base/text.h"
#include "platform/system/picture_parts.h"
#include "platform/system/region.h"

namespace vr {
namespace {

constexpr int kKoreanYears = 2333;  // more than the Gregorian; days and months are the same
constexpr char kKoreanEra[] = "단기";

struct CalendarKind {
  CalendarId id;
  const char* type;  // as ICU names it
  LCID names;        // whose months and days it has; 0: the locale's own
};
// Looked up as kCalendars[id - 1], so the rows must keep the order of CalendarId without gaps.
// What follows a semicolon in the type is a further ICU keyword.
constexpr CalendarKind kCalendars[] = {
    {CAL_GREGORIAN, "gregorian", 0},
    {CAL_GREGORIAN_US, "gregorian", 0x409},
    {CAL_JAPAN, "japanese", 0},
    {CAL_TAIWAN, "roc", 0},
    {CAL_KOREA, "gregorian", 0},
    {CAL_HIJRI, "islamic-civil;numbers=latn", 0},
    {CAL_THAI, "buddhist", 0},
    {CAL_HEBREW, "hebrew;numbers=hebr", 0},
    {CAL_GREGORIAN_ME_FRENCH, "gregorian", 0x40C},
    {CAL_GREGORIAN_ARABIC, "gregorian", 0x401},
    {CAL_GREGORIAN_XLIT_ENGLISH, "gregorian", 0x409},
    {CAL_GREGORIAN_XLIT_FRENCH, "gregorian", 0x40C},
};

// Which calendars a language has besides the Gregorian one, and whether one of them is the usual one.
struct LanguageCalendars {
  const char* language;
  std::vector<CalendarId> ids;
};
const std::vector<CalendarId>& calendarsFor(const std::string& locale) {
  // The first match wins, so "" must stay last: every name starts with it. In each list the usual
  // calendar comes first.
  static const auto* kLanguages = new std::vector<LanguageCalendars>{
      {"ja", {CAL_GREGORIAN, CAL_JAPAN, CAL_GREGORIAN_US}},
      {"zh_Hant", {CAL_GREGORIAN, CAL_TAIWAN, CAL_GREGORIAN_US}},
      {"zh_TW", {CAL_GREGORIAN, CAL_TAIWAN, CAL_GREGORIAN_US}},
      {"ko", {CAL_GREGORIAN, CAL_KOREA, CAL_GREGORIAN_US}},
      {"th", {CAL_THAI, CAL_GREGORIAN}},
      {"he", {CAL_GREGORIAN, CAL_HEBREW, CAL_GREGORIAN_US}},
      {"ar",
       {CAL_GREGORIAN, CAL_HIJRI, CAL_GREGORIAN_US, CAL_GREGORIAN_ME_FRENCH, CAL_GREGORIAN_ARABIC,
        CAL_GREGORIAN_XLIT_ENGLISH, CAL_GREGORIAN_XLIT_FRENCH}},
      {"fa", {CAL_GREGORIAN, CAL_HIJRI, CAL_GREGORIAN_US}},
      {"ur", {CAL_GREGORIAN, CAL_HIJRI, CAL_GREGORIAN_US}},
      {"", {CAL_GREGORIAN}},
  };
  for (auto& l : *kLanguages)
    if (locale.starts_with(l.language)) return l.ids;
  return kLanguages->back().ids;
}

// Replaces each run of one letter that write() knows by its text. 'Text' in quotes stands for itself, '' is a
// quote.
template <class Write>
std::string fill(std::string_view picture, std::string_view letters, Write write) {
  std::string result;
  for (size_t i = 0; i < picture.size();) {
    char c = picture[i];
    if (c == '\'') {
      // A quote that is never closed makes the rest of the picture text.
      size_t end = picture.find('\'', i + 1);
      if (end == i + 1) result += '\'';
      result += picture.substr(i + 1, end == picture.npos ? end : end - i - 1);
      i = end == picture.npos ? picture.size() : end + 1;
      continue;
    }
    size_t end = std::min(picture.find_first_not_of(c, i), picture.size());
    // Other characters, such as dots and spaces, are copied as they are.
    if (letters.find(c) == letters.npos)
      result += picture.substr(i, end - i);
    else
      result += write(c, end - i);
    i = end;
  }
  return result;
}

// Pads with zeros but never cuts: 7 with at least 2 digits is "07", 2024 stays "2024".
std::string digits(int number, size_t least) {
  std::string text = std::to_string(number);
  return text.size() < least ? std::string(least - text.size(), '0') + text : text;
}

std::string gregorian(const Region& region, const SYSTEMTIME& t, std::string_view picture, int yearsMore,
                      const std::string& era) {
  // The added years change only the year that is written; the weekday comes from the date as
  // given. Day 0 is 1 January 1970, a Thursday: (0 + 3) % 7 = 3. The second + 7 keeps earlier
  // dates in range: day -4 gives -1, then 6, a Sunday.
  int year = t.wYear + yearsMore,
      day = int((dayNumber(t.wYear, t.wMonth, t.wDay) + 3) % 7 + 7) % 7;  // 0: Monday
  bool withDay = false;  // Beside the day's number, months have another form in some languages.
  // A pass of its own, its text thrown away, because the day may stand after the month, as in
  // "MMMM d". Going through fill() keeps a quoted d from counting.
  fill(picture, "d", [&](char, size_t run) {
    withDay |= run < 3;
    return std::string();
  });
  return fill(picture, "dMyg", [&](char letter, size_t run) -> std::string {
    if (letter == 'g') return era;
    // For 2005, "y" gives "5", "yy" gives "05" and longer runs "2005".
    if (letter == 'y') return run < 3 ? digits(year % 100, run) : digits(year, 4);
    if (run < 3) return digits(letter == 'd' ? t.wDay : t.wMonth, run);
    if (letter == 'd')
      return region.item((run == 3 ? LOCALE_SABBREVDAYNAME1 : LOCALE_SDAYNAME1) + uint32_t(day));
    if (run == 3) return region.item(LOCALE_SABBREVMONTHNAME1 + t.wMonth - 1u);
    return withDay ? region.monthsInDates[t.wMonth - 1u] : region.item(LOCALE_SMONTHNAME1 + t.wMonth - 1u);
  });
}

// ICU's formatters take long to make and serve one thread at a time.
UDateFormat* formatter(const std::string& locale) {
  struct Close {
    void operator()(UDateFormat* format) const { udat_close(format); }
  };
  // Each thread has its own formatters, so no lock is needed. The map owns them, and callers must
  // not close what they get.
  thread_local std::unordered_map<std::string, std::unique_ptr<UDateFormat, Close>> formatters;
  auto& format = formatters[locale];
  UErrorCode status = U_ZERO_ERROR;
  if (!format)
    format.reset(udat_open(UDAT_PATTERN, UDAT_PATTERN, locale.c_str(), u"UTC", 3, u"y", 1, &status));
  return format.get();
}

std::optional<std::string> inCalendar(const Region& region, const SYSTEMTIME& t, std::string_view picture,
                                      const CalendarKind& kind) {
  UDateFormat* format = formatter(region.name + "@calendar=" + kind.type);
  if (!format) return {};
  // ICU counts time in milliseconds from the start of 1970.
  double milliseconds = double(dayNumber(t.wYear, t.wMonth, t.wDay)) * 86'400'000;
  // Each run is formatted by ICU on its own, with the pattern set anew, while fill() copies the
  // text between.
  return fill(picture, "dMyg", [&](char letter, size_t run) {
    std::u16string pattern(run, char16_t(letter));
    if (letter == 'g') pattern = u"G";
    if (letter == 'y') pattern = run < 3 ? u"yy" : u"y";  // such years have as many digits as they need
    // In ICU's patterns d is always the day of the month, so names of weekdays need another
    // letter.
    if (letter == 'd' && run > 2) pattern = run == 3 ? u"ccc" : u"cccc";
    udat_applyPattern(format, false, pattern.data(), int32_t(pattern.size()));
    char16_t buffer[128];
    UErrorCode status = U_ZERO_ERROR;
    int32_t length = udat_format(format, milliseconds, buffer, 128, nullptr, &status);
    std::string text = U_FAILURE(status) ? std::string() : fromUtf16({buffer, size_t(length)});
    // A single y was asked of ICU as "yy", so its leading zero is dropped here: year 6 of a
    // Japanese era comes as "06" and becomes "6".
    return letter == 'y' && run == 1 && text.size() > 1 && text[0] == '0' ? text.substr(1) : text;
  });
}

}  // namespace

size_t takeRun(std::string_view& picture, size_t most) {
  // When the whole picture is one letter the search finds nothing, and the size is the limit. With
  // most = 2, "HHHH" gives 2 and leaves "HH".
  const size_t length = std::min({picture.find_first_not_of(picture[0]), picture.size(), most});
  picture.remove_prefix(length);
  return length;
}

std::string takeLiteral(std::string_view& picture, std::string_view letters) {
  std::string text;
  char quote = 0;
  // Either kind of quote opens a text and only the same kind closes it, so "o'clock" in double
  // quotes keeps its apostrophe. The result is empty if the picture starts with one of the
  // letters.
  for (; !picture.empty() && (quote || letters.find(picture[0]) == letters.npos); picture.remove_prefix(1)) {
    const char c = picture[0];
    if (quote ? c == quote : c == '\'' || c == '"')
      quote = quote ? 0 : c;
    else
      text += c;
  }
  return text;
}

std::vector<Calendar> calendarsOf(LCID id) {
  std::vector<Calendar> calendars;
  auto region = regionOf(id);
  if (!region) return calendars;
  for (CalendarId calendar : calendarsFor(region->name)) {
    const CalendarKind& kind = kCalendars[calendar - 1];
    // Calls either of two ICU functions that fill a buffer alike; a name that fails or does not
    // fit becomes empty.
    auto display = [&](auto name, const std::string& of) {
      char16_t buffer[128];
      UErrorCode status = U_ZERO_ERROR;
      int32_t length = name(of.c_str(), region->name.c_str(), buffer, 128, &status);
      return U_FAILURE(status) ? std::string() : fromUtf16({buffer, size_t(length)});
    };
    std::string type = kind.type,
                name = display(
                    [](auto*of, auto*in, auto*to, int size, auto*status) {
                      return uloc_getDisplayKeywordValue(of, "calendar", in, to, size, status);
                    },
                    "@calendar=" + type.substr(0, type.find(';')));
    // The Korean calendar has ICU's type "gregorian" and would otherwise bear that name.
    if (calendar == CAL_KOREA) name = kKoreanEra;
    if (kind.names) name += " (" + display(uloc_getDisplayLanguage, regionOf(kind.names)->name) + ")";
    calendars.push_back({calendar, name});
  }
  return calendars;
}

std::optional<std::string> GetDateFormat(LCID id, const SYSTEMTIME& t, std::string_view picture,
                                         uint32_t calendar) {
  auto region = regionOf(id);
  // The month is checked before daysInMonth() is asked about it. 29 February 2023 ends here.
  if (!region || !t.wMonth || t.wMonth > 12 || !t.wDay || t.wDay > daysInMonth(t.wYear, t.wMonth)) return {};
  if (picture.empty()) picture = region->item(LOCALE_SSHORTDATE);
  if (!calendar) calendar = uint32_t(atoi(region->item(LOCALE_ICALENDARTYPE).c_str()));
  // Settings that are no number read as 0, and they and unknown numbers fall back to the Gregorian
  // calendar, which also keeps the index below within the table.
  if (!calendar || calendar > std::size(kCalendars)) calendar = CAL_GREGORIAN;
  const CalendarKind& kind = kCalendars[calendar - 1];
  // This must come before the test of the type: Korea's is "gregorian" too, and its years would be
  // lost. 2024 is written as 4357.
  if (calendar == CAL_KOREA) return gregorian(*region, t, picture, kKoreanYears, kKoreanEra);
  if (kind.type != std::string_view("gregorian")) return inCalendar(*region, t, picture, kind);
  // Changed only after the picture and the calendar were chosen: those follow the locale asked
  // for, the names and the era the calendar's language.
  if (kind.names) region = regionOf(kind.names);
  return gregorian(*region, t, picture, 0, region->era);
}

std::optional<std::string> GetTimeFormat(LCID id, const SYSTEMTIME& t, std::string_view picture) {
  auto region = regionOf(id);
  if (!region || t.wHour > 23 || t.wMinute > 59 || t.wSecond > 59) return {};
  if (picture.empty()) picture = region->item(LOCALE_STIMEFORMAT);
  return fill(picture, "hHmst", [&](char letter, size_t run) -> std::string {
    size_t least = std::min<size_t>(run, 2);
    switch (letter) {
      // Hours 0 and 12 both become 12, and 13 becomes 1: (13 + 11) % 12 + 1.
      case 'h': return digits((t.wHour + 11) % 12 + 1, least);
      case 'H': return digits(t.wHour, least);
      case 'm': return digits(t.wMinute, least);
      case 's': return digits(t.wSecond, least);
    }
    // Only t is left here. A single t takes the first character, which may be several bytes long;
    // longer runs take the whole text.
    const std::string& half = region->item(t.wHour < 12 ? LOCALE_S1159 : LOCALE_S2359);
    size_t end = 0;
    if (run == 1 && !half.empty()) nextCharacter(half, end);
    return run == 1 ? half.substr(0, end) : half;
  });
}

}  // namespace vr
