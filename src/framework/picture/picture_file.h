// Picture files as reports take them: opaque, and without a resolution of their own. Stored layouts rely on
// their measuring 15 twips a pixel.
#pragma once
#include "platform/base/block.h"
#include "platform/draw/bitmap.h"

namespace vr {

class PictureFile {
 public:
  // Answers nothing if the file is unknown, damaged or too large.
  static std::optional<PictureFile> Decode(std::string_view bytes);

  const Bitmap& GetBitmap() const { return bitmap_; }
  Size GetSize() const;   // twips
  Block MakeDib() const;  // 8 bits a pixel for palettes and greys, else 32

 private:
  explicit PictureFile(Bitmap bitmap) : bitmap_(std::move(bitmap)) {}
  Bitmap bitmap_;
};

}  // namespace vr
