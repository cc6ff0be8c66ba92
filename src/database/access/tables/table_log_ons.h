// Through which driver, and as whom, each table of an opened database is read. Tables are named as in
// table_places.h. Texts are taken without the blanks around them; a password is taken as it is.
#pragma once
#include "database/access/opened_database.h"

namespace vr {

struct DBTableDriverNames {
  std::string driver;
  std::string database;  // For a file it is the driver's name for its kind, and otherwise the server's type.
  bool onServer = false;
};
// A file's driver that is not installed answers error::physicalDatabaseNotFound. Also:
// DBDefGetTableDriverAndServer.
ErrorCode DBDefGetTableDriverNames(const DBOpenedDatabase&, size_t table, DBTableDriverNames&);

// The log-on is empty for a table without one. Its database is that from which the table is read, also where
// a connect text names it. Also: DBDefGetTableLogOnInfo.
ErrorCode DBDefTableLogOnInfo(const DBOpenedDatabase&, size_t table, DBServerLogOn&);

struct DBLogOnChange {
  bool propagate = false;  // The change also goes to the tables with the same driver, server and database.
  bool reuse = false;      // The table takes the open session that the texts describe, if there is one.
};
// Takes the texts that are not empty, and the password. Without a server type, the driver is asked for it. A
// table whose log-on changes loses its session, and what its connect text said to the contrary. A plain file
// takes only a password: any other text answers error::databaseFileNotFound. It stops at the first failure.
// Also: DBDefSetTableLogOnInfo, DBDefApplyTableLogOn.
ErrorCode DBDefSetTableLogOnAll(DBOpenedDatabase&, size_t table, DBServerLogOn, DBLogOnChange = {});

enum class DBWhichTables { OnlyThis, All };
// Gives a server table a server type, unless that is empty, and a kind. A file table answers
// error::notImplemented. Also: DBDefSetTableLogOnValues.
ErrorCode DBDefApplyTableLogOnValues(DBOpenedDatabase&, size_t table, std::string serverType,
                                     std::optional<TableKind>, DBWhichTables);

// The session that opens the table's database file. Also: DBDefGetTableLocation.
ErrorCode DBDefTableLocation(const DBOpenedDatabase&, size_t table, DBFileSession&);
// An empty user leaves the present one. All tables are here those that have this table's user. A document's
// table takes only the password. Also: DBDefSetTableLocationTexts.
ErrorCode DBDefSetTableLocationAll(DBOpenedDatabase&, size_t table, DBFileSession, DBWhichTables);

// Logs on if need be, and tries whether the table opens. With All, the tables on the same server take a new
// session too. A failed log-on answers error::serverNotOpened. Also: DBDefLogOnTableNow.
ErrorCode DBDefLogOnTableServer(DBOpenedDatabase&, size_t table, DBWhichTables = DBWhichTables::OnlyThis);

}  // namespace vr
