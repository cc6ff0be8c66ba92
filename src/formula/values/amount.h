// Amounts that formulas compute. They equal those that a formula names, and those of fields.
#pragma once
#include <algorithm>

#include "framework/base/decimal.h"
#include "framework/base/decimal_result.h"

namespace vr {

// Takes a result in hundredths, and the largest operand of a sum or difference: see nearestDecimal.
inline double FLComputedAmount(double scaled, double largest) {
  if (isWholeHundredths(scaled)) return scaled;
  const std::optional<double> decimal = nearestDecimal(scaled, largest);
  return decimal ? amountInFormulas(*decimal) : scaled;
}
inline double FLComputedAmount(double scaled) {
  return FLComputedAmount(scaled, scaled);
}

}  // namespace vr
