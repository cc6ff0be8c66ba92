/*
 * Turns a place number into a table, and reads or changes where that table lies. With a document
 * the place counts the sources that the document collects, without one the records of the
 * connection. The location functions try their cases in a fixed order: a query that has only a
 * log-on, then a document, then the connection's records, whose location is a dictionary, a
 * database file or a plain path. The functions for private data and for the stored path go to the
 * records even when there is a document.
 */
#include "database/access/tables/table_places.h"

#include <algorithm>
#include <cstring>

#include "database/access/registry/driver_names.h"
#include "database/access/server_files.h"
#include "database/access/table_driver.h"
#include "database/access/table_locations.h"
#include "database/dictionary/document.h"
#include "database/sources/file_source.h"
#include "framework/base/text.h"
#include "platform/com/basics.h"

namespace vr {
namespace {

constexpr uint32_t kRecordSetKind = 3;  // The private data are the address of a record set of the host.

// The caller has checked that `first` has a database file. One table without such a file makes the
// answer false.
bool allShareDatabaseFile(const DBConnectionRecord& connection, const DBTableRecord& first) {
  return std::ranges::all_of(connection.Tables(), [&](const auto& table) {
    return table->databaseFile && table->databaseFile->path == first.databaseFile->path;
  });
}

void setSourceLocation(DBTableSource& source, const std::string& path) {
  // A server location stays whole as the file name; only a file's path is split into folder and
  // name.
  const DBFileLocation split =
      source.IsServerSource() ? DBFileLocation{.fileName = path} : DBFileLocation::FromPath(path);
  if (auto* inDirectory = dynamic_cast<DBDirectoryTableSource*>(&source)) {
    inDirectory->SetDirFolder(split.folder);
    inDirectory->SetDirName(split.fileName);
  } else {
    source.SetLocation(split.fileName, split.folder);
  }
}

// For a table in a directory the texts are the directory's path, the table's own path and the
// connect text. Other sources fill only the first.
DBTableLocation locationOfSource(const DBTableSource& source) {
  if (const auto* inDirectory = dynamic_cast<const DBDirectoryTableSource*>(&source))
    return {inDirectory->GetDirLocation().GetFullPath(), source.GetFullPath(),
            inDirectory->GetDirConnectInfo()};
  return {source.GetLocation().GetFullPath()};
}

ErrorCode tableOrNotFound(const DBOpenedDatabase& database, size_t place, DBTableRecord*& table) {
  return DBDefTableAt(database, place, table) ? QMSetError(error::databaseFileNotFound) : ErrorCode{};
}

}  // namespace

// ---- The tables

size_t DBDefCountSessionTables(const DBOpenedDatabase& database) {
  if (!database.document) return database.Connection().Tables().size();
  return DBDefQueryLogOn(database) ? 1 : database.document->CollectTables().size();
}

size_t DBDefCountTablesOrQuery(const DBOpenedDatabase& database) {
  const size_t shown = database.document ? database.document->GetTableCount() : 0;
  return shown ? shown : DBDefCountSessionTables(database);
}

ErrorCode DBDefTableAt(const DBOpenedDatabase& database, size_t place, DBTableRecord*& table) {
  const auto& tables = database.Connection().Tables();
  table = place < tables.size() ? tables[place].get() : nullptr;
  return table ? ErrorCode{} : QMSetError(error::notSupported);
}

std::optional<size_t> DBDefGetSessionIndex(const DBOpenedDatabase& database, const DBTableRecord& table) {
  const auto& tables = database.Connection().Tables();
  // Compares addresses, so a copy of a record isn't found, even with the same name.
  const auto found = std::ranges::find(tables, &table, &std::unique_ptr<DBTableRecord>::get);
  if (found == tables.end()) return {};
  return found - tables.begin();
}

ErrorCode DBDefSourceAt(const DBOpenedDatabase& database, size_t place, DBTableSource*& source) {
  // Without a document the list stays empty and any place fails, even 0.
  std::vector<DBTableSource*> sources;
  if (database.document) sources = database.document->CollectTables();
  source = place < sources.size() ? sources[place] : nullptr;
  return source ? ErrorCode{} : QMSetError(error::notSupported);
}

DictConnectInfo* DBDefQueryLogOn(const DBOpenedDatabase& database) {
  DictQueryDocument* query = database.document ? database.document->AsQuery() : nullptr;
  return query && query->CollectTables().empty() ? query->GetConnectInfo() : nullptr;
}

// ---- Locations

ErrorCode DBDefTableFilePath(const DBOpenedDatabase& database, size_t place, DBTableLocation& location) {
  location = {};
  // Has to come before the place is looked up: such a query has no sources, so place 0 would
  // answer notSupported. Here any place succeeds, with empty texts.
  if (DBDefQueryLogOn(database)) return 0;
  if (database.document) {
    DBTableSource* source = nullptr;
    if (auto e = DBDefSourceAt(database, place, source)) return e;
    location = locationOfSource(*source);
    return 0;
  }
  DBTableRecord* table = nullptr;
  if (auto e = DBDefTableAt(database, place, table)) return e;
  if (table->dictionaryFile && DBIsJetDriver(table->driverName))
    location = {*table->dictionaryFile};
  else if (table->databaseFile)
    location = {table->databaseFile->path, table->databaseFile->tableName, table->connectText};
  else
    location = {table->GetFullPath()};
  return 0;
}

ErrorCode DBDefSetTableFileLocation(DBOpenedDatabase& database, size_t place, DBTableLocation given) {
  for (std::string* text : {&given.location, &given.subLocation, &given.connection}) QMString::Trim(*text);
  if (DBDefQueryLogOn(database)) return 0;
  if (database.document) {
    DBTableSource* source = nullptr;
    if (auto e = DBDefSourceAt(database, place, source)) return e;
    // A document's table takes only the first text; the other two are dropped.
    setSourceLocation(*source, given.location);
    return 0;
  }
  DBConnectionRecord& connection = database.Connection();
  DBTableRecord* table = nullptr;
  if (auto e = DBDefTableAt(database, place, table)) return e;
  if (table->dictionaryFile && DBIsJetDriver(table->driverName)) {
    DBReplaceFileLocationExact(connection, *table->dictionaryFile, given.location);
  } else if (table->databaseFile) {
    // Only a change at place 0 can move the others. With three tables all in one file, place 0
    // moves all three, but place 1 only itself. If one of the three lies in a second file, place 0
    // moves alone too.
    const bool together = place == 0 && allShareDatabaseFile(connection, *table);
    DBSetTableDatabaseFile(connection, *table, {given.location, given.subLocation}, given.connection,
                           together ? DBPropagate::ToTablesWithSameFile : DBPropagate::No);
  } else {
    // Compared before SetFullPath below, after which the two texts could no longer show that the
    // location has changed.
    if (table->isServerTable && given.location != table->GetFullPath()) DBForgetOldName(*table);
    DBRememberOwnFiles(connection);
    table->SetFullPath(given.location);
    if (!table->isServerTable) DBNoteGivenFile(connection, *table);
  }
  return 0;
}

ErrorCode DBDefGetTableNameHandle(const DBOpenedDatabase& database, size_t place, std::string& path) {
  DBTableRecord* table = nullptr;
  if (auto e = tableOrNotFound(database, place, table)) return e;
  path = table->GetFullPath();
  return 0;
}

ErrorCode DBDefSetTableNameFromHandle(DBOpenedDatabase& database, size_t place, std::string_view path) {
  DBTableRecord* table = nullptr;
  if (auto e = tableOrNotFound(database, place, table)) return e;
  table->SetFullPath(path);
  return 0;
}

// ---- The driver's private data

ErrorCode DBDefTableDataSource(const DBOpenedDatabase& database, size_t place, DBTablePrivateData& data) {
  DBTableRecord* table = nullptr;
  if (auto e = DBDefTableAt(database, place, table)) return e;
  data = table->privateData;
  return 0;
}

ErrorCode DBDefSetTableDataSource(DBOpenedDatabase& database, size_t place, const DBTablePrivateData& data) {
  DBTableRecord* table = nullptr;
  if (auto e = DBDefTableAt(database, place, table)) return e;
  DBSetTablePrivateData(*table, data);
  return 0;
}

void DBSetTablePrivateData(DBTableRecord& table, const DBTablePrivateData& data) {
  IUnknown* recordSet = nullptr;
  // The bytes are read as an address only when all three conditions hold; the length must be that
  // of a pointer, 8 bytes in a 64-bit process. Other data are stored without a reference.
  if (data.kind == kRecordSetKind && data.bytes.size() == sizeof recordSet &&
      DBIsRecordSetDriver(table.driverName))
    std::memcpy(&recordSet, data.bytes.data(), sizeof recordSet);
  std::shared_ptr<void> reference;
  // The new reference is taken before the last assignment drops the old one. Giving the table the
  // record set that it already holds therefore can't bring its count to zero in between.
  if (recordSet) {
    recordSet->AddRef();
    reference = std::shared_ptr<IUnknown>(recordSet, [](IUnknown* held) { held->Release(); });
  }
  table.privateData = data.bytes.empty() ? DBTablePrivateData() : data;
  table.recordSet = std::move(reference);
}

}  // namespace vr
