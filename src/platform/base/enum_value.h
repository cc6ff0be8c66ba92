// Whether a number from outside, such as a program's argument, is one of an enum's values.
#pragma once
#include <cstdint>

#include "platform/base/enum_size.h"

namespace vr {

// The values count from 0 without a gap, and the enum's type is fixed.
template <class E>
constexpr bool isKnownValue(E value) {
  return int64_t(value) >= 0 && uint64_t(value) < enumSize<E>();
}

}  // namespace vr
