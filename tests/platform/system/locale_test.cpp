/*
 * Checks the regional functions: settings of a locale, the user's own changes to them, dates and
 * times written by pictures, calendars, the order of texts, and letter case. Most cases walk
 * through a table of inputs and expected texts. The case about the user's settings changes the
 * environment and the registry files, which the whole process shares. It calls
 * reloadRegionalSettings after the changes and again after the clean-up, so that later cases do
 * not see its values.
 */
#include "platform/system/locale.h"

#include "platform/system/registry.h"
#include "support/folder.h"

using namespace vr;

constexpr LCID kGerman = 0x407, kFrench = 0x40C, kJapanese = 0x11, kTaiwan = 0x404, kKorean = 0x412,
               kArabic = 0x401, kThai = 0x1E, kHebrew = 0xD, kSwiss = 0x807, kSwedish = 0x41D,
               kRussian = 0x419;

TEST_CASE("locales have the settings that their people expect") {
  // Days count from Monday, as the German names show: SDAYNAME1 is Montag and six further is
  // Sonntag. The American first day of the week, "6", is therefore Sunday. Names of days and
  // months have consecutive item numbers, so an offset of 2 gives March.
  struct {
    LCID locale;
    uint32_t item;
    const char* value;
  } cases[] = {
      {LOCALE_ENGLISH_US, LOCALE_SDECIMAL, "."},
      {LOCALE_ENGLISH_US, LOCALE_SSHORTDATE, "M/d/yyyy"},
      {LOCALE_ENGLISH_US, LOCALE_SLONGDATE, "dddd, MMMM d, yyyy"},
      {LOCALE_ENGLISH_US, LOCALE_STIMEFORMAT, "h:mm:ss tt"},
      {LOCALE_ENGLISH_US, LOCALE_INEGCURR, "0"},
      {LOCALE_ENGLISH_US, LOCALE_IFIRSTDAYOFWEEK, "6"},
      {LOCALE_ENGLISH_US, LOCALE_IMEASURE, "1"},
      {LOCALE_ENGLISH_US, LOCALE_SABBREVLANGNAME, "ENU"},
      {LOCALE_ENGLISH_US, LOCALE_IDATE, "0"},
      {kGerman, LOCALE_SDECIMAL, ","},
      {kGerman, LOCALE_STHOUSAND, "."},
      {kGerman, LOCALE_SLIST, ";"},
      {kGerman, LOCALE_SSHORTDATE, "dd.MM.yyyy"},
      {kGerman, LOCALE_SDATE, "."},
      {kGerman, LOCALE_STIMEFORMAT, "HH:mm:ss"},
      {kGerman, LOCALE_SCURRENCY, "€"},
      {kGerman, LOCALE_ICURRENCY, "3"},
      {kGerman, LOCALE_INEGCURR, "8"},
      {kGerman, LOCALE_IMEASURE, "0"},
      {kGerman, LOCALE_IFIRSTWEEKOFYEAR, "2"},
      {kGerman, LOCALE_SDAYNAME1, "Montag"},
      {kGerman, LOCALE_SDAYNAME1 + 6, "Sonntag"},
      {kGerman, LOCALE_SABBREVMONTHNAME1 + 2, "Mär"},
      {kGerman, LOCALE_SABBREVLANGNAME, "DEU"},
      {kFrench, LOCALE_STHOUSAND, "\u00A0"},
      {kSwiss, LOCALE_INEGCURR, "2"},
      {kSwedish, LOCALE_INEGNUMBER, "1"},
      {kSwedish, LOCALE_IDATE, "2"},
      {kJapanese, LOCALE_SCURRENCY, "¥"},
      {kJapanese, LOCALE_ICURRDIGITS, "0"},
      {kThai, LOCALE_ICALENDARTYPE, "7"},
      {kArabic, LOCALE_SDECIMAL, "."},  // The own signs of Arabic belong to its own digits.
      {kArabic, LOCALE_STHOUSAND, ","},
  };
  for (auto& c : cases) {
    CAPTURE(c.locale);
    CAPTURE(c.item);
    // The result is optional. A missing setting is unequal to the text and fails the check without
    // being read.
    CHECK(GetLocaleInfo(c.locale, c.item) == std::string(c.value));
  }
  // An unknown item and an unknown locale both give no value, rather than an empty text.
  CHECK_FALSE(GetLocaleInfo(LOCALE_ENGLISH_US, 0x7777));
  CHECK_FALSE(GetLocaleInfo(0xFFFF, LOCALE_SDECIMAL));
}

TEST_CASE("the user's settings come from the environment, and from the registry before it") {
  TestFolder folder;
  useRegistryFiles(folder / "user.txt", folder / "machine.txt");
  // LC_ALL outranks LANG and the single categories, so it has to go before the other two can have
  // an effect.
  unsetenv("LC_ALL");
  setenv("LANG", "en_US.UTF-8", 1);
  // Only the time settings become German, so the month is "Januar" while the decimal sign stays
  // American. The name must be understood despite its character set and the modifier behind the
  // "@".
  setenv("LC_TIME", "de_DE.UTF-8@euro", 1);
  setRegistryValue(HKEY_CURRENT_USER, "Control Panel\\International", "sThousand", "'");
  setRegistryValue(HKEY_CURRENT_USER, "Control Panel\\International", "iDigits", 3u);
  reloadRegionalSettings();
  CHECK(userLocale() == LOCALE_ENGLISH_US);
  // Names of settings are found without regard to letter case, and the number stored for iDigits
  // comes back as text.
  CHECK(internationalSetting("sthousand") == "'");
  CHECK(internationalSetting("iDigits") == "3");
  CHECK(internationalSetting("sDecimal") == ".");
  // The user's change also applies when his locale is named outright. LOCALE_NOUSEROVERRIDE brings
  // back the locale's own comma.
  CHECK(GetLocaleInfo(LOCALE_ENGLISH_US, LOCALE_STHOUSAND) == "'");
  CHECK(GetLocaleInfo(LOCALE_USER_DEFAULT, LOCALE_STHOUSAND | LOCALE_NOUSEROVERRIDE) == ",");
  CHECK(GetLocaleInfo(LOCALE_USER_DEFAULT, LOCALE_SMONTHNAME1) == "Januar");
  CHECK_FALSE(internationalSetting("sUnknown"));
  unsetenv("LANG");
  unsetenv("LC_TIME");
  setenv("LC_ALL", "C.UTF-8", 1);
  useRegistryFiles({}, {});
  reloadRegionalSettings();
}

TEST_CASE("pictures write dates, also in other calendars") {
  SYSTEMTIME day;  // a Sunday
  day.wYear = 2001;
  day.wMonth = 2;
  day.wDay = 4;
  // The years follow from 2001: less 1988 is 13 in Japan, less 1911 is 90 in Taiwan, plus 2333 is
  // 4334 in Korea and plus 543 is 2544 in Thailand. Thai gives 2544 without a named calendar too,
  // since its own comes first. In the picture with quotes, a doubled quote writes no apostrophe,
  // and a quote left open runs to the end.
  struct {
    LCID locale;
    uint32_t calendar;
    const char *picture, *text;
  } cases[] = {
      {LOCALE_ENGLISH_US, 0, "", "2/4/2001"},
      {LOCALE_ENGLISH_US, 0, "ddd dddd, d dd M MM MMM MMMM y yy yyyy",
       "Sun Sunday, 4 04 2 02 Feb February 1 01 2001"},
      {LOCALE_ENGLISH_US, 0, "'day' d'd' 'o''clock", "day 4d oclock"},
      {kRussian, 0, "d MMMM; yyyy", "4 февраля; 2001"},  // the month in a date has another ending than alone
      {kRussian, 0, "MMMM yyyy", "февраль 2001"},
      {kGerman, CAL_GREGORIAN_US, "MMMM", "February"},
      {kJapanese, CAL_JAPAN, "gg yy/M/d", "平成 13/2/4"},
      {kTaiwan, CAL_TAIWAN, "gg y MMMM", "民國 90 2月"},
      {kKorean, CAL_KOREA, "yyyy-MM-dd", "4334-02-04"},
      {kArabic, CAL_HIJRI, "yyyy-MM-dd", "1421-11-10"},
      {kThai, CAL_THAI, "d/M/yyyy", "4/2/2544"},
      {kThai, 0, "yyyy", "2544"},
      {kHebrew, CAL_HEBREW, "d MMMM", "י״א שבט"},
  };
  for (auto& c : cases) {
    CAPTURE(c.picture);
    CHECK(GetDateFormat(c.locale, day, c.picture, c.calendar) == std::string(c.text));
  }
  // There is no 30 February. The result is empty and does not roll over into March.
  day.wDay = 30;
  CHECK_FALSE(GetDateFormat(LOCALE_ENGLISH_US, day));
}

TEST_CASE("pictures write times") {
  // In the twelve-hour forms hour 0 is written 12 with AM, and hour 12 stays 12 with PM. A single
  // "t" gives only the first letter, and a single "m" or "s" no leading zero.
  struct {
    uint16_t hour;
    const char *picture, *text;
  } cases[] = {
      {0, "h:mm:ss tt", "12:05:09 AM"}, {12, "hh:m:s t", "12:5:9 P"}, {15, "H'h'", "15h"}, {3, "HH", "03"}};
  for (auto& c : cases) {
    SYSTEMTIME t;
    t.wHour = c.hour;
    t.wMinute = 5;
    t.wSecond = 9;
    CHECK(GetTimeFormat(LOCALE_ENGLISH_US, t, c.picture) == std::string(c.text));
  }
}

TEST_CASE("a language offers its calendars") {
  // The order of the numbers is compared as well. Thai starts with 7, the same number that
  // LOCALE_ICALENDARTYPE gives for it above.
  auto ids = [](LCID locale) {
    std::vector<uint32_t> result;
    for (auto& calendar : calendarsOf(locale)) {
      CHECK_FALSE(calendar.name.empty());
      result.push_back(calendar.id);
    }
    return result;
  };
  CHECK(ids(LOCALE_ENGLISH_US) == std::vector<uint32_t>{1});
  CHECK(ids(kJapanese) == std::vector<uint32_t>{1, 3, 2});
  CHECK(ids(kTaiwan) == std::vector<uint32_t>{1, 4, 2});
  CHECK(ids(kThai) == std::vector<uint32_t>{7, 1});
}

TEST_CASE("texts are ordered as in a dictionary, and so are their keys") {
  constexpr uint32_t kCase = NORM_IGNORECASE, kWidth = NORM_IGNOREWIDTH, kKana = NORM_IGNOREKANATYPE;
  // Case decides only when the letters are equal: "a" comes before "A", but "A" before "b". A
  // hyphen weighs as little, which puts "co-op" between "coop" and "coops". In Thai the point
  // counts at its place: "1.9" comes before "15", though 19 would come after it.
  struct {
    LCID locale;
    uint32_t flags;
    std::string a, b;
    int order;
  } cases[] = {
      {LOCALE_ENGLISH_US, 0, "a", "A", -1},
      {LOCALE_ENGLISH_US, 0, "A", "b", -1},
      {LOCALE_ENGLISH_US, 0, "9", "a", -1},
      {LOCALE_ENGLISH_US, 0, "_", "9", -1},
      {LOCALE_ENGLISH_US, 0, "", "a", -1},
      {LOCALE_ENGLISH_US, kCase, "STRASSE", "Straße", -1},
      {LOCALE_ENGLISH_US, kCase, "résumé", "RÉSUMÉ", 0},
      {LOCALE_ENGLISH_US, kCase, "resume", "résumé", -1},
      {LOCALE_ENGLISH_US, kCase, "résumé", "re\u0301sume\u0301", 0},
      {LOCALE_ENGLISH_US, kCase, "가", "\u1100\u1161", 0},
      {LOCALE_ENGLISH_US, kCase, "coop", "co-op", -1},  // together, but not the same
      {LOCALE_ENGLISH_US, kCase, "co-op", "coops", -1},
      {LOCALE_ENGLISH_US, kCase, "CO-OP", "co-op", 0},
      {LOCALE_ENGLISH_US, kCase, "can't", "cant", 1},
      {LOCALE_ENGLISH_US, 0, "a b", "ab", -1},
      {kThai, kCase, "a b", "ab", -1},
      {kThai, kCase, "1.5", "15", -1},
      {kThai, 0, "1.9", "15", -1},
      {kThai, kCase, "เก", "กา", 1},
      {kGerman, 0, "ä", "z", -1},
      {kSwedish, 0, "ä", "z", 1},
      {kJapanese, 0, "か", "カ", -1},
      {kJapanese, kCase, "か", "カ", -1},
      {kJapanese, kCase | kKana, "か", "カ", 0},
      {kJapanese, kCase, "ガ", "ｶﾞ", -1},
      {kJapanese, kWidth, "ｶﾞ", "ガ", 0},
      {kJapanese, kCase | kWidth, "ＡＢＣ", "abc", 0},
      {kJapanese, kCase, "ＡＢＣ", "ａｂｃ", 0},
      {kJapanese, kCase, "ABC", "ａｂｃ", -1},
  };
  // Only the sign of a comparison matters here, not its size.
  auto sign = [](int order) {
    return (order > 0) - (order < 0);
  };
  constexpr int kMany = 5000;  // after which plain letters are compared in a faster way
  for (auto& c : cases)
    for (const int before : {0, kMany}) {
      CAPTURE(c.a);
      CAPTURE(c.b);
      CAPTURE(before);
      for (int i = 0; i < before; ++i) static_cast<void>(CompareString(c.locale, 0, "a", "b"));
      CHECK(sign(CompareString(c.locale, c.flags, c.a, c.b)) == c.order);
      // Swapping the texts must turn the sign round, which sorting relies on.
      CHECK(sign(CompareString(c.locale, c.flags, c.b, c.a)) == -c.order);
      // Keys compared as plain strings must give the same order as CompareString, so that either
      // can be used for sorting.
      CHECK(sign(sortKey(c.locale, c.flags, c.a).compare(sortKey(c.locale, c.flags, c.b))) == c.order);
    }
}

TEST_CASE("one character becomes one character") {
  // The full upper case of "ß" would be the two letters "SS", so it stays as it is. In the same
  // way "İ" becomes a plain "i" without an added combining dot.
  CHECK(toUpper("straße i ÿ ǆ") == "STRAßE I Ÿ Ǆ");
  CHECK(toLower("İSTANBUL ÄÖ") == "istanbul äö");
  CHECK((IsCharAlpha(U'ß') && IsCharAlpha(U'語') && !IsCharAlpha('1') && !IsCharAlpha('_')));
  CHECK((IsCharAlphaNumeric('1') && IsCharAlphaNumeric(U'٣') && !IsCharAlphaNumeric(' ')));
}
