#include "database/access/tables/table_log_ons.h"

#include "database/access/registry/connection_text.h"
#include "database/access/registry/driver_registry.h"
#include "database/access/registry/log_on.h"
#include "database/access/registry/server_tables.h"
#include "database/access/server_files.h"
#include "database/access/table_driver.h"
#include "database/access/table_locations.h"
#include "database/access/tables/table_places.h"
#include "database/dictionary/document.h"
#include "database/sources/table_source.h"
#include "framework/base/text.h"

namespace vr {
namespace {

ErrorCode fetchFileDatabaseName(const DBTableRecord& table, std::string& name) {
  std::shared_ptr<PhysDbDriver> driver;
  if (auto e = DBGetTableFileDriver(table, driver)) return e;
  return driver->FetchDatabaseName(name);
}

// A server may have both "shop" and "Shop", and both "ann" and "Ann" as its users.
bool isSameLogOn(const DBServerLogOn& a, const DBServerLogOn& b, DBLogOnMatch match) {
  return DBSameConnection({a, nullptr}, {b, nullptr}, match);
}

bool leavesServer(const DBTableRecord& table, const DBServerLogOn& before) {
  return !DBLogOnTexts{.serverName = table.logOn->serverName}.Matches({.serverName = before.serverName},
                                                                      DBLogOnMatch::User);
}

// A table is read from the database that its connect text names, whatever its log-on does.
std::string databaseOfConnectText(const DBTableRecord& table) {
  return table.connectBuffer ? DBEffectiveConnectValue("database", table.connectBuffer->Text()) : "";
}

// A connect text wins over the log-on, and so would lead to the old database still.
void followLogOnChange(DBTableRecord& table, const DBServerLogOn& before) {
  const DBServerLogOn& now = *table.logOn;
  if (isSameLogOn(now, before, DBLogOnMatch::User) && now.password == before.password) return;
  if (!isSameLogOn(now, before, DBLogOnMatch::Database)) DBForgetOldName(table);
  table.logOn->correction.reset();
  table.session = kNoSession;
  if (leavesServer(table, before)) table.connectBuffer.reset();
  if (!table.connectBuffer) return;

  DBGlobalBuffer buffer = *table.connectBuffer;
  const size_t oldSize = buffer.Text().size();
  std::string text = DBWithoutPassword(buffer.Text());
  if (now.database != before.database) text = DBWithoutConnectKeys(text, {"database", "dbq", "db"});
  if (now.userId != before.userId) text = DBWithoutConnectKeys(text, {"user id", "uid"});
  buffer.bytes.replace(0, oldSize, text);
  table.connectBuffer = std::make_shared<DBGlobalBuffer>(std::move(buffer));
}

// The type of a server behind an OLAP driver is not the driver's to tell.
ErrorCode completeServerType(const DBTableRecord& table, DBLogOnTexts& given) {
  if (!given.serverType.empty() || DBDriverFamilyOf(table.driverName) == DBDriverFamily::Olap) return 0;
  const std::string& server = given.serverName.empty() ? table.logOn->serverName : given.serverName;
  // This one is no OLAP driver by its name, and cannot tell either. So its tables must stay on their server.
  if (DBDriverNamesMatch(table.driverName, kOlapServerDriver))
    return DBCompareNames(server, table.logOn->serverName, DBNameMatch::IgnoringCase)
               ? ErrorCode{}
               : QMSetError(error::notSupported);

  std::shared_ptr<PhysSQLDriver> driver;
  if (auto e = DBGetTableServerDriver(table, driver)) return e;
  std::vector<std::string> types;
  if (!server.empty())
    if (auto e = driver->SQLFetchDatabaseName(server, types)) return e;
  if (!types.empty()) given.serverType = types.front();
  return 0;
}

ErrorCode applyServerLogOn(DBTableRecord& table, DBServerLogOn given) {
  if (!table.logOn) table.logOn.emplace();
  if (auto e = completeServerType(table, given)) return e;
  const std::string connectText(table.connectBuffer ? table.connectBuffer->Text() : "");
  const std::string ofConnectText = databaseOfConnectText(table);
  DBServerLogOn before = *table.logOn;
  if (!ofConnectText.empty() && !given.database.empty()) before.database = ofConnectText;
  table.logOn->Update(given, given.password);
  // The log-on of a command repeats the database of its text, which is left behind with the server.
  if (!DBParseOleDbConnectString(connectText).database.empty() && given.database.empty() &&
      leavesServer(table, before))
    table.logOn->database.clear();
  table.logOn->serverIsDictionary = given.serverIsDictionary;
  table.logOn->databaseIsFile = given.databaseIsFile;
  followLogOnChange(table, before);
  return 0;
}

// The driver of a table in a database file reads its log-on from the connect text.
ErrorCode applyConnectTextLogOn(DBTableRecord& table, const DBServerLogOn& given) {
  if (auto e = DBRebuildDatabaseLogOn(table)) return e;
  if (!table.logOn) table.logOn.emplace();
  table.logOn->SetStrings(given, given.password);
  std::shared_ptr<PhysDbDriver> driver;
  if (auto e = DBGetTableFileDriver(table, driver)) return e;
  return driver->RebuildConnectBuf({table.logOn->serverName, table.logOn->database, table.logOn->userId},
                                   table.connectText);
}

ErrorCode applyFileLogOn(DBTableRecord& table, const DBServerLogOn& given) {
  if (table.databaseFile && !table.connectText.empty()) return applyConnectTextLogOn(table, given);
  if (!table.logOn) {
    if (!given.serverName.empty() || !given.database.empty() || !given.userId.empty())
      return QMSetError(error::databaseFileNotFound);
    if (given.password.empty()) return 0;
    std::string type;
    if (auto e = fetchFileDatabaseName(table, type)) return e;
    table.logOn.emplace().serverType = type;
  }
  table.logOn->SetStrings(given, given.password);
  table.logOn->serverIsDictionary = given.serverIsDictionary;
  table.logOn->databaseIsFile = given.databaseIsFile;
  return 0;
}

ErrorCode takeOpenSession(DBTableRecord& table, const DBLogOnTexts& texts) {
  const std::shared_ptr<DBSession> session = DBRegistry().FindSessionByLogOn(table.driverName, texts);
  return session ? DBMoveTableToSession(table, table.GetFullPath(), table.kind, session->handle)
                 : ErrorCode{};
}

ErrorCode applyTableLogOn(DBOpenedDatabase& database, size_t place, const DBServerLogOn& given, bool reuse) {
  if (DictConnectInfo* own = DBDefQueryLogOn(database)) {
    own->logOn.SetStrings(given, given.password);
    own->logOn.correction.reset();
    own->session = kNoSession;
    return 0;
  }
  if (database.document) {
    DBTableSource* source = nullptr;
    if (auto e = DBDefSourceAt(database, place, source)) return e;
    return source->SetLogOnInfo(given, reuse ? DBLogOnTime::Now : DBLogOnTime::WhenOpened);
  }
  DBTableRecord* table = nullptr;
  if (auto e = DBDefTableAt(database, place, table)) return e;
  if (reuse) return takeOpenSession(*table, given);
  return table->isServerTable ? applyServerLogOn(*table, given) : applyFileLogOn(*table, given);
}

// The places of the tables with this one's driver, server and database, its own among them.
ErrorCode findTablesWithSameLogOn(const DBOpenedDatabase& database, size_t place,
                                  std::vector<size_t>& places) {
  auto driverOf = [&](size_t table) {
    return database.document ? database.document->CollectTables()[table]->GetDriverName()
                             : database.Connection().Tables()[table]->driverName;
  };
  DBServerLogOn own;
  if (auto e = DBDefTableLogOnInfo(database, place, own)) return e;
  for (size_t other = 0; other < DBDefCountSessionTables(database); ++other) {
    DBServerLogOn logOn;
    if (auto e = DBDefTableLogOnInfo(database, other, logOn)) return e;
    if (DBDriverNamesMatch(driverOf(other), driverOf(place)) &&
        isSameLogOn(logOn, own, DBLogOnMatch::Database))
      places.push_back(other);
  }
  return 0;
}

ErrorCode setServerTypeAndKind(DBTableRecord& table, std::string_view serverType,
                               std::optional<TableKind> kind) {
  if (!table.isServerTable) return QMSetError(error::notImplemented);
  if (!table.logOn) return 0;
  table.logOn->SetServer(serverType);
  table.kind = kind.value_or(table.kind);
  return 0;
}

// Logs on as a run of the query would, but asks nobody. A session that it has opened is closed again.
ErrorCode tryQueryLogOn(const DictConnectInfo& query) {
  // A driver's name has at least a letter and ".DLL".
  const std::string driver = query.driverName.size() < 5 ? DictConnectInfo::kQueryDriver : query.driverName;
  // An open session may have lost its server, which only a question shows.
  constexpr int kTries = 2;
  for (int tries = 0; tries < kTries; ++tries) {
    DBServerLogOn logOn = query.logOn;
    DBSessionAnswer answer;
    if (auto e = DBRegistryLogOnSession(driver, logOn, {.mayPrompt = false, .mayCorrect = false}, answer))
      return e;
    if (!answer.reused) {
      // It stays where it has taken the place of a client's log-on that was set aside.
      if (!answer.session->IsReliedOn()) DBRegistry().RemoveSession(answer.session->handle);
      return 0;
    }
    std::vector<SQLTableName> tables;
    if (DBListServerTables(*answer.session, tables) != error::serverNotOpened) return 0;
  }
  return QMSetError(error::serverNotOpened);
}

}  // namespace

ErrorCode DBDefGetTableDriverNames(const DBOpenedDatabase& database, size_t place,
                                   DBTableDriverNames& names) {
  names = {};
  if (const DictConnectInfo* own = DBDefQueryLogOn(database)) {
    names = {.database = own->logOn.serverType, .onServer = true};
    return 0;
  }
  if (database.document) {
    DBTableSource* source = nullptr;
    if (auto e = DBDefSourceAt(database, place, source)) return e;
    names = {source->GetDriverName(), source->FetchDatabaseName().value_or(""), source->IsServerSource()};
    return 0;
  }
  DBTableRecord* table = nullptr;
  if (auto e = DBDefTableAt(database, place, table)) return e;
  names = {.driver = table->driverName, .onServer = table->isServerTable};
  if (!table->isServerTable) return fetchFileDatabaseName(*table, names.database);
  if (table->logOn) names.database = table->logOn->serverType;
  return 0;
}

ErrorCode DBDefTableLogOnInfo(const DBOpenedDatabase& database, size_t place, DBServerLogOn& logOn) {
  if (const DictConnectInfo* own = DBDefQueryLogOn(database)) {
    logOn = own->logOn;
  } else if (database.document) {
    DBTableSource* source = nullptr;
    if (auto e = DBDefSourceAt(database, place, source)) return e;
    logOn = source->GetLogOnInfo();
  } else {
    DBTableRecord* table = nullptr;
    if (auto e = DBDefTableAt(database, place, table)) return e;
    logOn = table->logOn.value_or(DBServerLogOn());
    if (std::string named = databaseOfConnectText(*table); !named.empty()) logOn.database = std::move(named);
  }
  return 0;
}

ErrorCode DBDefSetTableLogOnAll(DBOpenedDatabase& database, size_t place, DBServerLogOn given,
                                DBLogOnChange change) {
  for (std::string* text : {&given.serverType, &given.serverName, &given.database, &given.userId})
    QMString::Trim(*text);
  std::vector<size_t> places;
  if (!change.propagate || DBDefQueryLogOn(database))
    places = {place};
  else if (auto e = findTablesWithSameLogOn(database, place, places))
    return e;
  DBConnectionRecord& connection = database.Connection();
  DBRememberOwnFiles(connection);
  for (size_t table : places) {
    if (auto e = applyTableLogOn(database, table, given, change.reuse)) return e;
    DBTableRecord* record = nullptr;
    if (!database.document && !DBDefTableAt(database, table, record))
      DBNoteGivenFile(connection, *record);
  }
  DBLocateServerFiles(connection);
  return 0;
}

ErrorCode DBDefApplyTableLogOnValues(DBOpenedDatabase& database, size_t place, std::string serverType,
                                     std::optional<TableKind> kind, DBWhichTables which) {
  QMString::Trim(serverType);
  DBTableRecord* table = nullptr;
  if (auto e = DBDefTableAt(database, place, table)) return e;
  if (which == DBWhichTables::OnlyThis) return setServerTypeAndKind(*table, serverType, kind);
  for (const auto& other : database.Connection().Tables())
    if (auto e = setServerTypeAndKind(*other, serverType, kind)) return e;
  return 0;
}

ErrorCode DBDefTableLocation(const DBOpenedDatabase& database, size_t place, DBFileSession& session) {
  session = {};
  if (DBDefQueryLogOn(database)) return 0;
  if (database.document) {
    DBTableSource* source = nullptr;
    if (auto e = DBDefSourceAt(database, place, source)) return e;
    if (const DBLocationPair* pair = source->GetLocationPair()) session = {pair->user, pair->password};
    return 0;
  }
  DBTableRecord* table = nullptr;
  if (auto e = DBDefTableAt(database, place, table)) return e;
  session = table->fileSession;
  return 0;
}

ErrorCode DBDefSetTableLocationAll(DBOpenedDatabase& database, size_t place, DBFileSession given,
                                   DBWhichTables which) {
  QMString::Trim(given.user);
  DBFileSession own;
  if (auto e = DBDefTableLocation(database, place, own)) return e;
  if (DBDefQueryLogOn(database)) return 0;
  for (size_t other = 0; other < DBDefCountSessionTables(database); ++other) {
    DBFileSession session;
    if (auto e = DBDefTableLocation(database, other, session)) return e;
    const bool follows =
        which == DBWhichTables::All && DBCompareNames(session.user, own.user, DBNameMatch::IgnoringCase);
    if (other != place && !follows) continue;
    if (!database.document) {
      database.Connection().Tables()[other]->fileSession = {given.user.empty() ? session.user : given.user,
                                                            given.password};
    } else if (DBTableSource* source = database.document->CollectTables()[other]; source->IsFileSource()) {
      if (auto e = source->SetLogOnInfo({.password = given.password})) return e;
    }
  }
  return 0;
}

ErrorCode DBDefLogOnTableServer(DBOpenedDatabase& database, size_t place, DBWhichTables which) {
  const DBOptionsScope scope(database.options);
  if (const DictConnectInfo* own = DBDefQueryLogOn(database)) return tryQueryLogOn(*own);
  if (database.document) {
    DBTableSource* source = nullptr;
    if (auto e = DBDefSourceAt(database, place, source)) return e;
    return source->TestOpen();
  }
  DBConnectionRecord& connection = database.Connection();
  DBTableRecord* table = nullptr;
  if (auto e = DBDefTableAt(database, place, table)) return e;
  if (!table->isServerTable) return DBCanOpenFileTable(connection, *table);
  if (which == DBWhichTables::All && table->session == kNoSession)
    if (auto e = DBOpenTableSession(connection, *table, {.propagate = true})) return e;
  return DBCanOpenServerTable(connection, *table);
}

}  // namespace vr
