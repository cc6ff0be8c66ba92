/*
 * Decodes a picture file on white, wipes the resolution that it brought so that its size follows
 * from the pixels alone, and writes it out as a packed DIB.
 */
#include "framework/picture/picture_file.h"

#include "platform/base/units.h"

namespace vr {

std::optional<PictureFile> PictureFile::Decode(std::string_view bytes) {
  auto bitmap = readPictureOnWhite(bytes);
  if (!bitmap) return {};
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
