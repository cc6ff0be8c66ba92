// Totals in temporary storage, and those of cross-tabs, charts and maps.
#include "engine/totals/totaller.h"

namespace vr {

// Where the description allows spilling and the report has no percentage. In memory the answers are the same.
ErrorCode DSTotaller::spillIfAllowed(Slot&) {
  return 0;
}

ErrorCode DSTotaller::CreateSpilled(QMFileBase&, uint32_t, uint32_t, bool, Slot& slot, DSTotallerInfo&,
                                    DSDataSourceBase&, TempStorageCache*, DSReadProgressListener*) {
  slot = nullptr;
  return QMSetError(error::notImplemented);
}
ErrorCode DSTotaller::CreateSpilledCopy(Slot&, TempStorageCache*, DSReadProgressListener*) {
  return QMSetError(error::notImplemented);
}
ErrorCode DSTotaller::SaveToStream(QMFileBase&, uint32_t&, uint32_t&, Slot&, TempStorageCache*,
                                   DSReadProgressListener*) {
  return QMSetError(error::notImplemented);
}

ErrorCode DSSubtotalInfo::describeGrid(RDReportObject&) {
  return QMSetError(error::notImplemented);
}
ErrorCode DSTotallerBase::FillValueGrid(uint32_t, DSValueGrid&, DSRecordStore&) {
  return QMSetError(error::notImplemented);
}
ErrorCode DSTotallerBase::GetCrossTabForRecord(uint16_t, uint32_t, const DSCrossTabTotallerInfo&,
                                               DSCrossTabGrid*& grid) {
  grid = nullptr;
  return QMSetError(error::notImplemented);
}

}  // namespace vr
