// What arithmetic with decimal numbers comes to. 1.488 and 0.302 are no binary fractions, and the last bits
// of their sum need not be those of 1.79.
#pragma once
#include <cmath>
#include <cstdint>
#include <optional>

namespace vr {

// Numbers are in hundredths here. Whole ones are exact, and results of them too.
inline bool isWholeHundredths(double result) {
  return !(std::fabs(result) < 0x1p52) || result == double(int64_t(result));
}

// Answers the decimal number that a result only just misses, if there is one. A difference misses it by as
// much as its operands, so the larger of these comes with it.
std::optional<double> nearestDecimal(double result, double largest);

}  // namespace vr
