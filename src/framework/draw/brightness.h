#pragma once
#include "platform/base/types.h"

namespace vr {

// The brightness of a colour as the eye sees it: from 0, black, to 255, white.
constexpr int32_t brightnessOf(Color colour) {
  return (30 * redOf(colour) + 59 * greenOf(colour) + 11 * blueOf(colour)) / 100;
}

}  // namespace vr
