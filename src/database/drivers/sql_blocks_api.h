// The blocks that an SQL driver library and the engine hand each other. sql_api.h has the entries that take
// them.
#pragma once
#include <cstdint>

#include "database/drivers/driver_api.h"

namespace vr {

// A logged-on connection, and an open table, view or stored procedure. Only the library knows what they are.
using SQLSession = DriverHandle;
using SQLDataFile = DriverHandle;

// ---- Logging on

inline constexpr size_t kSQLLogOnTextSize = 255;

// What the user's options say about an open or a query (framework/options/database_options.h). The last two
// rows are for cubes.
struct SQLOpenOptions {
  uint16_t convertDateTime = 0;  // 0 makes dates of timestamps, 1 makes texts, 2 keeps them.
  uint16_t reserved = 0;
  uint16_t recordsThreshold = 0;  // The library may warn of more records.
  uint16_t indentGenOffset = 0, olapDecimals = 2, suppressMissing = 0, suppressZero = 0;
  uint16_t olapGenerationCount = 0, storeOutline = 0, useRegularAPI = 1;
};

// The library may update the texts when it logs on. The password is never kept here.
struct SQLServerLogOnBlock {
  char serverType[kSQLLogOnTextSize] = {};
  char server[kSQLLogOnTextSize] = {};
  char database[kSQLLogOnTextSize] = {};
  char user[kSQLLogOnTextSize] = {};
  uint16_t driverIndex = 0;               // The place of the driver in the engine's registry.
  DriverFlag serverIsDictionary = 0;      // The server name is the path of a dictionary.
  DriverFlag databaseIsFile = 0;          // The database is the path of a data file.
  SQLOpenOptions* openOptions = nullptr;  // It is set only during a call.
  uint32_t threadId = 0;                  // The thread that made the block.
};

// What libraries below 1.3 receive instead. The engine leaves the server type empty.
struct SQLServerLogOnBlockV1 {
  char serverType[80] = {}, server[80] = {}, database[80] = {}, user[80] = {};
};

// The connect buffer: a connect text, or other data of the library, that the engine keeps for a connection
// and hands back at the next log-on. The library may overwrite the bytes, or point `data` at bytes of its own
// that live as long as the session.
struct SQLLogOnPrivateInfo {
  uint16_t size = sizeof(SQLLogOnPrivateInfo);
  uint32_t kind = 0;
  char* data = nullptr;
  uint32_t dataSize = 0;     // A connect text is followed by two zeros, which count.
  uint32_t compareText = 0;  // With 1, only a log-on with the same bytes may share the session.
  // The engine leaves these as they are, and our drivers read none of them.
  uint16_t useCount = 0, inUse = 0, session = 0, version = 1;
};

struct SQLLogOnOptions {
  uint16_t size = sizeof(SQLLogOnOptions);
  SQLLogOnPrivateInfo* privateInfo = nullptr;
  DriverFlag mayPrompt = 0;
  DriverFlag asyncQuery = 0;  // A query that takes long may answer that it is still executing.
  uint16_t callerValue = 0;   // For the driver alone; the engine leaves it 0.
};

// The connection of a session, as an info library takes it over. Only the two libraries know the words.
struct SQLConnectInfo {
  uintptr_t words[7] = {};
  uint8_t* options = nullptr;  // These are 11 bytes of the caller.
};

// ---- What a server has and can do

// Which tables a list is to hold. The two patterns are those of SQL's LIKE; an empty one takes every name.
// The engine takes `tablesMax` tables at most. The three members before that are for the library alone.
struct SQLFetchOptions {
  DriverFlag includeBaseTable = 1, includeView = 1, includeSystemTable = 0, includeSynonym = 0;
  DriverFlag includeStoredProcedure = 0, includeAlias = 0;
  char tableNameLike[129] = {}, ownerNameLike[129] = {};
  DriverFlag promptRestrictionDialog = 0, countTablesToReturn = 0;
  uint32_t tablesThreshold = 500, tablesMax = 8000;
};

enum class SQLJoinType : uint16_t {
  Equal = 3,
  LeftOuter,
  RightOuter,
  FullOuter,
  Greater,  // The from-field is greater than the to-field.
  Less,
  GreaterOrEqual,
  LessOrEqual,
  NotEqual,
};

struct SQLJoinOption {
  SQLJoinType type = SQLJoinType::Equal;
  char text[255] = {};
};

// Libraries may be asked for numbers that have no name here.
enum class SQLCapability : uint32_t {
  AnswersWithoutLogOn = 0,  // After a no, the engine logs on before it asks for another capability.
  Sorts = 2,
  Ranges = 4,
  Groups = 7,
  Selects = 8,
  NullTests = 9,
  OrConditions = 10,
  Distinct = 12,
  Loaded = 13,
  GroupsOnlyWhenSelecting = 14,
  OfLibrary = 15,  // The library is asked without a log-on block and without a session.
  OrdersTextsLikeReport = 16,
};
enum class SQLAnswer : uint32_t { Yes = 1, No = 2, Unknown = 3 };

struct SQLNamedValue {
  const char* name = nullptr;
  int32_t value = 0;
};

// A function that SQL expressions may call.
struct SQLFunction {
  const char* name = nullptr;
  uint32_t identifier = 0;
  FieldType result = FieldType::Unknown;  // Unknown means the type of its first argument.
  const FieldType* arguments = nullptr;   // Unknown means any type.
  uint16_t argumentCount = 0;
  uint16_t flags = 0;
  const SQLNamedValue* namedValues = nullptr;  // Words that may stand as arguments.
  uint16_t namedValueCount = 0;

  static constexpr uint16_t kWithoutParentheses = 1, kEscaped = 2;  // The second is written {fn name(...)}.
};

struct SQLFunctionInfo {
  struct List {
    const SQLFunction* functions = nullptr;
    uint16_t count = 0;
  };
  List lists[6];  // Conversion, numeric, system, string, date and time, aggregate.
};

// One foreign key between two tables. Our drivers leave `form` and `status` 0.
struct SQLLinkPath {
  uint16_t form = 0;                                    // The engine refuses a number above 24.
  const char *fromTable = nullptr, *toTable = nullptr;  // They are named as in the question.
  const char *const *fromFields = nullptr, *const *toFields = nullptr;
  uint16_t fieldCount = 0;
};

struct SQLLinkPathInfo {
  uint16_t status = 0;  // From 13 on it is an error.
  const SQLLinkPath* paths = nullptr;
  uint16_t pathCount = 0;
};

struct SQLLinkPathOptions {
  uint16_t size = sizeof(SQLLinkPathOptions), flags = 0;
};

// ---- Opening a table

// The bits of SQLOpenRequest::flags beside those of open_option.
inline constexpr uint32_t kSQLOpenThreadSafeMode = 0x100;
inline constexpr uint32_t kSQLOpenIgnoreCase = 0x400;
inline constexpr uint32_t kSQLOpenKeepNulls = 0x800;

struct SQLOpenRequest {
  uint16_t size = sizeof(SQLOpenRequest);
  uint32_t reserved = 0;
  uint32_t flags = 0;
};

struct SQLOpenTableDesc {
  uint16_t size = sizeof(SQLOpenTableDesc);
  const char* location = nullptr;  // "schema.table", perhaps behind further qualifiers
  TableKind kind = TableKind::Recurring;
  const char* name = nullptr;  // The table's own name as it was stored; it may be empty.
  uint32_t reserved = 0;
};

// Data of the library that the engine keeps with a table and hands back at the next open. A library that
// points `data` at a block of its own gets that back through SQLFreeTablePrivateInfo.
struct SQLTablePrivateInfo {
  uint16_t size = sizeof(SQLTablePrivateInfo);
  uint16_t dataSize = 0;
  uint32_t kind = 0;
  void* data = nullptr;
};
// The kind of such data that is the text of a command, with a zero behind it.
inline constexpr uint32_t kSQLCommandTextData = 4;
// Begins such a text where it stands for the table's location, which never begins so.
inline constexpr char kSQLCommandMark = '\n';

// What a library knows about a table beyond its description.
struct SQLExtendedInfo {
  enum Form : uint16_t { Text = 6, TextAndFlag = 8 } form = Text;
  const char* text = nullptr;  // The comment on the table.
  DriverFlag flag = 0;         // The library's own.
};
inline constexpr uint32_t kSQLExtendedInfoKind = 2;  // What the engine asks for.

// ---- The parameters of stored procedures

// Beside each type stands the form of its values.
enum class SQLDataType : int16_t {
  Bit = -7,          // uint8_t
  TinyInt = -6,      // int8_t
  BigInt = -5,       // a text
  LongVarChar = -1,  // a text
  Unknown = 0,
  Char,       // a text
  Numeric,    // a text
  Decimal,    // a text
  Integer,    // int32_t
  SmallInt,   // int16_t
  Float,      // double
  Real,       // float
  Double,     // double
  Date,       // SQLDate
  Time,       // SQLTime
  Timestamp,  // SQLTimestamp
  VarChar,    // a text
};

struct SQLDate {
  int16_t year = 0;
  uint16_t month = 0, day = 0;
};
struct SQLTime {
  uint16_t hour = 0, minute = 0, second = 0;
};
struct SQLTimestamp {
  SQLDate date;
  SQLTime time;
  uint32_t fraction = 0;  // It counts milliseconds.
};

inline constexpr char kSQLNullValueText[] = "VRWNull";

// The record of description levels 1 and 2. A null value is kSQLNullValueText with its terminator.
struct SQLParamRecord {
  uint16_t error = 0;
  SQLDataType type = SQLDataType::Unknown;
  const void* value = nullptr;
  const char* name = nullptr;
  uint32_t columnSize = 0;
  uint16_t decimalDigits = 0;
  uint32_t valueLength = 0, reserved = 0;
};

// The record of level 3.
struct SQLParamRecordA {
  uint16_t size = sizeof(SQLParamRecordA);
  uint32_t error = 0;
  SQLDataType type = SQLDataType::Unknown;
  const void* value = nullptr;  // It is null unless the parameter has exactly one value.
  const char* name = nullptr;
  uint32_t columnSize = 0;
  uint16_t decimalDigits = 0;
  uint32_t valueLength = 0, reserved = 0;
  uint16_t valueKind = uint16_t(FieldType::Unknown);
  uint32_t nullAllowed = 0, isNull = 0;
};

// One value, or a range when it has an end.
struct SQLParamValue {
  uint16_t length = 0;
  const void* value = nullptr;
  uint16_t endLength = 0;
  const void* end = nullptr;
};

// The record of level 4. A parameter without values is null.
struct SQLParamRecordB {
  uint16_t size = sizeof(SQLParamRecordB);
  uint16_t error = 0;
  uint16_t flags[8] = {0, 1, 0, 0, 0, 1, 0, 0};  // The driver's own.
  DriverFlag nullAllowed = 0;
  SQLDataType type = SQLDataType::Unknown;
  const SQLParamValue* values = nullptr;
  uint16_t valueCount = 0;
  const char* name = nullptr;
  uint32_t columnSize = 0;
  uint16_t decimalDigits = 0;
};

template <class Record>
struct SQLSizedParamList {
  uint16_t size = sizeof(SQLSizedParamList);
  uint32_t error = 0;
  const Record* records = nullptr;
  uint16_t count = 0;
};
using SQLParamList = SQLSizedParamList<SQLParamRecord>;
using SQLParamListA = SQLSizedParamList<SQLParamRecordA>;
struct SQLParamListB {
  const SQLParamRecordB* records = nullptr;
  uint16_t count = 0;
};

// ---- A query. Within one, a table's description carries the table's alias as its name, and everything else
// names tables by their aliases. An SQL expression is named like a field without a table.

// Joins the fields pairwise. The numbers are places in the two descriptions.
struct SQLLink {
  const DataFileInfo *from = nullptr, *to = nullptr;
  uint16_t fieldCount = 0;
  const uint16_t *fromFields = nullptr, *toFields = nullptr;
  SQLJoinType join = SQLJoinType::Equal;
  DriverFlag partialMatch = 0;  // A text matches every to-field that begins with it.
};

// The ranges of one field.
struct SQLQueryTableRecord {
  const char* table = nullptr;
  RangeRecord range;
};

// What libraries below 1.8 receive instead. It has room for one pair.
struct SQLQueryTableRecordV1 {
  const char* table = nullptr;
  OldRangeRecord range;
};

// A node of the condition that combines the ranges.
struct SQLSelectionNode {
  enum Kind : uint16_t { And = 1, Or = 2, Range = 4, True = 5 } kind = True;
  uint16_t childCount = 0;
  const SQLSelectionNode* children = nullptr;  // Only And and Or have them.
  uint16_t range = 0;                          // The place of a leaf's record among the query's ranges.
};

struct SQLSortField {
  DriverFlag descending = 0;
  const char *table = nullptr, *field = nullptr;
};
struct SQLSortFields {
  uint16_t count = 0;
  const SQLSortField* fields = nullptr;
};

enum class SQLSummary : uint16_t {
  Sum,
  Average,
  SampleVariance,
  SampleStandardDeviation,
  Maximum,
  Minimum,
  Count,
  PopVariance,
  PopStandardDeviation,
  DistinctCount,
};

// Something that the report wants of each row. The columns themselves go where the descriptions say. SQL
// expressions and summaries are computed: their values follow each other in the order of the list, each in
// `length` bytes (see SQLReadStatus).
struct SQLWantedField {
  const char *table = nullptr, *field = nullptr;
  DriverFlag isSummary = 0, isExpression = 0;
  SQLSummary summary = SQLSummary::Sum;
  FieldType type = FieldType::String;  // The type of the computed value.
  uint16_t length = 0;
};

struct SQLExpression {
  const char *name = nullptr, *text = nullptr;
};

// What the user wrote around the generated body of each clause, or in its place. Any text may be missing.
struct SQLUserClauses {
  struct Clause {
    DriverFlag replaced = 0;
    const char *before = nullptr, *after = nullptr;
  };
  Clause from, where, groupBy, orderBy;
};

// What a library could not say to its server with the meaning that it has in the report.
struct SQLOmissions {
  DriverFlag ranges = 0;  // The rows may be more than the selection admits.
  DriverFlag sorts = 0;   // The rows come in no particular order.
  DriverFlag groups = 0;  // The library refuses to execute the query.
};

// The statement in its parts, without the user's; each keyword brings its blanks. The library fills it, and
// owns the texts until SQLFreeSQLQueryVer110. Any text may be missing.
struct SQLGeneratedClauses {
  struct Clause {
    char *keyword = nullptr, *body = nullptr;
  };
  char *select = nullptr, *afterSelect = nullptr;
  Clause from, where, groupBy, orderBy;
  char* fullText = nullptr;  // It stands for all the others when the statement has no clauses.
  SQLOmissions omitted;
};

struct SQLQueryOptions {
  uint16_t size = sizeof(SQLQueryOptions);
  uint16_t reservedWord = 0;
  uint32_t reserved[2] = {};
  uint32_t waitMilliseconds = 0xFFFFFFFF;       // How long one call may wait for the server.
  DriverFlag canCancel = 0;                     // The caller asks again when the query is still executing.
  const SQLSelectionNode* selection = nullptr;  // Without one, all ranges must hold.
  DriverFlag distinct = 0;
  uint16_t reservedFlag = 0;
  DriverFlag building = 0;  // The engine sets it to 1 before each call that builds the query.
};

// Goes with the read of a record.
struct SQLReadStatus {
  uint16_t size = sizeof(SQLReadStatus);
  DriverFlag wantsComputed = 0;         // It is set for the last table of the query.
  std::byte* computedValues = nullptr;  // The slot of the first computed field.
  DriverFlag* computedNulls = nullptr;  // One flag for each computed field; not 0 means null.
  DriverFlag showErrors = 1;
};

}  // namespace vr
