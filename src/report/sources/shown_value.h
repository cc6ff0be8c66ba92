// What an object shows of its field.
#pragma once
#include "report/fields/field_data_value.h"
#include "report/sources/record_reader.h"

namespace vr {

// What a group is called, such as "Others" or what a formula says, where the field that it is formed on is no
// text. It has no field itself.
class GroupNameText final : public DSCachedDataValue {
 public:
  GroupNameText(std::string_view name, Ref<DSDataValue> named)
      : DSCachedDataValue(nullptr, ValueBytes::OfText(name)), named_(std::move(named)) {}
  DSDataValue* GetNamed() const { return named_.get(); }  // the group's own value, or null

 private:
  Ref<DSDataValue> named_;
};

// The field's value for the record, or a GroupNameText.
ErrorCode ReadShownValue(DSRecordReader&, RDFieldDefinition&, Ref<DSDataValue>&,
                         RecordSlot = RecordSlot::Current);
// Whether the previous record shows the same.
ErrorCode RepeatsShownValue(DSRecordReader&, RDFieldDefinition&, const DSDataValue& shown, bool& repeats);

// What the formulas of formats get as the field's value: it always has the field's type. Null for a text
// without a field that names no group.
DSDataValue* ValueForFormats(DSDataValue* shown);

}  // namespace vr
