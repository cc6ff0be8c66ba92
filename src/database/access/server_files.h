// A server may be a file: our SQL drivers take a server name that is no data source for the path of a SQLite
// database, and a connect text may give that path as its "Database"; the server of a cube is its definition.
// Such a file is sought as a table's data file is, so that it can move with its report.
#pragma once
#include <functional>
#include <span>

#include "database/access/connection_record.h"

namespace vr {

// Call it when a report's file has been read. The search beside the report would take files of one name for
// each other. Where they have moved together with it from several folders, as those of two years, each table
// gets the path of its own. For a subreport, `around` has the tables of the main report and then those of its
// other subreports.
void DBFollowMovedFiles(DBConnectionRecord&, std::span<DBConnectionRecord* const> around);
// The files that the tables read now.
std::vector<std::string> DBFoundFiles(DBConnectionRecord&);
// Gives the log-on or the connect text of each such table the path under which its file is found from the
// report's folder, and notes in `storedServerPaths` what the report calls it. A table that has got another
// file loses its session.
// A file that is no longer found from that folder, as after "Save As", keeps its whole path.
void DBLocateServerFiles(DBConnectionRecord&);
// The same, but only when the file of that table is no longer where it was found last.
void DBLocateMovedServerFile(DBConnectionRecord&, const DBTableRecord&);
// A call that undoes what the first one does from now on. The tables must live until then.
std::function<void()> DBWayBackToServerFiles(DBConnectionRecord&);
bool DBLiesInSqliteFile(const DBTableRecord&);
// Call it before an open report's table is led to another file. The first call notes what the report calls
// its tables' files, whether or not they are there.
void DBRememberOwnFiles(DBConnectionRecord&);
// Call it when the table has been led there. While that file is missing, neither one of its name beside the
// report nor the one in the table's dictionary takes its place, unless the report itself calls its file so.
void DBNoteGivenFile(const DBConnectionRecord&, DBTableRecord&);
bool DBReadsOnlyGivenFile(const DBTableRecord&);
// The only place where such a file is sought.
std::string DBPlaceOfGivenFile(const std::string& path, std::string_view reportFolder);
// Whether such a log-on leads to a SQLite file that is there.
bool DBNamesSqliteFile(std::string_view driverName, const std::string& serverName,
                       std::string_view connectText);
// A table's connect buffer as it is stored: with the path by which the report calls the file.
DBGlobalBuffer DBWithStoredServerPath(const DBConnectionRecord&, const DBGlobalBuffer&);

// The file that a server name without a connect text leads to from that folder; otherwise the name itself.
std::string DBFindServerFile(std::string_view driverName, const std::string& serverName,
                             std::string_view folder);

// The path by which a log-on names a SQLite file; empty when it names none. Its connect text wins over its
// server name.
std::string DBNamedServerFile(std::string_view driverName, const std::string& serverName,
                              std::string_view connectText);

}  // namespace vr
