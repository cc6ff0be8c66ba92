/*
 * Finds the driver of a table and answers questions through it: what it can do, where the table's
 * file is, and whether the table opens. Tables of a server need a session, those of a file a path
 * and a log-on. A table keeps just the handle of its session, which the registry looks up;
 * DBReadyTableSession reuses a session that still serves and otherwise logs on. After a log-on,
 * the texts and the handle also go to other tables of the connection that asked for the same.
 */
#include "database/access/table_driver.h"

#include "database/access/file_location.h"
#include "database/access/open_database.h"
#include "database/access/open_error.h"
#include "database/access/opened_tables.h"
#include "database/access/registry/driver_registry.h"
#include "database/access/registry/log_on.h"
#include "database/access/registry/opened_list.h"
#include "database/access/server_files.h"

namespace vr {
namespace {

template <class Driver>
ErrorCode getTableDriver(const DBTableRecord& table, std::shared_ptr<Driver>& driver) {
  if (auto e = DBRegistry().GetDriver(table.driverName, driver))
    return QMSetError(error::physicalDatabaseNotFound, e);
  return 0;
}

// The password stays, for the day on which the session is lost. A connect text that leads elsewhere does not,
// for it would take the password there.
void takeSessionTexts(DBTableRecord& table, const DBSession& session) {
  if (!table.logOn) table.logOn.emplace();
  // The cast limits the assignment to the base part, which is what leaves the password alone.
  static_cast<DBLogOnTexts&>(*table.logOn) = session.logOn;
  const DBConnectionTexts open = {session.logOn, session.connectBuffer.get()};
  // A session's own buffer is taken in any case. If it has none, the table's buffer stays while
  // the open connection also serves it for that database, and is cleared otherwise.
  if (open.connectBuffer ||
      !DBConnectionServes(open, {session.logOn, table.connectBuffer.get()}, DBLogOnMatch::Database))
    table.connectBuffer = session.connectBuffer;
}

// A connect text may lead the same log-on texts to another host.
bool leadsToSameLogOn(const DBTableRecord& table, const DBSession& session,
                      DBLogOnMatch match = DBLogOnMatch::User) {
  // Dereferences table.logOn, so callers test it first.
  return DBSameConnection({*table.logOn, table.connectBuffer.get()},
                          {session.logOn, session.connectBuffer.get()}, match);
}

// Whether the report names both users, the table's and the session's. Then each table waits for its own.
bool namesBothUsers(const DBConnectionRecord& connection, const DBTableRecord& table,
                    const DBSession& session) {
  return !table.logOn->userId.empty() && std::ranges::any_of(connection.Tables(), [&](const auto& other) {
    return other->logOn && DBDriverNamesMatch(other->driverName, table.driverName) &&
           leadsToSameLogOn(*other, session);
  });
}

// Whoever brings a password comes as himself, and so does who has a session. But when the user has corrected
// a log-on in the driver's dialog, also to another file or server, that holds for all tables that had it.
bool followsLogOn(const DBTableRecord& table, const DBServerLogOn& given, bool isForAll) {
  // `given` is what the opened table asked for, not what it got. The last test below does not
  // compare it, so the caller still checks the server.
  if (!table.logOn) return false;
  // Where the users' names differ in letter case, each table looks for its own session first.
  if (table.logOn->password == given.password && table.logOn->userId == given.userId &&
      table.logOn->Matches(given, DBLogOnMatch::User))
    return true;
  return isForAll && table.logOn->password.empty() &&
         !DBRegistry().FindSession(table.driverName, *table.logOn, DBLogOnMatch::User,
                                   table.connectBuffer.get());
}

// Ends a trial: after success the answer is that of closing, after a failure the message is shown
// and the error goes back unchanged.
ErrorCode endTrialOpen(ErrorCode result, DBLogOnInfo& opened, const DBTableRecord& table,
                       std::string_view path) {
  if (!result) return DBCloseOpened(opened);
  DBShowOpenError(result, path, table.name);
  return result;
}

FileLogOn ownFileLogOn(const DBTableRecord& table) {
  if (table.logOn)
    return {table.logOn->serverName, table.logOn->database, table.logOn->userId, table.logOn->password};
  // A report stores no log-on of a file, only the connect text. What fails here fails the open as well.
  std::shared_ptr<PhysDbDriver> driver;
  FileLogOn parsed;
  // A missing driver, an empty connect text and one that cannot be parsed each give an empty
  // log-on, not an error.
  if (!table.databaseFile || table.connectText.empty() || DBGetTableFileDriver(table, driver)) return {};
  return driver->ParseLogOnInfo(table.connectText, parsed) ? FileLogOn() : parsed;
}

}  // namespace

ErrorCode DBGetTableFileDriver(const DBTableRecord& table, std::shared_ptr<PhysDbDriver>& driver) {
  return getTableDriver(table, driver);
}

ErrorCode DBGetTableServerDriver(const DBTableRecord& table, std::shared_ptr<PhysSQLDriver>& driver) {
  return getTableDriver(table, driver);
}

// A table without a driver name answers no without an error. Of the driver's answers, only
// AllKnown counts as yes.
ErrorCode DBTableCanFetchIndexInfo(const DBTableRecord& table, bool& can) {
  can = false;
  if (table.driverName.empty()) return 0;
  IndexInfoSupport support = IndexInfoSupport::Never;
  if (table.isServerTable) {
    std::shared_ptr<PhysSQLDriver> driver;
    if (auto e = DBGetTableServerDriver(table, driver)) return e;
    if (auto e = driver->SQLCanFetchDataFileIndexInfo(support)) return e;
  } else {
    std::shared_ptr<PhysDbDriver> driver;
    if (auto e = DBGetTableFileDriver(table, driver)) return e;
    if (auto e = driver->CanFetchDataFileIndexInfo(support)) return e;
  }
  can = support == IndexInfoSupport::AllKnown;
  return 0;
}

bool DBTableIsSQLCompatible(const DBTableRecord& table) {
  std::shared_ptr<PhysDbDriver> driver;
  return !table.isServerTable && !DBGetTableFileDriver(table, driver) && driver->GetSQLCompatibleFlag();
}

ErrorCode DBGetServerCapability(DBConnectionRecord& connection, DBTableRecord& table,
                                SQLCapability capability, SQLAnswer& answer, DBOpenServer when) {
  answer = SQLAnswer::Unknown;
  if (capability == SQLCapability::AnswersWithoutLogOn) return 0;  // It only serves the question below.
  if (!table.isServerTable) return QMSetError(error::physicalDatabaseNotFound);
  std::shared_ptr<PhysSQLDriver> driver;
  if (auto e = DBGetTableServerDriver(table, driver)) return e;

  // Stands in for a session so that the driver can be asked without a log-on. `asked` may refer to
  // it until the return, so it must live that long.
  const DBSession notLoggedOn(driver, table.logOn.value_or(DBServerLogOn()));
  std::shared_ptr<DBSession> session = DBSessionToGoOnWith(table.session);
  bool opens = when == DBOpenServer::Always;
  // The driver itself tells whether it needs a log-on to answer; only a plain No opens a session.
  // A driver that does not implement the question is no failure.
  if (!session && when == DBOpenServer::IfDriverAsks) {
    SQLAnswer withoutLogOn = SQLAnswer::Unknown;
    const ErrorCode asked =
        driver->SQLGetCapability(&notLoggedOn.state, 0, SQLCapability::AnswersWithoutLogOn, withoutLogOn);
    if (asked && asked != error::notImplemented) return asked;
    opens = withoutLogOn == SQLAnswer::No;
  }
  // With IfDriverAsks, a failed log-on is passed over: `session` is then still null and the driver
  // is asked through notLoggedOn.
  if (opens)
    if (auto e = DBReadyTableSession(connection, table, session); e && when == DBOpenServer::Always)
      return e == error::serverNotOpened ? e : QMSetError(error::serverNotOpened, e);
  const DBSession& asked = session ? *session : notLoggedOn;
  return driver->GetServerCapability(&asked.state, asked.connection, capability, answer);
}

bool DBSessionCanReadSortedOrder(DBConnectionRecord& connection, DBTableRecord& table) {
  if (table.isServerTable) {
    SQLAnswer answer = SQLAnswer::Unknown;
    return !DBGetServerCapability(connection, table, SQLCapability::Sorts, answer,
                                  DBOpenServer::IfDriverAsks) &&
           answer == SQLAnswer::Yes;
  }
  std::shared_ptr<PhysDbDriver> driver;
  bool sorts = false;
  return !DBGetTableFileDriver(table, driver) && !driver->CanReadSortedOrder(sorts) && sorts;
}

std::string DBResolveTablePath(const DBTableRecord& table, std::string_view reportFolder) {
  const std::string path = table.GetFullPath();
  // A server table's path is not sought on disk. A file given to the table is sought in one place
  // only, others from the report's folder.
  if (table.isServerTable) return path;
  return DBReadsOnlyGivenFile(table) ? DBPlaceOfGivenFile(path, reportFolder)
                                     : findStoredFile(path, reportFolder);
}

FileLogOn DBGetTableFileLogOn(const DBTableRecord& table) {
  FileLogOn logOn = ownFileLogOn(table);
  // What fileSession holds wins over the table's own log-on, each part by itself: with only a
  // password there, the user stays the table's own.
  if (!table.fileSession.user.empty()) logOn.user = table.fileSession.user;
  if (!table.fileSession.password.empty()) logOn.password = table.fileSession.password;
  return logOn;
}

ErrorCode DBOpenTableSession(DBConnectionRecord& connection, DBTableRecord& table,
                             DBTableSessionOptions options, bool* looselyMatched) {
  if (looselyMatched) *looselyMatched = false;
  if (!table.isServerTable) return 0;
  if (!table.logOn) return QMSetError(error::notSupported);
  // Has to come before the request and `given`, since it may write another path into the log-on or
  // the connect text.
  DBLocateMovedServerFile(connection, table);
  DBSessionRequest request = {
      .strict = options.strict, .mayPrompt = connection.prepareDone, .connectBuffer = table.connectBuffer};
  // Copied before the registry gets the log-on; the loop below compares the other tables with it.
  const DBServerLogOn given = *table.logOn;
  DBSessionAnswer answer;
  if (auto e = DBRegistryLogOnSession(table.driverName, *table.logOn, request, answer)) return e;
  // A session of another user may be good enough, but not if the report names both. Then a second,
  // strict request asks for the table's own.
  if (answer.looselyMatched && namesBothUsers(connection, table, *answer.session)) {
    request.strict = true;
    if (auto e = DBRegistryLogOnSession(table.driverName, *table.logOn, request, answer)) return e;
  }
  if (looselyMatched) *looselyMatched = answer.looselyMatched;

  // Another user than the one wanted stands in for those of all tables.
  const bool isForAll = (options.propagate || answer.looselyMatched) &&
                        !given.Matches(answer.session->logOn, DBLogOnMatch::User);
  // Suppose ann is asked for and bob's session comes back. Tables on that server with ann and the
  // same password follow; with isForAll, so do those that have neither a password nor a session.
  for (const auto& other : connection.Tables()) {
    if (other.get() == &table || !followsLogOn(*other, given, isForAll)) continue;
    if (!DBTablesOnSameServer(*other, table)) continue;
    takeSessionTexts(*other, *answer.session);
    other->logOn->password = table.logOn->password;
    other->session = answer.session->handle;
  }
  // Comes last, as the loop has to compare the others with the table before it takes the session's
  // texts.
  takeSessionTexts(table, *answer.session);
  table.session = answer.session->handle;
  return 0;
}

ErrorCode DBReadyTableSession(DBConnectionRecord& connection, DBTableRecord& table,
                              std::shared_ptr<DBSession>& session) {
  if (!table.isServerTable) return QMSetError(error::notSupported);
  session = DBSessionToGoOnWith(table.session);
  if (session) return 0;
  std::shared_ptr<PhysSQLDriver> driver;  // A missing driver is no failure to log on.
  if (auto e = DBGetTableServerDriver(table, driver)) return e;
  if (auto e = DBOpenTableSession(connection, table)) return e;
  session = DBRegistry().LookupSession(table.session);
  return 0;
}

ErrorCode DBSessionUsesTableDriver(DBSessionHandle handle, const DBTableRecord& table, bool& uses) {
  uses = false;
  // No handle is a plain no; a handle that leads to no session is an error.
  if (handle == kNoSession) return 0;
  const std::shared_ptr<DBSession> session = DBRegistry().LookupSession(handle);
  if (!session) return QMSetError(error::notSupported);
  uses = table.isServerTable && DBDriverNamesMatch(session->driver->GetDriverName(), table.driverName);
  return 0;
}

void DBForgetOldName(DBTableRecord& table) {
  if (table.kind != TableKind::StoredProcedure) table.physicalName.clear();
}

ErrorCode DBMoveTableToSession(DBTableRecord& table, std::string_view location, TableKind kind,
                               DBSessionHandle handle, DBLocationChange change) {
  std::string newLocation(location);
  if (change == DBLocationChange::KeepTableName) {
    // With the location db.dbo.Old and the old path x.Orders the result is db.dbo.Orders: the part
    // after the last dot comes from the old path. Without a dot the whole text counts as that
    // part.
    const std::string old = table.GetFullPath();
    newLocation.replace(newLocation.rfind('.') + 1, newLocation.npos, old,
                        old.rfind('.') + 1);  // npos + 1 is 0
  }
  if (handle != table.session) {
    // Nothing of the table has changed yet, so an unknown handle leaves it as it was.
    const std::shared_ptr<DBSession> session = DBRegistry().LookupSession(handle);
    if (!session) return QMSetError(error::notSupported);
    // These tests read the old log-on and driver name, so they must precede the lines that
    // overwrite them. This one also needs the log-on before the next drops it.
    if (!table.logOn || !leadsToSameLogOn(table, *session, DBLogOnMatch::Database)) DBForgetOldName(table);
    // A password is never sent to another server than the one that it was given for.
    if (table.logOn && !leadsToSameLogOn(table, *session)) table.logOn.reset();
    // Private data mean something only to the driver that has made them.
    if (!DBDriverNamesMatch(table.driverName, session->driver->GetDriverName())) table.privateData = {};
    table.isServerTable = true;
    table.driverName = session->driver->GetDriverName();
    table.kind = kind;
    table.session = handle;
    // Cleared first, since takeSessionTexts may keep a buffer that the session serves. A log-on
    // dropped above is made anew there, without the old password.
    table.connectBuffer.reset();
    takeSessionTexts(table, *session);
  }
  // For an unchanged handle only the path changes; `kind` is then not used.
  table.SetFullPath(newLocation);
  return 0;
}

ErrorCode DBCanOpenFileTable(const DBConnectionRecord& connection, const DBTableRecord& table) {
  const std::string path = DBFindTableFile(connection, table);
  std::shared_ptr<PhysDbDriver> driver;
  DBLogOnInfo opened;
  // A missing driver and a failed open both end in endTrialOpen, so the message comes in either
  // case.
  ErrorCode result = DBGetTableFileDriver(table, driver);
  if (!result) result = DBOpenDataFile(driver, path, DBGetTableFileLogOn(table), opened);
  return endTrialOpen(result, opened, table, path);
}

ErrorCode DBCanOpenServerTable(DBConnectionRecord& connection, DBTableRecord& table) {
  // A session may have been lost since its last use. The second log-on tells why, and lets the user change
  // it.
  constexpr int kTries = 2;
  const SQLTableToOpen wanted = {table.GetFullPath(), table.physicalName, table.kind, &table.privateData};
  ErrorCode result = error::serverNotOpened;
  for (int tries = 0; tries < kTries && result == error::serverNotOpened; tries++) {
    std::shared_ptr<DBSession> session;
    if (auto e = DBReadyTableSession(connection, table, session)) return e;
    DBLogOnInfo opened;
    result = DBOpenServerByName(session, wanted, opened);
    if (result != error::serverNotOpened) return endTrialOpen(result, opened, table, wanted.location);
    // Dropped so that DBReadyTableSession logs on again in the next round instead of handing back
    // the lost session.
    DBDropLostSession(session->handle);
  }
  return result;
}

}  // namespace vr
