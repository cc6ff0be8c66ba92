// Totals of charts and maps.
#include "engine/totals/totaller.h"

namespace vr {

ErrorCode DSSubtotalInfo::describeGrid(RDReportObject&) {
  return QMSetError(error::notImplemented);
}
ErrorCode DSTotallerBase::FillValueGrid(uint32_t, DSValueGrid&, DSRecordStore&) {
  return QMSetError(error::notImplemented);
}

}  // namespace vr
