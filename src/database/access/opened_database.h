// A report's database at run time: its tables and links, its options, what the next read is to deliver, and
// the read itself. One thread at a time works on it.
//
//   DBOpenedDatabase database;                      // add tables and links to database.Connection()
//   DBDefFindField(database, "orders", "total", handle);  // read/field_services.h
//   database.fields.AddUse(handle);
//   DBDefPrepareRead(database);                     // read/read.h
//   DBDefReadNextRecord(database, record, got);
//   DBDefEndRead(database);
#pragma once
#include <memory>
#include <string>
#include <vector>

#include "database/access/connection_record.h"
#include "database/access/read/field_chain.h"
#include "database/access/report_options.h"
#include "report/selection/push_down.h"

namespace vr {

class DBOutline;
class DictCatalog;
class DictDocument;
struct DBRead;

struct DBSortField {
  DBFieldHandle field = kNoFieldHandle;
  bool descending = false;
};

// The order in which the report would like the records of its data files.
struct DBSortOrder {
  std::vector<DBSortField> fields;
  bool complete = true;        // Otherwise the report sorts by more than these fields.
  bool sortedByIndex = false;  // The read delivers this order, through an index of the driving table.
};

// What has become of the request that DBDefDescribeRead was given last.
struct DBPushDown {
  // Tables that take part in the read, though perhaps none of their fields does.
  std::vector<std::string> expressionTables;
  bool wholeSelection = true;           // A record that meets what was handed over is selected.
  bool wholeOrder = true;               // Every sort field was handed over.
  bool groupsRefused = false;           // Groups were asked for, and details will come.
  std::optional<SQLOmissions> omitted;  // The driver's word on it, once it has been asked.
};

// Numbers of the stored definition that nobody here uses. They are written again as they were read.
struct DBStoredSettings {
  uint16_t first = 0, second = 0;
  uint8_t third = 0;
  bool operator==(const DBStoredSettings&) const = default;
};

// A field of a dictionary or a query, as the stored definition remembers it.
struct DBInfoFieldRef {
  std::string fullName;  // "table.field"
  uint32_t tableId = 0, fieldId = 0;
  FieldType type = FieldType::String;
  uint16_t length = 0;
  std::array<uint16_t, 2> words{};  // They are only stored.
  std::string description;
  bool operator==(const DBInfoFieldRef&) const = default;
};

class DBOpenedDatabase {
 public:
  DBOpenedDatabase();
  // Works on the tables and links of another one, with fields and a read of its own.
  explicit DBOpenedDatabase(std::shared_ptr<DBConnectionRecord>);
  ~DBOpenedDatabase();  // Ends a read that is still going on.
  DBOpenedDatabase(const DBOpenedDatabase&) = delete;

  // Tables are removed through DBDefRemoveTable, and neither they nor the links change during a read.
  DBConnectionRecord& Connection() const { return *connection_; }
  const std::shared_ptr<DBConnectionRecord>& SharedConnection() const { return connection_; }

  DBReportOptions options;
  bool driverChangePending = false, driverChanged = false;  // See driver_change.h.
  DBChangeListener* listener = nullptr;                     // It hears of fields that change or go.
  DBStoredSettings storedSettings;
  DBChangeKind& changeKind;  // The kind in the connection record.

  // The file, server or dictionary from which the tables were chosen. The second text is a dictionary's place
  // relative to the report, or the name of a catalog's entry.
  std::string location, secondaryLocation;
  std::string GetAbsoluteLocation() const;  // A relative location counts from the report's folder.

  // ---- What the next read delivers

  DBFieldChain fields;
  bool readsAllFields = false;            // of every table that takes part
  std::vector<ColumnRanges> rangeFields;  // See DBDefSetRangeFields.
  DBSortOrder sortOrder;                  // See DBDefSetTableOrder.
  // What is asked of the query that drives the read. The read adds the session, the tables and the links, and
  // those of `rangeFields` when there are no ranges here. Plain wanted fields are read like used ones;
  // summaries and SQL expressions get places behind the tables' fields.
  SQLQueryArguments serverRequest;
  DBPushDown pushDown;
  SQLQueryProgress* queryProgress = nullptr;  // Lets the user stop a query that takes long.
  std::optional<uint32_t> quickQueryTick;     // When the last query ended, if it was a quick one.
  bool localProcessing = false;               // Some read could not be left to one server. Nothing heeds it.

  std::unique_ptr<DBRead> read;  // It is there from DBDefPrepareRead to DBDefEndRead.

  // ---- Reading a cube

  std::shared_ptr<DBOutline> outline;  // what olap/outline knows of the members
  const void* reader = nullptr;        // for whom the next read is, as formulas name him; null for anybody

  // ---- Reading through a dictionary or a query

  DictDocument* document = nullptr;      // It is not owned. See SetDocument.
  std::shared_ptr<DictCatalog> catalog;  // It keeps the document alive that was attached from a file.
  bool HasDocument() const { return document != nullptr; }
  uint32_t documentId = 0;         // by which a stored report finds it again in its file
  std::string dictionaryOpenText;  // What the dictionary's file had to be opened with, if anything.
  // Descriptions of fields that stand in for a dictionary that could not be opened. While there are any,
  // nothing can be read.
  std::vector<DBInfoFieldRef> infoFieldRefs;

  // With this as its `modeValue`, a query with parameters is not run only to learn its columns. Only tests
  // set it.
  static constexpr uint32_t kModeWithoutParameters = 2;
  uint32_t modeValue = 0;
  std::string temporaryFile;  // It holds an embedded query, and is deleted with the database.

  // Attaches the document, or with null none, and takes its id. Timestamps are read as dates from now on, and
  // unlinked tables make no cross product. During a read it answers error::databaseAlreadyRead.
  ErrorCode SetDocument(DictDocument*);
  // Tells the user once, and the listener of each field, that the document lacks it.
  ErrorCode CheckDocumentFields();
  // Lets each handle stand for the document's own field, and tells the listener what has become of it. During
  // a read it answers error::databaseAlreadyRead.
  ErrorCode RemapDocumentFields();

 private:
  const std::shared_ptr<DBConnectionRecord> connection_;
};

// ---- Tables and links

// Whether some table lies on a server.
bool DBDefHasServerTable(const DBOpenedDatabase&);
// The number of parameters of the last table that is a stored procedure; nothing when there is none. Callers
// only ask whether there is one.
std::optional<size_t> DBDefAnyTableHasParams(const DBOpenedDatabase&);
// Asks for the parameter values of every stored procedure. The last answer for a name counts for all that
// have the parameter. After a failure or a cancel, none has changed.
ErrorCode DBDefPromptTableParams(DBOpenedDatabase&);
// Whether the table's driver, of either kind, can execute a query.
bool DBDefIsSqlCompatible(const DBTableRecord&);

// Removes the table with its links and the handles of its fields. Answers error::databaseFileNotFound when
// there is none of that name, and error::databaseAlreadyRead during a read.
ErrorCode DBDefRemoveTable(DBOpenedDatabase&, std::string_view name);
// Removes the first link from one table to the other, if there is one.
void DBDefRemoveLinkBetween(DBOpenedDatabase&, const DBTableRecord& from, const DBTableRecord& to);
void DBDefClearLinks(DBOpenedDatabase&);

class DBTableLink;
// Appends the working form of every link.
ErrorCode DBDefBuildTableLinks(DBOpenedDatabase&, std::vector<std::unique_ptr<DBTableLink>>&);

}  // namespace vr
