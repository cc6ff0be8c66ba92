// Gathers regional settings from ICU, in the form that the LOCALE_ items have.
#include "platform/system/locale.h"

#include <unicode/ucal.h>
#include <unicode/udat.h>
#include <unicode/uloc.h>
#include <unicode/ulocdata.h>
#include <unicode/unum.h>

#include <atomic>
#include <shared_mutex>

#include "platform/base/text.h"
#include "platform/system/names.h"
#include "platform/system/program.h"
#include "platform/system/region.h"
#include "platform/system/registry.h"

namespace vr {
namespace {

// The names that settings have in the profile section "Intl" and in the registry.
struct NamedItem {
  std::string_view name;
  uint32_t item;
};
// makeRegion looks up each name in the user's registry and lays the value over ICU's;
// internationalSetting finds the item that belongs to a name. Values stored for the last four,
// sDate to iTime, have no effect, because derive computes these afterwards from the pictures.
constexpr NamedItem kNamedItems[] = {
    {"sLanguage", LOCALE_SABBREVLANGNAME},
    {"sList", LOCALE_SLIST},
    {"iMeasure", LOCALE_IMEASURE},
    {"sDecimal", LOCALE_SDECIMAL},
    {"sThousand", LOCALE_STHOUSAND},
    {"sGrouping", LOCALE_SGROUPING},
    {"iDigits", LOCALE_IDIGITS},
    {"iLZero", LOCALE_ILZERO},
    {"iNegNumber", LOCALE_INEGNUMBER},
    {"sNegativeSign", LOCALE_SNEGATIVESIGN},
    {"sCurrency", LOCALE_SCURRENCY},
    {"sMonDecimalSep", LOCALE_SMONDECIMALSEP},
    {"sMonThousandSep", LOCALE_SMONTHOUSANDSEP},
    {"iCurrDigits", LOCALE_ICURRDIGITS},
    {"iCurrency", LOCALE_ICURRENCY},
    {"iNegCurr", LOCALE_INEGCURR},
    {"sShortDate", LOCALE_SSHORTDATE},
    {"sLongDate", LOCALE_SLONGDATE},
    {"sTimeFormat", LOCALE_STIMEFORMAT},
    {"s1159", LOCALE_S1159},
    {"s2359", LOCALE_S2359},
    {"iCalendarType", LOCALE_ICALENDARTYPE},
    {"iFirstDayOfWeek", LOCALE_IFIRSTDAYOFWEEK},
    {"iFirstWeekOfYear", LOCALE_IFIRSTWEEKOFYEAR},
    {"sDate", LOCALE_SDATE},
    {"sTime", LOCALE_STIME},
    {"iDate", LOCALE_IDATE},
    {"iTime", LOCALE_ITIME},
};

// Abbreviated language names that are not the ISO 639 code in capitals.
struct Abbreviation {
  LCID id;
  char name[4];
};
// Read in both directions: language() goes from the id to the letters, languageTag from the
// letters back to the id.
constexpr Abbreviation kAbbreviations[] = {
    {0x0402, "BGR"}, {0x0404, "CHT"}, {0x0405, "CSY"}, {0x0409, "ENU"}, {0x040A, "ESP"}, {0x0414, "NOR"},
    {0x0415, "PLK"}, {0x0416, "PTB"}, {0x0418, "ROM"}, {0x041B, "SKY"}, {0x041D, "SVE"}, {0x041F, "TRK"},
    {0x0425, "ETI"}, {0x0426, "LVI"}, {0x0427, "LTH"}, {0x042A, "VIT"}, {0x0804, "CHS"}, {0x0807, "DES"},
    {0x0809, "ENG"}, {0x080A, "ESM"}, {0x080C, "FRB"}, {0x0810, "ITS"}, {0x0813, "NLB"}, {0x0814, "NON"},
    {0x0816, "PTG"}, {0x081D, "SVF"}, {0x0C04, "ZHH"}, {0x0C07, "DEA"}, {0x0C09, "ENA"}, {0x0C0A, "ESN"},
    {0x0C0C, "FRC"}, {0x1007, "DEL"}, {0x1009, "ENC"}, {0x100C, "FRS"}, {0x1409, "ENZ"}, {0x140C, "FRL"},
    {0x1809, "ENI"}};

// Amounts below 0, in the order of LOCALE_INEGCURR, and numbers in that of LOCALE_INEGNUMBER.
constexpr std::string_view kNegativeAmounts[] = {"($1)", "-$1",  "$-1",   "$1-",  "(1$)", "-1$",
                                                 "1-$",  "1$-",  "-1 $",  "-$ 1", "1 $-", "$ 1-",
                                                 "$ -1", "1- $", "($ 1)", "(1 $)"};
// The place in the array is the value of LOCALE_ICURRENCY, so the order must stay: "1 $" is 3. "$"
// stands for whatever the currency symbol is.
constexpr std::string_view kAmounts[] = {"$1", "1$", "$ 1", "1 $"};
constexpr std::string_view kNegativeNumbers[] = {"(1)", "-1", "- 1", "1-", "1 -"};

template <size_t N>
std::string placeOf(const std::string& form, const std::string_view (&forms)[N], int otherwise) {
  // The result is the place as text, so "-1" among kNegativeNumbers gives "1". A form that is not
  // listed gives the fallback.
  auto found = std::find(std::begin(forms), std::end(forms), form);
  return std::to_string(found == std::end(forms) ? otherwise : found - std::begin(forms));
}

// Calls an ICU function that fills a buffer.
template <class Fill>
std::string filled(Fill fill) {
  char16_t buffer[256];
  UErrorCode status = U_ZERO_ERROR;
  int32_t length = fill(buffer, 256, &status);
  // A text of more than 256 units is a failure to ICU and comes back empty, not cut. One of
  // exactly 256 lacks the closing zero, which does no harm because the length is used.
  return U_FAILURE(status) ? std::string() : fromUtf16({buffer, size_t(length)});
}
template <class Fill>
std::string filledPlain(Fill fill) {
  char buffer[256];
  UErrorCode status = U_ZERO_ERROR;
  int32_t length = fill(buffer, 256, &status);
  return U_FAILURE(status) ? std::string() : std::string(buffer, size_t(length));
}

// Narrow and unbreakable blanks, typographic minus signs and marks of writing direction become what old code
// pages have.
std::string plain(const std::string& text, std::string_view blank = " ") {
  std::string result;
  for (size_t at = 0; at < text.size();) {
    // Characters that are not named below pass unchanged. The blank is the caller's choice:
    // symbol() asks for an unbreakable one, pictures and number forms get the ordinary one, which
    // the tables above contain.
    char32_t c = nextCharacter(text, at);
    if (c == 0x202F || c == 0xA0)
      result += blank;
    else if (c == 0x2212)
      result += '-';
    else if (c == 0xFFE5)
      result += "¥";
    else if (c != 0x200E && c != 0x200F && c != 0x61C)
      appendCharacter(result, c);
  }
  return result;
}

// An ICU pattern in the letters that callers know: EEEE is dddd, a is tt, and so on. Years have four digits.
std::string pictureFrom(const std::string& pattern) {
  std::string picture;
  for (size_t i = 0; i < pattern.size();) {
    char c = pattern[i];
    // Equal letters are handled as one run, since their number carries the meaning. "EEEE, d. MMMM
    // y" becomes "dddd, d. MMMM yyyy", and "h:mm a" becomes "h:mm tt".
    size_t run = pattern.find_first_not_of(c, i);
    run = (run == pattern.npos ? pattern.size() : run) - i;
    if (c == '\'') {
      // Quoted text is copied with its quotes, or the letters in "d 'de' MMMM" would be taken for
      // fields. Without a closing quote the rest of the pattern counts as quoted.
      size_t end = std::min(pattern.find('\'', i + 1), pattern.size() - 1);
      picture += pattern.substr(i, end + 1 - i);
      i = end + 1;
      continue;
    }
    i += run;
    switch (c) {
      case 'y': picture += "yyyy"; break;
      case 'E':
      case 'c': picture += run < 4 ? "ddd" : "dddd"; break;
      // L and c are the forms for names that stand alone; the pictures do not tell these apart
      // from M and E.
      case 'L': picture.append(run, 'M'); break;
      case 'K': picture.append(run, 'h'); break;
      case 'k': picture.append(run, 'H'); break;
      case 'a':
      case 'b':
      case 'B': picture += "tt"; break;
      // The era has no letter here. The blank that stood before it at the end of a pattern is
      // removed after the loop.
      case 'G': break;
      default: picture.append(run, c);
    }
  }
  while (picture.ends_with(' ')) picture.pop_back();
  return picture;
}

struct Names {  // The names of ICU locales, by what they are used for.
  // The order matters, as both makers fill the struct by position. makeUserRegion takes each name
  // from its own variable, so German numbers may go with English day names; makeRegionOf puts one
  // name in all six.
  std::string general, numbers, money, time, measures, collation;
};

// Every region's numbers have the digits 0 to 9 here, and need the symbols that stand between those.
std::string withLatinDigits(const std::string& name) {
  return name + "@numbers=latn";
}

class Gatherer {
 public:
  // Keeps references to both, so it must not outlive them. A part whose ICU object cannot be
  // opened leaves its items out, and the others still run.
  Gatherer(Region& region, const Names& names) : region_(region), names_(names) {}

  // No part reads what another has set. derive is not called here, because the user's own settings
  // have to come in between.
  void gather() {
    language();
    numbers();
    money();
    dates();
    names();
  }

 private:
  // Adds the item if it is missing. money() and derive() hold such references while they add
  // further items, so the container must keep references valid on insertion, as the standard maps
  // do.
  std::string& item(uint32_t i) { return region_.items[i]; }

  void language() {
    char id[8];
    snprintf(id, sizeof id, "%04X", region_.id);
    item(LOCALE_ILANGUAGE) = id;
    const char* name = names_.general.c_str();
    item(LOCALE_SLANGUAGE) = filled([&](auto* to, int32_t size, auto* status) {
      // The name is passed twice, as the locale to describe and as the language to describe it in:
      // German is "Deutsch" here.
      return uloc_getDisplayName(name, name, to, size, status);
    });
    std::string& shortName = item(LOCALE_SABBREVLANGNAME) = uloc_getISO3Language(name);
    // Clearing this bit turns small ASCII letters into capitals, "deu" into "DEU". The table then
    // has the last word: 0x0807 becomes "DES".
    for (char& c : shortName) c = char(c & ~32);  // capitals
    for (auto& a : kAbbreviations)
      if (a.id == region_.id) shortName = a.name;
    UErrorCode status = U_ZERO_ERROR;
    bool imperial = ulocdata_getMeasurementSystem(names_.measures.c_str(), &status) == UMS_US;
    // Only the American system counts as imperial; the British one that ICU also knows gives "0".
    item(LOCALE_IMEASURE) = imperial ? "1" : "0";
  }

  static std::string symbol(UNumberFormat* format, UNumberFormatSymbol which) {
    // A blank between groups of digits stays unbreakable, so that a number is not torn apart at
    // the end of a line.
    return plain(filled([&](auto* to, int32_t size, auto* status) {
                   return unum_getSymbol(format, which, to, size, status);
                 }),
                 "\u00A0");
  }
  // How a number looks: its signs and symbols around a 1.
  static std::string form(UNumberFormat* format, UNumberFormatTextAttribute before,
                          UNumberFormatTextAttribute after, const std::string& currency) {
    // With the prefix "-", the suffix " €" and the currency "€" this gives "-1 $", place 8 in
    // kNegativeAmounts. Affixes differ from region to region, but the tables need to know just one
    // symbol.
    std::string result;
    for (auto which : {before, after}) {
      std::string text = plain(filled([&](auto* to, int32_t size, auto* status) {
        return unum_getTextAttribute(format, which, to, size, status);
      }));
      // An empty currency would be found at 0 and put a "$" before plain numbers, hence the second
      // condition.
      if (size_t at = text.find(currency); !currency.empty() && at != text.npos)
        text.replace(at, currency.size(), "$");
      result += which == before ? text + "1" : text;
    }
    return result;
  }

  void numbers() {
    UErrorCode status = U_ZERO_ERROR;
    UNumberFormat* format =
        unum_open(UNUM_DECIMAL, nullptr, 0, withLatinDigits(names_.numbers).c_str(), nullptr, &status);
    if (U_FAILURE(status)) return;
    item(LOCALE_SDECIMAL) = symbol(format, UNUM_DECIMAL_SEPARATOR_SYMBOL);
    item(LOCALE_STHOUSAND) = symbol(format, UNUM_GROUPING_SEPARATOR_SYMBOL);
    // Reads the decimal sign set above. In a list of numbers the two must differ, so a decimal
    // comma calls for a semicolon.
    item(LOCALE_SLIST) = item(LOCALE_SDECIMAL) == "," ? ";" : ",";
    // The sizes of the groups of digits, from the right; 0 repeats the last.
    int first = unum_getAttribute(format, UNUM_GROUPING_SIZE);
    int others = unum_getAttribute(format, UNUM_SECONDARY_GROUPING_SIZE);
    // Groups of 3 throughout give "3;0". Where 3 is followed by groups of 2, as in India, the
    // result is "3;2;0".
    item(LOCALE_SGROUPING) =
        std::to_string(first) + (others > 0 && others != first ? ";" + std::to_string(others) : "") + ";0";
    // The digits, the leading zero and the negative sign are the same for each region and are not
    // asked of ICU.
    item(LOCALE_IDIGITS) = "2";
    item(LOCALE_ILZERO) = "1";  // 0.5, not .5
    item(LOCALE_SNEGATIVESIGN) = "-";
    item(LOCALE_INEGNUMBER) =
        placeOf(form(format, UNUM_NEGATIVE_PREFIX, UNUM_NEGATIVE_SUFFIX, {}), kNegativeNumbers, 1);
    unum_close(format);
  }

  void money() {
    UErrorCode status = U_ZERO_ERROR;
    const std::string name = withLatinDigits(names_.money);
    // Americans write amounts below 0 in brackets, others with the sign that numbers have.
    bool american = names_.money.ends_with("_US");
    auto style = american ? UNUM_CURRENCY_ACCOUNTING : UNUM_CURRENCY;
    UNumberFormat* format = unum_open(style, nullptr, 0, name.c_str(), nullptr, &status);
    if (U_FAILURE(status)) return;
    // Must be set before the two forms below, which look for this symbol in the affixes.
    std::string& currency = item(LOCALE_SCURRENCY) = symbol(format, UNUM_CURRENCY_SYMBOL);
    item(LOCALE_SINTLSYMBOL) = symbol(format, UNUM_INTL_CURRENCY_SYMBOL);
    item(LOCALE_SMONDECIMALSEP) = symbol(format, UNUM_MONETARY_SEPARATOR_SYMBOL);
    item(LOCALE_SMONTHOUSANDSEP) = symbol(format, UNUM_MONETARY_GROUPING_SEPARATOR_SYMBOL);
    item(LOCALE_ICURRDIGITS) = std::to_string(unum_getAttribute(format, UNUM_MAX_FRACTION_DIGITS));
    item(LOCALE_ICURRENCY) =
        placeOf(form(format, UNUM_POSITIVE_PREFIX, UNUM_POSITIVE_SUFFIX, currency), kAmounts, 0);
    // Forms that the tables lack count as "$1" above and as "-$1" here.
    item(LOCALE_INEGCURR) =
        placeOf(form(format, UNUM_NEGATIVE_PREFIX, UNUM_NEGATIVE_SUFFIX, currency), kNegativeAmounts, 1);
    unum_close(format);
  }

  // The Gregorian calendar is forced so that pictures and names fit each other also where a region
  // counts by another one. The caller closes the format; null means that ICU could not open it.
  UDateFormat* dateFormat(UDateFormatStyle time, UDateFormatStyle date) {
    UErrorCode status = U_ZERO_ERROR;
    std::string name = names_.time + "@calendar=gregorian";
    UDateFormat* format = udat_open(time, date, name.c_str(), nullptr, 0, nullptr, 0, &status);
    return U_FAILURE(status) ? nullptr : format;
  }
  std::string picture(UDateFormatStyle time, UDateFormatStyle date) {
    UDateFormat* format = dateFormat(time, date);
    if (!format) return {};
    std::string pattern = filled([&](auto* to, int32_t size, auto* status) {
      // With false, ICU gives the letters that are the same for each locale, and pictureFrom knows
      // no others.
      return udat_toPattern(format, false, to, size, status);
    });
    udat_close(format);
    return pictureFrom(plain(pattern));
  }

  void dates() {
    // The first argument is the time and the second the date; UDAT_NONE leaves that half out.
    item(LOCALE_SSHORTDATE) = picture(UDAT_NONE, UDAT_SHORT);
    item(LOCALE_SLONGDATE) = picture(UDAT_NONE, UDAT_FULL);
    item(LOCALE_STIMEFORMAT) = picture(UDAT_MEDIUM, UDAT_NONE);
    UErrorCode status = U_ZERO_ERROR;
    // This takes the plain name, without the forced calendar, because the region's own calendar is
    // what is asked for.
    UCalendar* calendar = ucal_open(nullptr, 0, names_.time.c_str(), UCAL_DEFAULT, &status);
    if (U_FAILURE(status)) return;
    int firstDay = ucal_getAttribute(calendar, UCAL_FIRST_DAY_OF_WEEK);  // 1: Sunday
    int days = ucal_getAttribute(calendar, UCAL_MINIMAL_DAYS_IN_FIRST_WEEK);
    std::string_view type = ucal_getType(calendar, &status);
    // Turns ICU's count from Sunday = 1 into one from Monday = 0: Sunday gives 6 % 7 = 6, Monday 7
    // % 7 = 0, Saturday 12 % 7 = 5.
    item(LOCALE_IFIRSTDAYOFWEEK) = std::to_string((firstDay + 5) % 7);
    // How many days of the new year its first week needs: all seven give "1", at least four, as in
    // ISO 8601, give "2", and fewer give "0", the week of January 1.
    item(LOCALE_IFIRSTWEEKOFYEAR) = days >= 7 ? "1" : days >= 4 ? "2" : "0";
    item(LOCALE_ICALENDARTYPE) = std::to_string(type == "buddhist"            ? CAL_THAI
                                                : type.starts_with("islamic") ? CAL_HIJRI
                                                                              : CAL_GREGORIAN);
    ucal_close(calendar);
  }

  void names() {
    UDateFormat* format = dateFormat(UDAT_NONE, UDAT_FULL);
    if (!format) return;
    auto name = [&](UDateFormatSymbolType type, int i) {
      return filled([&](auto* to, int32_t size, auto* status) {
        return udat_getSymbols(format, type, i, to, size, status);
      });
    };
    for (int i = 0; i < 7; ++i) {
      int fromSunday = i == 6 ? 1 : i + 2;  // ICU: 1 is Sunday; here 0 is Monday
      // Relies on the item numbers of the seven days, and below of the twelve months, following
      // each other without a gap.
      item(LOCALE_SDAYNAME1 + i) = name(UDAT_STANDALONE_WEEKDAYS, fromSunday);
      item(LOCALE_SABBREVDAYNAME1 + i) = name(UDAT_STANDALONE_SHORT_WEEKDAYS, fromSunday);
    }
    for (int i = 0; i < 12; ++i) {
      item(LOCALE_SMONTHNAME1 + i) = name(UDAT_STANDALONE_MONTHS, i);
      item(LOCALE_SABBREVMONTHNAME1 + i) = name(UDAT_STANDALONE_SHORT_MONTHS, i);
      // Some languages inflect a month beside a day: Polish has "listopad" alone but "listopada"
      // in a date. Both forms are kept.
      region_.monthsInDates[i] = name(UDAT_MONTHS, i);
    }
    item(LOCALE_S1159) = plain(name(UDAT_AM_PMS, 0));
    item(LOCALE_S2359) = plain(name(UDAT_AM_PMS, 1));
    // Era 0 is the one before Christ, era 1 the present one.
    region_.era = name(UDAT_ERAS, 1);
    udat_close(format);
  }

  Region& region_;
  const Names& names_;
};

// What is seen in the pictures: the order, the separators, the kind of clock.
void derive(Region& region) {
  // Takes what stands between the first field and the second: in "dd.MM.yyyy" the letters end at 2
  // and go on at 3, which gives ".". A picture with fewer than two fields has no separator.
  auto firstSeparator = [](const std::string& picture, std::string_view letters) {
    size_t start = picture.find_first_of(letters);
    size_t from = picture.find_first_not_of(letters, start), to = picture.find_first_of(letters, from);
    return from == picture.npos || to == picture.npos ? std::string() : picture.substr(from, to - from);
  };
  const std::string &date = region.items[LOCALE_SSHORTDATE], &time = region.items[LOCALE_STIMEFORMAT];
  size_t year = date.find('y'), month = date.find('M'), day = date.find('d');
  // A part that is missing has the place npos and so counts as last. "yyyy-MM-dd" gives "2",
  // "dd.MM.yyyy" gives "1", and "M/d/yyyy" gives "0".
  region.items[LOCALE_IDATE] = year < month ? "2" : day < month ? "1" : "0";
  region.items[LOCALE_SDATE] = firstSeparator(date, "dMy");
  region.items[LOCALE_STIME] = firstSeparator(time, "hHms");
  region.items[LOCALE_ITIME] = time.find('H') == time.npos ? "0" : "1";
}

// "sr_RS.UTF-8@latin" as ICU spells it.
std::string icuName(std::string name) {
  std::string modifier = name.find('@') == name.npos ? "" : name.substr(name.find('@') + 1);
  // The modifier has to be saved before this cut. "C.UTF-8" becomes "C" here and is then
  // recognised below.
  name = name.substr(0, name.find_first_of(".@"));
  if (name.empty() || name == "C" || name == "POSIX") return "en_US";
  if (modifier == "latin" || modifier == "cyrillic")
    name.insert(std::min(name.find('_'), name.size()), modifier == "latin" ? "_Latn" : "_Cyrl");
  std::string whole = filledPlain([&](auto* to, int32_t size, auto* status) {
    return uloc_canonicalize(name.c_str(), to, size, status);
  });
  // ICU has no three-letter code for a language it does not know, and such names fall back to
  // American English.
  return uloc_getISO3Language(whole.c_str())[0] ? whole : "en_US";
}

std::string fromEnvironment(const char* category) {
  // The order is that of POSIX: LC_ALL beats the single category, and LANG fills the gaps. An
  // empty variable counts as unset.
  for (const char* variable : {"LC_ALL", category, "LANG"})
    if (auto value = environmentVariable(variable); value && !value->empty()) return icuName(*value);
  return "en_US";
}

// A locale's likely country decides about its money and measures: "ja" is "ja_JP".
std::string withCountry(const std::string& name) {
  if (filledPlain([&](auto* to, int32_t size, auto* status) {
        return uloc_getCountry(name.c_str(), to, size, status);
      }).size())
    return name;
  // ICU adds the script too, "ja_Jpan_JP", but the country stays at the end, where money() looks
  // for it.
  std::string likely = filledPlain([&](auto* to, int32_t size, auto* status) {
    return uloc_addLikelySubtags(name.c_str(), to, size, status);
  });
  return likely.empty() ? name : likely;
}

// The order of steps is fixed: ICU's values first, the user's over them, and derive last, so that
// the date order and separators fit the user's own pictures. After that the region is constant, so
// threads can share it without a lock.
std::shared_ptr<const Region> makeRegion(LCID id, const Names& names, bool users) {
  auto region = std::make_shared<Region>();
  region->id = id;
  region->name = names.time;
  region->collation = names.collation;
  Gatherer(*region, names).gather();
  if (users) {
    for (auto& named : kNamedItems) {
      auto value = registryValue(HKEY_CURRENT_USER, "Control Panel\\International", named.name);
      if (!value) continue;
      // Settings may be stored as text or as a number; 1 becomes "1". A value of another type
      // leaves ICU's in place.
      if (auto* text = std::get_if<std::string>(&*value)) region->items[named.item] = *text;
      if (auto* number = std::get_if<uint32_t>(&*value)) region->items[named.item] = std::to_string(*number);
    }
  }
  derive(*region);
  return region;
}

LCID idOf(const std::string& name) {
  LCID id = uloc_getLCID(name.c_str());
  // Zero must not get out as an id, because regionOf takes it for the user's region.
  return id ? id : LOCALE_ENGLISH_US;
}

std::shared_ptr<const Region> makeUserRegion(bool withReplacements) {
  std::string general = withCountry(fromEnvironment("LC_CTYPE"));
  Names names{general,
              withCountry(fromEnvironment("LC_NUMERIC")),
              withCountry(fromEnvironment("LC_MONETARY")),
              withCountry(fromEnvironment("LC_TIME")),
              withCountry(fromEnvironment("LC_MEASUREMENT")),
              fromEnvironment("LC_COLLATE")};
  // The region's id follows LC_CTYPE alone, even if the other categories name different countries.
  return makeRegion(idOf(general), names, withReplacements);
}

std::shared_ptr<const Region> makeRegionOf(LCID id) {
  // The system's default is the environment's region without the user's registry settings.
  if (id == LOCALE_SYSTEM_DEFAULT) return makeUserRegion(false);
  std::string name =
      id == LOCALE_INVARIANT ? "en_US" : filledPlain([&](auto* to, int32_t size, auto* status) {
        return uloc_getLocaleForLCID(id, to, size, status);
      });
  // An id that ICU does not know gives null. cachedRegion keeps that answer too, so callers must
  // be ready for it.
  if (name.empty() || name == "root") return nullptr;
  name = withCountry(name);
  return makeRegion(id, {name, name, name, name, name, name}, false);
}

struct Regions {
  // Counts the reloads. It changes under the exclusive lock, but being atomic it can be read by
  // regionVersion without one.
  std::atomic<uint32_t> version{0};
  std::shared_mutex mutex;
  // Shared pointers let a caller go on using a region after a reload has emptied the map.
  std::unordered_map<LCID, std::shared_ptr<const Region>> known;
};
Regions& regions() {
  // Not destroyed at the end of the process, so the destructors of other static objects may still
  // ask for a region.
  static auto* all = new Regions;
  return *all;
}

std::shared_ptr<const Region> cachedRegion(LCID id) {
  Regions& all = regions();
  uint32_t version;
  {
    std::shared_lock lock(all.mutex);
    // Read under the same lock as the map. If it is 3 here and a reload makes it 4 while the
    // region is being built, the result goes to this caller but not into the map.
    version = all.version;
    if (auto found = all.known.find(id); found != all.known.end()) return found->second;
  }
  // Built without the lock, so that slow reading does not hold up other threads. Two threads may
  // build the same region; try_emplace keeps the first, and both get that one.
  auto made = id == LOCALE_USER_DEFAULT ? makeUserRegion(true) : makeRegionOf(id);
  std::lock_guard lock(all.mutex);
  if (version != all.version) return made;  // of settings that were read anew meanwhile: not to be kept
  return all.known.try_emplace(id, made).first->second;
}

}  // namespace

const std::string& Region::item(uint32_t i) const {
  // Gives absent items a text to refer to. Other references last as long as the region, so the
  // caller must hold on to its pointer.
  static const std::string none;
  auto found = items.find(i);
  return found == items.end() ? none : found->second;
}

std::shared_ptr<const Region> regionOf(LCID id) {
  auto users = cachedRegion(LOCALE_USER_DEFAULT);
  // Asking for the user's region by its number also gives the one with the user's settings. An
  // unknown id gives null.
  return !id || id == LOCALE_USER_DEFAULT || id == users->id ? users : cachedRegion(id);
}

std::optional<std::string> GetLocaleInfo(LCID id, uint32_t item) {
  bool users = !(item & LOCALE_NOUSEROVERRIDE);
  // The flag has to go before the lookup, since the items are stored without it.
  item &= ~uint32_t(LOCALE_NOUSEROVERRIDE);
  if (!users && (!id || id == LOCALE_USER_DEFAULT)) id = LOCALE_SYSTEM_DEFAULT;
  // Without the user's settings regionOf must be avoided, as it would swap the user's own id for
  // the region that has them.
  auto region = users ? regionOf(id) : cachedRegion(id);
  if (!region) return {};
  auto found = region->items.find(item);
  return found == region->items.end() ? std::nullopt : std::optional(found->second);
}

std::optional<std::string> internationalSetting(std::string_view name) {
  for (auto& named : kNamedItems)
    if (equalNames(named.name, name)) return GetLocaleInfo(LOCALE_USER_DEFAULT, named.item);
  return {};
}

std::string languageTag(std::string_view abbreviation) {
  std::string name = lowerName(abbreviation);
  if (name.size() == 2) return name;
  auto known = std::ranges::find_if(kAbbreviations, [&](auto& a) { return equalNames(a.name, name); });
  // "ENU" is in the table and leads over its id to "en-US". "DEU" is not; ICU shortens it to "de",
  // the likely country is added, and the result is "de-DE".
  name = withCountry(filledPlain([&](auto* to, int32_t size, auto* status) {
    return known != std::end(kAbbreviations) ? uloc_getLocaleForLCID(known->id, to, size, status)
                                             : uloc_getLanguage(name.c_str(), to, size, status);
  }));
  auto part = [&](auto get) {
    return filledPlain(
        [&](auto* to, int32_t size, auto* status) { return get(name.c_str(), to, size, status); });
  };
  std::string language = part(uloc_getLanguage), country = part(uloc_getCountry);
  // Abbreviations of another length, and languages without a two-letter code, give an empty text.
  return abbreviation.size() == 3 && language.size() == 2 ? language + "-" + country : "";
}

uint32_t regionVersion() {
  // Whoever keeps something made from a region can note this number and start afresh when it has
  // changed.
  return regions().version;
}

LCID userLocale() {
  return cachedRegion(LOCALE_USER_DEFAULT)->id;
}

void reloadRegionalSettings() {
  // Emptying the map and counting up happen under one exclusive lock, so cachedRegion cannot pair
  // old regions with the new number. The settings are read again at the next request.
  std::lock_guard lock(regions().mutex);
  regions().known.clear();
  ++regions().version;
}

}  // namespace vr
