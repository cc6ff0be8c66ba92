#include "framework/base/decimal_result.h"

#include "framework/base/decimal.h"

namespace vr {

std::optional<double> nearestDecimal(double result, double largest) {
  // By how much a result may miss a number of so many digits, as a part of the largest operand. Several steps
  // of arithmetic add up to the greater miss. It is allowed for few digits only: numbers of 13 digits lie so
  // close together that any result would be near one.
  constexpr struct {
    int digits;
    double miss;
  } kMisses[] = {{9, 2e-14}, {13, 3e-15}};
  const double magnitude = std::fabs(result), scale = std::fabs(largest);
  const auto digitsBefore = int(std::floor(std::ilogb(scale) * 0.30103)) + 1;  // 0.30103: log10(2)
  for (const auto& [digits, miss] : kMisses) {
    const int decimals = digits - digitsBefore;
    if (decimals < 0 || decimals >= int(std::size(kPowersOfTen))) continue;
    const double power = kPowersOfTen[decimals], decimal = double(int64_t(magnitude * power + 0.5)) / power;
    if (std::fabs(decimal - magnitude) <= scale * miss) return std::copysign(decimal, result);
  }
  return {};
}

}  // namespace vr
