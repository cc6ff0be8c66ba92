// Where the tables of a definition come from and lie, who logs on for them, and whether they are up to date.
#include "database/access/driver_change.h"
#include "database/access/registry/connection_text.h"
#include "database/access/registry/driver_registry.h"
#include "database/access/registry/first_failure.h"
#include "database/access/registry/opened_list.h"
#include "database/access/server_files.h"
#include "database/access/table_driver.h"
#include "database/access/tables/choose_tables.h"
#include "database/access/tables/table_log_ons.h"
#include "database/access/tables/table_places.h"
#include "database/access/tables/verify.h"
#include "database/definition/handle_services.h"
#include "database/definition/log_on_services.h"
#include "database/definition/table_drivers.h"
#include "database/definition/table_list.h"
#include "database/definition/work.h"
#include "database/dictionary/document.h"
#include "database/documents/info_lib_query.h"
#include "framework/base/path.h"
#include "platform/window/message_watch.h"

namespace vr {
namespace {

// AddActiveDataSource gives this as the location of a table that is really a command; the command
// itself travels in the private data.
constexpr char kCommandTable[] = "ado";

DBWhichTables whichTables(bool all) {
  return all ? DBWhichTables::All : DBWhichTables::OnlyThis;
}

// The question for the names fails only for a file whose driver is not installed.
bool liesOnServer(const DBOpenedDatabase& database, uint16_t table) {
  DBTableDriverNames names;
  // A failed question counts as not on a server, so SetLocationFromPath still moves a file whose
  // driver isn't installed.
  return !DBDefGetTableDriverNames(database, table, names) && names.onServer;
}

}  // namespace

// ---- Adding

ErrorCode DBDatabaseDefinition::AddTableAtLocation(const DBTableLocation& place) {
  DBFileTableRequest request = {.path = place.location, .tableName = place.subLocation};
  // Only the user and the password are taken from the connection text. The file and the table
  // within it come from the location's other two parts.
  const DBConnectParts parts = DBParseOleDbConnectString(place.connection);
  request.options.logOn = {.user = parts.userId, .password = parts.password};
  if (auto e = DBChooseTableForAlias(*database_, request)) return e;
  // The change is recorded only after the table has been chosen, so a failed attempt leaves the
  // state alone.
  SetState(DBChangeKind::TableChosen);
  return 0;
}

ErrorCode DBDatabaseDefinition::AddTable(const DBServerTableRequest& request) {
  if (auto e = DBChooseTableEx(*database_, request)) return e;
  SetState(request.parameterValues ? DBChangeKind::TableChosenExtended : DBChangeKind::TableChosen);
  return 0;
}

// The log-on comes first because the request needs its session and password; if it fails, no table
// is added. The command is stored with a terminating null, so "select 1" takes nine characters.
ErrorCode DBDatabaseDefinition::AddActiveDataSource(std::string_view connectionText,
                                                    std::string_view command) {
  DBCommandLogOn logOn;
  if (auto e = LogOnForCommands(connectionText, {}, logOn)) return e;
  return AddTable({.session = logOn.session,
                   .location = kCommandTable,
                   .password = logOn.password,
                   .privateData = {kSQLCommandTextData, std::string(command) + '\0'}});
}

// ---- Locations

ErrorCode DBDatabaseDefinition::GetTableLocation(uint16_t table, DBTableLocation& location) const {
  return DBDefTableFilePath(*database_, table, location);
}

ErrorCode DBDatabaseDefinition::SetTableLocation(uint16_t table, const DBTableLocation& location) {
  return DBDefSetTableFileLocation(*database_, table, location);
}

// Each file table keeps its file name and gets the folder of `path`. The two are joined without a
// separator, so folderOf has to end in one: a folder "D:\new\" and a table at "C:\old\a.dbf" give
// "D:\new\a.dbf". An empty path changes nothing.
ErrorCode DBDatabaseDefinition::SetLocationFromPath(std::string_view path) {
  if (path.empty()) return 0;
  const auto moveFile = [&](uint16_t table) -> ErrorCode {
    DBTableLocation own;
    if (auto e = GetTableLocation(table, own)) return e;
    // Tables on a server have no file to move and count as done. Their location has been asked for
    // by then, so an error from that is still noted.
    if (liesOnServer(*database_, table)) return 0;
    return SetTableLocation(table, {folderOf(path) + fileNameOf(own.location)});
  };
  // One table's failure doesn't stop the others from being moved; it is noted and raised after the
  // loop.
  FirstFailure failure;
  for (uint16_t table = 0; table < DBDefCountSessionTables(*database_); ++table)
    failure.Note(moveFile(table));
  return failure.Raise();
}

void DBDatabaseDefinition::GetTableLocations(DBTableList& list) const {
  DBDefFillTableList(*database_, list);
}

// The server files are located after the list has been applied, so that the search works with the
// new places.
void DBDatabaseDefinition::ApplyTableLocations(const DBTableList& list) {
  DBDefApplyTableList(*database_, list);
  DBLocateServerFiles(database_->Connection());
}

// ---- Log-ons

ErrorCode DBDatabaseDefinition::GetTableLogOnInfo(uint16_t table, TableLogOn& info) const {
  DBServerLogOn logOn;
  if (auto e = DBDefTableLogOnInfo(*database_, table, logOn)) return e;
  info = {logOn.serverName, logOn.database, logOn.userId, logOn.password};
  return 0;
}

ErrorCode DBDatabaseDefinition::SetTableLogOnInfo(uint16_t table, const TableLogOn& info, bool allTables) {
  const DBServerLogOn logOn = {{.serverName = info.server, .database = info.database, .userId = info.user},
                               info.password};
  return DBDefSetTableLogOnAll(*database_, table, logOn, {.propagate = allTables});
}

ErrorCode DBDatabaseDefinition::GetTableSessionInfo(uint16_t table, DBSessionInfo& info) const {
  DBFileSession session;
  if (auto e = DBDefTableLocation(*database_, table, session)) return e;
  info = {session.user, session.password};
  return 0;
}

ErrorCode DBDatabaseDefinition::SetTableSessionInfo(uint16_t table, const DBSessionInfo& info,
                                                    bool allTables) {
  return DBDefSetTableLocationAll(*database_, table, {info.user, info.password}, whichTables(allTables));
}

ErrorCode DBDatabaseDefinition::GetTablePrivateData(uint16_t table, DBTablePrivateData& data) const {
  return DBDefTableDataSource(*database_, table, data);
}

ErrorCode DBDatabaseDefinition::SetTablePrivateData(uint16_t table, const DBTablePrivateData& data) {
  return DBDefSetTableDataSource(*database_, table, data);
}

// True means that the log-on worked. The error itself is dropped, so a cancel by the user has to
// be noted here or it would look like any other failure.
bool DBDatabaseDefinition::TestTableConnectivity(uint16_t table) {
  const ErrorCode failure = DBDefLogOnTableServer(*database_, table);
  if (QMIsUserCancelled(failure)) MessageWatch::NoteCancel();  // The answer tells only that it has failed.
  return !failure;
}

// Every server table is tried, even after one has failed, and the failure is raised at the end.
// File tables are passed over. The options scope covers the whole loop, so all the log-ons run
// under this definition's options.
ErrorCode DBDatabaseDefinition::ConnectSessions() {
  DBConnectionRecord& connection = database_->Connection();
  const DBOptionsScope scope(options());
  FirstFailure failure;
  for (const auto& table : connection.Tables()) {
    std::shared_ptr<DBSession> session;
    if (table->isServerTable) failure.Note(DBReadyTableSession(connection, *table, session));
  }
  return failure.Raise();
}

ErrorCode DBDatabaseDefinition::ReleaseSessions() {
  return DBReleaseDefinitionSessions(database_->Connection());
}

// ---- Drivers

ErrorCode DBDatabaseDefinition::GetTableDllInfo(uint16_t table, DBDriverInfo& info) const {
  DBTableDriverNames names;
  if (auto e = DBDefGetTableDriverNames(*database_, table, names)) return e;
  info = {names.driver, names.database, names.onServer};
  return 0;
}

// Each driver's name is compared with the first one found, ignoring case: "abc", "ABC" and "xyz"
// give true at the third. Tables whose driver can't be named are skipped, so no tables, or only
// such ones, give false.
bool DBDatabaseDefinition::UsesSeveralDrivers() const {
  std::string first;
  for (uint16_t table = 0; table < DBDefCountSessionTables(*database_); ++table) {
    DBDriverInfo info;
    if (GetTableDllInfo(table, info)) continue;
    if (first.empty()) first = info.descriptiveName;
    if (!DBCompareNames(info.descriptiveName, first, DBNameMatch::IgnoringCase)) return true;
  }
  return false;
}

// The name is brought to its logical form first, and the check, the error and the stored request
// all use that form. A missing driver is reported before an unsuitable definition, so a dictionary
// with an unknown driver gets physicalDatabaseNotFound.
ErrorCode DBDatabaseDefinition::ConvertDriver(std::string_view driverName, bool immediately) {
  const std::string name = DBLogicalDriverName(driverName);
  if (!DBKnownDriverIsAvailable(name)) return QMSetError(error::physicalDatabaseNotFound, 0, name);
  // A dictionary's tables are its own, and a cube's driver reads no others.
  if (UsesDictionary() || DBDriverFamilyOf(name) == DBDriverFamily::Olap)
    return QMSetError(error::notSupported);
  // This only records the wish. Unless it is applied at once, it waits for a later DBOptionsApply,
  // such as the one in NeedsVerification.
  DBOptionsSetNamedValue(*database_, /*requested=*/true, name);
  if (immediately) DBOptionsApply(*database_);
  return 0;
}

// ---- Against the database as it is now

bool DBDatabaseDefinition::HasChanged() {
  // The drivers are resolved before anything is compared with the database. CheckTableDifferences
  // and Verify keep the same order.
  DBResolveDrivers(database_->Connection());
  return DBDefHasChanged(*database_);
}

ErrorCode DBDatabaseDefinition::CheckTableDifferences(uint16_t table, uint32_t& differences) {
  DBResolveDrivers(database_->Connection());
  return DBVerifyTable(*database_, table, differences);
}

ErrorCode DBDatabaseDefinition::Verify(const DBVerifyManner& manner) {
  // A subset read is ended before anything else, so calling Verify gives it up even if a later
  // step fails.
  EndSubsetRead();
  DBResolveDrivers(database_->Connection());
  // The query stays null without a document or when the document isn't a query, and the step is
  // then skipped. Otherwise a query with other types is run again before the tables are verified,
  // but not during a read. If that run fails, nothing is verified.
  if (DictQueryDocument* query = database_->HasDocument() ? database_->document->AsQuery() : nullptr;
      query && query->GetQuery() && query->GetQuery()->HasOtherTypes() && !IsReading())
    if (auto e = query->RunForNewColumns()) return e;
  return DBDefVerify(*database_, manner);
}

bool DBDatabaseDefinition::GetVerifyOnEveryPrint() const {
  return database_->Connection().verifyOnEveryPrint;
}

void DBDatabaseDefinition::SetVerifyOnEveryPrint(bool on) {
  database_->Connection().verifyOnEveryPrint = on;
}

ErrorCode DBDatabaseDefinition::NeedsVerification(bool& needed) {
  // DBOptionsApply has to stand first: it puts waiting options into effect, and the other way
  // round a set verifyOnEveryPrint would skip it. Asking this question can therefore change the
  // definition.
  needed = DBOptionsApply(*database_) || GetVerifyOnEveryPrint();
  return 0;
}

}  // namespace vr
