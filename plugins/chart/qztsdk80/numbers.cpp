/*
 * Writes a number as text in the user's regional style. formatNumber scales the value, picks its
 * decimals and passes its size without a sign to fixed or withPower; signedNumber or currency then
 * puts the sign, brackets and symbol around the digits. The regional settings are read anew on
 * each call, with a fallback for each one that can't be had.
 */
#include "plugins/chart/qztsdk80/numbers.h"

#include <algorithm>
#include <charconv>
#include <cmath>
#include <cstring>

#include "platform/system/locale.h"

namespace vr::chartEngine {
namespace {

constexpr int kMostDecimals = 15;
constexpr double kLargestPlain = 1e15,
                 kSmallestPlain = 1e-7;  // Beyond them an automatic format writes powers of ten.

std::string setting(uint32_t item, const char* otherwise) {
  return GetLocaleInfo(LOCALE_USER_DEFAULT, item).value_or(otherwise);
}

// from_chars leaves its target alone when it finds no number, so `otherwise` is also the answer
// for a text that can't be read.
int numberSetting(uint32_t item, int otherwise) {
  const std::string text = setting(item, "");
  std::from_chars(text.data(), text.data() + text.size(), otherwise);
  return otherwise;
}

// "1234567" with "3;2;0" becomes "12,34,567": the sizes of groups from the right, of which the last is
// repeated.
std::string grouped(const std::string& digits, const std::string& separator) {
  // Digits must not be empty, as parts.back() needs a part. fixed sees to that, since to_chars
  // writes at least one digit before the point.
  const std::string sizes = setting(LOCALE_SGROUPING, "3;0");
  std::vector<std::string> parts;
  size_t end = digits.size(), at = 0;
  int size = 0;
  while (end > 0) {
    if (at < sizes.size()) {
      int next = 0;
      const auto read = std::from_chars(sizes.data() + at, sizes.data() + sizes.size(), next);
      at = size_t(read.ptr - sizes.data()) + 1;
      // A 0 after a size keeps that size for the rest: "3;0" turns 1234567 into 1,234,567. A 0 at
      // the start leaves size at 0, and the digits stay in one group.
      if (next > 0 || !size) size = next;
    }
    const size_t length = size > 0 ? std::min(size_t(size), end) : end;
    parts.push_back(digits.substr(end - length, length));
    end -= length;
  }
  // The parts were cut from the right, so they are joined from the last one back to the first.
  std::string text = parts.back();
  for (size_t i = parts.size() - 1; i-- > 0;) (text += separator) += parts[i];
  return text;
}

std::string fixed(double size, int decimals, uint32_t decimalItem, uint32_t thousandsItem) {
  // The largest double has 309 digits before the point. With the point and at most 15 decimals
  // that makes 325 characters.
  char digits[400];
  const auto end = std::to_chars(digits, digits + sizeof digits, size, std::chars_format::fixed, decimals);
  const std::string_view all(digits, size_t(end.ptr - digits));
  const size_t point = std::min(all.find('.'), all.size());
  std::string text = grouped(std::string(all.substr(0, point)), setting(thousandsItem, ","));
  if (point < all.size()) (text += setting(decimalItem, ".")) += all.substr(point + 1);
  return text;
}

// Keeps up to five decimals and drops zeros at the end: 1.5e15 becomes 1.5E+15, and 2e-8 becomes
// 2E-08 after the bare point has gone as well.
std::string withPower(double size) {
  char digits[40];
  const auto end = std::to_chars(digits, digits + sizeof digits, size, std::chars_format::scientific, 5);
  std::string text(digits, end.ptr);
  const size_t power = text.find('e');
  std::string mantissa = text.substr(0, power);
  mantissa.erase(mantissa.find_last_not_of('0') + 1);
  if (mantissa.ends_with('.')) mantissa.pop_back();
  if (const size_t point = mantissa.find('.'); point != mantissa.npos)
    mantissa.replace(point, 1, setting(LOCALE_SDECIMAL, "."));
  return mantissa + "E" + text.substr(power + 1);
}

// The decimals that tell numbers apart whose difference is the step, or those of the number itself.
int decimalsFor(double size, double step) {
  // With a step of .25 the scaled values are .25, 2.5 and 25, so the answer is 2 and the number 1
  // is written 1.00 beside 1.25. Without a step the tolerance grows along with the scale, which
  // hides binary rounding: .1 + .2 needs one decimal, not 15.
  for (int decimals = 0; decimals < kMostDecimals; ++decimals) {
    const double scaled = (step ? step : size) * std::pow(10, decimals);
    if (std::abs(scaled - std::round(scaled)) <
        (step ? 1e-6 : std::max(size, 1.) * 1e-10 * std::pow(10, decimals)))
      return decimals;
  }
  return kMostDecimals;
}

// Places of the symbol and the sign are numbered as the regional settings do.
std::string currency(const std::string& amount, const std::string& symbol, bool isNegative) {
  constexpr const char* kPositive[] = {"$1", "1$", "$ 1", "1 $"};
  constexpr const char* kNegative[] = {"($1)", "-$1",  "$-1",  "$1-",  "(1$)", "-1$",  "1-$",   "1$-",
                                       "-1 $", "-$ 1", "1 $-", "$ 1-", "$ -1", "1- $", "($ 1)", "(1 $)"};
  const char* pattern = isNegative ? kNegative[std::clamp(numberSetting(LOCALE_INEGCURR, 1), 0, 15)]
                                   : kPositive[std::clamp(numberSetting(LOCALE_ICURRENCY, 0), 0, 3)];
  std::string text;
  // Only the pattern is searched for signs, so a "$" within the symbol itself is not replaced
  // again. Pattern 8, "-1 $", turns 5 and € into "-5 €".
  for (const char* p = pattern; *p; ++p) {
    if (*p == '$')
      text += symbol;
    else if (*p == '1')
      text += amount;
    else if (*p == '-')
      text += setting(LOCALE_SNEGATIVESIGN, "-");
    else
      text += *p;
  }
  return text;
}

std::string signedNumber(const std::string& amount, bool isNegative) {
  if (!isNegative) return amount;
  const std::string sign = setting(LOCALE_SNEGATIVESIGN, "-");
  switch (numberSetting(LOCALE_INEGNUMBER, 1)) {
    case 0: return "(" + amount + ")";
    case 2: return sign + " " + amount;
    case 3: return amount + sign;
    case 4: return amount + " " + sign;
  }
  // Stands for 1 and for any number without a case above.
  return sign + amount;
}

// A field that is filled to its end has no closing null, so the search stops at its size.
template <size_t size>
std::string textIn(const char (&field)[size]) {
  return {field, strnlen(field, size)};
}

}  // namespace

void initNumberFormat(ChartNumberFormat& format) {
  std::memset(&format, 0, sizeof format);
  const std::string symbol = setting(LOCALE_SCURRENCY, "$");
  // A long symbol is cut to leave the last byte 0, as memset set it.
  const size_t length = std::min(symbol.size(), sizeof format.currencyText - 1);
  std::memcpy(format.currencyText, symbol.data(), length);
}

std::string formatNumber(double value, const ChartNumberFormat& format, double step) {
  const double divisor = format.divisor;
  // A divisor that is 0, negative or not finite is ignored.
  if (std::isfinite(divisor) && divisor > 0) value /= divisor;
  // Checked after the division, since a tiny divisor can make a finite value overflow. Such a
  // value gives an empty text.
  if (!std::isfinite(value)) return {};
  const ChartNumberKind kind = format.kind;
  const bool isCurrency = kind == ChartNumberKind::Currency, isPercent = kind == ChartNumberKind::Percent;
  // Multiplied before the decimals are applied, so they count for the percentage: .256 with one
  // decimal is 25.6%.
  if (isPercent) value *= 100;
  const std::string suffix = textIn(format.suffix) + (isPercent ? "%" : "");
  const double size = std::abs(value);

  // 0 is excluded, or it would count as too small and be written with a power.
  if (kind == ChartNumberKind::Automatic && size && (size >= kLargestPlain || size < kSmallestPlain))
    return signedNumber(withPower(size), value < 0) + suffix;
  const int given = isCurrency ? format.currencyDecimals : format.decimals;
  const int decimals =
      kind == ChartNumberKind::Automatic ? decimalsFor(size, step) : std::clamp(given, 0, kMostDecimals);
  // What rounds to 0 has no sign.
  const bool isNegative = value < 0 && std::round(size * std::pow(10, decimals)) > 0;
  // The suffix is part of the amount here and so stands inside the pattern, as in ($5k). Other
  // numbers get it after the sign or bracket.
  if (isCurrency)
    return currency(fixed(size, decimals, LOCALE_SMONDECIMALSEP, LOCALE_SMONTHOUSANDSEP) + suffix,
                    textIn(format.currencyText), isNegative);
  return signedNumber(fixed(size, decimals, LOCALE_SDECIMAL, LOCALE_STHOUSAND), isNegative) + suffix;
}

}  // namespace vr::chartEngine
