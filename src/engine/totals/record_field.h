// Reading the same field of many records.
#pragma once
#include "engine/totals/summary_array.h"
#include "report/saved/record_store.h"

namespace vr {

// A value of one record: its bytes, or null. They are good while the record stays as it is.
struct RecordValue {
  const void* bytes = nullptr;
  Ref<DSDataValue> holder;
};

// Where the data source can say at which place a field lies, the bytes are taken from there. All else is
// asked of the record.
class RecordField {
 public:
  RecordField() = default;  // Reads null from every record.
  RecordField(RDFieldDefinition*, DSDataSourceBase*);
  FieldType GetType() const { return place_.type; }
  // Whether the field lies at a known place of the records. Its bytes then are all that `Read` needs.
  bool HasPlace() const { return leastRecordSize_ != SIZE_MAX; }

  ErrorCode Read(DSRecordStore& record, RecordValue& value) const {
    const RecordBytes& bytes = place_.inFormulaRecord ? record.formulas : record.record;
    if (bytes.size() < leastRecordSize_ || !place_.isPresent(bytes.data())) [[unlikely]]
      return ask(record, value);
    value.bytes = &bytes[place_.offset];
    // A text must end with a 0, for which one that fills its place has no room there.
    if (place_.type == FieldType::String && !std::memchr(value.bytes, 0, place_.length)) [[unlikely]]
      return ask(record, value);
    return 0;
  }

 private:
  ErrorCode ask(DSRecordStore&, RecordValue&) const;

  RDFieldDefinition* field_ = nullptr;
  FieldPlace place_;
  size_t leastRecordSize_ = SIZE_MAX;  // A record must be this long to hold the place.
  bool nullStaysNull_ = false;         // The data source gives no default value in place of null.
};

// Takes the values for one summary from records.
class SummaryFeeder {
 public:
  SummaryFeeder(const DSSummaryInfoList&, uint16_t index, DSDataSourceBase*);

  ErrorCode Feed(DSSummaryArray& summaries, DSRecordStore& record, bool firstOfGroup,
                 DSTotallerArena& arena) const {
    if (firstRecordOnly_ && !firstOfGroup) return 0;
    RecordValue value, second;
    if (auto e = value_.Read(record, value); e || !value.bytes) return e;
    if (hasSecond_)
      if (auto e = second_.Read(record, second)) return e;
    return summaries.AddValue(index_, value.bytes, second.bytes, arena);
  }

 private:
  uint16_t index_;
  bool firstRecordOnly_, hasSecond_;
  RecordField value_, second_;
};

}  // namespace vr
