/*
 * Writes numbers, dates and times as text and reads numbers back. FormatDouble lets Decimal split
 * a double into digits and the place of the point, rounds those digits and writes them out one by
 * one; the other writers of doubles rely on to_chars alone. The readers of doubles share
 * parseNumber, which turns the caller's separator into a point for from_chars. parseHundredths
 * then returns to the text to move the point there, so that scaling does not start from a rounded
 * double.
 */
#include "framework/base/number_text.h"

#include <algorithm>
#include <charconv>
#include <cmath>
#include <limits>

#include "framework/base/decimal.h"
#include "framework/base/text.h"
#include "platform/base/ascii.h"
#include "platform/base/text.h"
#include "platform/system/locale.h"

namespace vr {
namespace {

constexpr int kSignificantDigits = 15;

std::string written(double value, std::chars_format format, int precision) {
  // In fixed notation the largest double has 309 digits before the point, so 308 + 10 characters
  // also hold a sign and the point.
  constexpr int kRoomBesideDecimals = std::numeric_limits<double>::max_exponent10 + 10;
  std::string text(size_t(std::max(precision, 0)) + kRoomBesideDecimals, '\0');
  char* end = std::to_chars(text.data(), text.data() + text.size(), value, format, precision).ptr;
  return {text.data(), end};
}

// A number without its sign: 0.digits times 10 to the power of `point`.
struct Decimal {
  std::string digits;
  int point = 0;

  explicit Decimal(double magnitude) {
    if (magnitude == 0) return;
    constexpr int kDecimals = std::numeric_limits<double>::max_digits10 - 1;
    std::string text = written(magnitude, std::chars_format::scientific, kDecimals);  // "1.25...e+01"
    size_t exponent = text.find('e');
    digits = text.substr(0, exponent).erase(1, 1);
    // For 12.5 the digits are 125 and zeros, and exponent 1 becomes point 2, since 0.125 times 100
    // is 12.5. QMAtoi accepts the plus sign of "+01", which from_chars does not.
    point = QMAtoi(std::string_view(text).substr(exponent + 1)) + 1;
  }

  void roundTo(int count) {  // Rounds to so many digits; halves go up.
    if (count >= int(digits.size())) return;
    bool up = count >= 0 && digits[size_t(count)] >= '5';
    digits.resize(size_t(std::max(count, 0)));
    if (!up) return;
    // Nines at the end carry over and are dropped: 1996 rounded to 3 digits goes from "199" to "1"
    // and then "2", and digitAt supplies the zeros. If nothing but nines was left, as in 0.996 to
    // 2 digits, a single 1 stands one place higher.
    digits.erase(digits.find_last_not_of('9') + 1);
    if (digits.empty()) {
      digits = "1";
      ++point;
    } else {
      ++digits.back();
    }
  }

  char digitAt(int place) const {
    return place >= 0 && place < int(digits.size()) ? digits[size_t(place)] : '0';
  }
};

char32_t usersSeparator() {
  char32_t first = QMString::CharAt(GetLocaleInfo(LOCALE_USER_DEFAULT, LOCALE_SDECIMAL).value_or(""), 0);
  return first ? first : '.';
}

// White space is skipped only before the number. With a comma as separator a point is refused, as
// are exponents and plus signs.
std::optional<double> parseNumber(std::string_view text, char32_t separator) {
  std::string plain;
  for (size_t at = 0; at < text.size();) {
    char32_t c = nextCharacter(text, at);
    if (c == separator)
      plain += '.';
    else if (isAsciiDigit(c) || c == '-')
      plain += char(c);
    else if (!plain.empty() || !QMIsWhiteSpace(c))
      return {};
  }
  double value = 0;
  const char* last = plain.data() + plain.size();
  auto [end, failure] = std::from_chars(plain.data(), last, value, std::chars_format::fixed);
  // What cannot be held is too large, or else a fraction so small that it is nothing.
  const bool isNothing =
      failure == std::errc::result_out_of_range && plain.find_first_not_of("-0") == plain.find('.');
  // A failed from_chars leaves the value at 0, which is the answer for a fraction too small to
  // hold.
  if ((failure != std::errc() && !isNothing) || end != last) return {};
  return value;
}

}  // namespace

std::string formatPadded(int64_t value, bool zeros, int width) {
  std::string text = std::to_string(value);
  // Zeros go behind the minus sign and blanks before it: -5 in width 4 is "-005" or "  -5". A
  // longer number is never cut.
  if (width > int(text.size()))
    text.insert(zeros && value < 0 ? 1 : 0, size_t(width) - text.size(), zeros ? '0' : ' ');
  return text;
}

std::string isoDate(const CalendarDate& date) {
  return formatPadded(date.year, true, 4) + '-' + formatPadded(date.month, true, 2) + '-' +
         formatPadded(date.day, true, 2);
}

std::string isoTime(const TimeOfDay& time) {
  return formatPadded(time.hour, true, 2) + ':' + formatPadded(time.minute, true, 2) + ':' +
         formatPadded(time.second, true, 2);
}

std::string QMString::FormatDouble(double value, bool& negative, int decimals, bool inUnits) {
  if (!inUnits) value *= 0.01;
  negative = value < 0;
  if (!std::isfinite(value)) return written(std::fabs(value), std::chars_format::fixed, 0);
  decimals = std::clamp(decimals, 0, int(INT16_MAX));

  Decimal number(std::fabs(value));
  number.roundTo(number.point + decimals);
  // Digits beyond the 15th become zeros, so 0.1 with 17 decimals does not end in a stray 1.
  number.roundTo(kSignificantDigits);
  if (number.digits.empty() && value != 0) return "0";  // Too small for its decimals: then it has none.

  std::string text = number.point > 0 ? "" : "0";
  for (int place = 0; place < number.point; ++place) text += number.digitAt(place);
  if (decimals) text += '.';
  // A negative point yields the zeros after the decimal point: 0.05 has point -1, so places -1 and
  // 0 give "05".
  for (int i = 0; i < decimals; ++i) text += number.digitAt(number.point + i);
  return text;
}

std::string formatNumber(double value, int precision, bool fixed) {
  return written(value, fixed ? std::chars_format::fixed : std::chars_format::general, precision);
}

std::string QMFormatNumber(double value, int precision, bool fixed) {
  std::string text = formatNumber(value, precision, fixed);
  QMString::SetCharAt(text, QMString::FindChar(text, '.'), usersSeparator());
  return text;
}

std::optional<double> QMParseNumber(std::string_view text) {
  return parseNumber(text, '.');
}

std::optional<double> QMParseNumberLocale(std::string_view text) {
  return parseNumber(text, usersSeparator());
}

std::optional<double> parseHundredths(std::string_view text) {
  const std::optional<double> number = QMParseNumber(text);
  if (!number) return {};
  return movePointInText(text.substr(text.find_first_not_of(' ')), 2).value_or(toHundredths(*number));
}

int32_t QMAtoi(std::string_view text) {
  text.remove_prefix(std::min(text.find_first_not_of(" \t\n\v\f\r"), text.size()));
  // The plus goes only if a digit follows, so "+-5" gives 0 and not -5.
  if (text.size() > 1 && text[0] == '+' && isAsciiDigit(char32_t(text[1]))) text.remove_prefix(1);
  int32_t value = 0;
  if (std::from_chars(text.data(), text.data() + text.size(), value).ec == std::errc::result_out_of_range)
    return text[0] == '-' ? INT32_MIN : INT32_MAX;
  return value;
}

}  // namespace vr
