#include "plugins/export/common/drawn_picture.h"

#include <algorithm>

#include "platform/base/units.h"
#include "platform/draw/dc.h"
#include "platform/draw/metafile.h"

namespace vr {

std::optional<Bitmap> bitmapOf(const ExportPicture& picture) {
  constexpr int64_t kDpi = 288;
  const std::string_view bytes(static_cast<const char*>(picture.bytes), picture.length);
  if (picture.kind != ExportPictureKind::Metafile) return readPicture(bytes);
  const auto metafile = Metafile::read(bytes);
  const int64_t width = std::max<int64_t>(picture.width * kDpi / kTwipsPerInch, 1),
                height = std::max<int64_t>(picture.height * kDpi / kTwipsPerInch, 1);
  if (!metafile || !isAcceptablePictureSize(width, height)) return {};
  const auto bitmap = std::make_shared<Bitmap>(int(width), int(height));
  const Rect all{0, 0, int32_t(width), int32_t(height)};
  CDC dc = CDC::onBitmap(bitmap);
  dc.FillSolidRect(all, rgb(255, 255, 255));
  dc.PlayMetafile(*metafile, all);
  return *bitmap;
}

}  // namespace vr
