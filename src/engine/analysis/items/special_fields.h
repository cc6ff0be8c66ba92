// The special fields whose values lie in the record of what is known before reading.
#pragma once
#include <array>

#include "model/enums.h"
#include "values/value_bytes.h"

namespace vr {

class DSDataSource;

struct StoredSpecialField {
  VRSpecialVarType type;
  ValueBytes (*value)(const DSDataSource&);  // empty for null
};
// The special fields that are stored, in the order in which they lie in the record.
extern const std::array<StoredSpecialField, 13> kStoredSpecialFields;

}  // namespace vr
