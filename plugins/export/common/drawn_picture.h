#pragma once
#include <optional>

#include "output/export/export_api.h"
#include "platform/draw/bitmap.h"

namespace vr {

// A picture of a record as a bitmap. Metafiles are drawn finely enough to be printed. Nothing: it is damaged,
// of an unknown format or too large.
std::optional<Bitmap> bitmapOf(const ExportPicture&);

}  // namespace vr
