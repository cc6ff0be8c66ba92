#pragma once
#include <optional>

#include "output/export/export_api.h"
#include "platform/draw/bitmap.h"

namespace vr {

// A picture of a record as a bitmap. Metafiles are drawn finely enough to be printed.
std::optional<Bitmap> bitmapOf(const ExportPicture&);

}  // namespace vr
