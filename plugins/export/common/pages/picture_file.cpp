/*
 * Turns the picture of a page object into the bytes of a picture file, reduced to the dots that
 * the object's size needs. Files that are small enough pass unchanged; other pictures are decoded,
 * scaled and packed as PNG. The latest results are kept, so a picture repeated on the next pages
 * costs only a hash.
 */
#include "plugins/export/common/pages/picture_file.h"

#include <algorithm>

#include "platform/base/units.h"
#include "platform/draw/bitmap.h"
#include "platform/draw/dc.h"

namespace vr {
namespace {

Bitmap reducedTo(const Bitmap& bitmap, Size most) {
  // Each side is limited by itself, so a picture is never enlarged.
  const Size size{std::min(most.cx, bitmap.width()), std::min(most.cy, bitmap.height())};
  if (size == Size{bitmap.width(), bitmap.height()}) return bitmap;
  const auto reduced = std::make_shared<Bitmap>(size.cx, size.cy);
  CDC::onBitmap(reduced).DrawBitmap(bitmap, {0, 0, size.cx, size.cy},
                                    {0, 0, bitmap.width(), bitmap.height()});
  return std::move(*reduced);
}

}  // namespace

std::string PictureFiles::Of(const PageContent& page, const PageObject& object) {
  constexpr size_t kMostKept = 8;  // packed pictures that are remembered, in case another page repeats them
  // The cast makes a negative index huge, so it is refused like one past the end.
  if (size_t(object.picture) >= page.pictures.size()) return "";
  const std::string_view bytes = bytesOf(page.pictures[size_t(object.picture)]);
  const Size most = mostPixels(object);
  // A photo whose file has no more bytes than the reduced picture has pixels would only grow as a PNG.
  const bool isFile = isPicture(bytes);
  // At 150 dots an inch, an object of one square inch has 22500 pixels, so a file of up to 22500
  // bytes is kept as it is.
  if (isFile && (!mostDotsPerInch_ || int64_t(bytes.size()) <= int64_t(most.cx) * most.cy))
    return std::string(bytes);
  const size_t hash = std::hash<std::string_view>()(bytes);
  // The limit is part of the key, as the same picture may need more pixels in a larger object.
  const auto known = std::ranges::find_if(packed_, [&](const Packed& one) {
    return one.length == bytes.size() && one.hash == hash && one.most == most;
  });
  if (known != packed_.end()) return known->file;
  const std::optional<Bitmap> bitmap = isFile ? readPicture(bytes) : readDib(bytes);
  std::string file = bitmap ? writePng(reducedTo(*bitmap, most)) : "";
  // The page's own file also serves when it cannot be decoded. A DIB that cannot be read leaves an
  // empty result, which is remembered too.
  if (isFile && (file.empty() || file.size() > bytes.size())) file = bytes;
  packed_.push_front({bytes.size(), hash, most, std::move(file)});
  // A hit does not move its entry, so the one that was packed first goes first.
  if (packed_.size() > kMostKept) packed_.pop_back();
  return packed_.front().file;
}

Size PictureFiles::mostPixels(const PageObject& object) const {
  if (!mostDotsPerInch_) return {INT32_MAX, INT32_MAX};
  const auto pixels = [&](int64_t twips) {
    // At 300 dots an inch, 720 twips give 150 pixels. Even the thinnest object keeps one, as a
    // bitmap needs some size.
    return int32_t(std::clamp<int64_t>(twips * *mostDotsPerInch_ / kTwipsPerInch, 1, INT32_MAX));
  };
  return {pixels(object.rect.width()), pixels(object.rect.height())};
}

bool isJpeg(std::string_view file) {
  return file.starts_with("\xFF\xD8");
}

}  // namespace vr
