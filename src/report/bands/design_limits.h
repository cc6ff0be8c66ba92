// The lengths that a design can have. Edits stop at these limits, and stored reports beyond them are refused:
// a section or an object is printed over as many pages as it is high.
#pragma once
#include <algorithm>

#include "platform/base/types.h"

namespace vr {

inline constexpr int32_t kLongestDesignLength = 1 << 20;  // In twips, this is more than 18 metres.

constexpr int32_t limitedLength(int32_t twips) {
  return std::clamp(twips, -kLongestDesignLength, kLongestDesignLength);
}

}  // namespace vr
