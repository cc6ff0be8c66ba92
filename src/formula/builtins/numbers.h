// How built-in functions read the numbers that they are given, and hand back those that they compute.
#pragma once
#include <cmath>

#include "formula/builtins/call.h"
#include "formula/values/amount.h"

namespace vr {

// Answers nothing if the number has a fraction, or lies outside the limits.
inline std::optional<int32_t> FLWholeNumber(const FLRunValue& number, int32_t least,
                                            int32_t most = INT32_MAX) {
  const auto whole = FLGetInteger(number);
  return whole && *whole >= least && *whole <= most ? whole : std::nullopt;
}

// Like FLWholeNumber, for an argument that may be left out.
inline std::optional<int32_t> FLWholeArgument(FLCall& call, int index, int32_t usual, int32_t least,
                                              int32_t most = INT32_MAX) {
  return index < call.count ? FLWholeNumber(call[index], least, most) : usual;
}

inline FLRunKind FLKindOfAmount(const FLRunValue& number) {
  return number.is(FLRunKind::Currency) ? FLRunKind::Currency : FLRunKind::Number;
}

// Fails for what is not finite.
inline bool FLReturnScaled(FLCall& call, double scaled, FLRunKind kind = FLRunKind::Number) {
  if (!std::isfinite(scaled)) return call.Fail(error::numericOverflow);
  return call.Return(FLRunValue::Exact(FLComputedAmount(scaled) + 0.0, kind));  // never -0
}

}  // namespace vr
