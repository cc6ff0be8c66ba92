#include "framework/picture/picture_file.h"

#include <algorithm>

namespace vr {
namespace {

constexpr int32_t kTwipsPerPixel = 15;

uint32_t onWhite(uint32_t pixel) {
  const uint32_t alpha = pixel >> 24;
  if (alpha == 255) return pixel;
  auto blended = [&](int shift) {
    return (255 - ((255 - (pixel >> shift & 255)) * alpha + 127) / 255) << shift;
  };
  return 0xFF000000 | blended(16) | blended(8) | blended(0);
}

}  // namespace

std::optional<PictureFile> PictureFile::Decode(std::string_view bytes) {
  auto bitmap = readPicture(bytes);
  if (!bitmap) return {};
  std::transform(bitmap->row(0), bitmap->row(bitmap->height()), bitmap->row(0), onWhite);
  bitmap->dpiX = bitmap->dpiY = 0;
  return PictureFile(std::move(*bitmap));
}

Size PictureFile::GetSize() const {
  return {bitmap_.width() * kTwipsPerPixel, bitmap_.height() * kTwipsPerPixel};
}

Block PictureFile::MakeDib() const {
  return makeBlock(writeDib(bitmap_, bitmap_.indexed ? 8 : 32));
}

}  // namespace vr
