/*
 * Works on an opened database as a whole: cloning and deleting it, placing its report, removing
 * and renaming tables, and running the dialog of tables. Tables and links belong to the
 * connection, which a clone shares, whereas the read, the counts of fields and the listener belong
 * to each database. A new alias therefore goes from the shared record to the user's parts of this
 * database's query, and then to its listener.
 */
#include "database/definition/handle_services.h"

#include <algorithm>

#include "database/access/read/field_services.h"
#include "database/access/registry/opened_list.h"
#include "database/access/server/clause_text.h"
#include "database/access/server_files.h"
#include "database/access/table_names.h"
#include "framework/base/path.h"
#include "framework/base/switch_scope.h"

namespace vr {
namespace {

// Goes by the address of the record, not by its name. Handles that resolve to no column are passed
// over.
bool hasCountedColumn(const DBFieldChain& fields, const DBTableRecord& table) {
  return std::ranges::any_of(fields.Handles(), [&](DBFieldHandle handle) {
    const auto column = fields.Resolve(handle);
    const DBFieldChain::Counts counts = fields.CountsOf(handle);
    return column && column->table == &table && counts.uses + counts.holds > 0;
  });
}

}  // namespace

void DBDefSetDefaultLocation(DBOpenedDatabase& database, std::string_view reportPath) {
  DBConnectionRecord& connection = database.Connection();
  const std::string folder(folderOf(reportPath));
  // The former folder is forgotten only when the report really moves. The files are located again
  // in either case.
  if (folder != connection.reportFolder) connection.formerFolder.clear();
  connection.reportFolder = folder;
  DBLocateServerFiles(connection);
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
  // The database has to go first, because as long as it exists its sessions may still count as
  // used.
  database.reset();
  return DBReleaseThreadSessions();
}

ErrorCode DBDefDeleteTable(DBOpenedDatabase& database, DBTableRecord& table) {
  if (database.read) return QMSetError(error::databaseAlreadyRead);
  if (hasCountedColumn(database.fields, table)) return QMSetError(error::tableInUse);
  return DBDefRemoveTableWithFields(database, table);
}

void DBDefTellOfNewAlias(DBOpenedDatabase& database, std::string_view before, std::string_view now) {
  SQLRenameTable(database.serverRequest.userParts, before, now);
  if (database.listener) database.listener->OnTableRenamed(before, now);
}

void DBDefNameTablesForFormulas(DBOpenedDatabase& database) {
  if (database.HasDocument()) return;
  DBConnectionRecord& connection = database.Connection();
  const SwitchScope unasked(connection.asksForNames, false);
  for (const auto& table : connection.Tables()) {
    if (DBCanNameTable(table->name)) continue;
    // A copy, since renaming changes the name in the record. The report is told only when the
    // renaming has succeeded.
    const std::string before = table->name;
    if (!DBRenameTableRecord(connection, *table, before)) DBDefTellOfNewAlias(database, before, table->name);
  }
}

ErrorCode DBDefRunLocationDialog(DBOpenedDatabase& database, DatabaseLocationRequest& request) {
  // Both are cleared before anything can fail, so an early return leaves no answer from a former
  // run.
  request.changed = request.propagated = false;
  if (database.Connection().Tables().empty()) return QMSetError(error::databaseFileNotFound);
  const bool relocates = request.operation == DatabaseLocationRequest::Operation::SetLocation;
  if (auto e = GetDatabaseDialogs().EditTables(database, request)) return e;
  // For an operation other than SetLocation this is false, whatever the dialog has set. For
  // SetLocation a changed driver counts as a change too.
  request.changed = relocates && (request.changed || database.driverChanged);
  return 0;
}

}  // namespace vr
