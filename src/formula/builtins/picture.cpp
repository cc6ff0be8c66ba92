// Dates and times: a run of one letter stands for a part, as the table below has it. All else stands for
// itself, and so do letters between ' or ".
//
// Numbers: "0" is a digit, "#" a digit or a blank, "," separates thousands and "." the decimals.
#include "formula/builtins/picture.h"

#include <algorithm>

#include "formula/values/type.h"
#include "framework/base/text.h"
#include "values/format_date.h"

namespace vr {
namespace {

// ---- Dates and times

struct Moment {
  int32_t day;
  CalendarDate date;
  TimeOfDay time;
  std::string_view designator;
  bool showsDay;  // "8 czerwca", where the month alone is "czerwiec"
};

struct Token {
  std::string_view letters;
  uint32_t longest;  // characters that the length of the formula's field has for it; 0: as the designator
  std::string (*render)(const Moment&);
};

// The lengths are those that stored reports have. So a weekday's short name has more room than its full one.
// Where a region has longer names, these count.
// clang-format off
constexpr Token kDateTokens[] = {
    {"yy",    2, [](const Moment& m) { return FLShortYear(m.date.year); }},
    {"yyyy",  4, [](const Moment& m) { return FLDatePart(m.date.year); }},
    {"M",     2, [](const Moment& m) { return FLDatePart(m.date.month); }},
    {"MM",    2, [](const Moment& m) { return FLDatePart(m.date.month, '0'); }},
    {"MMM",  11, [](const Moment& m) { return std::string(FLMonthName(m.date.month, true)); }},
    {"MMMM", 25, [](const Moment& m) { return std::string(m.showsDay ? FLMonthNameOfDay(m.date.month)
                                                                     : FLMonthName(m.date.month, false)); }},
    {"d",     2, [](const Moment& m) { return FLDatePart(m.date.day, ' '); }},
    {"dd",    2, [](const Moment& m) { return FLDatePart(m.date.day, '0'); }},
    {"ddd",  18, [](const Moment& m) { return std::string(FLWeekdayName(m.day, true)); }},
    {"dddd", 14, [](const Moment& m) { return std::string(FLWeekdayName(m.day, false)); }},
};
constexpr Token kTimeTokens[] = {
    {"h",     2, [](const Moment& m) { return FLDatePart(FLOnTwelveHourClock(m.time.hour), ' '); }},
    {"hh",    2, [](const Moment& m) { return FLDatePart(FLOnTwelveHourClock(m.time.hour), '0'); }},
    {"H",     2, [](const Moment& m) { return FLDatePart(m.time.hour, ' '); }},
    {"HH",    2, [](const Moment& m) { return FLDatePart(m.time.hour, '0'); }},
    {"m",     2, [](const Moment& m) { return FLDatePart(m.time.minute, ' '); }},
    {"mm",    2, [](const Moment& m) { return FLDatePart(m.time.minute, '0'); }},
    {"s",     2, [](const Moment& m) { return FLDatePart(m.time.second, ' '); }},
    {"ss",    2, [](const Moment& m) { return FLDatePart(m.time.second, '0'); }},
    {"t",     1, [](const Moment& m) { return QMString::Left(m.designator, 1); }},
    {"tt",    0, [](const Moment& m) { return std::string(m.designator); }},
};
// clang-format on

bool isDateLetter(char c) {
  return c == 'y' || c == 'M' || c == 'd';
}

bool isTimeLetter(char c) {
  return c == 'h' || c == 'H' || c == 'm' || c == 's' || c == 't';
}

// Which letters of a picture have a meaning.
struct PictureLetters {
  bool dates = false;
  bool times = false;
};

// Hands on the tokens and the literal texts in their order. False: the picture is invalid.
bool parsePicture(std::string_view picture, bool dates, bool times, auto takeToken, auto takeLiteral) {
  auto isQuote = [](char c) {
    return c == '\'' || c == '"';
  };
  auto isLetter = [&](char c) {
    return (dates && isDateLetter(c)) || (times && isTimeLetter(c));
  };
  for (size_t end = 0; !picture.empty(); picture.remove_prefix(end)) {
    const char first = picture.front();
    if (isQuote(first)) {
      const size_t closing = picture.find(first, 1);
      if (closing == picture.npos) return false;
      takeLiteral(picture.substr(1, closing - 1));
      end = closing + 1;
    } else if (isLetter(first)) {
      end = std::min(picture.find_first_not_of(first), picture.size());
      const auto& tokens = isDateLetter(first) ? kDateTokens : kTimeTokens;
      const Token* token = std::ranges::find(tokens, picture.substr(0, end), &Token::letters);
      if (token == std::end(tokens)) return false;
      takeToken(*token);
    } else {
      for (end = 1; end < picture.size() && !isQuote(picture[end]) && !isLetter(picture[end]);) ++end;
      takeLiteral(picture.substr(0, end));
    }
  }
  return true;
}

bool showsDay(std::string_view picture, PictureLetters letters) {
  bool found = false;
  parsePicture(
      picture, letters.dates, letters.times,
      [&](const Token& token) { found |= token.letters == "d" || token.letters == "dd"; },
      [](std::string_view) {});
  return found;
}

// In a date-time with one null half, a null date is left out, and a null time is midnight.
bool formatPicture(DateTime when, std::string_view picture, PictureLetters letters, FLDesignators designators,
                   std::string& text) {
  const bool hasDate = when.day != kNoDate, isNull = when == DateTime{};
  const TimeOfDay time = when.seconds == kNoTime ? TimeOfDay{} : FLTimeOfDay(when.seconds);
  const Moment moment{when.day, hasDate ? QMDayNumberToDate(when.day) : CalendarDate{}, time,
                      time.hour < 12 ? designators.morning : designators.afternoon,
                      showsDay(picture, letters)};
  return parsePicture(
      picture, letters.dates, letters.times,
      [&](const Token& token) {
        if (isDateLetter(token.letters.front()) ? hasDate : !isNull) text += token.render(moment);
      },
      [&](std::string_view literal) {
        if (!isNull) text += literal;
      });
}

// The most characters that a token of a date gives in the user's region.
uint32_t longestText(const Token& token) {
  int32_t longest = int32_t(token.longest);
  for (const bool showsDay : {false, true})
    for (uint8_t month = 1; month <= 12; ++month) {  // the days are any twelve in a row
      const Moment moment{month, {2001, month, month}, {}, {}, showsDay};
      longest = std::max(longest, QMString::GetLength(token.render(moment)));
    }
  return uint32_t(longest);
}

// ---- Numbers

struct AroundPoint {
  std::string_view whole, fraction;
  explicit AroundPoint(std::string_view text)
      : whole(text.substr(0, text.find('.'))),
        fraction(text.substr(std::min(whole.size() + 1, text.size()))) {}
};

bool isValid(const AroundPoint& picture) {
  return !(picture.whole.empty() && picture.fraction.empty()) && !picture.whole.starts_with(',') &&
         picture.whole.find_first_not_of("#0,") == picture.whole.npos &&
         picture.fraction.find_first_not_of("#0") == picture.fraction.npos;
}

char fillerOf(char place) {
  return place == '0' ? '0' : ' ';
}

// Digits for which the picture has no place stand in front, without separators.
std::string wholeInPicture(std::string_view digits, std::string_view picture, std::string_view separator) {
  size_t places = picture.size() - size_t(std::ranges::count(picture, ','));
  std::string text(digits.substr(0, digits.size() - std::min(places, digits.size())));
  bool begun = !text.empty();
  for (char place : picture) {
    if (!places) break;
    if (place == ',') {
      if (begun) text += separator;
      continue;
    }
    text += places > digits.size() ? fillerOf(place) : digits[digits.size() - places];
    begun = begun || text.back() != ' ';
    --places;
  }
  return text;
}

}  // namespace

bool FLFormatDatePicture(int32_t day, std::string_view picture, std::string& text) {
  return formatPicture({day, kNoTime}, picture, {.dates = true}, {}, text);
}

bool FLFormatTimePicture(int32_t seconds, std::string_view picture, FLDesignators designators,
                         std::string& text) {
  return formatPicture({kNoDate, seconds}, picture, {.times = true}, designators, text);
}

bool FLFormatDateTimePicture(DateTime when, std::string_view picture, FLDesignators designators,
                             std::string& text) {
  return formatPicture(when, picture, {.dates = true, .times = true}, designators, text);
}

uint32_t FLEstimatePictureLength(std::string_view picture, uint32_t designatorLength, bool dates,
                                 bool times) {
  uint32_t length = 0;
  const bool valid = parsePicture(
      picture, dates, times,
      [&](const Token& token) { length += token.longest ? longestText(token) : designatorLength; },
      [&](std::string_view literal) { length += uint32_t(QMString::GetLength(literal)); });
  return valid ? length : kFLAnyTextLength;
}

uint32_t FLLongestCalendarName() {
  int32_t longest = 0;
  for (int i = 1; i <= 12; ++i)
    for (std::string_view name : {FLMonthName(i, false), FLWeekdayName(i, false)})
      longest = std::max(longest, QMString::GetLength(name));
  return uint32_t(longest);
}

bool FLFormatNumberPicture(std::string_view picture, std::string_view thousandSymbol,
                           std::string_view decimalSymbol, std::string& number, std::string_view before) {
  const AroundPoint places(picture);
  if (!isValid(places)) return false;
  const std::string_view mantissa = std::string_view(number).substr(0, number.find('e'));
  const std::string_view exponent = std::string_view(number).substr(mantissa.size());
  const AroundPoint digits(mantissa);

  std::string text = wholeInPicture(digits.whole, places.whole, exponent.empty() ? thousandSymbol : "");
  const size_t blanks = std::min(text.find_first_not_of(' '), text.size());
  const size_t taken = std::min(blanks, size_t(QMString::GetLength(before)));
  text.replace(blanks - taken, taken, before);

  if (!places.fraction.empty()) text += decimalSymbol;
  for (size_t i = 0; i < places.fraction.size(); ++i)
    text += i < digits.fraction.size() ? digits.fraction[i] : fillerOf(places.fraction[i]);
  if (!exponent.empty()) text.erase(text.find_last_not_of(' ') + 1).append(exponent);
  number = std::move(text);
  return true;
}

}  // namespace vr
