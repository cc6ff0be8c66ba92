// The special fields whose values lie in the record of what is known before reading.
#pragma once
#include <array>

#include "model/enums.h"
#include "values/value_bytes.h"

namespace vr {

class DSDataSource;
class RDReportDocument;

struct StoredSpecialField {
  VRSpecialVarType type;
  // Empty for null. The data source tells of the data; without one, their date and time are null.
  ValueBytes (*value)(RDReportDocument&, const DSDataSource*);
};
// The special fields that are stored, in the order in which they lie in the record.
extern const std::array<StoredSpecialField, 13> kStoredSpecialFields;

}  // namespace vr
