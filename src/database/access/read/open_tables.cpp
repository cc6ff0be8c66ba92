// A file is opened by itself. Tables whose driver builds queries are opened in groups: the driving table with
// those that its query joins, and each other one alone.
#include <algorithm>

#include "database/access/database_dialogs.h"
#include "database/access/read/driver_ranges.h"
#include "database/access/read/read_state.h"
#include "database/access/server/capabilities.h"
#include "database/access/server/query_text.h"
#include "database/access/table_driver.h"
#include "database/drivers/sql_turns_api.h"
#include "framework/app/message.h"

namespace vr {
namespace {

using TableGroup = std::span<DBReadTable* const>;

constexpr ErrorCode kQueryEditNeedsServer{28899};  // the id of its text

// Leaves `options` empty for a table that is not looked up.
ErrorCode lookupOptionsFor(const DBReadTable& table, std::optional<LookupOptions>& options) {
  if (!table.IsLookedUp()) return 0;
  options = DBLookupOptionsOf(table);
  return options ? 0 : QMSetError(error::notSupported);
}

std::vector<SQLQueryLink> linksWithin(TableGroup group) {
  std::vector<SQLQueryLink> links;
  for (size_t to = 1; to < group.size(); to++) {
    const DBReadLink& link = group[to]->link;
    const size_t from = std::ranges::find(group, group[to]->parent) - group.begin();
    links.push_back({from, to, link.fromFields, link.toFields, link.joinType, link.partialMatch});
  }
  return links;
}

// Ranges narrow only what drives the read. A look-up that they emptied would pass for one without a match.
ErrorCode openDrivingFile(DBOpenedDatabase& database, DBReadTable& table) {
  std::shared_ptr<PhysDbDriver> driver;
  if (auto e = DBGetTableFileDriver(*table.record, driver)) return e;
  bool readsRanges = false;
  if (auto e = driver->CanReadRangeOfValues(readsRanges)) return e;
  const DBIndexedTable indexed = DBAsIndexedTable(database, *table.record);
  std::vector<RangeDescription> ranges = DBChooseIndexForRead(database, indexed, table.indexes, readsRanges);
  if (ranges.empty() && driver->GetSQLCompatibleFlag()) ranges = DBBuildRangesForTable(database, indexed);

  const TableIndexes* indexes = table.indexes.chosen.empty() ? nullptr : &table.indexes;
  std::unique_ptr<DBLocalFile> file;
  if (auto e = DBLocalFile::Open(database.Connection(), *table.record, table.description, indexes, file))
    return e;
  // Ranges are about an index too, by which the oldest drivers know their field.
  if (!ranges.empty()) indexes = &table.indexes;
  if (auto e = driver->InitDataFileForReading(file->Handle(), table.description, indexes, ranges,
                                              &table.limitsRanges))
    return e;
  file->reading = true;
  table.file = std::move(file);
  return 0;
}

ErrorCode DBOpenFilesForReading(DBOpenedDatabase& database, DBReadTable& table) {
  if (table.level == kDrivingLevel) return openDrivingFile(database, table);
  std::optional<LookupOptions> lookup;
  if (auto e = lookupOptionsFor(table, lookup)) return e;
  std::unique_ptr<DBLocalFile> file;
  if (auto e = DBLocalFile::Open(database.Connection(), *table.record, table.description,
                                 lookup ? &table.indexes : nullptr, file))
    return e;
  PhysDbDriver& driver = file->Driver();
  if (auto e = lookup ? driver.InitDataFileAndIndexForReading2(file->Handle(), table.description,
                                                               table.indexes, *lookup)
                      : driver.InitDataFileForReading(file->Handle(), table.description, nullptr, {}))
    return e;
  file->reading = true;
  table.file = std::move(file);
  return 0;
}

ErrorCode openFileQuery(DBOpenedDatabase& database, TableGroup group) {
  const bool drivesRead = group[0]->level == kDrivingLevel;
  std::optional<LookupOptions> lookup;  // Only a table that stands alone is looked up.
  if (auto e = lookupOptionsFor(*group[0], lookup)) return e;
  std::vector<std::vector<RangeDescription>> ranges(group.size());
  std::vector<FileQueryTable> tables;
  for (DBReadTable* table : group) {
    std::unique_ptr<DBLocalFile> file;
    if (auto e = DBLocalFile::Open(database.Connection(), *table->record, table->description, nullptr, file))
      return e;
    std::vector<RangeDescription>& own = ranges[tables.size()];
    if (drivesRead) own = DBBuildRangesForIndex(database, *table).ranges;
    table->description.name = table->record->name;  // A query names its tables by their aliases.
    // A file driver that builds queries takes only one range for a table.
    tables.push_back({file->Handle(), &table->description, &table->indexes, lookup ? &*lookup : nullptr,
                      own.empty() ? nullptr : &own[0]});
    table->file = std::move(file);
  }
  PhysDbDriver& driver = static_cast<DBLocalFile&>(*group[0]->file).Driver();
  if (auto e = driver.BuildAndExecSQLQuery(tables, linksWithin(group), drivesRead)) return e;
  for (DBReadTable* table : group) table->file->reading = true;
  return 0;
}

// The driving query is asked for everything that the report wants of a server, the others for their columns.
ErrorCode requestFor(DBOpenedDatabase& database, TableGroup group, const DBReadArguments& arguments,
                     SQLQueryArguments& query) {
  query = {.drivesRead = false};
  if (group[0]->level != kDrivingLevel) return 0;
  std::vector<SQLQueryRange> indexRanges;
  for (const DBReadTable* table : group)
    for (RangeDescription& range : DBBuildRangesForIndex(database, *table).ranges)
      indexRanges.push_back({table->record->name, std::move(range)});
  return DBMakeDrivingRequest(database, arguments, std::move(indexRanges), query);
}

// Each table's own log-on must hold, though the query runs on the session of the first.
ErrorCode readyGroupSession(DBConnectionRecord& connection, TableGroup group,
                            std::shared_ptr<DBSession>& first) {
  for (const DBReadTable* table : group) {
    std::shared_ptr<DBSession> session;
    if (auto e = DBReadyTableSession(connection, *table->record, session)) return e;
    if (table == group[0]) first = std::move(session);
  }
  return 0;
}

ErrorCode runServerQuery(DBOpenedDatabase& database, DBRead& read, TableGroup group,
                         const std::shared_ptr<DBSession>& session, const DBReadArguments& arguments) {
  SQLQueryArguments query;
  if (auto e = requestFor(database, group, arguments, query)) return e;
  query.links = linksWithin(group);
  for (DBReadTable* table : group) {
    DBTableRecord& record = *table->record;
    std::unique_ptr<DBServerFile> file;
    if (auto e = DBServerFile::Open(session, record, file)) return e;
    if (query.drivesRead) file->SetWantedFields(read.wantedFields);
    table->description.name = record.name;  // A query names its tables by their aliases.
    query.tables.push_back({file->Handle(), &table->description, &table->indexes,
                            record.parameters ? &*record.parameters : nullptr});
    table->file = std::move(file);
    if (auto e = lookupOptionsFor(*table, query.tables.back().lookup)) return e;
  }

  // A driver that builds no queries reads an open table as it is.
  SQLGeneratedParts statement;
  if (DBIsQueryTable(*group[0]->record))
    if (auto e =
            static_cast<DBServerFile&>(*group[0]->file).Execute(query, statement, database.queryProgress))
      return e;
  for (DBReadTable* table : group) table->file->reading = true;
  if (!query.drivesRead) return 0;
  read.query = std::move(statement);
  read.isNextThere = DBAwaiterOfRecords(*session->driver, group[0]->file->Handle());
  return 0;
}

// A session may have been lost since its last use. It is dropped then, and the second try logs on again.
ErrorCode DBOpenQueryForReading(DBOpenedDatabase& database, DBRead& read, TableGroup group,
                                const DBReadArguments& arguments) {
  constexpr int kTries = 2;
  ErrorCode result = error::serverNotOpened;
  for (int tries = 0; tries < kTries && result == error::serverNotOpened; tries++) {
    for (DBReadTable* table : group) table->file.reset();
    std::shared_ptr<DBSession> session;
    if (auto e = readyGroupSession(database.Connection(), group, session)) return e;
    result = runServerQuery(database, read, group, session, arguments);
  }
  return result;
}

ErrorCode openTableGroup(DBOpenedDatabase& database, DBRead& read, TableGroup group,
                         const DBReadArguments& arguments = {}) {
  const DBTableRecord& first = *group[0]->record;
  if (first.isServerTable) return DBOpenQueryForReading(database, read, group, arguments);
  return DBIsQueryTable(first) ? openFileQuery(database, group) : DBOpenFilesForReading(database, *group[0]);
}

ErrorCode openSingleTable(DBOpenedDatabase& database, DBRead& read, DBReadTable* table) {
  return openTableGroup(database, read, {&table, 1});
}

// Reads the one record of a table that nothing links. With several, nobody could tell which is meant.
ErrorCode readOnlyRecord(DBReadTable& table, DBReadBuffers& buffers) {
  uint32_t count = 1;
  if (table.IsRecurring())
    if (auto e = table.file->CountRecords(count)) return e;
  if (count > 1 && DBShowsErrors()) QMShowErrorCode(error::fieldsNotLinked, table.record->name);
  if (count != 1) return 0;
  bool got = false;
  return DBTableReader(table, buffers).ReadRecord(/*first=*/true, got);
}

}  // namespace

// A driver answers this only on the thread that reads its records. With the server thread that is another one
// than ours, so nobody is asked.
std::function<bool(uint32_t)> DBAwaiterOfRecords(const PhysSQLDriver& driver, SQLDataFile file) {
  const auto ask =
      reinterpret_cast<sql_entry::SQLIsNextRecordThere*>(driver.FindEntry("SQLIsNextRecordThere"));
  if (!ask || IsDLLServerThreadEnabled()) return {};
  return [ask, file](uint32_t milliseconds) {
    char unused[kDriverMessageSize] = {};  // A failure is told by the read of the record.
    DriverFlag isThere = 1;
    return ask(file, milliseconds, &isThere, unused) != DriverCode::Ok || isThere;
  };
}

ErrorCode DBMakeDrivingRequest(DBOpenedDatabase& database, const DBReadArguments& arguments,
                               std::vector<SQLQueryRange> indexRanges, SQLQueryArguments& query) {
  query = database.serverRequest;
  query.drivesRead = true;
  query.textOnly = arguments.textOnly;
  query.tables.clear();
  query.links.clear();
  // A text that the server refuses must still be shown, so that it can be mended.
  if (arguments.textOnly && arguments.showQuery) query.userParts = {};
  // The records of groups sum up what was selected, so their query always keeps its selection.
  if (!query.groupOnServer && (!arguments.pushDown || !database.options.useIndexForSpeed)) {
    query.ranges.clear();
    query.selection.reset();
  } else if (query.ranges.empty()) {
    query.ranges = std::move(indexRanges);
  }
  return database.options.selectDistinct ? DBDefServerCan(database, SQLCapability::Distinct, query.distinct)
                                         : ErrorCode{};
}

ErrorCode DBShowDrivingQuery(DBOpenedDatabase& database, const SQLGeneratedParts& statement) {
  // A statement that comes only as one text cannot be edited.
  if (!statement.fullText.empty()) return GetDatabaseDialogs().ShowQueryText(statement.fullText);
  SQLUserParts edited = database.serverRequest.userParts;
  if (auto e = GetDatabaseDialogs().ShowSQLQuery(statement, edited)) return e;
  if (edited == database.serverRequest.userParts) return QMSetError(error::userCancelled);
  database.serverRequest.userParts = std::move(edited);
  return 0;
}

ErrorCode DBRequireNoQueryEdits(const DBOpenedDatabase& database, const std::string& drivingFile) {
  if (!SQLChoosesRecords(database.serverRequest.userParts)) return 0;
  return QMSetError(kQueryEditNeedsServer, 0, drivingFile);
}

ErrorCode DBOpenUnlinkedTablesForReading(DBOpenedDatabase& database, DBRead& read) {
  for (const auto& table : read.plan.tables) {
    if (table->level != kUnjoinedLevel) continue;
    if (auto e = openSingleTable(database, read, table.get())) return e;
    if (auto e = readOnlyRecord(*table, read.buffers)) return e;
  }
  return 0;
}

ErrorCode DBOpenLinkedTablesForReading(DBOpenedDatabase& database, DBRead& read,
                                       const DBReadArguments& arguments) {
  const TableGroup driving = read.plan.driving;
  if (driving.empty()) return 0;
  const bool onServer = driving[0]->record->isServerTable;
  if (arguments.textOnly && !onServer) return 0;
  if (!onServer)
    if (auto e = DBRequireNoQueryEdits(database, driving[0]->record->name)) return e;
  if (auto e = openTableGroup(database, read, driving, arguments)) return e;
  if (arguments.showQuery && onServer) {
    if (auto e = DBShowDrivingQuery(database, read.query)) return e;
    // What has been executed is the statement before the user's changes.
    if (!arguments.textOnly && read.query.fullText.empty())
      if (auto e = openTableGroup(database, read, driving, arguments)) return e;
  }
  if (arguments.textOnly) return 0;

  for (const auto& table : read.plan.tables)
    if (table->level > kDrivingLevel)
      if (auto e = openSingleTable(database, read, table.get())) return e;
  return 0;
}

}  // namespace vr
