// How amounts are rounded where they are shown.
#pragma once
#include <cmath>

#include "framework/base/decimal.h"

namespace vr {

// Takes and answers a magnitude in hundredths. The decimals are those of the amount, -6 to 10: with -3 it
// becomes whole thousands.
inline double roundedHundredths(double magnitude, int decimals) {
  constexpr double kHalf = 0.5000000001;  // a half that binary fractions just miss still goes up
  if (decimals <= 2) {
    const double unit = kPowersOfTen[2 - decimals];
    return std::floor(magnitude / unit + kHalf) * unit;
  }
  const double whole = std::floor(magnitude), parts = kPowersOfTen[decimals - 2];
  return whole + std::floor((magnitude - whole) * parts + kHalf) / parts;
}

}  // namespace vr
