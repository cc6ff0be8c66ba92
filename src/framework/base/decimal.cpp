/*
 * Moves a decimal point by reading the digits again with another exponent instead of multiplying
 * the double. Whole hundredths skip the text, since one multiplication or division of exact
 * operands does for them. The two functions call each other, but the text movePoint writes is
 * always short enough not to be sent back.
 */
#include "framework/base/decimal.h"

#include <algorithm>
#include <charconv>

namespace vr {
namespace {

std::optional<double> finiteNumberIn(std::string_view text) {
  double number = 0;
  const char* last = text.data() + text.size();
  const auto [end, failure] = std::from_chars(text.data(), last, number);
  if (failure != std::errc() || end != last || !std::isfinite(number)) return {};
  return number;
}

}  // namespace

double movePoint(double number, int places) {
  if (double hundredths = 0; asWholeHundredths(number, hundredths))
    return timesPowerOfTen(hundredths, places - 2);
  char text[32];
  const char* end = std::to_chars(text, std::end(text), number, std::chars_format::scientific).ptr;
  // An infinity, a NaN or a result beyond a double's range has no moved text, so plain
  // multiplication answers for it.
  return movePointInText({text, end}, places).value_or(number * std::pow(10, places));
}

std::optional<double> movePointInText(std::string_view text, int places) {
  const auto unmoved = finiteNumberIn(text);
  if (!unmoved || *unmoved == 0) return unmoved;

  const std::string_view digits = text.substr(0, text.find_first_of("eE"));
  std::string_view exponentText = text.substr(std::min(digits.size() + 1, text.size()));
  if (exponentText.starts_with('+')) exponentText.remove_prefix(1);
  int exponent = 0;
  std::from_chars(exponentText.data(), exponentText.data() + exponentText.size(), exponent);

  // A longer text is first rounded to a double.
  constexpr size_t kMostDigits = 400;
  if (digits.size() > kMostDigits) return movePoint(*unmoved, places);
  char moved[kMostDigits + 16];
  char* end = std::ranges::copy(digits, moved).out;
  *end++ = 'e';
  // Moving 12.5 by 2 places reads back "12.5e2", which is 1250.
  end = std::to_chars(end, std::end(moved), exponent + places).ptr;
  return finiteNumberIn({moved, size_t(end - moved)});
}

}  // namespace vr
