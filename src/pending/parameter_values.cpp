// The values that a run gives its parameter fields.
#include "report/sources/data_source_base.h"

namespace vr {

ErrorCode DSDataSourceBase::GetParameterValues(RDFieldDefinition&, std::vector<Ref<DSDataValue>>&,
                                               std::vector<uint8_t>&) {
  return QMSetError(error::notImplemented);
}

}  // namespace vr
