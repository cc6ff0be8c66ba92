// Formulas that are evaluated while printing keep no values, so that of a neighbouring record is computed
// when somebody asks, such as a field that is suppressed if duplicated.
#include "report/fields/field_definition.h"
#include "report/saved/record_store.h"
#include "report/sources/data_source_base.h"
#include "report/sources/record_reader.h"

namespace vr {
namespace {

class NeighbourReader final : public DSRecordReader {
 public:
  // `side` tells where its record stands beside that of the other reader.
  NeighbourReader(DSRecordReader& other, RecordSlot side)
      : DSRecordReader(*other.GetDataSource(), other.GetRecord(side),
                       side == RecordSlot::Next ? other.GetRecord() : nullptr,
                       side == RecordSlot::Previous ? other.GetRecord() : nullptr, /*holdsUse=*/false),
        other_(&other),
        side_(side) {}

  bool IsFirstRecord() const override {
    return side_ == RecordSlot::Previous ? !further() : DSRecordReader::IsFirstRecord();
  }
  bool IsLastRecord() const override {
    return side_ == RecordSlot::Next ? !further() : DSRecordReader::IsLastRecord();
  }
  ErrorCode GetValue(RDFieldDefinition& field, RecordSlot slot, Ref<DSDataValue>& value) override {
    if (field.IsRunningTotalField() && slot == RecordSlot::Current)
      return other_->GetValue(field, side_, value);
    DSRecordReader* beyond = slot == side_ ? further() : nullptr;
    return beyond ? beyond->GetValue(field, RecordSlot::Current, value)
                  : DSRecordReader::GetValue(field, slot, value);
  }

 private:
  // Stands at the record on the far side, which few formulas ask for; null if there is none.
  DSRecordReader* further() const {
    const bool forward = side_ == RecordSlot::Next;
    DSDataSourceBase* source = GetDataSource();
    if (!isFurtherRead_ && source && (forward || GetRecordNumber())) {
      auto record = makeRef<DSRecordStore>(source, /*takeUse=*/true);
      const uint32_t number = forward ? GetRecordNumber() + 1 : GetRecordNumber() - 1;
      if (!source->ReadRecord(number, *record, {.filter = true, .forward = forward}) && !record->endOfData)
        further_ = makeRef<DSRecordReader>(*source, record.get(), nullptr, nullptr, /*holdsUse=*/false);
    }
    isFurtherRead_ = true;
    return further_.get();
  }

  const Ref<DSRecordReader> other_;
  const RecordSlot side_;
  mutable Ref<DSRecordReader> further_;
  mutable bool isFurtherRead_ = false;
};

}  // namespace

Ref<DSRecordReader> DSRecordReader::AtNeighbour(DSRecordStore& record) {
  for (const RecordSlot side : {RecordSlot::Previous, RecordSlot::Next})
    if (GetRecord(side) == &record && GetDataSource()) {
      Ref<DSRecordReader> reader = makeRef<NeighbourReader>(*this, side);
      reader->pageNumber_ = pageNumber_;
      reader->pageCount_ = pageCount_;
      reader->pageNofM_ = pageNofM_;
      return reader;
    }
  return nullptr;
}

}  // namespace vr
