// The pictures of resources as pixels.
#pragma once
#include "platform/draw/bitmap.h"
#include "platform/res/resource.h"

namespace vr {

// Answers nothing if the resources have no such picture, or if it is damaged.
std::optional<Bitmap> LoadBitmap(const Resources&, std::string_view idOrName, FileKind);

}  // namespace vr
