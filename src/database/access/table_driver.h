// The way from a table record to its driver, its file and its session.
#pragma once
#include <memory>

#include "database/access/connection_record.h"
#include "database/access/registry/session.h"
#include "database/drivers/file_driver.h"

namespace vr {

// Loads the table's driver, without logging on. A driver that is not installed or cannot be used answers
// error::physicalDatabaseNotFound, with the reason as its cause.
ErrorCode DBGetTableFileDriver(const DBTableRecord&, std::shared_ptr<PhysDbDriver>&);
ErrorCode DBGetTableServerDriver(const DBTableRecord&, std::shared_ptr<PhysSQLDriver>&);

// Whether the table's driver knows all of a table's indexes.
ErrorCode DBTableCanFetchIndexInfo(const DBTableRecord&, bool& can);
// Whether it is a file table whose driver can execute a query.
bool DBTableIsSQLCompatible(const DBTableRecord&);

// When a question to a server table's driver logs on first.
enum class DBOpenServer { Never, IfDriverAsks, Always };
// Asks the driver of a server table what it can do. With Always, a failed log-on answers
// error::serverNotOpened; otherwise the driver is then asked without a session.
ErrorCode DBGetServerCapability(DBConnectionRecord&, DBTableRecord&, SQLCapability, SQLAnswer&, DBOpenServer);
// Whether the table's driver delivers records in a requested order. A server is logged on to when its driver
// needs that to answer. Any failure answers false.
bool DBSessionCanReadSortedOrder(DBConnectionRecord&, DBTableRecord&);

// Where the table's file is found now (see findStoredFile); for a server table, its location as it stands.
std::string DBResolveTablePath(const DBTableRecord&, std::string_view reportFolder);
// What a file driver's open entries are to get as the table's log-on. Also: DBGetTableOpenTexts.
FileLogOn DBGetTableFileLogOn(const DBTableRecord&);

// ---- Sessions

struct DBTableSessionOptions {
  bool strict = false;  // Only a session of the same database and user is shared.
  // The tables that had the same driver, server and database take the texts too, unless they have a password.
  bool propagate = false;
};
// Gives a server table a session of the calling thread, logging on when none can be shared, and takes that
// session's texts and connect buffer into the record. The driver may prompt unless a read is being prepared.
// Fails as DBRegistryLogOnSession does. A file table needs nothing. Also: DBOpenTableSessionEx.
ErrorCode DBOpenTableSession(DBConnectionRecord&, DBTableRecord&, DBTableSessionOptions = {},
                             bool* looselyMatched = nullptr);
// The session that a server table has on the calling thread; without one, DBOpenTableSession opens it first.
// A file table answers error::notSupported.
ErrorCode DBReadyTableSession(DBConnectionRecord&, DBTableRecord&, std::shared_ptr<DBSession>&);

// Whether the session runs through the table's driver; false for no session. Only tests call it.
ErrorCode DBSessionUsesTableDriver(DBSessionHandle, const DBTableRecord&, bool& uses);

// For a table that moves to another database, which may write the name in other letter case. The driver tells
// it when the table is next described. A procedure keeps it: its remembered values go by it.
void DBForgetOldName(DBTableRecord&);

enum class DBLocationChange {
  Whole,
  KeepTableName,  // What follows the last "." stays as it was.
};
// Gives a server table a new location. When the session is not its own, it also takes the kind and the
// session with its driver, texts and connect buffer. A session that is not open answers error::notSupported,
// and nothing changes.
ErrorCode DBMoveTableToSession(DBTableRecord&, std::string_view location, TableKind, DBSessionHandle,
                               DBLocationChange = DBLocationChange::Whole);

// ---- Trying a table. These open it and close it again. A table that its driver does not recognise answers
// error::databaseFileNotFound. A failure is shown when the options allow messages.

ErrorCode DBCanOpenFileTable(const DBConnectionRecord&, const DBTableRecord&);
ErrorCode DBCanOpenServerTable(DBConnectionRecord&, DBTableRecord&);

}  // namespace vr
