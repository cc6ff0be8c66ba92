// Regional settings, and what follows them: comparing texts, writing dates and times.
//
// Settings are named by number, as stored reports and callers name them. Those of the user come from the
// environment (LC_NUMERIC, LC_MONETARY, LC_TIME, LC_MEASUREMENT, LC_COLLATE, LC_ALL, LANG); each can be
// replaced by a registry value of its old name, such as "sDecimal", in HKEY_CURRENT_USER "Control
// Panel\International".
#pragma once
#include <cstdint>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "platform/system/time.h"

namespace vr {

using LCID = uint32_t;
inline constexpr LCID LOCALE_USER_DEFAULT = 0x400, LOCALE_SYSTEM_DEFAULT = 0x800, LOCALE_INVARIANT = 0x7F,
                      LOCALE_ENGLISH_US = 0x409;

// clang-format off
enum LocaleItem : uint32_t {
  LOCALE_ILANGUAGE = 0x1, LOCALE_SLANGUAGE = 0x2,
  LOCALE_SABBREVLANGNAME = 0x3,  // three letters: "ENU", "DEU"
  LOCALE_SLIST = 0xC,
  LOCALE_IMEASURE = 0xD,         // 0: metric
  LOCALE_SDECIMAL = 0xE, LOCALE_STHOUSAND = 0xF, LOCALE_SGROUPING = 0x10, LOCALE_IDIGITS = 0x11, LOCALE_ILZERO = 0x12,
  LOCALE_SCURRENCY = 0x14, LOCALE_SINTLSYMBOL = 0x15, LOCALE_SMONDECIMALSEP = 0x16, LOCALE_SMONTHOUSANDSEP = 0x17,
  LOCALE_ICURRDIGITS = 0x19,
  LOCALE_ICURRENCY = 0x1B,       // 0 $1  1 1$  2 $ 1  3 1 $
  LOCALE_INEGCURR = 0x1C,        // 0 ($1) to 15 (1 $)
  LOCALE_SDATE = 0x1D, LOCALE_STIME = 0x1E, LOCALE_SSHORTDATE = 0x1F, LOCALE_SLONGDATE = 0x20,
  LOCALE_IDATE = 0x21,           // 0: month, day, year  1: day, month, year  2: year, month, day
  LOCALE_ITIME = 0x23,  // 0 is the clock of 12 hours.
  LOCALE_S1159 = 0x28, LOCALE_S2359 = 0x29,
  LOCALE_SDAYNAME1 = 0x2A, LOCALE_SABBREVDAYNAME1 = 0x31,     // seven each, from Monday
  LOCALE_SMONTHNAME1 = 0x38, LOCALE_SABBREVMONTHNAME1 = 0x44, // twelve each
  LOCALE_SNEGATIVESIGN = 0x51, LOCALE_STIMEFORMAT = 0x1003, LOCALE_ICALENDARTYPE = 0x1009,
  LOCALE_IFIRSTDAYOFWEEK = 0x100C,   // 0: Monday
  LOCALE_IFIRSTWEEKOFYEAR = 0x100D,  // 0: with 1 January  1: the first full one  2: with four days of the year
  LOCALE_INEGNUMBER = 0x1010,        // 0 (1)  1 -1  2 - 1  3 1-  4 1 -
  LOCALE_NOUSEROVERRIDE = 0x80000000 // joined: without the user's own replacements
};
// clang-format on
std::optional<std::string> GetLocaleInfo(LCID, uint32_t item);
// An entry of the old profile section "Intl", such as "iNegCurr"; any letter case.
std::optional<std::string> internationalSetting(std::string_view name);
// The tag for an abbreviated language name: "PTG" is "pt-PT", "JPN" "ja-JP", "DE" "de". Empty for an unknown
// one.
std::string languageTag(std::string_view abbreviation);
LCID userLocale();
void reloadRegionalSettings();  // Call it after the environment or the registry has changed.

enum CalendarId : uint32_t {
  CAL_GREGORIAN = 1,
  CAL_GREGORIAN_US,
  CAL_JAPAN,
  CAL_TAIWAN,
  CAL_KOREA,
  CAL_HIJRI,
  CAL_THAI,
  CAL_HEBREW,
  CAL_GREGORIAN_ME_FRENCH,
  CAL_GREGORIAN_ARABIC,
  CAL_GREGORIAN_XLIT_ENGLISH,
  CAL_GREGORIAN_XLIT_FRENCH
};
struct Calendar {
  CalendarId id;
  std::string name;
};
std::vector<Calendar> calendarsOf(LCID);  // the usual one first

// Pictures: d dd ddd dddd M MM MMM MMMM y yy yyyy gg, h hh H HH m mm s ss t tt, 'text'. Nothing for
// impossible dates. Without a picture the short date and the usual time are written. Without a calendar: the
// locale's own.
std::optional<std::string> GetDateFormat(LCID, const SYSTEMTIME&, std::string_view picture = {},
                                         uint32_t calendar = 0);
std::optional<std::string> GetTimeFormat(LCID, const SYSTEMTIME&, std::string_view picture = {});

// Texts are ordered as in a dictionary: hyphens and apostrophes count only between texts that are equal
// without them.
enum CompareFlags : uint32_t {
  NORM_IGNORECASE = 1,
  NORM_IGNOREKANATYPE = 0x10000,
  NORM_IGNOREWIDTH = 0x20000
};
int CompareString(LCID, uint32_t flags, std::string_view a, std::string_view b);  // below 0, 0, above 0
std::string sortKey(LCID, uint32_t flags, std::string_view);  // keys compare by their bytes as the texts do

// The first letters of a text, without their accents and case. With case or without, a text with a lower
// number comes first; equal numbers say nothing.
uint64_t sortKeyPrefix(LCID, std::string_view);

// One character becomes one character, the same everywhere.
std::string toUpper(std::string_view);
std::string toLower(std::string_view);
bool IsCharAlpha(char32_t);
bool IsCharAlphaNumeric(char32_t);

}  // namespace vr
