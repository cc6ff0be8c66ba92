// How far the lines of a text stand apart, as clients see it: a multiple of their height, or twips.
#pragma once
#include "automation/served/body.h"
#include "model/enums.h"
#include "report/bands/design_limits.h"

namespace vr {

inline constexpr int32_t kSpacingUnit = 0x10000;  // Multiples are stored as 16.16.

constexpr double shownLineSpacing(int32_t stored, VRLineSpacingType type) {
  return type == vrMultipleSpacing ? double(stored) / kSpacingUnit : double(stored);
}

// E_INVALIDARG for a spacing that no text can have.
inline Result<int32_t> storedLineSpacing(double spacing, VRLineSpacingType type) {
  if (type != vrMultipleSpacing && type != vrExactSpacing) return E_INVALIDARG;
  const double stored = type == vrMultipleSpacing ? spacing * kSpacingUnit : spacing;
  const double highest = type == vrMultipleSpacing ? double(INT32_MAX) : double(kLongestDesignLength);
  if (!(stored >= 0 && stored <= highest)) return E_INVALIDARG;
  return int32_t(stored);
}

}  // namespace vr
