/*
 * Serves the tables of a report's database, and each of them, to clients. A shown table may stand
 * for none, one or several physical ones, so most calls go through physicalTablesOf: getters
 * describe the first, log-on setters run through all, and a new location needs exactly one. Paths
 * are made whole before they are used and go to KeepGivenPath after success. Changes are recorded
 * or told at the end, once nothing can fail any more.
 */
#include "automation/database/tables.h"

#include <numeric>

#include "automation/database/given_file.h"
#include "automation/database/new_table.h"
#include "automation/database/table_data.h"
#include "automation/database/table_fields.h"
#include "database/access/file_location.h"
#include "database/access/read/field_services.h"
#include "database/access/registry/connection_text.h"
#include "database/access/registry/data_source.h"
#include "database/access/registry/driver_names.h"
#include "database/access/registry/session.h"
#include "database/access/server_files.h"
#include "database/access/tables/table_log_ons.h"
#include "database/access/tables/table_places.h"
#include "database/dictionary/document.h"
#include "database/documents/info_lib_query.h"
#include "output/print/print_export_job.h"
#include "report/definition/change.h"
#include "report/definition/report_definition.h"
#include "report/definition/table_edits.h"
#include "report/document/report_document.h"
#include "report/fields/database_field.h"
#include "report/fields/design_columns.h"
#include "report/fields/field_manager.h"
#include "report/fields/formula_field.h"
#include "report/fields/special_fields.h"
#include "report/sources/data_source_manager.h"

namespace vr {
namespace {

bool isQuery(const DBDatabaseDefinition& database) {
  // The document is looked into only behind a dictionary, so the order of the two tests counts.
  return database.UsesDictionary() && database.GetOpenedDatabase().document->AsQuery();
}

// Where a table lies and who logs on is known for the physical ones. Through a dictionary, the report's
// tables show the fields of several, or stand in another order. The rows of a query come from all its tables.
std::vector<uint16_t> physicalTablesOf(const DBDatabaseDefinition& database, uint16_t shown) {
  const DBOpenedDatabase& opened = database.GetOpenedDatabase();
  // Here the shown position is the physical one already and is passed on unchecked.
  if (!database.UsesDictionary() || DBDefQueryLogOn(opened)) return {shown};
  std::vector<uint16_t> places;
  if (shown >= opened.document->GetTableCount()) return places;
  const std::vector<DBTableSource*> all = opened.document->CollectTables();
  if (isQuery(database)) {
    // A query of three tables gives {0, 1, 2}, whichever table is shown.
    places.resize(all.size());
    std::iota(places.begin(), places.end(), uint16_t());
    return places;
  }
  for (const DBFieldItemBase* field : opened.document->GetTable(shown).GetFieldList()) {
    const auto found = std::ranges::find(all, dynamic_cast<const DictField&>(*field).GetSourceTable());
    // The places stand in the order in which the fields first need them, each once: fields from
    // tables 2, 0 and 2 give {2, 0}, so that describeTable tells of table 2. For a source that is
    // not found the number means nothing, and the next line drops it.
    const auto place = uint16_t(found - all.begin());
    if (found != all.end() && !std::ranges::count(places, place)) places.push_back(place);
  }
  return places;
}

// Describes the first physical table behind a shown one. Without any, all texts stay empty.
template <class Info>
ErrorCode describeTable(const DBDatabaseDefinition& database, uint16_t shown,
                        ErrorCode (DBDatabaseDefinition::*get)(uint16_t, Info&) const, Info& info) {
  const std::vector<uint16_t> places = physicalTablesOf(database, shown);
  return places.empty() ? ErrorCode{} : (database.*get)(places.front(), info);
}

// Whether a connect text names another database than that from which a server's table is read. What it leaves
// open stays, unless it names a data source.
bool leadsElsewhere(const DBDatabaseDefinition& database, uint16_t shown, const std::string& driver,
                    const std::string& connection) {
  const std::vector<uint16_t> places = physicalTablesOf(database, shown);
  DBServerLogOn logOn;
  const DBOpenedDatabase& opened = database.GetOpenedDatabase();
  // If there is nothing to compare with, the text counts as leading elsewhere, and
  // SetTableLocation refuses it.
  if (places.empty() || DBDefTableLogOnInfo(opened, places.front(), logOn)) return true;
  std::string own;
  if (!database.UsesDictionary())
    if (const auto& buffer = opened.Connection().Tables()[places.front()]->connectBuffer)
      own = buffer->Text();
  if (logOn.serverName.empty() && own.empty()) return false;  // It has just come from a file.

  // The server's name may itself be a text that holds the database. It is taken from there, so
  // that both sides are compared with the database filled in.
  if (logOn.database.empty()) logOn.database = DBDataSourceValue(logOn.serverName, "Database").value_or("");
  DBLogOnTexts named = logOn;
  // With "Database=A" as the table's own text and "Database=B" as the new one, the whole is
  // "Database=A;Database=B", and B counts. If the new text names no database, A stays in force.
  std::string all = own + ';' + connection;  // The last value counts.
  // A named data source starts afresh: it becomes the server, and the table's own text no longer
  // fills the gaps. If both keys are there, DSN is looked at last and wins.
  for (const char* key : {"Data Source", "DSN"})
    if (const std::string source = DBEffectiveConnectValue(key, connection); !source.empty()) {
      named.serverName = source;
      all = connection;
    }
  // Where the server is a file, the files are compared and not the texts. The new path is first
  // made whole as GivenServer does for this report, so a relative and a whole spelling of one file
  // count as the same.
  if (const std::string file = DBNamedServerFile(driver, logOn.serverName, own); !file.empty()) {
    const std::string given = GivenServer(database, driver, DBNamedServerFile(driver, named.serverName, all));
    return !sameStoredPath(file, DBFindServerFile(driver, given, opened.Connection().reportFolder));
  }
  const DBGlobalBuffer before = DBGlobalBuffer::OfText(own), now = DBGlobalBuffer::OfText(all);
  // The match goes down to the database only, so a text with another user still leads to the same
  // place.
  return !DBLeadsThere({logOn, &before}, {named, &now}, DBLogOnMatch::Database);
}

}  // namespace

// ---- One table

Result<std::string> CMDatabaseTable::Name() const {
  std::string alias;
  if (auto e = database().GetTableAlias(place_, alias)) return e;
  return alias;
}

Status CMDatabaseTable::SetName(Ready, const RequiredText& name) {
  // Reading ends before the alias changes. RecordChange and Changed follow only if the new name
  // was taken.
  proxy().EndRead();
  if (auto e = database().SetTableAlias(place_, name.text)) return e;
  RecordChange();
  document()->GetReportDefinition()->Changed(ChangeTableName);
  return {};
}

// The caller picks the text by a pointer to a member, so one function serves all getters of a
// location. driverText and logOnText work alike.
Result<std::string> CMDatabaseTable::locationText(std::string DBTableLocation::*part) const {
  DBTableLocation place;
  if (auto e = describeTable(database(), place_, &DBDatabaseDefinition::GetTableLocation, place)) return e;
  return place.*part;
}
Result<std::string> CMDatabaseTable::driverText(std::string DBDriverInfo::*part) const {
  DBDriverInfo driver;
  if (auto e = describeTable(database(), place_, &DBDatabaseDefinition::GetTableDllInfo, driver)) return e;
  return driver.*part;
}
Result<std::string> CMDatabaseTable::logOnText(std::string TableLogOn::*part) const {
  TableLogOn logOn;
  if (auto e = describeTable(database(), place_, &DBDatabaseDefinition::GetTableLogOnInfo, logOn)) return e;
  return logOn.*part;
}

Status CMDatabaseTable::SetLocation(Ready ready, const RequiredText& location) {
  return SetTableLocation(ready, location.text, {}, {});
}

Status CMDatabaseTable::SetTableLocation(Ready, std::string location, std::string subLocation,
                                         std::string connection) {
  if (location.empty()) return E_INVALIDARG;
  const std::string given = location;
  // If the driver cannot be told, these checks are left out and the location goes on as it was
  // given.
  if (DBDriverInfo driver; !database().GetTableDllInfo(place_, driver)) {
    // A number that leads to no record set, such as one from a stored report.
    if (DBIsRecordSetDriver(driver.file) && location.starts_with("0x") && !LiveObject::Find(location))
      return E_INVALIDARG;
    // Only SetLogOnInfo leads a server's table to another database. The report would still read the former.
    if (driver.onServer && !connection.empty() && leadsElsewhere(database(), place_, driver.file, connection))
      return QMSetError(error::notSupported);
    // On a server the location is no path and must stay as it is. For files the whole path is what
    // the engine gets, and the given one is kept for KeepGivenPath.
    if (!driver.onServer) location = GivenFile(database(), given);
  }
  // With no physical table there is nothing to move, and with several the one location could not
  // say which is meant.
  const std::vector<uint16_t> places = physicalTablesOf(database(), place_);
  // A query itself names the tables that it reads.
  if (places.size() != 1 || isQuery(database())) return QMSetError(error::notSupported);
  // The qualifier is needed, because the member of the same name hides the function. The location
  // is copied and not moved, since KeepGivenPath needs it afterwards.
  if (auto e = vr::SetTableLocation(*document()->GetReportDefinition(), places.front(),
                                    {location, std::move(subLocation), std::move(connection)}))
    return e;
  KeepGivenPath(database(), location, given);
  proxy().TellTablesMoved();
  return {};
}

Kept<CCmdTarget> CMDatabaseTable::Fields() {
  return makeKept<CMDatabaseFieldDefinitions>(database(), place_);
}

Status CMDatabaseTable::SetPrivateData(Ready, int32_t tag, const VARIANT& data) {
  return SetTableData(proxy(), place_, uint32_t(tag), data);
}
Status CMDatabaseTable::SetDataSource(Ready ready, const VARIANT& data, const Matching<int32_t>& tag) {
  // Without a tag the data count as a record set, so a client can pass the object alone.
  return SetPrivateData(ready, tag.orDefault(kRecordSetTag), data);
}

Result<VRDatabaseType> CMDatabaseTable::DatabaseType() const {
  DBDriverInfo driver;
  if (auto e = describeTable(database(), place_, &DBDatabaseDefinition::GetTableDllInfo, driver)) return e;
  return driver.onServer ? vrSQLDatabase : vrStandardDatabase;
}

Result<std::string> CMDatabaseTable::SessionUserID() const {
  DBSessionInfo info;
  if (auto e = describeTable(database(), place_, &DBDatabaseDefinition::GetTableSessionInfo, info)) return e;
  return info.user;
}

// The rows that a query file keeps serve without its server.
static bool hasKeptRows(const DBDatabaseDefinition& database) {
  if (!isQuery(database)) return false;
  const DictQueryDocument& query = *database.GetOpenedDatabase().document->AsQuery();
  // Rows serve only if the query uses its saved data and has read them to the end; a part of them
  // does not do. GetQuery may give null, so it is tested before IsAllRead.
  return query.UsesSavedData() && query.GetQuery() && query.GetQuery()->IsAllRead();
}

Result<bool> CMDatabaseTable::TestConnectivity(Idle) const {
  // Kept rows come first, so that a query which has them is not held up by a server that is away.
  if (hasKeptRows(database())) return true;
  // The test stops at the first table that fails, so the current error read below belongs to that
  // one. Without any physical table the answer is true.
  if (std::ranges::all_of(physicalTablesOf(database(), place_),
                          [&](uint16_t place) { return database().TestTableConnectivity(place); }))
    return true;
  const QMErrorInfoPtr why = QMGetCurrentError();
  const ErrorCode cause = why ? why->GetRootCode() : ErrorCode();
  // Mostly a failure just means "no". These two causes say nothing about the connection, so they
  // are passed on as errors.
  if (cause == error::notImplemented || cause == error::memoryFull) return cause;
  return false;
}

Status CMDatabaseTable::SetLogOnInfo(Ready, std::string server, const MatchingText& databaseName,
                                     const MatchingText& user, const MatchingText& password) {
  DBDriverInfo driver;
  if (auto e = describeTable(database(), place_, &DBDatabaseDefinition::GetTableDllInfo, driver)) return e;
  // The driver of the first physical table decides whether the server's name is a path to be made
  // whole. The same log-on is then given to all tables behind the shown one.
  const TableLogOn logOn = {GivenServer(database(), driver.file, server), databaseName.orDefault(),
                            user.orDefault(), password.orDefault()};
  for (const uint16_t place : physicalTablesOf(database(), place_))
    if (auto e = SetTableLogOnInfo(*document()->GetReportDefinition(), place, logOn)) return e;
  KeepGivenPath(database(), logOn.server, server);
  RecordChange();
  return {};
}

Status CMDatabaseTable::SetSessionInfo(Ready, std::string user, std::string password) {
  // User and password are copied for each table and not moved, as several tables may need them.
  for (const uint16_t place : physicalTablesOf(database(), place_))
    if (auto e = SetTableSessionInfo(*document()->GetReportDefinition(), place, {user, password})) return e;
  RecordChange();
  return {};
}

Status CMDatabaseTable::CheckDifferences(int32_t& differences, VARIANT*) const {
  uint32_t found = 0;
  const ErrorCode failure = database().CheckTableDifferences(place_, found);
  // The number is handed over even if the check fails, so the client's variable has a value in
  // either case.
  differences = int32_t(found);
  return failure;
}

// ---- All of them

Result<Kept<CMDatabaseTable>> CMDatabaseTables::Item(int32_t index) const {
  if (index < 1 || index > Count()) return DISP_E_BADINDEX;
  return makeKept<CMDatabaseTable>(database(), uint16_t(index - 1));
}

Status CMDatabaseTables::Add(Ready ready, std::string location, const MatchingText& subLocation,
                             const VARIANT& connectInfo, const Matching<int32_t>& type,
                             const MatchingText& driver, const MatchingText& server,
                             const MatchingText& serverType, const MatchingText& databaseName,
                             const MatchingText& user, const MatchingText& password) {
  // The empty Variant stands for parameter values that are left out; apart from these, both calls
  // do the same.
  return AddStoredProcedure(ready, std::move(location), subLocation, connectInfo, type, driver, server,
                            serverType, databaseName, user, password, Variant());
}

Status CMDatabaseTables::AddStoredProcedure(Ready, std::string location, const MatchingText& subLocation,
                                            const VARIANT& connectInfo, const Matching<int32_t>& type,
                                            const MatchingText& driver, const MatchingText& server,
                                            const MatchingText& serverType, const MatchingText& databaseName,
                                            const MatchingText& user, const MatchingText& password,
                                            const VARIANT& parameterValueInfos) {
  const int32_t kind = type.orDefault(int32_t(TableKind::Recurring));
  // The number is checked before it is cast to TableKind, so no value outside the range from Flat
  // to StoredProcedure reaches the engine.
  if (kind < int32_t(TableKind::Flat) || kind > int32_t(TableKind::StoredProcedure)) return E_INVALIDARG;
  NewTable table = {
      .location = std::move(location), .subLocation = subLocation.orDefault(), .kind = TableKind(kind)};
  // Any one of the six makes a log-on. A user without a driver is therefore not taken for a table
  // in a file without log-on, but refused by AddTable with E_INVALIDARG.
  if (driver || server || serverType || databaseName || user || password)
    table.logOn = {
        .driverName = driver.orDefault(),
        .logOn = {{serverType.orDefault(), server.orDefault(), databaseName.orDefault(), user.orDefault()},
                  password.orDefault()}};
  // This comes after logOn is filled, whose driver tells whether a record set is expected.
  if (auto s = TakeConnectInfo(table, connectInfo)) return s;
  if (auto s = TakeParameterValues(table, parameterValueInfos)) return s;
  return AddTable(proxy(), std::move(table));
}

static bool isNeeded(RDReportDefinition& report, std::string_view table) {
  return std::ranges::count(ColumnsOfDesign(report), table, &RDDatabaseFieldDefinition::GetTableAlias) > 0;
}

// The data of the last run count the columns that they were read from. A subreport is run with its main
// report, or by itself.
static void dropData(RDReportDocument& report) {
  // If the report is itself the main one, both entries are the same report.
  for (RDReportDocument* run : {&report, &report.GetMainReport()}) {
    PrintExportJob* job = nullptr;
    QMThrowError(run->GetPrintExportJob(job));
    job->ReleaseRecords();
  }
  report.GetMainReport().GetDataSourceManager()->DiscardSavedData(/*withSubreports=*/true);
}

Status CMDatabaseTables::Delete(Ready, int32_t index) {
  if (index < 1 || index > Count()) return DISP_E_BADINDEX;
  proxy().EndRead();
  const auto place = uint16_t(index - 1);
  const DBOpenedDatabase& opened = database().GetOpenedDatabase();
  // These names are taken before the removal and compared with the remaining tables at the end.
  // `opened` is a reference and shows the state after it by then.
  const std::vector<std::string> linking = DBDefLinkingTables(opened);
  // A table is refused while its columns are used. If the design needs none, only the records of the last run
  // do: these go, and the table is tried again.
  if (database().RemoveTable(place)) {
    // The reason of the first refusal is kept, because the calls below can replace the current
    // error. It is also the answer if the second try fails.
    const QMErrorInfoPtr why = QMGetCurrentError();
    std::string alias;
    QMThrowError(database().GetTableAlias(place, alias));
    // A table that the design needs is refused before dropData, so the records of the last run are
    // not lost for nothing.
    if (isNeeded(*document()->GetReportDefinition(), alias)) return QMSetCurrentError(why);
    dropData(*document());
    if (database().RemoveTable(place)) return QMSetCurrentError(why);
  }
  if (auto e =
          document()->GetReportDefinition()->GetFieldManager().SyncDatabaseParameters(/*resolveLinks=*/true))
    return e;
  proxy().ReleaseRecordSets();
  // If a table that took part in a link is gone, its links went with it, and clients of the links
  // must hear of it too. Otherwise only the tables have changed.
  if (DBDefLacksTable(opened, linking))
    proxy().TellLinksChanged();
  else
    proxy().TellTablesChanged();
  return {};
}

}  // namespace vr
