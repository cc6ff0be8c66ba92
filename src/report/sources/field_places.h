// Where the values of fields lie in the bytes of a record. Who reads many records asks once for each field.
#pragma once
#include "framework/base/error.h"

namespace vr {

class RDFieldDefinition;
struct FieldPlace;  // report/saved/record_layout.h

// Every data source is one. A field that lies in no record, such as a summary, answers
// error::fieldNotInRecord.
struct FieldPlaces {
  virtual ErrorCode GetFieldPlace(const RDFieldDefinition&, FieldPlace&) = 0;

 protected:
  ~FieldPlaces() = default;
};

}  // namespace vr
