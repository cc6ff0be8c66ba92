// Between colours and the pixels of a Bitmap, 0xAARRGGBB.
#pragma once
#include "platform/base/types.h"

namespace vr {

constexpr uint32_t pixelOf(Color c) {  // an opaque one
  return 0xFF000000 | uint32_t(redOf(c)) << 16 | uint32_t(greenOf(c)) << 8 | blueOf(c);
}
constexpr Color colorOfPixel(uint32_t pixel) {
  return rgb(uint8_t(pixel >> 16), uint8_t(pixel >> 8), uint8_t(pixel));
}

}  // namespace vr
