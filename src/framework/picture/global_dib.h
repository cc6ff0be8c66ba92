// A packed device-independent bitmap in a block (platform/draw/dib_layout.h): the form in which pictures
// travel between databases, report objects, pages and the clipboard.
#pragma once
#include <span>
#include <string>

#include "errors.h"
#include "platform/base/block.h"
#include "platform/base/types.h"

namespace vr {

class Bitmap;
class CDC;

// True if it has the header of 12 or of 40 bytes, is of a known form, and lies wholly within the block.
bool IsValidDib(const Block&);

class GlobalDib {
 public:
  // A resolution below 72 dots an inch becomes the screen's. Whoever shares the block does not notice that.
  void Attach(Block);
  Block Detach() { return std::move(block_); }
  const Block& GetBlock() const { return block_; }
  Block Duplicate() const;  // null when it is empty

  // error::notSupported for a bitmap without pixels, or with too many.
  ErrorCode CreateFromBitmap(const Bitmap&, int bitsPerPixel = 24);
  // 8 bits a pixel: each gets the nearest of 1 to 256 colours, 0x00RRGGBB.
  ErrorCode CreateFromBitmap(const Bitmap&, std::span<const uint32_t> colourTable);
  // BMP, TIFF, JPEG, PNG or EPS, at 15 twips a pixel. error::fileNotFound, invalidDirectory,
  // unrecognizedBitmapFormat or memoryFull leave it as it was.
  ErrorCode LoadFromFile(const std::string& path);
  // Plain rows of 8 bits that run from the bottom become runs, if those are shorter. Others stay.
  // error::invalidFileHandle when there is no valid bitmap.
  ErrorCode CompressRle8();

  // A bitmap with the header of 12 bytes has no size and cannot be drawn.
  Size GetSize() const;                // twips
  bool Draw(CDC&, const Rect&) const;  // stretched; logical units

 private:
  Block block_;
};

}  // namespace vr
