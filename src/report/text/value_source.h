// Whoever formats a text supplies the values of its fields through this.
#pragma once
#include "report/sources/shown_value.h"

namespace vr {

struct FieldValueSource {
  // A null value leaves the reference empty. A value without a field is a text.
  virtual ErrorCode GetFieldValue(RDFieldDefinition&, Ref<DSDataValue>&) = 0;

 protected:
  ~FieldValueSource() = default;
};

// The values of the record at which a reader stands.
class CurrentRecordValues final : public FieldValueSource {
 public:
  explicit CurrentRecordValues(DSRecordReader& reader) : reader_(reader) {}
  ErrorCode GetFieldValue(RDFieldDefinition& field, Ref<DSDataValue>& value) override {
    return ReadShownValue(reader_, field, value);
  }

 private:
  DSRecordReader& reader_;
};

}  // namespace vr
