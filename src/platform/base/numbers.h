// Numbers that come from files, and what is reckoned with them.
#pragma once
#include <algorithm>
#include <cstdint>

namespace vr {

// Beyond the range of 32 bits it stops at the ends.
constexpr int32_t within32Bits(int64_t number) {
  return int32_t(std::clamp<int64_t>(number, INT32_MIN, INT32_MAX));
}

}  // namespace vr
