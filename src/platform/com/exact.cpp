/*
 * Converts between number types by way of a whole number of up to 96 bits, a power of ten and a
 * sign. Doubles enter as decimal text through read, and results leave through withScale, which
 * does the rounding for integers and currency. Whatever does not fit answers nothing instead of a
 * cut value.
 */
#include "platform/com/exact.h"

#include <charconv>
#include <cmath>

namespace vr {
namespace {

constexpr uint128 kMostDigits = (uint128(1) << 96) - 1;
constexpr int kMostDecimals = 28;  // A DECIMAL holds no more.

constexpr uint128 powerOfTen(int n) {
  uint128 v = 1;
  while (n-- > 0) v *= 10;
  return v;
}

// Compares the rest with what is missing to the next whole, which avoids doubling it. 25 / 10 has
// 5 and 5, and 2 is even, so it stays 2; 35 / 10 becomes 4.
uint128 dividedToEven(uint128 v, uint128 by) {
  uint128 whole = v / by, rest = v % by, other = by - rest;
  return whole + (rest > other || (rest == other && (whole & 1)));
}

}  // namespace

Exact Exact::of(int64_t v) {
  // Negating as unsigned also works for INT64_MIN, whose amount 2^63 has no int64_t.
  return {v < 0 ? uint64_t(0) - uint64_t(v) : uint64_t(v), 0, v < 0};
}

Exact Exact::of(CURRENCY v) {
  Exact e = of(v.value);
  e.scale = 4;
  return e;
}

Exact Exact::of(const DECIMAL& v) {
  return {uint128(v.high) << 64 | v.low, std::min<int>(v.scale, kMostDecimals), (v.sign & 0x80) != 0};
}

std::optional<Exact> Exact::of(double v, int digits) {
  if (!std::isfinite(v)) return {};
  char text[40];
  // The precision counts digits after the point, and one stands before it, hence digits - 1.
  auto end = std::to_chars(text, text + sizeof text, v, std::chars_format::scientific, digits - 1).ptr;
  return read({text, size_t(end - text)});
}

std::optional<Exact> Exact::read(std::string_view text) {
  Exact e;
  if (!text.empty() && (text[0] == '-' || text[0] == '+')) {
    e.negative = text[0] == '-';
    text.remove_prefix(1);
  }
  int decimals = 0, exponent = 0,
      dropped = 0;  // dropped: the first digit beyond 96 bits, and whether more follow
  bool point = false, any = false, more = false, full = false;
  size_t at = 0;
  for (; at < text.size(); ++at) {
    char c = text[at];
    if (c == '.' && !point) {
      point = true;
      continue;
    }
    if (c < '0' || c > '9') break;
    any = true;
    // Asks whether digits * 10 + c would pass 96 bits, without computing it. Once full, later
    // digits only count for rounding, even if they would fit.
    if (!full && e.digits > (kMostDigits - uint128(c - '0')) / 10) {
      full = true;
      dropped = c - '0';
    } else if (full) {
      more |= c != '0';
    } else {
      e.digits = e.digits * 10 + uint128(c - '0');
    }
    decimals += point - full;  // A digit that was dropped before the point makes the others worth more.
  }
  if (!any) return {};
  if (at < text.size()) {
    if ((text[at] | 32) != 'e') return {};
    const char* from = text.data() + at + 1;
    const char* end = text.data() + text.size();
    if (from < end && *from == '+') ++from;
    auto [stop, error] = std::from_chars(from, end, exponent);
    if (stop != end || error == std::errc::invalid_argument) return {};
    // An exponent too big for int becomes a huge one of the same sign: a nonzero number then fails
    // as too large or rounds to 0.
    if (error != std::errc()) exponent = *from == '-' ? -100000 : 100000;
  }
  // Rounds half to even: a dropped 5 with only zeros behind it raises odd digits alone.
  if (dropped > 5 || (dropped == 5 && (more || (e.digits & 1)))) {
    if (e.digits == kMostDigits) return {};
    ++e.digits;
  }
  // "1.5e3" has digits 15 and one decimal, so its scale is 1 - 3 = -2, and withScale(0) makes it
  // 1500.
  e.scale = decimals - std::clamp(exponent, -100000, 100000);
  if (!e.digits) return Exact{};
  if (e.scale < 0) return e.withScale(0);
  return e.scale > kMostDecimals ? e.withScale(kMostDecimals) : e;
}

std::optional<Exact> Exact::withScale(int wanted) const {
  Exact e = *this;
  e.scale = wanted;
  if (wanted < scale) {
    // At 29 places the greatest value, about 7.9e28, is still more than half of 10^29 and rounds
    // to 1. From 30 places on everything rounds to 0.
    int places = scale - wanted;
    // 96 bits have at most 29 digits.
    e.digits = places > 29 ? 0 : dividedToEven(digits, powerOfTen(places));
  } else {
    for (int i = scale; i < wanted && e.digits; ++i) {
      if (e.digits > kMostDigits / 10) return {};
      e.digits *= 10;
    }
  }
  return e;
}

std::optional<int64_t> Exact::integer() const {
  auto whole = withScale(0);
  // A negative number may be larger by one, which admits INT64_MIN.
  if (!whole || whole->digits > uint128(INT64_MAX) + negative) return {};
  uint64_t v = uint64_t(whole->digits);
  return int64_t(negative ? 0 - v : v);
}

std::optional<uint64_t> Exact::unsignedInteger() const {
  auto whole = withScale(0);
  // The sign is tested after rounding: -0.4 gives 0, but -1 gives nothing.
  if (!whole || whole->digits > UINT64_MAX || (negative && whole->digits)) return {};
  return uint64_t(whole->digits);
}

std::optional<CURRENCY> Exact::currency() const {
  auto scaled = withScale(4);
  if (!scaled) return {};
  // Dropping the scale leaves the count of ten-thousandths that CURRENCY stores: 1.25 becomes
  // 12500.
  scaled->scale = 0;
  auto v = scaled->integer();
  return v ? std::optional(CURRENCY{*v}) : std::nullopt;
}

std::optional<DECIMAL> Exact::decimal() const {
  if (digits > kMostDigits || scale < 0 || scale > kMostDecimals) return {};
  return DECIMAL{0, uint8_t(scale), uint8_t(negative ? 0x80 : 0), uint32_t(digits >> 64), uint64_t(digits)};
}

double Exact::number() const {
  if (digits < (uint64_t(1) << 53) &&
      scale <= 22) {  // both are exact as double, so that one division rounds once
    constexpr double kPowers[] = {1e0,  1e1,  1e2,  1e3,  1e4,  1e5,  1e6,  1e7,  1e8,  1e9,  1e10, 1e11,
                                  1e12, 1e13, 1e14, 1e15, 1e16, 1e17, 1e18, 1e19, 1e20, 1e21, 1e22};
    double v = double(uint64_t(digits)) / kPowers[scale];
    return negative ? -v : v;
  }
  // Otherwise the decimal text is parsed, which rounds only once too.
  std::string plain = text();
  double v = 0;
  std::from_chars(plain.data(), plain.data() + plain.size(), v);
  return v;
}

std::string Exact::text() const {
  std::string reversed;
  uint128 rest = digits;
  int place = 0;
  // Works from the last digit and turns the text round at the end. 1250 with scale 3 skips its
  // last 0 and gives "1.25". Running on to place == scale supplies the zeros in "0.05".
  for (; rest || place <= scale; ++place, rest /= 10) {
    if (place == scale && !reversed.empty()) reversed += '.';
    char digit = char('0' + int(rest % 10));
    if (place >= scale || digit != '0' || !reversed.empty()) reversed += digit;
  }
  if (negative && digits) reversed += '-';
  return {reversed.rbegin(), reversed.rend()};
}

}  // namespace vr
