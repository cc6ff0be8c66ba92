#pragma once
#include <optional>
#include <string_view>

#include "platform/draw/bitmap.h"

namespace vr {

// A picture file of any kind that the toolkit knows (PNG, JPEG, GIF, BMP, ...), on white where it is
// transparent.
std::optional<Bitmap> readImageFile(std::string_view bytes);

}  // namespace vr
