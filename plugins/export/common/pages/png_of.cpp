/*
 * Packs an object's DIB as a PNG in its full size, or returns nothing if it cannot be read.
 */
#include "plugins/export/common/pages/png_of.h"

#include "platform/draw/bitmap.h"

namespace vr {

std::string pngOf(const PageContent& page, const PageObject& object) {
  if (size_t(object.picture) >= page.pictures.size()) return "";
  const std::optional<Bitmap> bitmap = readDib(bytesOf(page.pictures[size_t(object.picture)]));
  return bitmap ? writePng(*bitmap) : "";
}

}  // namespace vr
