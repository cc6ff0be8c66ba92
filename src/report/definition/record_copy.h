// What printing has stored in a record, so that a page can come back to it after the reader has moved on.
// All else the data source gives again.
#pragma once
#include <vector>

#include "values/data_value.h"

namespace vr {

class RecordCopy : public RefCounted {
 public:
  struct Value {
    uint16_t index, level;  // as in its ValueDescription
    Ref<DSDataValue> value;
  };
  std::vector<Value> values;
};

}  // namespace vr
