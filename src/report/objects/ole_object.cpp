/*
 * Puts an OLE item behind a report object and keeps the two in step. The object owns its item and
 * the item points back to the object, so a new item comes in through setItem, which keeps both
 * links right. Changes in the item arrive in RDOleItem::OnChange and go on to OnItemChanged, which
 * works out the object's size again from the crops and scales. Reading from a stream, an archive
 * or a data object fills a separate item first and attaches it afterwards, so until then its
 * changes reach no object.
 */
#include "report/objects/ole_object.h"

#include "framework/app/message.h"
#include "framework/draw/draw_context.h"
#include "model/library.h"
#include "platform/base/units.h"
#include "platform/draw/bitmap.h"
#include "platform/window/message_box.h"
#include "report/bands/layout_edits.h"
#include "report/bands/section.h"
#include "report/definition/change.h"
#include "report/definition/report_definition.h"
#include "report/document/report_document.h"
#include "report/formats/border.h"
#include "report/objects/object_records.h"
#include "text_ids.h"

namespace vr {
namespace {

constexpr uint16_t kItemTag = 189;

// The numbers are stored: StoreToArchive writes them, and LoadFromArchive takes Link (1) and
// Static (3) as the ends of the valid range. A new kind must go after Static, and that range check
// must then follow it.
enum class CopiedAs : uint32_t { Link = 1, Embedded, Static };

// Gives null for a null document or one that is not a QMDoc, since an item cannot be built without
// a QMDoc. Callers test for that before they fill the item.
OwnedOleItem newItem(QMDocBase* document) {
  auto* report = dynamic_cast<QMDoc*>(document);
  return OwnedOleItem(report ? new RDOleItem(*report) : nullptr);
}

bool fillItem(RDOleItem& item, const DataObject& data, CopiedAs as) {
  switch (as) {
    case CopiedAs::Link: return item.CreateLinkFromData(data);
    case CopiedAs::Embedded: return item.CreateFromData(data);
    case CopiedAs::Static: return item.CreateStaticFromData(data);
  }
  return false;
}

}  // namespace

const ObjectKind kOleObjectKind{
    .kind = 6,
    .kindClass = 1,
    .exportKind = 45,
    .recordTag = 175,
    .endTag = 176,
    .lengthSize = 1,
    .name = textId::pictureKind,
    .toolTip = textId::oleObject,
    .coclass = &typeOleObject,
    .traits = ObjectTrait::Ole | ObjectTrait::CanCopy,
    .make = makeObject<RDOleObject>,
};

// object_ is null while an item is being filled or loaded, and again once setItem has let it go,
// so changes at those times are dropped.
void RDOleItem::OnChange(OleChange change, uint32_t aspect) {
  if (!object_) return;
  if (change == OleChange::Changed || change == OleChange::State) object_->OnItemChanged(0);
  if (change == OleChange::Aspect) object_->OnItemChanged(aspect);
}

RDOleObject::RDOleObject() = default;

// The item must be set first, because GetNaturalSize asks it. The size is set with the base
// class's SetSize: the one in RDGraphicObject would fit the scale to the size, while here the size
// comes from the picture.
RDOleObject::RDOleObject(RDSection* section, OwnedOleItem item) : RDGraphicObject(section) {
  setItem(std::move(item));
  RDReportObject::SetSize(GetNaturalSize().value_or(kSizeWithoutPicture));
  if (section) MakeDefaultName();
}

// Goes through setItem so that the item has lost its pointer to this object before it is deleted.
RDOleObject::~RDOleObject() {
  setItem(nullptr);
}

// The old item's back pointer is cleared before the assignment, which deletes that item. A change
// that it reports while it goes then finds no object.
void RDOleObject::setItem(OwnedOleItem item) {
  if (item_) item_->object_ = nullptr;
  item_ = std::move(item);
  if (item_) item_->object_ = this;
}

bool RDOleObject::CanCreateFromData(const DataObject& data) {
  return COleClientItem::CanCreateFromData(data) || COleClientItem::CanCreateLinkFromData(data) ||
         COleClientItem::CanCreateStaticFromData(data);
}

// One item is offered the data as embedded, then as a link, then as a bare picture, and the first
// form that succeeds wins. Data that can only be linked thus fail once and succeed at the second
// try. If none succeeds, or there is no document to make an item for, `result` stays null and the
// error is memoryFull.
ErrorCode RDOleObject::CreateFromData(const DataObject& data, RDSection* section,
                                      std::unique_ptr<RDReportObject>& result) {
  result = nullptr;
  return guarded([&]() -> ErrorCode {
    OwnedOleItem item = newItem(section ? section->GetDocument() : nullptr);
    for (CopiedAs as : {CopiedAs::Embedded, CopiedAs::Link, CopiedAs::Static})
      if (item && fillItem(*item, data, as)) {
        result = std::make_unique<RDOleObject>(section, std::move(item));
        return 0;
      }
    return QMSetError(error::memoryFull);
  });
}

bool RDOleObject::ReleaseExternalData() {
  if (!item_) return true;
  // release() empties item_ before Delete runs, so DropOleItem does not delete the item a second
  // time. The object stays usable without an item: its natural size is then unknown and it draws
  // nothing.
  item_->object_ = nullptr;
  item_.release()->Delete();  // Unlike DropOleItem, this deletes its data in the document's storage too.
  return true;
}

std::optional<Size> RDOleObject::GetNaturalSize() const {
  Size size;
  return item_ && item_->GetExtentInTwips(size) ? std::optional(size) : std::nullopt;
}

// The crops are first limited to the new natural size, then the scale gives the object's size. If
// that equals the present size, only new content is announced, and nothing moves. Otherwise the
// object keeps its position and takes the new size through MoveObject. Errors are reported to the
// report definition, since a notice from an item has no caller to return them to.
void RDOleObject::OnItemChanged(uint32_t aspect) {
  RDReportDefinition* report = GetReportDefinition();
  if (!report) return;
  Size natural;
  if (!item_->GetExtentInTwips(natural, aspect)) natural = kSizeWithoutPicture;
  scale_.ClampCrop(natural);
  const Size size = scale_.Apply(natural);
  if (size == GetSize()) return TellObjectChanged(*this, ChangeObjectContent);
  const Rect content = Rect{0, 0, size.cx, size.cy}.moved(GetPosition());
  // The bottom is that of the frame around the content, not of the content alone, so the section
  // has room for the border too before the object gets its new size.
  GetSection()->GrowTo((*GetAdornment())->GetOuterRect(content).bottom);
  if (auto e = MoveObject(*report, *this, content)) report->ReportError(e);
}

// ---- Drawing

bool RDOleObject::DrawContent(QMDrawContext& context, Point offset, std::optional<Color>) {
  return DrawInto(context, GetContentRect().moved(offset));
}

// Without a natural size, the one that the scale would turn into this box is used. Placement is
// reckoned in twips, and the rectangle becomes device units just before the item draws. Returns
// false if there is no item.
bool RDOleObject::DrawInto(QMDrawContext& context, const Rect& box) {
  const Size natural = GetNaturalSize().value_or(scale_.UnscaleSize(box.size()));
  return item_ && drawCropped(context, box, scale_, natural, [&](const Rect& whole) {
           return item_->Draw(*context.GetDC(), context.TwipsRectToDevice(whole));
         });
}

ErrorCode RDOleObject::WritePresentation(QMTSLVStream& stream) {
  const auto bitmap = item_ ? item_->GetPresentationData(CF_DIB) : std::nullopt;
  return bitmap ? stream.WriteBytes(bitmap->data(), bitmap->size()) : QMSetError(error::notSupported);
}

void RDOleObject::ClearFormattingState() {
  formattingPicture = nullptr;
  formattingItem = nullptr;
  RDGraphicObject::ClearFormattingState();
}

ErrorCode RDOleObject::WriteBounds(QMTSLVStream& stream) {
  return writeBoundsRecord(stream, [&] { return writeNameInPage(stream); });
}

// ---- Stored forms

ErrorCode RDOleObject::SaveParts(QMTSLVStream& stream) {
  // Tested before the first write, so an object without an item adds none of its parts to the
  // stream.
  if (!item_) return QMSetError(error::notSupported);
  if (auto e = RDGraphicObject::SaveParts(stream)) return e;
  if (auto e = stream.BeginRecord(kItemTag, kRecordVersion, 1)) return e;
  if (auto e = item_->SaveToStream(stream)) return e;
  return stream.EndRecord();
}

ErrorCode RDOleObject::LoadParts(QMTSLVStream& stream, RDSection* section) {
  if (auto e = RDGraphicObject::LoadParts(stream, section)) return e;
  if (auto e = enterRecord(stream, kItemTag)) return e;
  OwnedOleItem item = newItem(stream.document);
  if (!item) return QMSetError(error::notSupported);
  const ErrorCode failure = item->LoadFromStream(stream);
  if (failure) {
    // The record is whole, but the document holds nothing readable for it: the rest of the report can be
    // used.
    if (!QMMakeCurrentError(failure)->HasCode(error::oleError)) return failure;
    // Starts over with a fresh item instead of the one whose loading failed. It needs no test for
    // null, because the same document has already given an item above.
    item = newItem(stream.document);
    if (!item->CreateStaticFromDib(Bitmap({1, 1}))) return failure;
  }
  setItem(std::move(item));
  // The message also comes when loading succeeded but the item has no size to show. GetNaturalSize
  // asks item_, so setItem has to come before this test.
  if (failure || !GetNaturalSize())
    applicationMessageBox(
        resourceText(textId::oleProgramNotInstalled) + "\n" + resourceText(textId::oleObjectIsPicture),
        MB_ICONEXCLAMATION);
  return stream.EndReadRecord();
}

ErrorCode RDOleObject::SerializeEx(QMArchive& archive) {
  if (auto e = RDGraphicObject::SerializeEx(archive)) return e;
  if (auto e = beginOlderForm(archive)) return e;
  std::unique_ptr<RDOleItem> item;
  if (auto e = archive.ReadObject(item)) return e;
  // Moves the item from a plain unique_ptr to one with DropOleItem, so that it is later deleted
  // through Delete and not with the delete operator.
  setItem(OwnedOleItem(item.release()));
  return 0;
}

// Stores just the form of the item, not its data: LoadFromArchive fills a new item from the data
// object that comes with the archive. A link is tested for first, then a static picture, and the
// rest counts as embedded.
ErrorCode RDOleObject::StoreToArchive(QMArchive& archive) {
  if (!item_) return QMSetError(error::notSupported);
  if (auto e = RDGraphicObject::StoreToArchive(archive)) return e;
  const CopiedAs as = item_->GetLink()                      ? CopiedAs::Link
                      : item_->GetType() == OleKind::Static ? CopiedAs::Static
                                                            : CopiedAs::Embedded;
  return archive.WriteDWord(uint32_t(as));
}

ErrorCode RDOleObject::LoadFromArchive(QMArchive& archive, const DataObject* data, RDSection* section) {
  if (auto e = RDGraphicObject::LoadFromArchive(archive, data, section)) return e;
  uint32_t as = 0;
  if (auto e = archive.ReadDWord(as)) return e;
  OwnedOleItem item = newItem(GetDocument());
  // The number comes from the archive, so it is checked before it is cast: 0 and 4 are refused, 1
  // to 3 pass. The former item stays in place on each failure here, because setItem runs last.
  if (as < uint32_t(CopiedAs::Link) || as > uint32_t(CopiedAs::Static) || !data || !item)
    return QMSetError(error::notSupported);
  if (!fillItem(*item, *data, CopiedAs(as))) return QMSetError(error::memoryFull);
  setItem(std::move(item));
  return 0;
}

ErrorCode RDOleObject::CopyToDataSource(COleDataSource& source, std::optional<Point> drag) {
  if (auto e = RDGraphicObject::CopyToDataSource(source, drag)) return e;
  const Size pixels{GetWidth() / kTwipsPerPixel, GetHeight() / kTwipsPerPixel};
  return guarded([&] { item_->GetClipboardData(source, nullptr, &pixels); });
}

}  // namespace vr
