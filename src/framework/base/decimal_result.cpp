#include "framework/base/decimal_result.h"

#include "framework/base/decimal.h"

namespace vr {

std::optional<double> nearestDecimal(double result, double largest) {
  constexpr int kDigits = 13;
  constexpr double kMiss = 1e-14;
  const double magnitude = std::fabs(result), scale = std::fabs(largest);
  const int decimals = kDigits - 1 - int(std::floor(std::ilogb(scale) * 0.30103));
  if (decimals < 0 || decimals >= int(std::size(kPowersOfTen))) return {};
  const double power = kPowersOfTen[decimals], decimal = double(int64_t(magnitude * power + 0.5)) / power;
  if (std::fabs(decimal - magnitude) > scale * kMiss) return {};
  return std::copysign(decimal, result);
}

}  // namespace vr
