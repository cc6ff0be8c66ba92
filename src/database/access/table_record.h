// A table of a report: where it lies, which driver reads it, and what the driver said of its fields and
// indexes when it was added or last verified. Fields and indexes are named by their positions.
#pragma once
#include <memory>
#include <optional>
#include <span>
#include <string>
#include <vector>

#include "database/access/name_positions.h"
#include "database/access/registry/server_log_on.h"
#include "database/access/registry/session_handle.h"
#include "database/drivers/description_api.h"
#include "database/drivers/sql_driver.h"
#include "database/drivers/sql_params.h"

namespace vr {

// In a table record, the members `inRecord` and `inKeys` of all fields are false: each read sets them in a
// copy of its own. A field's description and its second name are the same text, because a report stores only
// one.
using DBFieldRecord = FieldDescription;
using DBIndexRecord = IndexDescription;

// A file that holds several tables, and is opened through a directory driver.
struct DBDatabaseFile {
  std::string path;
  std::string tableName;  // the table's name in that file
  bool operator==(const DBDatabaseFile&) const = default;
};

// What a table's driver needs besides the path.
struct DBLocationRecord {
  std::optional<DBDatabaseFile> databaseFile;
  std::string connectText;     // A file driver reads its log-on from it.
  std::string secondLocation;  // DBSetDatabaseTexts sets it, and nobody reads it.
};

// Who opens a database file that has users of its own. It is never stored in a report.
struct DBFileSession {
  std::string user, password;
  bool operator==(const DBFileSession&) const = default;
};

struct DBTableRecord : DBLocationRecord {
  std::string name;          // the alias, which no other table of the report has
  std::string physicalName;  // the driver's name for it; also names its remembered parameter values
  std::string description;

  // A file's folder, with its last separator, and its name. A file without a folder lies beside the report.
  // A server table has its whole location in `location`.
  std::string location, fileName;
  std::optional<std::string> dictionaryFile;  // the further file location: the dictionary that describes it
  std::string givenFile;                      // see DBNoteGivenFile; never stored

  // The logical name of the file driver, or of the server driver. The driver need not be installed.
  std::string driverName;
  bool isServerTable = false;
  std::optional<DBServerLogOn> logOn;
  DBSessionSlot session;
  std::shared_ptr<DBGlobalBuffer> connectBuffer;  // shared with its session and that session's other tables
  DBTablePrivateData privateData;
  std::shared_ptr<void> recordSet;  // It keeps the host's object alive whose address the private data are.
  DBFileSession fileSession;

  TableKind kind = TableKind::Recurring;
  uint16_t subType = 0;  // The driver gives it; it is only stored and compared.
  std::vector<DBFieldRecord> fields;
  std::optional<DBParamList> parameters;  // only of a stored procedure
  std::vector<DBIndexRecord> indexes;
  uint16_t generatedIndexCount = 0;  // So many of the last indexes were made by the engine.

  bool markedForRelocation = false;  // only stored; see DBMarkTablesAtLocations
  // Makes `keyAreaLength` and `keyFieldCount` 0xFFFF in the description that a driver gets. Nobody sets it.
  bool creationFlag = false;
  bool driverFlag = false;  // The flag that the driver gave with the description. Nobody reads it.

  mutable NamePositions fieldPositions;  // what DBFindField has learnt of the fields' positions

  // The stored location as one text. DBResolveTablePath says where a file is found now.
  std::string GetFullPath() const { return location + fileName; }
  // Stores a location: whole for a server table, and otherwise split into folder and file name.
  void SetFullPath(std::string_view);
  // The indexes that the driver described.
  std::span<const DBIndexRecord> OwnIndexes() const {
    return std::span(indexes).first(indexes.size() - std::min<size_t>(generatedIndexCount, indexes.size()));
  }
};

// The fields, indexes and kind of a record for what a driver described. It has no name and no location yet.
DBTableRecord DBTableRecordFrom(const TableDescription&, const TableIndexes&);
void DBTableAppendFields(DBTableRecord&, const TableDescription&);

// Whether two names are the same. Loosely, letter case and blanks at both ends do not count.
enum class DBNameMatch { Exact, IgnoringCase, Loose };
bool DBCompareNames(std::string_view a, std::string_view b, DBNameMatch);

// The position of the field with exactly this name, or else of the first that has it loosely.
std::optional<uint16_t> DBFindField(const DBTableRecord&, std::string_view name);
// Where the field stands in the table's new form. Its letter case may have changed, unless that told it from
// another field.
std::optional<uint16_t> DBFindFieldAgain(const DBTableRecord& before, std::string_view name,
                                         const DBTableRecord& now);
// "table.field"
std::string DBQualifiedFieldName(const DBTableRecord&, uint16_t field);
// The position of a text in the field's first value list.
std::optional<uint16_t> DBFindFieldValue(const DBFieldRecord&, std::string_view text, DBNameMatch);

// Whether both are read through one server driver, from the same server and database.
bool DBTablesOnSameServer(const DBTableRecord&, const DBTableRecord&);
// Whether one query can read both. Tables on the same server that name two users are read singly, unless
// somebody has logged on for both of them.
bool DBTablesShareQuery(const DBTableRecord&, const DBTableRecord&);

// ---- Indexes

// Answers error::dictionaryIntegrityError when the table has no index of that number.
ErrorCode DBTableGetIndex(const DBTableRecord&, uint16_t number, const DBIndexRecord*& index);
bool DBIndexHasField(const DBIndexRecord&, uint16_t field);
bool DBTableIndexesUseField(const DBTableRecord&, uint16_t field);
// Changes that field's number in the keys of all indexes.
void DBTableRenumberField(DBTableRecord&, uint16_t oldNumber, uint16_t newNumber);
// The sum of the lengths of the key fields; for an index without key fields, that of its expression.
uint32_t DBIndexKeyLength(const DBTableRecord&, const DBIndexRecord&);
// The names of the key fields with the separator between them; for an index without any, its expression.
std::string DBIndexKeyText(const DBTableRecord&, const DBIndexRecord&, std::string_view separator);
// The names of an index's keys, as a list for people.
std::string DBIndexKeyNamesText(const DBTableRecord&, const DBIndexRecord&);

bool DBTableIsGeneratedIndex(const DBTableRecord&, uint16_t number);
// Removes a generated index. Any other number answers error::notSupported.
ErrorCode DBTableRemoveIndex(DBTableRecord&, uint16_t number);
// Whether each generated index has its file beside the table's.
bool DBGeneratedIndexFilesExist(const DBTableRecord&, std::string_view reportFolder);
// Whether both have the same indexes, apart from the generated ones.
bool DBSameIndexes(const DBTableRecord&, const DBTableRecord&);
// Gives `to` copies of the generated indexes of `from`, in place of its own generated ones. Key fields are
// found again by name, and an index whose field is gone is left out.
void DBMergeGeneratedIndexes(const DBTableRecord& from, DBTableRecord& to);

}  // namespace vr
