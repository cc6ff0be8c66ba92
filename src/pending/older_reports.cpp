// Reports from before version 5.
#include "report/needs/older_reports.h"

#include "engine/older/converter.h"
#include "platform/storage/storage.h"

namespace vr {

ErrorCode importOlderReportFile(RDReportDocument&, const std::string& path, bool) {
  return QMSetError(StgIsStorageFile(path) == S_FALSE ? error::notImplemented : error::notOlderReport);
}

ErrorCode importOlderReportStorage(RDReportDocument&, IStorage&, bool) {
  return QMSetError(error::notOlderReport);
}

// ---- What stands in a line
ErrorCode RDLegacyReportConverter::ReadTextRuns(QMTLVFile&, uint16_t, RDSection&, int32_t, older::LineLook&) {
  return QMSetError(error::notImplemented);
}
ErrorCode RDLegacyReportConverter::ReadFieldElements(QMTLVFile&, uint16_t, RDSection&, int32_t,
                                                     older::LineLook&) {
  return QMSetError(error::notImplemented);
}

// ---- Other objects
ErrorCode RDLegacyReportConverter::ReadAttachedObjects(QMTLVFile&, uint16_t, RDSection&) {
  return QMSetError(error::notImplemented);
}
ErrorCode RDLegacyReportConverter::ReadLines(QMTLVFile&, uint16_t) {
  return QMSetError(error::notImplemented);
}
ErrorCode RDLegacyReportConverter::ReadBoxes(QMTLVFile&, uint16_t) {
  return QMSetError(error::notImplemented);
}
void RDLegacyReportConverter::FitDrawingObjects() {}
ErrorCode RDLegacyReportConverter::ReadCrossTab(QMTLVFile&) {
  return QMSetError(error::notImplemented);
}
ErrorCode RDLegacyReportConverter::FinishCrossTab() {
  return 0;
}
ErrorCode RDLegacyReportConverter::FinishCharts() {
  return 0;
}

}  // namespace vr
