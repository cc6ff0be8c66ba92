// A small cross-tab that shows what a style looks like.
#pragma once
#include "platform/draw/bitmap.h"

namespace vr {

// In the middle of the room, in pixels, and smaller if it does not fit. Null if it cannot be made.
std::shared_ptr<Bitmap> pictureOfGridStyle(int style, Size room, int dotsPerInch = 96);

}  // namespace vr
