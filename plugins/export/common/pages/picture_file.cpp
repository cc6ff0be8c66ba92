#include "plugins/export/common/pages/picture_file.h"

#include <algorithm>

#include "platform/draw/bitmap.h"

namespace vr {

std::string PictureFiles::Of(const PageContent& page, const PageObject& object) {
  constexpr size_t kMostKept = 8;
  if (size_t(object.picture) >= page.pictures.size()) return "";
  const std::string_view bytes = bytesOf(page.pictures[size_t(object.picture)]);
  if (isPicture(bytes)) return std::string(bytes);
  const size_t hash = std::hash<std::string_view>()(bytes);
  const auto known = std::ranges::find_if(
      packed_, [&](const Packed& one) { return one.length == bytes.size() && one.hash == hash; });
  if (known != packed_.end()) return known->png;
  const std::optional<Bitmap> bitmap = readDib(bytes);
  if (!bitmap) return "";
  packed_.push_front({bytes.size(), hash, writePng(*bitmap)});
  if (packed_.size() > kMostKept) packed_.pop_back();
  return packed_.front().png;
}

bool isJpeg(std::string_view file) {
  return file.starts_with("\xFF\xD8");
}

}  // namespace vr
