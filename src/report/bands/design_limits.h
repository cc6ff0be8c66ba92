// The lengths that a design can have: a section or an object is printed over as many pages as it is high.
// Stored reports beyond these limits are refused. So that every saved report opens again, edits stop at them,
// and a length that was assigned directly is cut to them when it is written.
#pragma once
#include <algorithm>

#include "platform/base/types.h"

namespace vr {

inline constexpr int32_t kLongestDesignLength = 1 << 20;  // In twips, this is more than 18 metres.

constexpr int32_t limitedLength(int32_t twips) {
  return std::clamp(twips, -kLongestDesignLength, kLongestDesignLength);
}

constexpr Point limitedPoint(Point point) {
  return {limitedLength(point.x), limitedLength(point.y)};
}

constexpr Rect limitedInsets(const Rect& insets) {
  return {limitedLength(insets.left), limitedLength(insets.top), limitedLength(insets.right),
          limitedLength(insets.bottom)};
}

}  // namespace vr
