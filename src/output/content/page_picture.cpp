#include "output/content/page_picture.h"

#include "framework/draw/draw_context.h"
#include "framework/picture/global_dib.h"
#include "framework/picture/octree_quantizer.h"
#include "output/formatting/objects/formatted_object.h"
#include "platform/base/units.h"
#include "platform/draw/bitmap.h"
#include "platform/draw/metafile.h"

namespace vr {
namespace {

constexpr uint32_t kMostColours = 236, kColourBits = 6;  // A screen of 256 colours needs 20 for itself.
constexpr int kLimitOfTenfoldZoom = 126;

PFPageContentStream::Zoom valid(PFPageContentStream::Zoom zoom) {
  const bool isValid = zoom.denominator && zoom.numerator >= zoom.denominator &&
                       zoom.numerator * 10 / zoom.denominator < kLimitOfTenfoldZoom;
  return isValid ? zoom : PFPageContentStream::Zoom{};
}

void drawPicture(PFFormattedObject& object, QMDrawContext& context, QMDrawContext* reference) {
  context.SetReferenceContext(reference);
  context.GetDC()->SetBkOpaque(false);
  const Size size = object.GetSize();
  object.DrawContent(context, {0, 0, size.cx, size.cy}, Point{} - object.GetPosition());
}

}  // namespace

ErrorCode drawPictureOfPage(PFFormattedObject& object, PFPageContentStream::Zoom wanted,
                            QMDrawContext* reference, Block& dib) {
  const PFPageContentStream::Zoom zoom = valid(wanted);
  auto pixels = [&](int64_t twips) {
    return std::max<int64_t>(twips * kScreenDpi * zoom.numerator / (kTwipsPerInch * zoom.denominator), 1);
  };
  const int64_t width = pixels(object.GetSize().cx), height = pixels(object.GetSize().cy);
  if (!isAcceptablePictureSize(width, height)) return QMSetError(error::memoryFull);
  return guarded([&]() -> ErrorCode {
    const auto bitmap = std::make_shared<Bitmap>(int(width), int(height));
    {
      CDC dc = CDC::onBitmap(bitmap);
      QMDrawContext context(dc, zoom.numerator, zoom.denominator);
      drawPicture(object, context, reference);
    }
    OctreeQuantizer quantizer(kMostColours, kColourBits);
    quantizer.AddBitmap(*bitmap);
    std::vector<uint32_t> colours(quantizer.GetCount());
    quantizer.FillColourTable(colours);
    GlobalDib packed;
    if (packed.CreateFromBitmap(*bitmap, colours)) return QMSetError(error::memoryFull);
    if (auto e = packed.CompressRle8()) return e;
    dib = packed.Detach();
    return 0;
  });
}

ErrorCode recordPictureOfPage(PFFormattedObject& object, QMDrawContext* reference, Block& metafile) {
  return guarded([&] {
    const Size size = object.GetSize();
    MetafileRecorder recorder({MulDiv(size.cx, kHundredthsPerInch, kTwipsPerInch),
                               MulDiv(size.cy, kHundredthsPerInch, kTwipsPerInch)},
                              {}, kTwipsPerInch);
    {
      QMDrawContext context(recorder.dc());
      drawPicture(object, context, reference);
    }
    metafile = makeBlock(recorder.finish().bytes());
  });
}

}  // namespace vr
