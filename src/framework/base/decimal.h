// Moves the point of decimal numbers. As doubles, 0.29 * 100 is less than 29; these answer exactly 29.
#pragma once
#include <bit>
#include <cmath>
#include <cstdint>
#include <optional>
#include <string_view>

namespace vr {

// A double holds each of these exactly, and each integer of up to 15 digits.
inline constexpr double kPowersOfTen[] = {1e0,  1e1,  1e2,  1e3,  1e4,  1e5,  1e6,  1e7,
                                          1e8,  1e9,  1e10, 1e11, 1e12, 1e13, 1e14, 1e15,
                                          1e16, 1e17, 1e18, 1e19, 1e20, 1e21, 1e22};

// The number times a power of ten that the table has. Both operands are exact, so the one rounding gives what
// reading the decimal text would.
inline double timesPowerOfTen(double integer, int exponent) {
  return exponent >= 0 ? integer * kPowersOfTen[exponent] : integer / kPowersOfTen[-exponent];
}

// Answers false for a number that is no whole number of hundredths, or a huge one.
inline bool asWholeHundredths(double number, double& hundredths) {
  constexpr double kFewDigits = 1e12;
  if (!(std::abs(number) < kFewDigits)) return false;
  hundredths = double(int64_t(number * 100 + std::copysign(0.5, number)));
  return hundredths / 100 == number;
}

// The number times ten to the power of `places` (-2 to 2), as if the point were moved in its shortest text.
double movePoint(double number, int places);
// Answers nothing for all that is no finite number. The text has no blanks and no plus sign.
std::optional<double> movePointInText(std::string_view number, int places);

// How fields and formulas hold a number or an amount.
inline double toHundredths(double number) {
  return movePoint(number, 2);
}

// Formulas take two such numbers for one amount if they differ only in their lowest bit: a new one takes this
// bit from the bit above it. That makes most amounts equal that differ only in how they were scaled.
inline double amountInFormulas(double hundredths) {
  const auto bits = std::bit_cast<uint64_t>(hundredths);
  return std::bit_cast<double>((bits & ~uint64_t{1}) | (bits >> 1 & 1));
}
inline double otherNumberOfAmount(double hundredths) {
  return std::bit_cast<double>(std::bit_cast<uint64_t>(hundredths) ^ 1);
}

}  // namespace vr
