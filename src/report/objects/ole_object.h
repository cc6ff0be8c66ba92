// Shows an object of another program: embedded, linked, or only its picture. Without that program it shows
// the picture that was stored with it, and its data stay as they are.
//
//   175 { 174 }   parts   189 { the item }   176
#pragma once
#include "framework/document/ole_item.h"
#include "report/objects/picture_object.h"

namespace vr {

class RDOleObject;

class RDOleItem : public QMOleItem {
 public:
  using QMOleItem::QMOleItem;
  RDOleObject* GetObject() const { return object_; }

 private:
  friend class RDOleObject;
  void OnChange(OleChange, uint32_t aspect) override;
  RDOleObject* object_ = nullptr;
};
struct DropOleItem {  // Deletes an item, but leaves its data in the document's storage.
  void operator()(COleClientItem* item) const { item->Delete(false); }
};
using OwnedOleItem = std::unique_ptr<RDOleItem, DropOleItem>;

class RDOleObject : public RDGraphicObject {
 public:
  static constexpr Size kSizeWithoutPicture{360, 360};  // twips

  RDOleObject();
  RDOleObject(RDSection*, OwnedOleItem);
  ~RDOleObject() override;
  const ObjectKind& kind() const override { return kOleObjectKind; }
  static bool CanCreateFromData(const DataObject&);
  static ErrorCode CreateFromData(const DataObject&, RDSection*, std::unique_ptr<RDReportObject>&);

  RDOleItem* GetItem() const { return item_.get(); }
  void OnItemChanged(uint32_t aspect);  // 0: the aspect that the item shows
  std::optional<Size> GetNaturalSize() const override;
  bool IsRecordDependent() const override { return false; }
  bool ReleaseExternalData() override;
  bool DrawContent(QMDrawContext&, Point offset, std::optional<Color> text) override;
  bool DrawInto(QMDrawContext&, const Rect&);
  ErrorCode WritePresentation(QMTSLVStream&);

  // The picture that a client puts in its place for one printing of the section.
  ComPtr<IUnknown> formattingPicture;
  std::shared_ptr<QMOleItem> formattingItem;
  void ClearFormattingState() override;
  ErrorCode CreateFormattedObject(std::unique_ptr<PFFormattedObject>&, DSRecordReader&) override;
  ErrorCode WriteBounds(QMTSLVStream&) override;

  ErrorCode SerializeEx(QMArchive&) override;
  ErrorCode StoreToArchive(QMArchive&) override;
  ErrorCode LoadFromArchive(QMArchive&, const DataObject*, RDSection*) override;
  ErrorCode CopyToDataSource(COleDataSource&, std::optional<Point> drag) override;

 private:
  ErrorCode SaveParts(QMTSLVStream&) override;
  ErrorCode LoadParts(QMTSLVStream&, RDSection*) override;
  void setItem(OwnedOleItem);

  OwnedOleItem item_;
};

}  // namespace vr
