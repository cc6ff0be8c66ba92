// What an object shows of its field.
#pragma once
#include "report/fields/field_data_value.h"
#include "report/sources/record_reader.h"

namespace vr {

struct RDFieldFormatInstance;

// A text that is shown for a value of another type: what a group is called, such as "Others" or what a
// formula says, or the ranges of a parameter. It has no field itself.
class TextOfValue final : public DSCachedDataValue {
 public:
  TextOfValue(std::string_view text, Ref<DSDataValue> value)
      : DSCachedDataValue(nullptr, ValueBytes::OfText(text)), value_(std::move(value)) {}
  DSDataValue* GetValue() const { return value_.get(); }  // that of the field, or null

 private:
  Ref<DSDataValue> value_;
};

// What a parameter of ranges holds. As a value it is the first end that there is.
class RangesValue final : public DSCachedDataValue {
 public:
  // Each range has two ends, and a VRRangeInfo.
  RangesValue(RDFieldDefinition&, std::vector<Ref<DSDataValue>> ends, std::vector<uint8_t> infos);
  // "1/1/2001 - 1/31/2001, 3/1/2001 - ..."
  ErrorCode Write(const RDFieldFormatInstance&, std::string&) const;

 private:
  const void* endOf(size_t index) const;  // null where the range is open

  std::vector<Ref<DSDataValue>> ends_;
  std::vector<uint8_t> infos_;
};

// The field's value for the record. It may be a TextOfValue or a RangesValue.
ErrorCode ReadShownValue(DSRecordReader&, RDFieldDefinition&, Ref<DSDataValue>&,
                         RecordSlot = RecordSlot::Current);
// Reads a value that is not shown for this record: what its formula counts in variables counts only where a
// section shows it.
ErrorCode PeekValue(DSRecordReader&, RDFieldDefinition&, RecordSlot, Ref<DSDataValue>&);
// Whether the previous record shows the same.
ErrorCode RepeatsShownValue(DSRecordReader&, RDFieldDefinition&, const DSDataValue& shown, bool& repeats);

// What the formulas of formats get as the field's value: it always has the field's type. Null for a text
// without a field that stands for no value.
DSDataValue* ValueForFormats(DSDataValue* shown);

}  // namespace vr
