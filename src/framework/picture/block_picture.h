// The picture in a block: the value of a BLOB field, the data of a picture object, what the clipboard held.
// It is a packed DIB, an OLE object, or a picture file; they are tried in this order. Nothing here sets an
// error: what cannot be read is no picture.
#pragma once
#include <memory>

#include "framework/base/object.h"
#include "platform/base/block.h"
#include "platform/base/types.h"

namespace vr {

class QMDrawContext;

class BlockPicture : public QMObject {
 public:
  virtual bool GetSize(Size& twips) const = 0;  // Answers false, and 0 by 0, if the picture tells no size.
  virtual bool Draw(QMDrawContext&, const Rect& twips) const = 0;
  virtual Block CopyDib() const = 0;  // Answers null if it has no bitmap.
};

// Tells a block's format by its beginning alone, so a block that passes may still give no picture.
bool IsSupportedPicture(const Block&);
bool IsOleObjectBlock(const Block&);
// Whether it begins as a BMP, TIFF, JPEG or PNG file, or as EPS with a preview. In spite of its name it
// decodes nothing.
bool DecodeImageBlock(const Block&);

// Answers null if the block is no picture. A picture keeps what it needs of the block.
std::unique_ptr<BlockPicture> CreatePictureFromBlock(const Block&);
std::unique_ptr<BlockPicture> CreatePictureFromOleObject(const Block&);
std::unique_ptr<BlockPicture> CreateDecodedPicture(const Block&);

}  // namespace vr
