// Amounts that formulas compute. They equal those that a formula names, and those of fields.
#pragma once
#include <algorithm>

#include "framework/base/decimal.h"
#include "framework/base/decimal_result.h"

namespace vr {

// Numbers have 15 digits. As hundredths the longest are not exact, so that the last bits depend on whether
// one was named or computed.
inline constexpr double kFirstWithoutDecimals = 1e14;

// What a number in hundredths is.
inline double FLAmountOf(double scaled) {
  constexpr double kMiss = 0.26;  // by the last bits of the hundredths
  const double amount = scaled / 100, whole = std::round(amount);
  return std::fabs(amount) >= kFirstWithoutDecimals && std::fabs(amount - whole) <= kMiss ? whole : amount;
}

// Like FLComputedAmount, where a result or an operand is large.
inline double FLLargeAmount(double scaled, double largest) {
  constexpr double kMiss = 0x1.6p-51;  // by two operands and their sum, as a part of the largest
  const double whole = std::round(scaled / 100) * 100;
  const bool isWhole = largest < 1000 * kFirstWithoutDecimals && std::fabs(scaled - whole) <= largest * kMiss;
  return amountInFormulas(isWhole ? whole : scaled);
}

// From 13 digits on a number has no decimals beyond its hundredths.
inline std::optional<double> FLDecimalNear(double scaled, double largest) {
  constexpr double kLong = 1e13, kMiss = 0x1p-50;
  const double whole = std::round(scaled);
  if (std::fabs(scaled) >= kLong && std::fabs(scaled - whole) <= std::fabs(scaled) * kMiss) return whole;
  return nearestDecimal(scaled, largest);
}

// Takes a result in hundredths, and the largest operand of a sum or difference: see nearestDecimal.
inline double FLComputedAmount(double scaled, double largest) {
  constexpr double kLarge = 0x1p51, kFirstInexact = 0x1p53;
  if (std::fabs(largest) >= kFirstInexact) return FLLargeAmount(scaled, std::fabs(largest));
  // Where whole hundredths are still exact, a sum keeps them all.
  if (std::fabs(largest) >= kLarge || isWholeHundredths(scaled)) return scaled;
  const std::optional<double> decimal = FLDecimalNear(scaled, largest);
  return decimal ? amountInFormulas(*decimal) : scaled;
}
// For products and quotients, whose last bits miss earlier.
inline double FLComputedAmount(double scaled) {
  constexpr double kLarge = 0x1p51;
  return std::fabs(scaled) >= kLarge ? FLLargeAmount(scaled, std::fabs(scaled))
                                     : FLComputedAmount(scaled, scaled);
}

// A quotient that is no decimal number, as 7 / 9, equals a field for which the database has divided.
inline double FLQuotient(double dividend, double divisor) {
  const double scaled = 100 * dividend / divisor;
  if (isWholeHundredths(scaled)) return FLComputedAmount(scaled);
  const std::optional<double> decimal = FLDecimalNear(scaled, scaled);
  return amountInFormulas(decimal ? *decimal : toHundredths(dividend / divisor));
}

}  // namespace vr
