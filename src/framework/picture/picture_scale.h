// How much of a picture is cut away at each side, and how the rest is stretched.
#pragma once
#include "errors.h"
#include "platform/base/types.h"

namespace vr {

class FieldSink;
class QMArchive;
class QMTSLVStream;

struct PictureScale {
  static constexpr int32_t kFullSize = 1000;
  static constexpr int32_t kLeastVisible = 180;  // twips

  Rect crop;                                       // twips from each edge; a negative one adds a margin
  int32_t scaleX = kFullSize, scaleY = kFullSize;  // per mille
  bool operator==(const PictureScale&) const = default;

  // Sizes are twips. Right and bottom give way first.
  void ClampCrop(Size natural);
  // Call it after ClampCrop. Along a side of which nothing is left, the scale stays.
  void SetScale(Size natural, Size displayed);
  Size Apply(Size natural) const;
  Size UnscaleSize(Size displayed) const;  // The inverse of scaling.
  // The place of the whole picture, with what is cut away.
  Rect PlacePicture(Point topLeft, Size natural) const;
  bool Cuts() const { return crop.left > 0 || crop.top > 0 || crop.right > 0 || crop.bottom > 0; }

  ErrorCode Serialize(QMArchive&);
  ErrorCode Save(QMTSLVStream&) const;
  ErrorCode Read(QMTSLVStream&);
  ErrorCode Transfer(FieldSink&);  // Writes or reads a record or an archive, as the sink says.
};

}  // namespace vr
