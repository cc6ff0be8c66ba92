// Picture blocks as they come from databases and reports: recognise, measure, draw, copy, reduce, compress.
#include <cstdlib>

#include "framework/draw/draw_context.h"
#include "framework/picture/block_picture.h"
#include "framework/picture/global_dib.h"
#include "framework/picture/octree_quantizer.h"
#include "platform/draw/bitmap.h"
#include "platform/draw/dc.h"

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
  using namespace vr;
  const Block block = makeBlock({reinterpret_cast<const char*>(data), size});
  // The quantizer gets the bytes as they are, whether or not they form a picture.
  OctreeQuantizer(16, 6).AddBitmap(bytesOf(block));
  GlobalDib dib;
  dib.Attach(block);
  dib.GetSize();
  // A valid bitmap must compress without an error, which would be true here, and still be valid
  // afterwards. The block is asked for again because compression may have replaced it.
  if (IsValidDib(block) && (dib.CompressRle8() || !IsValidDib(dib.GetBlock()))) std::abort();

  auto picture = CreatePictureFromBlock(block);
  if (!picture) return 0;
  // Whatever a picture could be made from must also be recognised as one.
  if (!IsSupportedPicture(block)) std::abort();
  Size twips;
  picture->GetSize(twips);
  CDC dc = CDC::onBitmap(std::make_shared<Bitmap>(16, 16));
  QMDrawContext context(dc);
  picture->Draw(context, {0, 0, 240, 240});
  picture->CopyDib();
  return 0;
}
