/*
 * Turns one object of a formatted page into the bytes of a picture: a bitmap with few colours at a
 * zoom, a copy that keeps the fineness of the pictures in it, or a metafile. All ways draw the
 * object through the same helper, moved to the origin, and differ in the target. The copy draws
 * onto a target that only takes notes, and these decide whether a JPEG file, a metafile or a
 * bitmap comes out. The caller's block is assigned as the last step, so a failure before that
 * leaves it as it was.
 */
#include "output/content/page_picture.h"

#include <cmath>

#include "framework/draw/draw_context.h"
#include "framework/picture/global_dib.h"
#include "framework/picture/octree_quantizer.h"
#include "output/formatting/objects/formatted_object.h"
#include "platform/base/units.h"
#include "platform/draw/bitmap.h"
#include "platform/draw/metafile.h"
#include "platform/draw/target.h"

namespace vr {
namespace {

constexpr uint32_t kMostColours = 236, kColourBits = 6;  // A screen of 256 colours needs 20 for itself.
constexpr int kLimitOfTenfoldZoom = 126;

// Anything out of range becomes 1:1 instead of an error. The limit is compared with ten times the
// zoom, rounded down: 25:2 gives 125 and is kept, 63:5 gives 126 and is not. A denominator of 0 is
// caught before the division.
PFPageContentStream::Zoom valid(PFPageContentStream::Zoom zoom) {
  const bool isValid = zoom.denominator && zoom.numerator >= zoom.denominator &&
                       zoom.numerator * 10 / zoom.denominator < kLimitOfTenfoldZoom;
  return isValid ? zoom : PFPageContentStream::Zoom{};
}

// An object at 1000, 2000 is drawn with an offset of -1000, -2000, so its upper left corner meets
// that of the picture. The background stays as it is behind text.
void drawPicture(PFFormattedObject& object, QMDrawContext& context, QMDrawContext* reference) {
  context.SetReferenceContext(reference);
  context.GetDC()->SetBkOpaque(false);
  const Size size = object.GetSize();
  object.DrawContent(context, {0, 0, size.cx, size.cy}, Point{} - object.GetPosition());
}

// Notes how fine the pictures are that an object draws. Its unit is a twip.
class PicturesOfObject final : public DrawTarget {
 public:
  explicit PicturesOfObject(Size size)
      : size_(size), info_{.dpiX = kTwipsPerInch, .dpiY = kTwipsPerInch, .size = size} {}
  const DeviceInfo& device() const override { return info_; }
  void setClip(const Clip*) override {}
  void fill(const Path&, const Fill&) override { hasShapes_ = true; }
  void stroke(const Path&, const Stroke&) override { hasShapes_ = true; }
  void text(const GlyphRun&) override { hasShapes_ = true; }
  void picture(const Bitmap& bitmap, Rect from, const Transform& to, uint32_t operation) override {
    // The lengths of the transform's two axes are the drawn width and height in twips, also for a
    // turned picture. 600 pixels across 2880 twips, two inches, are about 0.21 pixels a twip. What
    // is thinner than one twip is passed over and doesn't count as the first picture.
    const double width = std::hypot(to.a, to.b), height = std::hypot(to.c, to.d);
    if (width < 1 || height < 1) return;
    finenessX_ = std::max(finenessX_, from.width() / width);
    finenessY_ = std::max(finenessY_, from.height() / height);
    // A second picture clears what the first one left, and isFirst_ keeps it from being noted
    // itself. So something remains only if the object draws a single picture.
    jpeg_ = nullptr;
    only_.reset();
    const std::optional<Rect> shown = partWithin(from, to);
    // The exchange stands first so that the flag falls whatever the other tests say. Operations
    // other than a plain copy depend on what lies beneath, so the pixels alone wouldn't show the
    // same.
    if (std::exchange(isFirst_, false) && shown && operation == SRCCOPY) {
      // The JPEG file can stand for the object only if it is seen whole. A part of it is taken as
      // pixels.
      if (*shown == Rect{0, 0, bitmap.width(), bitmap.height()}) jpeg_ = bitmap.jpeg;
      if (!jpeg_) only_ = partOf(bitmap, *shown);
    }
  }

  bool HasShapes() const { return hasShapes_; }
  // The object's only picture, as its JPEG file or its pixels. Null: there is none, or the object shows more
  // than that.
  const std::string* GetJpeg() const { return hasShapes_ ? nullptr : jpeg_.get(); }
  const Bitmap* GetOnly() const { return only_ && !hasShapes_ ? &*only_ : nullptr; }
  // As many pixels as show the finest of the pictures as it is.
  Size GetPixels() const {
    // At least three pixels for each of a screen, in pixels a twip.
    constexpr double kLeast = 3.0 * kScreenDpi / kTwipsPerInch, kMostPixels = 1 << 25, kLongestSide = 32767;
    double x = size_.cx * std::max(finenessX_, kLeast), y = size_.cy * std::max(finenessY_, kLeast);
    // Both sides shrink by the square root, which keeps their ratio: 16384 by 8192 is four times
    // too many and becomes 8192 by 4096. The clamp afterwards can change the ratio of very long or
    // thin objects.
    if (const double tooMany = x * y / kMostPixels; tooMany > 1) {
      x /= std::sqrt(tooMany);
      y /= std::sqrt(tooMany);
    }
    return {int32_t(std::clamp(x, 1.0, kLongestSide)), int32_t(std::clamp(y, 1.0, kLongestSide))};
  }

 private:
  // The pixels that fill the object. Others may lie beyond it, such as on the page before. None: a part of
  // the object shows something else, or the picture is too coarse to be cut between two pixels.
  std::optional<Rect> partWithin(Rect from, const Transform& to) const {
    constexpr double kNear = 2 * kTwipsPerInch / kScreenDpi;  // twips: two pixels of a screen
    // Works on one axis. Before and behind tell how far the picture sticks out of the object, and
    // below zero they are gaps. 100 pixels over 1000 twips from -200, in a room of 800, stick out
    // by 200 twips of 10 a pixel, so the first 20 pixels are cut. Too short a length is refused,
    // and with it mirrored pictures, whose length is negative.
    const auto cut = [&](double start, double length, int32_t room, int32_t& first, int32_t& end) {
      const double before = -start, behind = start + length - room, pixel = length / (end - first);
      if (length < kNear || before < -kNear || behind < -kNear) return false;
      if ((before > kNear || behind > kNear) && pixel > kNear) return false;
      if (before > kNear) first += int32_t(before / pixel + 0.5);
      if (behind > kNear) end -= int32_t(behind / pixel + 0.5);
      return first < end;
    };
    // A turned or slanted picture can't be replaced by an upright rectangle of its pixels. The
    // cuts change from in place, which is a copy of the caller's.
    if (std::abs(to.b) > 1 || std::abs(to.c) > 1 || !cut(to.e, to.a, size_.cx, from.left, from.right) ||
        !cut(to.f, to.d, size_.cy, from.top, from.bottom))
      return {};
    return from;
  }

  const Size size_;
  const DeviceInfo info_;
  bool hasShapes_ = false, isFirst_ = true;
  double finenessX_ = 0, finenessY_ = 0;  // pixels a twip
  std::optional<Bitmap> only_;
  std::shared_ptr<const std::string> jpeg_;
};

}  // namespace

ErrorCode drawPictureOfPage(PFFormattedObject& object, PFPageContentStream::Zoom wanted,
                            QMDrawContext* reference, Block& dib) {
  const PFPageContentStream::Zoom zoom = valid(wanted);
  auto pixels = [&](int64_t twips) {
    // Multiplies before dividing, in 64 bits, so that neither precision nor large sizes are lost.
    // An inch at 2:1 gives twice kScreenDpi pixels, and an empty object still gets one.
    return std::max<int64_t>(twips * kScreenDpi * zoom.numerator / (kTwipsPerInch * zoom.denominator), 1);
  };
  const int64_t width = pixels(object.GetSize().cx), height = pixels(object.GetSize().cy);
  // Tested before the bitmap takes memory and before the sizes are narrowed to int.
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
    // The number of colours is known only after the whole bitmap was added, so the table is made
    // after that.
    std::vector<uint32_t> colours(quantizer.GetCount());
    quantizer.FillColourTable(colours);
    GlobalDib packed;
    if (packed.CreateFromBitmap(*bitmap, colours)) return QMSetError(error::memoryFull);
    if (auto e = packed.CompressRle8()) return e;
    dib = packed.Detach();
    return 0;
  });
}

ErrorCode copyPictureOfPage(PFFormattedObject& object, bool asVectors, QMDrawContext* reference,
                            Block& picture) {
  return guarded([&]() -> ErrorCode {
    // An empty side becomes one twip, as the size serves as the window extent below and can't be
    // zero there.
    const Size size{std::max(object.GetSize().cx, 1), std::max(object.GetSize().cy, 1)};
    const auto pictures = std::make_shared<PicturesOfObject>(size);
    {
      // A trial run that makes no pixels. The same object is drawn again below if its picture
      // can't be taken over directly.
      CDC dc(pictures);
      QMDrawContext context(dc);
      drawPicture(object, context, reference);
    }
    // A single JPEG is passed on as its file, without a loss from encoding it again, even if
    // vectors are wanted.
    if (const std::string* jpeg = pictures->GetJpeg()) {
      picture = makeBlock(*jpeg);
      return 0;
    }
    // An object that draws nothing but pictures gains nothing from a metafile and goes on to the
    // bitmap.
    if (asVectors && pictures->HasShapes()) return recordPictureOfPage(object, reference, picture);

    const Bitmap* only = pictures->GetOnly();
    const Size pixels = only ? Size{only->width(), only->height()} : pictures->GetPixels();
    const auto bitmap = std::make_shared<Bitmap>(pixels.cx, pixels.cy);
    // The context draws in twips with this resolution. The stored bitmap tells that of a screen.
    bitmap->dpiX = bitmap->dpiY = kTwipsPerInch;
    {
      CDC dc = CDC::onBitmap(bitmap);
      if (only) {
        const Rect all{0, 0, pixels.cx, pixels.cy};
        // Source and target have the same size, so each pixel is copied without scaling.
        dc.DrawBitmap(*only, all, all);
      } else {
        // The two axes may have different finenesses, so each needs its own scale. With 1440 twips
        // on 300 pixels, the twip 720 falls on pixel 150.
        dc.SetMapMode(MM_ANISOTROPIC);
        dc.SetWindowExt(size);
        dc.SetViewportExt(pixels);
        QMDrawContext context(dc);
        drawPicture(object, context, reference);
      }
    }
    bitmap->dpiX = bitmap->dpiY = kScreenDpi;
    // A single picture with a palette stays at 8 bits, everything else gets 24.
    picture = makeBlock(writeDib(*bitmap, only && only->indexed ? 8 : 24));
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
      // The context must end before finish() closes the recording, hence the inner block.
      QMDrawContext context(recorder.dc());
      drawPicture(object, context, reference);
    }
    metafile = makeBlock(recorder.finish().bytes());
  });
}

}  // namespace vr
