/*
 * Sets up and ends a report's database, and answers questions about its tables and links. The
 * connection record may be shared, so removing a table or link here changes it for other databases
 * on the same record, while fields and the read are their own.
 */
#include "database/access/opened_database.h"

#include <algorithm>
#include <filesystem>

#include "database/access/cube_reads.h"
#include "database/access/file_location.h"
#include "database/access/read/read_state.h"
#include "database/access/table_driver.h"
#include "database/dictionary/document.h"
#include "database/sources/server_source.h"

namespace vr {

DBOpenedDatabase::DBOpenedDatabase() : DBOpenedDatabase(std::make_shared<DBConnectionRecord>()) {}

// `changeKind` is declared before `connection_` and so is bound before the pointer is moved from.
// Swapping the two members would read a null pointer.
DBOpenedDatabase::DBOpenedDatabase(std::shared_ptr<DBConnectionRecord> connection)
    : changeKind(connection->changeKind), connection_(std::move(connection)) {}

DBOpenedDatabase::~DBOpenedDatabase() {
  // The read ends first, while the members it may use still exist.
  DBDefEndRead(*this);
  DBCubeJob::Forget(*this);
  catalog.reset();  // It may have the file open.
  std::error_code ignored;
  if (!temporaryFile.empty()) std::filesystem::remove(temporaryFile, ignored);
}

std::string DBOpenedDatabase::GetAbsoluteLocation() const {
  return location.empty() ? location : findStoredFile(location, connection_->reportFolder);
}

bool DBDefHasServerTable(const DBOpenedDatabase& database) {
  if (database.HasDocument())
    return std::ranges::any_of(database.document->CollectTables(), &DBTableSource::IsServerSource);
  return std::ranges::any_of(database.Connection().Tables(),
                             [](const auto& table) { return table->isServerTable; });
}

std::optional<size_t> DBDefAnyTableHasParams(const DBOpenedDatabase& database) {
  std::optional<size_t> count;
  if (database.HasDocument())
    for (const DBTableSource* table : database.document->CollectTables())
      if (auto* server = dynamic_cast<const DBServerTableSource*>(table);
          server && table->IsStoredProcedure())
        count = server->GetStoredParameterCount();
  // The connection's tables are looked at even with a document, and override its count. A
  // procedure without a parameter list gives 0, which still differs from no procedure.
  for (const auto& table : database.Connection().Tables())
    if (table->kind == TableKind::StoredProcedure) count = table->parameters ? table->parameters->size() : 0;
  return count;
}

bool DBDefIsSqlCompatible(const DBTableRecord& table) {
  if (!table.isServerTable) return DBTableIsSQLCompatible(table);
  std::shared_ptr<PhysSQLDriver> driver;
  SQLCompatibility answer;
  // Driver calls answer 0 for success. If either fails, the table counts as not compatible.
  return !DBGetTableServerDriver(table, driver) && !driver->SQLServerCompatible(answer) &&
         answer.canExecuteQuery;
}

ErrorCode DBDefRemoveTable(DBOpenedDatabase& database, std::string_view name) {
  const DBTableRecord* table = DBFindTableRecord(database.Connection(), name);
  if (!table) return QMSetError(error::databaseFileNotFound);
  if (database.read) return QMSetError(error::databaseAlreadyRead);
  // The handles go first, because `table` may not outlive its removal from the record.
  database.fields.RemoveTable(*table);
  return database.Connection().Remove(*table);
}

void DBDefRemoveLinkBetween(DBOpenedDatabase& database, const DBTableRecord& from, const DBTableRecord& to) {
  DBLinkList& links = database.Connection().links;
  // The pointer leads into `links` itself, so its distance from the start is the index: 2 for the
  // third link.
  if (const DBLinkRecord* link = DBLinkFind(links, from, to))
    links.erase(links.begin() + (link - links.data()));
}

void DBDefClearLinks(DBOpenedDatabase& database) {
  database.Connection().links.clear();
}

}  // namespace vr
