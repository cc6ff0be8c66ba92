// Reports from before version 5.
#include "report/needs/older_reports.h"

#include "engine/older/converter.h"
#include "platform/storage/storage.h"

namespace vr {

// S_FALSE means a file that exists but is no compound file, and gives notImplemented. S_OK, and
// failures such as a file that is not found, give notOlderReport.
ErrorCode importOlderReportFile(RDReportDocument&, const std::string& path, bool) {
  return QMSetError(StgIsStorageFile(path) == S_FALSE ? error::notImplemented : error::notOlderReport);
}

// An open storage is already a compound file, so the answer matches the one above.
ErrorCode importOlderReportStorage(RDReportDocument&, IStorage&, bool) {
  return QMSetError(error::notOlderReport);
}

// ---- Other objects
ErrorCode RDLegacyReportConverter::ReadCrossTab(QMTLVFile&) {
  return QMSetError(error::notImplemented);
}
// Succeeds because ReadCrossTab fails before it leaves anything to finish.
ErrorCode RDLegacyReportConverter::FinishCrossTab() {
  return 0;
}

}  // namespace vr
