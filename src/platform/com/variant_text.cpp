/*
 * Writes numbers and dates as text and reads them back by regional settings. Numbers pass through
 * a plain form with "." as the decimal sign: realText and localNumber lead out, plainNumber and
 * realFromText lead in. A date is read by a DateReader made for that one text, which first gathers
 * numbers, words and a time in any order and then decides which number is the year, month, day or
 * hour. The month names it compares with are kept per thread between calls.
 */
#include "platform/com/variant_text.h"

#include <algorithm>
#include <charconv>
#include <cmath>

#include "platform/base/ascii.h"
#include "platform/base/text.h"
#include "platform/system/picture_parts.h"
#include "platform/system/region.h"

namespace vr {
namespace {

std::string setting(LCID lcid, uint32_t item) {
  return GetLocaleInfo(lcid ? lcid : LOCALE_USER_DEFAULT, item).value_or("");
}

constexpr std::string_view kSpaces[] = {" ", "\t", "\u00A0",
                                        "\u202F"};  // the last two stand in formats of many countries

// An empty token, as from a setting that is absent, must not count as found: the loops that strip
// a text from behind would never end.
bool dropBack(std::string_view& text, std::string_view token) {
  if (token.empty() || !text.ends_with(token)) return false;
  text.remove_suffix(token.size());
  return true;
}
bool dropSpace(std::string_view& text) {
  return std::any_of(std::begin(kSpaces), std::end(kSpaces), [&](auto s) { return dropBeginning(text, s); });
}

}  // namespace

// Rounds to the given number of significant digits, drops the zeros at the end and then chooses
// the form. With 15 digits 1234.5 is first "1.23450000000000e+03"; five digits tell something and
// the exponent is 3, so 5 - 1 - 3 = 1 decimal gives "1234.5". 1e20 has too large an exponent and
// becomes "1E+20".
std::string realText(double value, int digits) {
  if (!std::isfinite(value)) return std::isnan(value) ? "NaN" : value < 0 ? "-Infinity" : "Infinity";
  char text[40];
  auto end = std::to_chars(text, text + sizeof text, value, std::chars_format::scientific, digits - 1).ptr;
  auto e = std::find(text, end, 'e');
  // The point stops the loop, so 0 keeps its one digit. That needs a point in the text, and so at
  // least 2 digits asked for.
  auto last = e;  // behind the last digit that tells something
  while (last[-1] == '0') --last;
  if (last[-1] == '.') --last;
  // told: the digits up to there, without sign and point
  int exponent = 0, told = int(last - text) - (*text == '-') - (last - text > 2 + (*text == '-'));
  // from_chars takes a minus but no plus, so a plus is skipped.
  std::from_chars(e[1] == '+' ? e + 2 : e + 1, end, exponent);
  if (exponent >= digits || told - 1 - exponent > digits)
    return std::string(text, last) + 'E' + std::string(e + 1, end);
  return std::string(text, std::to_chars(text, text + sizeof text, value, std::chars_format::fixed,
                                         std::max(told - 1 - exponent, 0))
                               .ptr);
}

std::optional<double> realFromText(std::string_view plain) {
  double value = 0;
  auto [end, error] = std::from_chars(plain.data(), plain.data() + plain.size(), value);
  // The same error stands for too large and too small, and the sign of the exponent tells them
  // apart: "1e-400" is 0, "1e400" gives nothing.
  if (error == std::errc::result_out_of_range) {  // too near to 0 is 0
    size_t e = plain.find_first_of("eE");
    if (e != plain.npos && plain.substr(e + 1).starts_with('-')) return 0.0;
  }
  return error == std::errc() && end == plain.data() + plain.size() ? std::optional(value) : std::nullopt;
}

std::string localNumber(std::string plain, LCID lcid) {
  if (size_t point = plain.find('.'); point != plain.npos)
    plain.replace(point, 1, setting(lcid, LOCALE_SDECIMAL));
  return plain;
}

// Strips signs, symbols and spaces from the front, then from the back, and reads the digits left
// between. With "," as decimal and "." as group sign, "(1.234,5 €)" loses its brackets and the
// symbol, counts as negative and becomes "-1234.5".
std::optional<std::string> plainNumber(std::string_view text, LCID lcid) {
  std::string currency = setting(lcid, LOCALE_SCURRENCY), decimal = setting(lcid, LOCALE_SDECIMAL),
              group = setting(lcid, LOCALE_STHOUSAND);
  int signs = 0, symbols = 0;
  bool negative = false, open = false, close = false;
  for (bool more = true; more;) {
    if (dropSpace(text)) continue;
    if (dropBeginning(text, "-")) {
      negative = true;
      ++signs;
    } else if (dropBeginning(text, "+"))
      ++signs;
    else if (!open && dropBeginning(text, "(")) {
      open = negative = true;
      ++signs;
    } else if (dropBeginning(text, currency))
      ++symbols;
    else
      more = false;
  }
  for (bool more = true; more;) {
    if (std::any_of(std::begin(kSpaces), std::end(kSpaces), [&](auto s) { return dropBack(text, s); }))
      continue;
    if (open && !close && dropBack(text, ")"))
      close = true;
    else if (dropBack(text, "-")) {
      negative = true;
      ++signs;
    } else if (dropBack(text, currency))
      ++symbols;
    else
      more = false;
  }
  // Brackets count as a sign, so "(-5)" has two and is refused, as are "-5-" and a bracket left
  // open.
  if (signs > 1 || symbols > 1 || open != close) return {};

  std::string plain(negative, '-');
  // Group signs count between the first digit and the decimal sign, and their places are not
  // checked: "12,34" is 1234 where the comma groups.
  bool point = false, digits = false;
  // A group sign of several bytes is mostly a special space, for which people type a plain one.
  while (!text.empty()) {
    if (isAsciiDigit(text[0])) {
      plain += text[0];
      digits = true;
      text.remove_prefix(1);
    } else if (!point && dropBeginning(text, decimal)) {
      plain += '.';
      point = true;
    } else if (!digits || point || !(dropBeginning(text, group) || (group.size() > 1 && dropSpace(text)))) {
      break;
    }
  }
  if (!digits) return {};
  if (plain.back() == '.') plain.pop_back();
  if (text.empty()) return plain;
  if ((text[0] | 32) != 'e') return {};
  text.remove_prefix(1);
  plain += 'e';
  if (dropBeginning(text, "-"))
    plain += '-';
  else
    dropBeginning(text, "+");
  if (text.empty() || !std::all_of(text.begin(), text.end(), isAsciiDigit)) return {};
  return plain.append(text);
}

std::string dateText(DATE date, LCID lcid) {
  if (!lcid) lcid = LOCALE_USER_DEFAULT;
  auto moment = systemTime(date);
  if (!moment) return {};
  // Day 0 of a DATE stands for a time alone: 0.5 gives just the time. Midnight is left out on
  // other days, but kept on this one, or the text of 0.0 would be empty.
  bool baseDay = moment->wYear == 1899 && moment->wMonth == 12 && moment->wDay == 30;
  bool midnight = !moment->wHour && !moment->wMinute && !moment->wSecond;
  std::string day = baseDay ? "" : GetDateFormat(lcid, *moment).value_or("");
  if (midnight && !baseDay) return day;
  return day + (baseDay ? "" : " ") + GetTimeFormat(lcid, *moment).value_or("");
}

namespace {

// What stands behind the first part with one of these letters: " h " of "HH 'h' mm".
std::string signBehind(std::string_view picture, std::string_view letters) {
  constexpr std::string_view kParts = "hHmst";
  for (takeLiteral(picture, kParts); !picture.empty();) {
    const char letter = picture[0];
    takeRun(picture);
    std::string sign = takeLiteral(picture, kParts);
    if (letters.find(letter) != letters.npos) return sign;
  }
  return {};
}

std::string plainWord(std::string_view text) {  // "a. m." is "am", "Sept." is "sept"
  std::string plain;
  while (!text.empty()) {
    if (dropSpace(text) || dropBeginning(text, ".")) continue;
    plain += text[0];
    text.remove_prefix(1);
  }
  return toLower(plain);
}

// From 1, or 0 if no month is called so. Each record may ask, so a thread keeps the names that it used last.
int monthNamed(std::string_view plainName, LCID lcid, uint32_t flags) {
  // The names hold for one lcid, one set of flags and one regionVersion(); if one of them differs,
  // the whole list is built anew. Being per thread, it needs no lock.
  thread_local struct {
    LCID lcid = 0;
    uint32_t flags = 0, version = 0;
    std::vector<std::pair<std::string, int>> months;
  } last;
  const uint32_t version = regionVersion();
  if (last.months.empty() || lcid != last.lcid || flags != last.flags || version != last.version) {
    last = {lcid, flags, version, {}};
    const bool isSystems = (flags & LOCALE_NOUSEROVERRIDE) && (!lcid || lcid == LOCALE_USER_DEFAULT);
    const std::shared_ptr<const Region> region = regionOf(isSystems ? LOCALE_SYSTEM_DEFAULT : lcid);
    for (int i = 0; i < 12; ++i) {
      if (region)
        last.months.emplace_back(plainWord(region->monthsInDates[size_t(i)]), i + 1);  // "8 czerwca"
      // English names are accepted beside the region's own. The first match wins, so the region's
      // names go in before them.
      for (LCID names : {lcid, LOCALE_ENGLISH_US})
        for (uint32_t item : {LOCALE_SMONTHNAME1, LOCALE_SABBREVMONTHNAME1})
          last.months.emplace_back(plainWord(setting(names, (item + uint32_t(i)) | flags)), i + 1);
    }
  }
  for (const auto& [name, month] : last.months)
    if (name == plainName) return month;
  return 0;
}

// Reads "2/29/2000", "29 Feb 2000", "2000-02-29 13:30", "1:30:15 PM" and what else people write. In some
// regions that is "16.30.15" or "16 h 30"; then "8.6.2017" is a date unless the text is one of a time alone.
class DateReader {
 public:
  DateReader(std::string_view text, LCID lcid, uint32_t flags, bool timeAlone)
      : rest_(text), lcid_(lcid), flags_(flags), timeAlone_(timeAlone) {
    const std::string picture = setting(lcid_, LOCALE_STIMEFORMAT | flags_);
    hourSign_ = signBehind(picture, "hH");
    minuteSign_ = signBehind(picture, "m");
  }

  // Separators are skipped without regard to which they are, so "2000-02-29" and "2/29/2000" both
  // leave three numbers for placeDay. placeNoon must run first, as it may take the hour of "3 PM"
  // out of those numbers. An empty text fails in placeDay.
  std::optional<DATE> read() {
    while (!rest_.empty()) {
      if (dropSpace(rest_) || dropBeginning(rest_, ",") || dropBeginning(rest_, "/") ||
          dropBeginning(rest_, "-") || dropBeginning(rest_, "."))
        continue;
      if (isAsciiDigit(rest_[0]) ? !takeNumber() : !takeWord()) return {};
    }
    if (!placeNoon() || !placeDay()) return {};
    return dateOf(moment_);
  }

 private:
  struct Part {
    int value, digits;
  };

  // Stops at the fifth digit and then refuses the number, which keeps the value small. The count
  // of digits includes leading zeros and later helps to tell a year.
  std::optional<Part> number() {
    Part part{0, 0};
    while (!rest_.empty() && isAsciiDigit(rest_[0]) && part.digits < 5) {
      part = {part.value * 10 + rest_[0] - '0', part.digits + 1};
      rest_.remove_prefix(1);
    }
    return part.digits && part.digits < 5 ? std::optional(part) : std::nullopt;
  }

  bool takeNumber() {
    auto first = number();
    if (!first) return false;
    // Where "." is also the hour sign, it can mean a time only if a time alone is expected or the
    // date is complete: in "8.6.2017 16.30" the 8 goes to the date, but the 16 comes after three
    // parts and starts a time.
    const bool hasDate = parts_.size() + (month_ ? 1 : 0) == 3;
    if (!dropSign(":") && !((timeAlone_ || hasDate || hourSign_ != ".") && dropSign(hourSign_))) {
      parts_.push_back(*first);
      return parts_.size() <= 3;
    }
    if (hasTime_) return false;
    hasTime_ = true;
    auto minute = number();
    auto second = dropSign(":") || dropSign(minuteSign_) ? number() : Part{0, 1};
    if (!minute || !second || first->value > 23 || minute->value > 59 || second->value > 59) return false;
    moment_.wHour = uint16_t(first->value);
    moment_.wMinute = uint16_t(minute->value);
    moment_.wSecond = uint16_t(second->value);
    return true;
  }

  // Spaces around the sign are optional on both sides, so " h " fits "16h30" as well as "16 h 30".
  // The position moves only on a match, which lets the caller try one sign after another.
  bool dropSign(std::string_view sign) {
    while (dropSpace(sign)) continue;
    while (dropBack(sign, " ")) continue;
    std::string_view rest = rest_;
    while (dropSpace(rest)) continue;
    if (!dropBeginning(rest, sign)) return false;
    while (dropSpace(rest)) continue;
    rest_ = rest;
    return true;
  }

  // "a. m." is written in many ways.
  bool dropHalf(std::string half) {
    half = plainWord(half);
    std::string_view rest = rest_;
    std::string found;
    while (found.size() < half.size() && !rest.empty()) {
      if (dropSpace(rest)) continue;
      size_t next = 0;
      nextCharacter(rest, next);
      found += plainWord(std::string(rest.substr(0, next)));
      rest.remove_prefix(next);
    }
    // A letter right behind means that a longer word merely begins like the half, so nothing is
    // taken.
    size_t next = 0;
    if (half.empty() || found != half || (!rest.empty() && IsCharAlpha(nextCharacter(rest, next))))
      return false;
    rest_ = rest;
    return true;
  }

  // Whether a picture of the region has it between its parts: "8 de junio de 2017", "8.06.2017 г."
  bool isUnit(const std::string& word) const {
    // Collects the words between the parts of the region's pictures, each with spaces around it,
    // so that "de" matches as a whole word and "d" does not. Dots become spaces because plainWord
    // has removed them from the word too.
    constexpr std::string_view kParts = "dMyghHmst";
    std::string units;
    for (uint32_t item : {LOCALE_SSHORTDATE, LOCALE_SLONGDATE, LOCALE_STIMEFORMAT}) {
      if (item == LOCALE_STIMEFORMAT && !hasTime_) continue;
      const std::string picture = setting(lcid_, item | flags_);
      for (std::string_view rest = picture; !rest.empty();) {
        units += ' ' + takeLiteral(rest, kParts) + ' ';
        if (!rest.empty()) takeRun(rest);
      }
    }
    std::ranges::replace_if(
        units, [](char c) { return c == '.' || c == ','; }, ' ');
    return toLower(units).find(' ' + word + ' ') != units.npos;
  }

  bool takeWord() {
    // Tried before month names, in English and in the region's own form. The exchange gives back
    // the former value, so a second half of the day is refused, as is a second month below.
    for (const char half : {'a', 'p'})
      if (dropHalf(half == 'a' ? "am" : "pm") ||
          dropHalf(setting(lcid_, (half == 'a' ? LOCALE_S1159 : LOCALE_S2359) | flags_)))
        return !std::exchange(half_, half);
    std::string word;
    for (size_t at = 0; !rest_.empty(); at = 0) {
      const char32_t c = nextCharacter(rest_, at);
      std::string_view behind = rest_;
      // Many scripts write vowels as marks, which are no letters: "फ़रवरी".
      const bool goesOn = !word.empty() && (c == '.' || (c > 0x7F && !dropSpace(behind)));
      if (!IsCharAlpha(c) && !goesOn) break;
      word += rest_.substr(0, at);
      rest_.remove_prefix(at);
    }
    if (word.empty()) return false;
    word = plainWord(word);
    const int month = monthNamed(word, lcid_, flags_);
    return month ? !std::exchange(month_, month) : isUnit(word);
  }

  bool placeNoon() {
    if (!half_) return true;
    // The last number is the hour: "29 Feb 2000 3 PM" has gathered 29, 2000 and 3, and leaves 29
    // and 2000 for placeDay.
    if (!hasTime_) {  // "3 PM"
      if (parts_.empty()) return false;
      moment_.wHour = uint16_t(parts_.back().value);
      parts_.pop_back();
      hasTime_ = true;
    }
    if (!moment_.wHour || moment_.wHour > 12) return false;
    // 12 AM becomes 0, 12 PM stays 12 and 3 PM becomes 15.
    moment_.wHour = uint16_t(moment_.wHour % 12 + (half_ == 'p' ? 12 : 0));
    return true;
  }

  bool placeDay() {
    // 0 month day year, 1 day month year, 2 year month day.
    std::string order = setting(lcid_, LOCALE_IDATE | flags_);
    int year = localNow().wYear, month = month_, day = 1;
    if (parts_.empty() && !month_) {
      year = 1899;  // The day 0 of a DATE stands for a time alone.
      month = 12;
      day = 30;
      if (!hasTime_) return false;
    } else if (month_) {
      if (parts_.empty() || parts_.size() > 2) return false;
      // With a named month, one number is a day of the current year unless it can only be a year:
      // "Feb 2000" is the first of that month. Of two numbers the year may stand on either side.
      bool yearFirst = parts_.size() == 2 && isYear(parts_[0]);
      if (parts_.size() == 1 && isYear(parts_[0])) {
        year = fullYear(parts_[0]);
      } else {
        day = parts_[yearFirst].value;
        if (parts_.size() == 2) year = fullYear(parts_[!yearFirst]);
      }
    } else if (parts_.size() == 1) {
      return false;
    } else {
      // A first number that cannot be a day is the year in any region; the region's order decides
      // just the unclear cases. With order "2", "17-06-08" is 8 June 2017. Behind a leading year
      // the month comes before the day.
      bool yearFirst = parts_.size() == 3 && (isYear(parts_[0]) || (order == "2" && !isYear(parts_[2])));
      if (parts_.size() == 3) {
        year = fullYear(parts_[yearFirst ? 0 : 2]);
        parts_.erase(parts_.begin() + (yearFirst ? 0 : 2));
      }
      bool dayFirst = order == "1" && !yearFirst;
      month = parts_[dayFirst].value;
      day = parts_[!dayFirst].value;
      // A month above 12 must be the day, so "29/2/2000" is read also where the month comes first.
      if (month > 12) std::swap(month, day);
    }
    if (year >= kFirstBuddhistYear && year <= kLastBuddhistYear &&
        setting(lcid_, LOCALE_ICALENDARTYPE | flags_) == std::to_string(CAL_THAI))
      year -= kBuddhistYearsAhead;
    if (month < 1 || month > 12 || day < 1 || day > daysInMonth(year, month)) return false;
    moment_.wYear = uint16_t(year);
    moment_.wMonth = uint16_t(month);
    moment_.wDay = uint16_t(day);
    return true;
  }
  // In Thailand people write either. Years far ahead stand for "no end": 2999, 9999.
  static constexpr int kBuddhistYearsAhead = 543, kFirstBuddhistYear = 2400, kLastBuddhistYear = 2700;
  // A part that cannot be a day or a month.
  static bool isYear(Part p) { return p.digits > 2 || p.value > 31; }
  // Two digits below 30 belong to this century: 29 is 2029, 30 is 1930.
  static int fullYear(Part p) { return p.digits > 2 ? p.value : p.value + (p.value < 30 ? 2000 : 1900); }

  // A view of the caller's text, which must outlive the reader.
  std::string_view rest_;
  LCID lcid_;
  uint32_t flags_;
  bool timeAlone_;
  std::string hourSign_, minuteSign_;
  std::vector<Part> parts_;
  SYSTEMTIME moment_;
  int month_ = 0;
  char half_ = 0;
  bool hasTime_ = false;
};

}  // namespace

std::optional<DATE> dateFromText(std::string_view text, LCID lcid, uint32_t flags) {
  return DateReader(text, lcid, flags, /*timeAlone=*/false).read();
}

// Where "." parts hours, minutes and seconds, "10.11.12" is a time here. "8.6.2017" fails as one,
// because 2017 is no second, and the next attempt reads it as a date.
std::optional<DATE> timeFromText(std::string_view text, LCID lcid, uint32_t flags) {
  const auto time = DateReader(text, lcid, flags, /*timeAlone=*/true).read();
  return time ? time : dateFromText(text, lcid, flags);
}

}  // namespace vr
