// Shows the picture in a field of each record, and in the design view a sample.
//
//   177 { 174, field, natural size, stream number }   parts   178
//
// The sample lies in the document's stream "BLOB" of that number.
#pragma once
#include "framework/picture/block_picture.h"
#include "report/fields/field_reference.h"
#include "report/objects/picture_object.h"

namespace vr {

class RDBlobFieldObject : public RDGraphicObject {
 public:
  RDBlobFieldObject();
  RDBlobFieldObject(RDSection*, RDFieldDefinition*);
  const ObjectKind& kind() const override { return kBlobFieldObjectKind; }

  RDFieldDefinition* GetFieldDefinition() const override { return field_.get(); }
  const Block& GetPictureData() const { return sample_; }
  void SetPictureData(Block);  // The natural size becomes that of the picture.
  uint32_t GetStreamNumber() const { return streamNumber_; }
  // For an object that takes the place of a deleted one, and so its number.
  void SetStreamNumber(uint32_t number) { streamNumber_ = number; }
  std::optional<Size> GetNaturalSize() const override { return natural_; }
  void SetNaturalSize(Size natural) override { natural_ = natural; }

  void OnDependencyChanged(QMObject* source, int32_t hint, intptr_t value) override;
  void GetUsedFields(FieldCollector&, FieldWalk) const override;
  bool IsRecordDependent() const override;
  bool DrawContent(QMDrawContext&, Point offset, std::optional<Color> text) override;
  ErrorCode CreateFormattedObject(std::unique_ptr<PFFormattedObject>&, DSRecordReader&) override;
  ErrorCode WriteBounds(QMTSLVStream&) override;

  ErrorCode SerializeEx(QMArchive&) override;
  ErrorCode StoreToArchive(QMArchive&) override;
  ErrorCode LoadFromArchive(QMArchive&, const DataObject*, RDSection*) override;
  ErrorCode CopyToDataSource(COleDataSource&, std::optional<Point> drag) override;

 private:
  ErrorCode SaveFields(QMTSLVStream&) override;
  ErrorCode LoadFromStream(QMTSLVStream&) override;
  ErrorCode SaveParts(QMTSLVStream&) override;
  ErrorCode LoadParts(QMTSLVStream&, RDSection*) override;
  ErrorCode readSizeAndNumber(FieldSink&);
  ErrorCode readSample(QMDocBase*);
  void takeStreamNumber();
  const BlockPicture* picture();

  FieldReference field_{this};
  Size natural_{1440, 1440};
  Block sample_;
  std::unique_ptr<BlockPicture> picture_;  // The decoded sample, once it was needed.
  uint32_t streamNumber_ = 0;
};

}  // namespace vr
