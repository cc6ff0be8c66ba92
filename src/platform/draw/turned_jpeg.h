// A camera that was held upright or upside down stores what it saw, and says how the picture is to be turned.
#pragma once
#include <string>
#include <string_view>

#include "platform/draw/bitmap.h"

namespace vr {

inline constexpr int kNotTurned = 1;
// The EXIF number, from 1 to 8. A file that says nothing, or is no JPEG, is not turned.
int orientationOfJpeg(std::string_view file);

// What somebody sees who follows that number.
Bitmap turnedUpright(const Bitmap&, int orientation);

std::string writeJpeg(const Bitmap&);  // Empty: it cannot be one.

}  // namespace vr
