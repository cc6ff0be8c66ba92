// Moving the tables of a report to other files. Paths are compared as sameStoredPath does.
#pragma once
#include <set>

#include "database/access/connection_record.h"
#include "database/access/file_location.h"

namespace vr {

class CWnd;

enum class DBPropagate { No, ToTablesWithSameFile };

// Asks the user for a file in place of the one at `path`. It answers as DatabaseDialogs do.
ErrorCode DBAskForOtherFile(CWnd* owner, std::string& path);

// ---- The table's own file

// Tells the user that the table's file is not at `path`, where the database options allow messages, and asks
// for it. The other tables whose files are missing beside it go to the new folder too, if theirs are there.
// False: the user has no other file.
bool DBAskForMissingFile(const DBConnectionRecord&, DBTableRecord&, const std::string& path);
// Gives the table a new folder and file name. Those that had the same path can take the new file name too.
void DBSetTableLocation(DBConnectionRecord&, DBTableRecord&, const DBFileLocation&, DBPropagate);
// Call it before the report goes on in another folder. Files that have gone from their stored places, and
// were found beside the report, are stored as they were found: there they would be missing, or others.
// In a report's own file a relative path means a file beside it wherever that is, and stays if one is there.
// A report that becomes part of another one goes on with the file that it has, and so does one whose new
// folder is not known, which is empty then. Files whose names are among `sharedNames`, in capitals, are
// stored as they were found in any case: after another move, only places of one time tell files of one name
// apart.
enum class DBRelativePaths { Stay, BecomeWhole };
void DBKeepFoundFiles(DBConnectionRecord&, const std::string& newFolder, DBRelativePaths,
                      const std::set<std::string>& sharedNames = {});
// Gives a table the path and the location record of another.
void DBCopyTableLocation(const DBTableRecord& from, DBTableRecord& to);
// Whether this is where the table's file is found.
bool DBSamePath(const DBConnectionRecord&, const DBTableRecord&, std::string_view path);
// The tables with a folder whose file name is this table's in any letter case.
size_t DBCountTablesWithFileName(const DBConnectionRecord&, const DBTableRecord&);

// The folder and file name of each table, in their order.
std::vector<DBFileLocation> DBCollectLocations(const DBConnectionRecord&);
// Gives each table the location at its position, unless that has no folder.
void DBSetLocations(DBConnectionRecord&, std::span<const DBFileLocation>);
// Marks the tables that lie in the folder of one of the locations for relocation. The mark is stored with
// them, and nothing heeds it. Only tests call this.
void DBMarkTablesAtLocations(DBConnectionRecord&, std::span<const DBFileLocation>);

// ---- The database file that holds it

// The file's path; one without a folder lies in `defaultFolder`. Empty for a table without a database file.
std::string DBGetDatabaseFilePath(const DBTableRecord&, std::string_view defaultFolder);
// The tables with this table's database file, itself included; 0 when it has none.
size_t DBCountTablesWithDatabaseFile(const DBConnectionRecord&, const DBTableRecord&);
// Every table with the old database file gets the new one. Also: DBSetDatabaseFile.
void DBReplaceSecondLocation(DBConnectionRecord&, std::string oldPath, std::string_view newPath);
// Gives a table that has a database file a new one, and the table name and connect text that are not empty.
// The change is propagated only when both of these are empty.
void DBSetTableDatabaseFile(DBConnectionRecord&, DBTableRecord&, const DBDatabaseFile&,
                            std::string_view connectText, DBPropagate);
// Gives every table with this database file the two texts.
void DBSetDatabaseTexts(DBConnectionRecord&, std::string_view path, std::string_view connectText,
                        std::string_view secondLocation);
// Whether a table's database file has the folder or the file name of one of the locations.
bool DBSecondLocationMatches(const DBConnectionRecord&, std::span<const DBFileLocation>);
// Asks the user for the table's database file, and whether the tables that share it are to follow. Cancelling
// answers error::userCancelled. A table without one answers error::notSupported.
ErrorCode DBChooseDatabaseFile(CWnd* owner, DBConnectionRecord&, DBTableRecord&);

// Stores the record; with a database file, DBRebuildDatabaseLogOn follows and gives the answer.
ErrorCode DBSetTableLocationRecord(DBTableRecord&, DBLocationRecord);
// Has the file driver read the table's log-on from its connect text, and write the text anew. A password goes
// into the log-on and stays out of the text, which is stored with the report.
ErrorCode DBRebuildDatabaseLogOn(DBTableRecord&);

// ---- The dictionary that describes it

// Every table with the old dictionary file gets the new one.
void DBReplaceFileLocation(DBConnectionRecord&, std::string oldPath, std::string_view newPath);
// The same where the old path is spelt exactly so. Also: DBRetargetFileLocations.
void DBReplaceFileLocationExact(DBConnectionRecord&, std::string oldPath, std::string_view newPath);
// Whether a table's dictionary file has the folder or the file name of one of the locations.
bool DBFileLocationMatches(const DBConnectionRecord&, std::span<const DBFileLocation>);
// Asks the user for the table's dictionary file, and answers as DBChooseDatabaseFile does. Nothing here calls
// it.
ErrorCode DBChooseTableFile(CWnd* owner, DBConnectionRecord&, DBTableRecord&, DBPropagate);

}  // namespace vr
