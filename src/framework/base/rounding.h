// How amounts are rounded where they are shown.
#pragma once
#include <algorithm>
#include <cmath>

#include "framework/base/decimal.h"

namespace vr {

// By how much a binary number of units may miss its decimal text, also once formulas have set its lowest bit.
// Of a huge one, which has no digit left for the units, it answers `most`.
inline double binaryMiss(double units, double least, double most) {
  return std::clamp(units * 0x1p-51, least, most);
}

// Takes and answers a magnitude in hundredths. The decimals are those of the amount, -6 to 10: with -3 it
// becomes whole thousands. A half that binary fractions just miss still goes up.
inline double roundedHundredths(double magnitude, int decimals) {
  const auto half = [](double units) {
    return 0.5 + binaryMiss(units, 1e-10, 0.01);
  };
  if (decimals <= 2) {
    const double unit = kPowersOfTen[2 - decimals], units = magnitude / unit;
    return std::floor(units + half(units)) * unit;
  }
  const double whole = std::floor(magnitude), parts = kPowersOfTen[decimals - 2];
  return whole + std::floor((magnitude - whole) * parts + half(magnitude * parts)) / parts;
}

}  // namespace vr
