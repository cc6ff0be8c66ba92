// The stored tables of a report: not built until there are database definitions. A report without tables
// stores nothing of them, and one with database fields is refused.
#include "report/needs/database.h"

namespace vr {

ErrorCode DBDatabaseDefinition::SaveToReport(RDReportDocument&) {
  return 0;
}
ErrorCode DBDatabaseDefinition::LoadFromReport(RDReportDocument&) {
  return 0;
}
ErrorCode DBDatabaseDefinition::ReadColumnReference(DBFieldHandle&, QMTSLVStream&) {
  return QMSetError(error::notImplemented);
}
ErrorCode DBDatabaseDefinition::ReadArchivedColumnReference(DBFieldHandle&, QMArchive&) {
  return QMSetError(error::notImplemented);
}

}  // namespace vr
