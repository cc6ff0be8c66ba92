#include "database/definition/handle_services.h"

#include "database/access/registry/opened_list.h"
#include "database/access/server_files.h"
#include "framework/base/path.h"

namespace vr {

void DBDefSetDefaultLocation(DBOpenedDatabase& database, std::string_view reportPath) {
  database.Connection().reportFolder = folderOf(reportPath);
  DBLocateServerFiles(database.Connection());
}

std::unique_ptr<DBOpenedDatabase> DBDefClone(const DBOpenedDatabase& source) {
  auto clone = std::make_unique<DBOpenedDatabase>(source.SharedConnection());
  clone->catalog = source.catalog;
  clone->document = source.document;
  clone->documentId = source.documentId;
  clone->location = source.location;
  clone->infoFieldRefs = source.infoFieldRefs;
  clone->options = source.options;
  return clone;
}

ErrorCode DBDefDestroy(std::unique_ptr<DBOpenedDatabase>& database) {
  if (!database) return QMSetError(error::notSupported);
  database.reset();
  return DBReleaseThreadSessions();
}

ErrorCode DBDefShowDataExplorer(DBOpenedDatabase& database) {
  const ErrorCode result = GetDatabaseDialogs().ExploreForReport(database);
  return result == error::userCancelled ? ErrorCode{} : result;
}

ErrorCode DBDefRunLocationDialog(DBOpenedDatabase& database, DatabaseLocationRequest& request) {
  request.changed = request.propagated = false;
  if (database.Connection().Tables().empty()) return QMSetError(error::databaseFileNotFound);
  const bool relocates = request.operation == DatabaseLocationRequest::Operation::SetLocation;
  if (auto e = GetDatabaseDialogs().EditTables(database, request)) return e;
  request.changed = relocates && (request.changed || database.driverChanged);
  return 0;
}

}  // namespace vr
