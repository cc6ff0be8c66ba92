// A picture in the content of a page:
//
//   62 { common, tool tip, second text }                    one that shows only its border
//   64 { common, index of the picture, tool tip, ... }      from a field
//   69 { the same }                                         an object of another program
#include "output/formatting/objects/formatted_picture.h"

#include <array>

#include "formula/host.h"
#include "framework/draw/draw_context.h"
#include "framework/picture/block_picture.h"
#include "framework/print/printer.h"
#include "output/formatting/objects/page_content_writer.h"
#include "platform/draw/bitmap.h"
#include "platform/ole/presentation.h"
#include "platform/print/printer.h"
#include "report/bands/design_limits.h"
#include "report/definition/report_definition.h"
#include "report/fields/field_data_value.h"
#include "report/objects/blob_object.h"
#include "report/objects/object_format.h"
#include "report/objects/ole_object.h"
#include "report/sources/record_reader.h"
#include "report/text/line_runs.h"

namespace vr {
namespace {

// Puts pictures on a page: those in blob fields, OLE objects, and mere frames where a field has no
// usable picture. Format resolves the formats, takes the bounds and, for the kinds with a picture,
// works out natural_ and scale_; DrawContent places the picture by these two and leaves the
// drawing to the DrawPicture of its kind. Blob values pass through a small cache for each thread,
// so that equal bytes share one block and one decoded picture. For the page's content,
// RegisterResources hands over visible pictures, and Save writes their index.
constexpr uint16_t kGraphicTag = 62, kBlobTag = 64, kOleTag = 69;
constexpr int16_t kNoPictureIndex = INT16_MAX;
// A larger bitmap is halved until it has no more. A pixel takes 4 bytes.
constexpr int64_t kMostPixelsViaBitmap = 2'048'000 / 4;

// Only values that were read as blobs tell their length. Of any other, no bytes are taken.
ErrorCode readBlob(const DSDataValue* value, std::string_view& bytes) {
  // A null value, or one of another type, gives empty bytes and no error. The bytes still belong
  // to the value, so the view must not outlive it.
  auto* blob = dynamic_cast<const DSSpilledDataValue*>(value);
  const void* read = nullptr;
  if (auto e = blob ? blob->GetValuePtr(read) : ErrorCode()) return e;
  bytes = read ? std::string_view(static_cast<const char*>(read), blob->GetLength()) : std::string_view();
  return 0;
}

// Pictures that are on a page still. Records often repeat one, which then is kept and decoded once.
class RecentPictures {
 public:
  // Both pointers are weak: the cache keeps nothing in memory, and an entry lapses once the last
  // object lets go of its block.
  struct Entry {
    std::weak_ptr<std::vector<uint8_t>> bytes;
    std::weak_ptr<const BlockPicture> picture;
  };

  Block share(std::string_view bytes) {
    // Compares the contents, not the addresses, for each record may bring its own copy of the same
    // picture.
    for (const Entry& entry : entries_)
      if (Block known = entry.bytes.lock(); known && bytesOf(known) == bytes) return known;
    Block block = makeBlock(bytes);
    // The entries are filled in a ring: the 17th new block takes the place of the first. A block
    // that is pushed out stays valid for its holders, but is no longer found.
    entries_[next_++ % entries_.size()] = {block, {}};
    return block;
  }
  std::shared_ptr<const BlockPicture> decode(const Block& block) {
    for (Entry& entry : entries_) {
      // Here the address decides, which is enough for blocks that came from share, and spares
      // comparing the bytes again.
      if (entry.bytes.lock() != block) continue;
      auto picture = entry.picture.lock();
      // A picture that could not be made leaves the entry empty, so the next call tries again.
      if (!picture) entry.picture = picture = CreatePictureFromBlock(block);
      return picture;
    }
    // The block has been pushed out of the ring. It is decoded all the same, but not remembered.
    return CreatePictureFromBlock(block);
  }

 private:
  std::array<Entry, 16> entries_;
  size_t next_ = 0;
};
// One for each thread, so that it needs no lock.
thread_local RecentPictures recentPictures;

}  // namespace

ErrorCode RDBlobFieldObject::CreateFormattedObject(std::unique_ptr<PFFormattedObject>& result,
                                                   DSRecordReader& reader) {
  result = nullptr;
  Ref<DSDataValue> value;
  // Without a field the value stays null, and Create makes an object that shows only its border.
  if (field_)
    if (auto e = reader.GetValue(*field_.get(), RecordSlot::Current, value)) return e;
  return PFFormattedBlobFieldObject::Create(*this, value.get(), result);
}

ErrorCode RDOleObject::CreateFormattedObject(std::unique_ptr<PFFormattedObject>& result, DSRecordReader&) {
  return guarded([&] { result = std::make_unique<PFFormattedOleObject>(*this); });
}

// ---- What all have in common

ErrorCode PFFormattedGraphicObject::resolveAndPlace(const FormatRequest& request) {
  // An earlier Split may have set it. Left so, the object could keep an open bottom edge when it
  // is formatted again.
  continued_ = false;
  if (auto e = ResolveFormats({&request.reader})) return QMSetError(error::objectNotPlaced, e);
  takeDesignBounds();
  return 0;
}

ErrorCode PFFormattedGraphicObject::Format(bool&, const FormatRequest& request) {
  if (auto e = PlaceAtDesignBounds(request.reader)) return QMSetError(error::graphicNotPlaced, e);
  return 0;
}

// A closed border needs room on each page.
ErrorCode PFFormattedGraphicObject::Split(bool& kept, SplitRequest& request) {
  // GetBottomBorderExtent alone would still count the border here, for continued_ is set only by
  // the cut below.
  const int32_t border = IsOpenAtPageBreak() ? 0 : GetBottomBorderExtent();
  const int64_t room = int64_t(request.breakLine) - border - GetPosition().y;
  // With the break line at 1000, a border of 20 and the object at 300, the room is 680. Without
  // room the object is left untouched, unless the caller forces a piece.
  kept = room > 0 || request.force;
  if (!kept) return 0;
  SplitRequest inside = request;
  // An object 900 high is then cut at 980, and its border ends at 1000; one 500 high keeps its
  // height. A forced piece without room gets 1 twip. The inner max keeps the upper bound of clamp
  // from falling below the lower one.
  inside.breakLine = GetPosition().y + int32_t(std::clamp<int64_t>(room, 1, std::max(GetSize().cy, 1)));
  return PFFormattedObject::Split(kept, inside);
}

void PFFormattedGraphicObject::DrawContent(QMDrawContext& context, const Rect&, Point offset) {
  if (!IsVisible() || !HasPicture()) return;
  const Rect box = GetRect().moved(offset), &insets = GetReportObject().contentInsets;
  // A resumed picture is placed whole, but moved up by what is printed: with an inset of 50 and
  // 600 printed, it begins 550 above the box. The clip then shows just the part that belongs here.
  const Point corner = box.topLeft() + Point{insets.left, toTwips(int64_t(insets.top) - resumeOffset_)};
  const int saved = context.GetDC()->SaveDC();
  context.IntersectClipRect(box);
  static_cast<void>(DrawPicture(context, scale_.PlacePicture(corner, natural_)));  // the page goes on without
  context.GetDC()->RestoreDC(saved);
}

ErrorCode PFFormattedGraphicObject::DrawViaBitmap(QMDrawContext& context, const Rect& place) {
  const RDReportDefinition* report = GetReportObject().GetReportDefinition();
  Printer* printer = report ? report->GetPrinter() : nullptr;
  // The printer's context serves as the reference for the small one, so nothing can be drawn
  // without it.
  if (!printer) return QMSetError(error::notSupported);
  return guarded([&]() -> ErrorCode {
    const Rect to = context.TwipsRectToDevice(place);
    // Begins at half the device's size: 4000 by 3000 gives 2000 by 1500, still over 512,000
    // pixels, then 1000 by 750, and at last 500 by 375.
    Size size{to.width() / 2, to.height() / 2};
    while (int64_t(size.cx) * size.cy > kMostPixelsViaBitmap) size = {size.cx / 2, size.cy / 2};
    // Too small to show anything, which is not an error.
    if (size.cx <= 0 || size.cy <= 0) return 0;

    const auto bitmap = std::make_shared<Bitmap>(size.cx, size.cy);
    const Rect all{0, 0, size.cx, size.cy};
    ErrorCode failure;
    {
      CDC dc = CDC::onBitmap(bitmap);
      // Gives the bitmap a white ground, for the picture need not cover all of it.
      dc.PatBlt(all, WHITENESS);
      QMDrawContext small(dc);
      small.SetReferenceContext(&printer->GetDrawContext());
      failure = DrawPicture(small, small.DeviceRectToTwips(all));
    }
    // The bitmap is copied even if the drawing failed; the caller still gets the error.
    context.GetDC()->DrawBitmap(*bitmap, to, all);
    return failure;
  });
}

ErrorCode PFFormattedGraphicObject::Save(PageContentWriter& stream, Point offset) {
  if (auto e = stream.BeginRecord(kGraphicTag, kPageRecordVersion, /*lengthSize=*/2)) return e;
  if (auto e = SaveCommon(stream, offset)) return e;
  if (auto e = saveTexts(stream)) return e;
  return stream.EndRecord();
}

ErrorCode PFFormattedGraphicObject::savePicture(PageContentWriter& stream, uint16_t tag, Point offset) {
  if (auto e = stream.BeginRecord(tag, kPageRecordVersion, /*lengthSize=*/2)) return e;
  if (auto e = SaveCommon(stream, offset)) return e;
  const int16_t index = stream.GetPictureIndex(*this);
  // Any negative index is written as the one value that stands for no picture.
  if (auto e = stream.WriteCompactShort(index < 0 ? kNoPictureIndex : index)) return e;
  if (auto e = saveTexts(stream)) return e;
  return stream.EndRecord();
}

// ---- Objects of other programs

PFFormattedOleObject::PFFormattedOleObject(RDOleObject& object, PFFormattedSection* section)
    : PFFormattedGraphicObject(object, section) {}

RDOleObject& PFFormattedOleObject::oleObject() const {
  // The cast holds because the constructor takes nothing but an RDOleObject.
  return static_cast<RDOleObject&>(GetReportObject());
}

bool PFFormattedOleObject::HasPicture() const {
  return picture_ || item_ || oleObject().GetItem();
}

// Even one that can grow keeps the size of its design.
ErrorCode PFFormattedOleObject::Format(bool&, const FormatRequest& request) {
  if (auto e = resolveAndPlace(request)) return e;
  const RDOleObject& object = oleObject();
  // Picture and item are taken over as the report object has them at this moment. DrawPicture
  // prefers them to the object's own item.
  picture_ = object.formattingPicture.as<IPicture>();
  item_ = object.formattingItem;
  scale_ = object.GetCropScale();
  const Size box = object.GetSize();
  if (!picture_ && !item_) {
    // With neither, the size comes from the design, or else from the box with the scale taken out.
    natural_ = object.GetNaturalSize().value_or(scale_.UnscaleSize(box));
    return 0;
  }

  // The picture is asked first. If it fails to tell either length, the item is asked, and whatever
  // a failed call has written is cleared.
  natural_ = {};
  if (Size extent;
      picture_ && succeeded(picture_->get_Width(&extent.cx)) && succeeded(picture_->get_Height(&extent.cy)))
    natural_ = twipsOfExtent(extent);
  else if (item_ && !item_->GetExtentInTwips(natural_))
    natural_ = {};
  // Each length falls back on the box by itself, so that a missing width does not discard a known
  // height.
  if (natural_.cx <= 0) natural_.cx = box.cx;
  if (natural_.cy <= 0) natural_.cy = box.cy;
  scale_.ClampCrop(natural_);
  // One that cannot grow is fitted to its box. One that can keeps the scale of the design, and
  // DrawContent clips what goes beyond the box.
  if (!format_->canGrow) scale_.SetScale(natural_, box);
  return 0;
}

ErrorCode PFFormattedOleObject::DrawPicture(QMDrawContext& context, const Rect& place) {
  const Rect to = context.TwipsRectToDevice(place);
  CDC& dc = *context.GetDC();
  if (picture_) return succeeded(picture_->Render(dc.handle(), to)) ? 0 : QMSetError(error::notSupported);
  QMOleItem* item = item_ ? item_.get() : oleObject().GetItem();
  return item && item->Draw(dc, to) ? 0 : QMSetError(error::notSupported);
}

void PFFormattedOleObject::RegisterResources(PageContentWriter& stream) {
  PFFormattedObject::RegisterResources(stream);
  if (IsVisible()) stream.AddPicture(*this);
}

ErrorCode PFFormattedOleObject::Save(PageContentWriter& stream, Point offset) {
  return savePicture(stream, kOleTag, offset);
}

// ---- Pictures in fields

PFFormattedBlobFieldObject::PFFormattedBlobFieldObject(RDBlobFieldObject& object, PFFormattedSection* section)
    : PFFormattedGraphicObject(object, section) {}

ErrorCode PFFormattedBlobFieldObject::Create(RDBlobFieldObject& object, const DSDataValue* value,
                                             std::unique_ptr<PFFormattedObject>& result) {
  result = nullptr;
  return guarded([&]() -> ErrorCode {
    std::string_view bytes;
    if (auto e = readBlob(value, bytes)) return e;
    if (!bytes.empty())
      if (Block block = recentPictures.share(bytes); IsSupportedPicture(block)) {
        auto picture = std::make_unique<PFFormattedBlobFieldObject>(object);
        picture->SetValue(std::move(block));
        result = std::move(picture);
        return 0;
      }
    result = std::make_unique<PFFormattedGraphicObject>(object);
    return 0;
  });
}

ErrorCode PFFormattedBlobFieldObject::Format(bool&, const FormatRequest& request) {
  if (auto e = resolveAndPlace(request)) return e;
  const Size box = GetReportObject().GetSize();
  scale_ = static_cast<const RDBlobFieldObject&>(GetReportObject()).GetCropScale();
  natural_ = box;
  // If only the size is wanted and the object cannot grow, the design's box is the answer, and
  // decoding is spared. DrawPicture then has no picture.
  if (!IsVisible() || (noContent && !format_->canGrow)) return 0;

  return guarded([&] {
    picture_ = recentPictures.decode(value_);
    if (!picture_ || !picture_->GetSize(natural_) || natural_.cx <= 0 || natural_.cy <= 0) {
      // GetSize may have changed it before it failed. The object keeps the bounds of its design.
      natural_ = box;
      return;
    }
    scale_.ClampCrop(natural_);
    if (!format_->canGrow) return scale_.SetScale(natural_, box);
    const Size shown = scale_.Apply(natural_);
    // The height is limited first, then reduced by what earlier pages have printed: a picture 3000
    // high with 1200 printed has 1800 left.
    size_ = {limitedLength(shown.cx), heightLeft(limitedLength(shown.cy))};
  });
}

// A page that is printed takes a JPEG as it is.
ErrorCode PFFormattedBlobFieldObject::DrawPicture(QMDrawContext& context, const Rect& place) {
  if (!picture_) return QMSetError(error::notSupported);
  CDC& dc = *context.GetDC();
  // Tried first with the bytes of the field. Where that does not work, the decoded picture is
  // drawn, with the device's state saved around it.
  if (drawJpeg(dc, bytesOf(value_), context.TwipsRectToDevice(place))) return 0;
  const int saved = dc.SaveDC();
  const bool drawn = picture_->Draw(context, place);
  dc.RestoreDC(saved);
  return drawn ? 0 : QMSetError(error::notSupported);
}

void PFFormattedBlobFieldObject::RegisterResources(PageContentWriter& stream) {
  PFFormattedObject::RegisterResources(stream);
  if (IsVisible()) stream.AddPicture(*this);
}

ErrorCode PFFormattedBlobFieldObject::Save(PageContentWriter& stream, Point offset) {
  return savePicture(stream, kBlobTag, offset);
}

}  // namespace vr
