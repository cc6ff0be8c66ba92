// From what has been opened to the tables of a report: fetching the drivers' descriptions, and making table
// records and links of them. A description without fields, and a dictionary without files, are shown as
// errors when the options allow messages, and answer error::fileIntegrityError.
#pragma once
#include "database/access/connection_record.h"
#include "database/access/open_database.h"

namespace vr {

// A file that the dictionary names without a folder lies beside it. One that it does not name is in it.
std::string DBPathOfDictionaryFile(const std::string& dictionaryPath, const DictionaryFile&);

// What a driver says of one table.
struct DBOpenedTableInfo {
  TableDescription table;
  TableIndexes indexes;
  // Only a server tells the parameters and the comment.
  std::optional<DBParamList> parameters;
  SQLTableComment comment;
};

// ---- Descriptions. What is of another kind than the call is for answers error::notSupported.

ErrorCode DBFetchDictionaryInfo(const DBLogOnInfo& dictionary, std::vector<DictionaryFile>&);
// The same, but a driver that can give names alone leaves out the rest. So no file needs to be there.
ErrorCode DBFetchDictionaryNames(const DBLogOnInfo& dictionary, std::vector<DictionaryFile>&);
// `given` is what the caller already knows of the table.
ErrorCode DBFetchDataFileInfo(const DBLogOnInfo& dataFile, DBOpenedTableInfo&,
                              const TableDescription* given = nullptr);
// Opens a data file only to describe it. A failure to open it is shown when the options allow messages.
ErrorCode DBOpenTableByLocation(const std::shared_ptr<PhysDbDriver>&, const std::string& path,
                                const FileLogOn&, DBOpenedTableInfo&,
                                const TableDescription* given = nullptr);

struct DBServerTableOptions {
  bool mayPrompt = true;  // A stored procedure gets its remembered values, and the user is asked for others.
  const DBParamList* callerValues = nullptr;
  const TableDescription* given = nullptr;
};
// Describes an opened table or stored procedure of a server.
ErrorCode DBOpenServerTable(DBConnectionRecord&, const DBLogOnInfo& serverTable, DBOpenedTableInfo&,
                            const DBServerTableOptions& = {});
// Describes a data file or a server table, whichever it is.
ErrorCode DBFetchOpenedInfo(DBConnectionRecord&, const DBLogOnInfo&, DBOpenedTableInfo&);

// Whether the driver behind the user's data source of this name asks for parameter values itself.
bool DBHasOwnODBCPrompt(std::string_view dataSource);

// ---- Records

// The driver's name for the table, or else the given one as it is, or else that of the file. In the first and
// the last, "_" stands for what a formula could not say: ".", "}", control characters, and "@", "?", "#" or
// "%" at the beginning.
std::string DBProposeTableName(std::string_view driversName, std::string_view givenName,
                               std::string_view path);
// The whole record for an opened data file or server table, under the name that is proposed for it.
DBTableRecord DBTableRecordFrom(const DBLogOnInfo&, const DBOpenedTableInfo&);

// Adds the table that has been opened, or one for each file of a dictionary or entry of a directory, under
// names that DBChooseTableName makes. A file that fails is passed over unless the failure would repeat
// itself. When no table has been added, the answer is the failure or else error::dictionaryIntegrityError.
// The new tables are the last of the report's. Of a dictionary only the table of the given name is added, if
// there is one: as the dictionary calls it, or as DBProposeTableName does. When it has none, the answer is
// error::databaseFileNotFound. Also: DBDefOpenDirectoryEntries.
ErrorCode DBAddChosenTables(DBConnectionRecord&, const DBLogOnInfo&, std::string_view tableName = {});
// Adds the links that a directory knows from or to the tables that have just been added, of which the first
// has the given place; the user may have changed the links of the others. A link on a field that its table
// lacks ends the links of that entry, and the answer is error::notSupported.
ErrorCode DBAddDirectoryLinks(DBConnectionRecord&, const DBLogOnInfo& directory, size_t firstNewTable);

// Gives a table without a location the file, fields and indexes that its dictionary has for it. Without a
// dictionary it answers error::notSupported, and with one that does not open error::databaseFileNotFound.
ErrorCode DBLocateTableIfNeeded(DBConnectionRecord&, DBTableRecord&);
// The same; error::databaseFileNotFound when the report has no table of that name.
ErrorCode DBLocateTableByName(DBConnectionRecord&, std::string_view name);
// Where a file table's file is found now: as DBResolveTablePath says, or else where its dictionary has it.
std::string DBFindTableFile(const DBConnectionRecord&, const DBTableRecord&);

}  // namespace vr
