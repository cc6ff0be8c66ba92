// What an SQL driver library and the engine hand each other: the blocks, then the entries.
//
//   log on -> open each table -> describe it, or
//                             -> build and execute one query over the open tables -> read or look up records
//          -> end the reading -> close each table -> log off
//
// Texts are UTF-8 and end with a zero. What an entry receives lives for that call only; a library copies what
// it wants to keep. What a fetch entry hands out stays the library's until its free entry gets it back.
#pragma once
#include <cstdint>

#include "database/drivers/driver_api.h"

namespace vr {

// A logged-on connection, and an open table, view or stored procedure. Only the library knows what they are.
using SQLSession = DriverHandle;
using SQLDataFile = DriverHandle;

// ---- Logging on

inline constexpr size_t kSQLLogOnTextSize = 255;

// What the user's options say about an open or a query.
struct SQLOpenOptions {
  uint16_t convertDateTime = 0;  // 0: to dates, 1: to texts, 2: kept
  uint16_t reserved = 0;
  uint16_t recordsThreshold = 0;
  uint16_t indentGenOffset = 0, olapDecimals = 2, suppressMissing = 0, suppressZero = 0;
  uint16_t olapGenerationCount = 0, storeOutline = 0, useRegularAPI = 1;
};

// The library may update the texts when it logs on. The password is never kept here.
struct SQLServerLogOnBlock {
  char serverType[kSQLLogOnTextSize] = {};
  char server[kSQLLogOnTextSize] = {};
  char database[kSQLLogOnTextSize] = {};
  char user[kSQLLogOnTextSize] = {};
  uint16_t driverIndex = 0;               // the place of the driver in the engine's registry
  DriverFlag serverIsDictionary = 0;      // the server name is the path of a dictionary
  DriverFlag databaseIsFile = 0;          // the database is the path of a data file
  SQLOpenOptions* openOptions = nullptr;  // set only during an open or a query
  uint32_t threadId = 0;                  // the thread that made the block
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
  uint32_t dataSize = 0;     // a connect text is followed by two zeros, which count
  uint32_t compareText = 0;  // 1: only a log-on with the same bytes may share the session
  uint16_t useCount = 0, inUse = 0, session = 0, version = 1;
};

struct SQLLogOnOptions {
  uint16_t size = sizeof(SQLLogOnOptions);
  SQLLogOnPrivateInfo* privateInfo = nullptr;
  DriverFlag mayPrompt = 0;
  DriverFlag asyncQuery = 0;  // a query that takes long may answer that it is still executing
  uint16_t callerValue = 0;
};

// The connection of a session, as an info library takes it over. Only the two libraries know the words.
struct SQLConnectInfo {
  uintptr_t words[7] = {};
  uint8_t* options = nullptr;  // 11 bytes of the caller
};

// ---- What a server has and can do

// Which tables a list is to hold. The two patterns are those of SQL's LIKE; an empty one takes every name.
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
  Greater,  // the from-field is greater than the to-field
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
  AnswersWithoutLogOn = 0,  // after a no, the engine logs on before it asks for another capability
  Sorts = 2,
  Ranges = 4,
  Groups = 7,
  Selects = 8,
  NullTests = 9,
  OrConditions = 10,
  Distinct = 12,
  Loaded = 13,
  GroupsOnlyWhenSelecting = 14,
  OfLibrary = 15,  // asked without a log-on block and without a session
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
  FieldType result = FieldType::Unknown;  // unknown: the type of its first argument
  const FieldType* arguments = nullptr;   // unknown: any type
  uint16_t argumentCount = 0;
  uint16_t flags = 0;
  const SQLNamedValue* namedValues = nullptr;  // words that may stand as arguments
  uint16_t namedValueCount = 0;

  static constexpr uint16_t kWithoutParentheses = 1, kEscaped = 2;  // the second is written {fn name(...)}
};

struct SQLFunctionInfo {
  struct List {
    const SQLFunction* functions = nullptr;
    uint16_t count = 0;
  };
  List lists[6];  // conversion, numeric, system, string, date and time, aggregate
};

// One foreign key between two tables.
struct SQLLinkPath {
  uint16_t form = 0;                                    // the engine refuses a number above 24
  const char *fromTable = nullptr, *toTable = nullptr;  // as the question named them
  const char *const *fromFields = nullptr, *const *toFields = nullptr;
  uint16_t fieldCount = 0;
};

struct SQLLinkPathInfo {
  uint16_t status = 0;  // from 13 on it is an error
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
  const char* name = nullptr;  // the table's own name as it was stored; may be empty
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

// What a library knows about a table beyond its description.
struct SQLExtendedInfo {
  enum Form : uint16_t { Text = 6, TextAndFlag = 8 } form = Text;
  const char* text = nullptr;  // the comment on the table
  DriverFlag flag = 0;
};
inline constexpr uint32_t kSQLExtendedInfoKind = 2;  // what the engine asks for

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
  uint32_t fraction = 0;  // milliseconds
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
  const void* value = nullptr;  // only when the parameter has exactly one value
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
  uint16_t flags[8] = {0, 1, 0, 0, 0, 1, 0, 0};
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
  DriverFlag partialMatch = 0;  // a text matches every to-field that begins with it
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
  const SQLSelectionNode* children = nullptr;  // of And and Or
  uint16_t range = 0;                          // the place of a leaf's record among the query's ranges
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
  FieldType type = FieldType::String;  // of the computed value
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

// The statement in its parts, without the user's; each keyword brings its blanks. The library fills it, and
// owns the texts until SQLFreeSQLQueryVer110. Any text may be missing.
struct SQLGeneratedClauses {
  struct Clause {
    char *keyword = nullptr, *body = nullptr;
  };
  char *select = nullptr, *afterSelect = nullptr;
  Clause from, where, groupBy, orderBy;
  char* fullText = nullptr;  // stands for all the others, when the statement is not made of clauses
};

struct SQLQueryOptions {
  uint16_t size = sizeof(SQLQueryOptions);
  uint16_t reservedWord = 0;
  uint32_t reserved[2] = {};
  uint32_t waitMilliseconds = 0xFFFFFFFF;       // how long one call may wait for the server
  DriverFlag canCancel = 0;                     // the caller asks again when the query is still executing
  const SQLSelectionNode* selection = nullptr;  // without one, all ranges must hold
  DriverFlag distinct = 0;
  uint16_t reservedFlag = 0;
  DriverFlag building = 0;  // the engine sets it before every build
};

// Goes with the read of a record.
struct SQLReadStatus {
  uint16_t size = sizeof(SQLReadStatus);
  DriverFlag wantsComputed = 0;         // set for the last table of the query
  std::byte* computedValues = nullptr;  // the slot of the first computed field
  DriverFlag* computedNulls = nullptr;  // one flag for each computed field; not 0 means null
  DriverFlag showErrors = 1;
};

// ---- The entries. Each takes the message buffer after the arguments that stand here.
//
// A library of version 1.55 and description level 4 exports, of each family, the entry that is named first.
// It must also export SQLBuildAndExecSQLQueryVer60 or SQLBuildAndExecSQLQueryVer20, which it will not be
// asked. sql_driver.h lists which entries may be missing.

namespace sql_entry {

template <class... Arguments>
using Entry = DriverCode(Arguments..., DriverMessage);

// The library as a whole

using PhysSQLVersionNumber = DriverVersionEntry;
using SQLInitPhysicalDatabase2 = Entry<uint16_t /*engine major*/, uint16_t /*minor*/, uint8_t /*revision*/>;
using SQLInitPhysicalDatabase = Entry<>;
using SQLTermPhysicalDatabase = Entry<>;

using SQLServerCompatible =
    Entry<DriverFlag* /*isSQLDriver*/, DriverFlag* /*buildsQueries*/, DriverFlag* /*executesQueries*/>;
using Question = Entry<uint32_t* /*answer*/>;  // Not 0 is yes.
using SQLCanReadSortedOrder = Question;
using SQLCanReadRangeOfValues = Question;
using SQLCanRecognizeDataFile = Question;
using SQLCanFetchDataFileInfo = Question;
using SQLCanBuildIndex = Question;
using SQLCanFetchNRecurringRecords = Question;
using SQLCanDoServerSideProcess = Question;
using SQLCanProcessSelection = Question;
using SQLCanProcessSorting = Question;
using SQLLogOnPromptOptions = Question;  // Yes: the log-on asks for the server, so the engine need not.
using SQLCanFetchDataFileIndexInfo = Entry<IndexInfoSupport*>;
using SQLCanUseRecordLocking = Entry<DriverFlag* /*possible*/, DriverFlag* /*preferred*/>;
using SQLCanUseFileLocking = SQLCanUseRecordLocking;
// The log-on block and the session may be missing.
using SQLGetCapability = Entry<const SQLServerLogOnBlock*, SQLSession, SQLCapability, SQLAnswer*>;

// Fills the caller's array, which has room for `most`, with the server types. With a server name that is not
// empty, only with the type of that server; with none, if there is no such server.
using SQLFetchDatabaseNameVer17 =
    Entry<char** /*names*/, uint16_t /*most*/, uint16_t* /*count*/, const char* /*server*/>;
using SQLFreeDatabaseNameVer17 = Entry<char** /*names*/, uint16_t /*count*/>;
using SQLFetchDatabaseName = Entry<char** /*name*/>;
using SQLFreeDatabaseName = Entry<char** /*name*/>;
// Fills the caller's array, which has room for `most`.
using SQLFetchJoinOptionInfo = Entry<SQLJoinOption**, uint16_t /*most*/, uint16_t* /*count*/>;
using SQLFreeJoinOptionInfo = Entry<SQLJoinOption**, uint16_t /*count*/>;
using SQLFetchDatabasebitmap = Entry<void** /*owner*/, void** /*bitmap*/>;
using SQLFreeDatabasebitmap = Entry<void* /*bitmap*/>;

// A mode other than 0 allows the calls of one connection on any thread. One of the two handles is missing.
using SQLCheckThreadSafeModeForDriver = Entry<const SQLServerLogOnBlock*, uint16_t* /*mode*/>;
using SQLSetThreadSafeModeForDriver = Entry<SQLSession, uint16_t /*mode*/>;
using SQLGetThreadSafeModeForDriver = Entry<SQLSession, SQLDataFile, uint16_t* /*mode*/>;

// Sessions

// The password's buffer has kSQLLogOnTextSize bytes. A library that prompts may put the new password there.
using SQLLogOnSQLServerWithExtendableOptions =
    Entry<SQLServerLogOnBlock*, SQLSession*, char* /*password*/, DriverFlag /*noPrompt*/, SQLLogOnOptions*>;
using SQLLogOnSQLServerVer16 =
    Entry<SQLServerLogOnBlock*, SQLSession*, char* /*password*/, DriverFlag /*noPrompt*/>;
using SQLLogOnSQLServer = Entry<SQLServerLogOnBlock*, SQLSession*, char* /*password*/>;
using SQLLogOnSQLServerWithPrivateInfo = Entry<SQLServerLogOnBlock*, SQLSession*, void* /*privateInfo*/>;
using SQLLogOffSQLServer = Entry<SQLSession>;
using SQLFetchConnectInfo = Entry<SQLSession, SQLConnectInfo*>;

// The buffer for the location has kSQLLogOnTextSize bytes.
using SQLChooseSQLTable = Entry<SQLSession, SQLServerLogOnBlock*, char* /*location*/>;
// These fill the caller's arrays, which have room for `most`, with the locations of tables.
using SQLFetchTableNameListWithDescriptions =
    Entry<SQLSession, SQLServerLogOnBlock*, char** /*names*/, char** /*descriptions*/, TableKind*,
          uint16_t /*most*/, uint32_t* /*count*/, const SQLFetchOptions*>;
using SQLFetchTableNameListVer19 = Entry<SQLSession, SQLServerLogOnBlock*, char** /*names*/, TableKind*,
                                         uint16_t /*most*/, uint32_t* /*count*/, const SQLFetchOptions*>;
using SQLFetchTableNameList = Entry<SQLSession, SQLServerLogOnBlock*, char** /*names*/, uint32_t* /*count*/>;
using SQLFreeTableNameListWithDescriptions =
    Entry<char** /*names*/, char** /*descriptions*/, uint32_t /*count*/>;
using SQLFreeTableNameList = Entry<char** /*names*/, uint32_t /*count*/>;

// The foreign keys that lead from one location to another.
using SQLGetTableLinkPathInfo = Entry<SQLSession, const char* /*from*/, const char* /*to*/,
                                      uint16_t /*reserved*/, const SQLLinkPathOptions*, SQLLinkPathInfo**>;
using SQLFreeTableLinkPathInfo = Entry<SQLLinkPathInfo*>;

// The character that opens a quoted name, then the one that closes it.
using SQLGetQuoteCharInfoFromServer = Entry<SQLSession, char** /*characters*/>;
using SQLFreeQuoteCharInfoFromServer = Entry<char* /*characters*/>;
using SQLGetFunctionInfoFromServer = Entry<SQLSession, SQLFunctionInfo**, uint16_t /*flag*/>;
using SQLFreeFunctionInfoFromServer = Entry<SQLFunctionInfo*>;
// Checks an expression over these tables, and answers the type and length of its value.
using SQLParseSQLExpressionOnServer =
    Entry<SQLSession, const char* /*text*/, uint16_t /*tableCount*/, const char* const* /*locations*/,
          const char* const* /*aliases*/, FieldType*, uint16_t* /*length*/>;

// Tables

// A table that does not exist is no failure: it is not recognized. The request and the private data may be
// missing. The message buffer holds "XTabReport" when the table is opened for a cross-tab report.
using SQLOpenTableEx = Entry<SQLSession, SQLServerLogOnBlock*, SQLOpenTableDesc*, DriverFlag* /*recognized*/,
                             SQLDataFile*, SQLOpenRequest*, SQLTablePrivateInfo*>;
using SQLOpenDataFileIfRecognizedVer19 =
    Entry<SQLSession, SQLServerLogOnBlock*, const char* /*location*/, TableKind, const char** /*name*/,
          DriverFlag* /*recognized*/, SQLDataFile*>;
using SQLOpenDataFileIfRecognized =
    Entry<SQLSession, SQLServerLogOnBlock*, const char* /*location*/, uint16_t /*reserved*/,
          DriverFlag* /*recognized*/, SQLDataFile*, uint16_t /*reserved*/, const char** /*name*/>;
using SQLOpenDataAndIndexFileIfRecog =
    Entry<SQLSession, SQLServerLogOnBlock*, const char* /*location*/, const char* /*index*/,
          DriverFlag* /*recognized*/, SQLDataFile*, const char** /*name*/>;
using SQLOpenDataFileAndIndexChoice = Entry<SQLSession, SQLServerLogOnBlock*, const char* /*location*/,
                                            const DataFileInfo*, const IndexInfo*, SQLDataFile*>;
using SQLCloseDataFile = Entry<SQLSession, SQLDataFile*>;
using SQLFreeTablePrivateInfo = Entry<SQLTablePrivateInfo*>;
using SQLUseRecordLocking = Entry<SQLDataFile>;
using SQLUseFileLocking = Entry<SQLDataFile>;

// With `given` set, the variable holds a description that the library is to complete. The last argument is a
// variable that holds the parameters of a stored procedure, or nothing.
template <class Params>
using FetchDescription = Entry<SQLDataFile, DriverFlag /*given*/, DataFileInfo**, Params**>;
using SQLFetchDataFileInfoVer70Ex = FetchDescription<SQLParamListB>;
using SQLFetchDataFileInfoVer70 = FetchDescription<SQLParamListA>;
using SQLFetchDataFileInfoVer2 = FetchDescription<SQLParamList>;
using SQLFetchDataFileInfo = Entry<SQLDataFile, DriverFlag /*given*/, DataFileInfo**>;
using SQLFreeDataFileInfo = Entry<DataFileInfo**>;
using SQLFetchDataFileExtendedInfo = Entry<SQLDataFile, uint32_t /*kind*/, SQLExtendedInfo**>;
using SQLFreeDataFileExtendedInfo = Entry<SQLExtendedInfo**>;
using SQLFetchDataFileIndexInfo = Entry<SQLDataFile, const DataFileInfo*, IndexInfo**>;
using SQLFreeDataFileIndexInfo = Entry<IndexInfo**>;

// The parameters of a stored procedure and, where it is known, the description of its result. For any other
// table the library leaves both variables empty.
using SQLFetchStdProcParamInfoEx = Entry<SQLDataFile, DataFileInfo**, SQLParamListB**>;
using SQLFreeStdProcParamInfoEx = Entry<SQLParamListB**>;
using SQLFetchStdProcParamInfo = Entry<SQLDataFile, DataFileInfo**, SQLParamListA**>;
using SQLFreeStdProcParamInfo = Entry<SQLParamListA**>;
using SQLFetchTableParamInfo = Entry<SQLDataFile, SQLParamList**>;
using SQLPromptForTableParams = Entry<const SQLParamList*, SQLParamList** /*answer*/>;
using SQLFreeTableParamInfo = Entry<SQLParamList**>;

// Queries

// Prepares the read of a group of open tables. The arrays up to `lookups` have an element for each table;
// those of `params`, `indexes` and `lookups` may be empty.
//
// When the group `drivesRead`, its first table is read record by record. Otherwise that table is looked up by
// the key fields of its chosen index, or read from its start for each record of an unlinked table. With
// `textOnly` nothing is executed. With `groupOnServer` a row is wanted for each group instead of each record.
template <class Params, class... More>
using BuildQuery = Entry<SQLSession, SQLServerLogOnBlock*, const SQLDataFile*, const DataFileInfo* const*,
                         Params* const* /*params*/, const SQLSortFields*, const IndexInfo* const* /*indexes*/,
                         const LookupOptions* const* /*lookups*/, uint16_t /*tableCount*/,
                         const SQLQueryTableRecord* const* /*ranges*/, uint16_t /*rangeCount*/,
                         const SQLLink* const*, uint16_t /*linkCount*/, DriverFlag /*drivesRead*/,
                         DriverFlag /*textOnly*/, const SQLUserClauses*, SQLGeneratedClauses*, More...>;
template <class Params>
using BuildQueryWithGroups =
    BuildQuery<Params, DriverFlag /*groupOnServer*/, const SQLWantedField*, uint16_t /*wantedCount*/,
               const SQLSortFields* /*groups*/, const SQLExpression*, uint16_t /*expressionCount*/,
               const SQLQueryOptions*>;
using SQLBuildAndExecSQLQueryVer70Ex = BuildQueryWithGroups<SQLParamListB>;
using SQLBuildAndExecSQLQueryVer70 = BuildQueryWithGroups<SQLParamListA>;
using SQLBuildAndExecSQLQueryVer60 = BuildQueryWithGroups<SQLParamList>;
using SQLBuildAndExecSQLQueryVer20 = BuildQuery<SQLParamList>;

// The older forms know neither parameters nor sort fields.
template <class Range, class... More>
using BuildPlainQuery =
    Entry<SQLSession, SQLServerLogOnBlock*, const SQLDataFile*, const DataFileInfo* const*,
          const IndexInfo* const*, const LookupOptions* const*, uint16_t /*tableCount*/, const Range* const*,
          uint16_t /*rangeCount*/, const SQLLink* const*, uint16_t /*linkCount*/, DriverFlag /*drivesRead*/,
          More...>;
using SQLBuildAndExecSQLQueryVer110 = BuildPlainQuery<SQLQueryTableRecord, DriverFlag /*textOnly*/,
                                                      const SQLUserClauses*, SQLGeneratedClauses*>;
// Below 1.8 the ranges are SQLQueryTableRecordV1.
using SQLBuildAndExecSQLQueryVer15 = BuildPlainQuery<void, DriverFlag /*textOnly*/, char** /*text*/>;
using SQLBuildAndExecSQLQueryVer14 = BuildPlainQuery<SQLQueryTableRecordV1>;
// It takes at most one range for each table.
using SQLBuildAndExecSQLQuery =
    Entry<SQLSession, SQLServerLogOnBlock*, const SQLDataFile*, const DataFileInfo* const*,
          const IndexInfo* const*, const LookupOptions* const*, const OldRangeRecord* const*,
          uint16_t /*tableCount*/, const SQLLink* const*, uint16_t /*linkCount*/, DriverFlag /*drivesRead*/>;

// These free the texts only; the query lives until its tables end their reading. The message buffer holds
// "GROUPBY", which tells that the clauses have that member.
using SQLFreeSQLQueryVer110 = Entry<SQLGeneratedClauses*>;
using SQLFreeSQLQuery = Entry<char** /*text*/>;
using SQLCancelExecution = Entry<SQLSession, SQLServerLogOnBlock*, const SQLDataFile*,
                                 const DataFileInfo* const*, uint16_t /*tableCount*/, void* /*reserved*/>;

// Records. driver_api.h describes the four buffers, the key and memos.

template <class... More>
using ReadRecord = Entry<SQLSession, SQLDataFile, std::byte* /*values*/, DriverFlag* /*nulls*/,
                         std::byte* /*keys*/, DriverFlag* /*keyNulls*/, DriverFlag* /*gotRecord*/, More...>;
using SQLReadNextRecurringRecord20 =
    ReadRecord<uint32_t* /*skipped*/, const SQLWantedField*, uint16_t /*wantedCount*/, const SQLReadStatus*>;
using SQLReadNextRecurringRecord = ReadRecord<uint32_t* /*skipped*/>;
using SQLReadFlatRecord20 = ReadRecord<const SQLWantedField*, uint16_t /*wantedCount*/, const SQLReadStatus*>;
using SQLReadFlatRecord = ReadRecord<>;
using SQLLookupMatchingRecurringRecord =
    Entry<SQLSession, SQLDataFile, const std::byte* /*key*/, const DriverFlag* /*partNulls*/,
          uint16_t /*partCount*/, DriverFlag /*firstTime*/, std::byte* /*values*/, DriverFlag* /*nulls*/,
          std::byte* /*keys*/, DriverFlag* /*keyNulls*/, DriverFlag* /*gotRecord*/>;
// The next read starts with the first record again.
using SQLResetRecurringRecord = Entry<SQLSession, SQLDataFile>;
using SQLNRecurringRecordsToRead = Entry<SQLDataFile, uint32_t* /*count*/>;
using SQLTermDataFileForReading = Entry<SQLDataFile>;

// These take the bytes of the memo's slot in the record.
using SQLFetchMemoField = Entry<const std::byte* /*slot*/, char** /*memo*/>;
using SQLFreeMemoField = Entry<char** /*memo*/>;
using SQLFetchPersistentMemoField = Entry<SQLDataFile, const std::byte* /*slot*/, char** /*memo*/>;
using SQLFreePersistentMemoField = Entry<SQLDataFile, char** /*memo*/>;

}  // namespace sql_entry
}  // namespace vr
