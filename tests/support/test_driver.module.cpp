// A server driver over the tables of a TestServer. Every column has an index of its own, so any two can be
// linked.
#include <algorithm>

#include "database/drivers/olap_api.h"
#include "database/drivers/sql_api.h"
#include "support/test_server.h"

using namespace vr;

extern "C" {
// Defined here, with C linkage so that its name is exported unmangled. It is null until the
// program that loads the module assigns it, and every logon before that is answered with
// ServerNotOpened.
__attribute__((visibility("default"))) TestServerFinder FindTestServer;
}

namespace {

using Session = std::shared_ptr<TestServer>;

// A query stands before its first row at first.
struct Cursor {
  // nextRow is the row that the next read of the leading table will deliver, so after that read
  // the current row is nextRow - 1.
  size_t rowCount = 0, nextRow = 0;
  // What the leading table's last read found. The other tables of the query go by it instead of
  // testing the end themselves.
  bool hasRow = false;
};

// A SQLDataFile is the address of one of these, made on the heap when the table is opened and
// deleted when it is closed. Its own share in the server keeps that alive even if the session is
// logged off first.
struct OpenTable {
  Session server;
  std::string name;

  TableDescription wanted;
  // Shared by all tables of a query. It is null before the first query and again after
  // SQLTermDataFileForReading, and a read then answers FileNotFound.
  std::shared_ptr<Cursor> cursor;
  // Set for the first table of a query only. Its reads move the cursor; if each table moved it,
  // two joined tables would skip every second row.
  bool leadsQuery = false;
  // Grows in step with memoTypes and is not emptied between rows or queries, so a place stays good
  // until the table is closed.
  std::vector<std::string> memos;  // A memo's slot holds a place in it.
  std::vector<FieldType> memoTypes;

  // Looks the table up by name at each call. A pointer kept between calls could dangle, as a test
  // may change the tables meanwhile.
  const TestServer::Table* find() const {
    const auto found = std::ranges::find(server->tables, name, &TestServer::Table::name);
    return found == server->tables.end() ? nullptr : &*found;
  }
};

// A session handle is the address of a shared_ptr on the heap, not of the server, hence the two
// dereferences. The handle must not be null.
TestServer& serverOf(SQLSession session) {
  return **reinterpret_cast<Session*>(session);
}

OpenTable& tableOf(SQLDataFile file) {
  return *reinterpret_cast<OpenTable*>(file);
}

// Fills the slot of one value that is not null. Memos and binary values stay behind in the open
// table and the slot gets only their place; texts are written within the field's length, and
// everything else is copied as bytes.
void writeValue(OpenTable& open, const FieldDescription& field, const ValueBytes& value, std::byte* slot) {
  const std::string_view bytes(static_cast<const char*>(value.data()), value.size());
  if (IsMemoType(field.type) || IsBinaryType(field.type)) {
    // Taken before the value is appended, so it is the index that the value is about to get: the
    // third memo of a table gets place 2.
    const uint32_t place = uint32_t(open.memos.size());
    open.memos.emplace_back(bytes);
    open.memoTypes.push_back(field.type);
    std::memcpy(slot, &place, sizeof place);
  } else if (field.type == FieldType::String) {
    putDriverText(reinterpret_cast<char*>(slot), field.length, valueText(value.data()));
  } else {
    // The smaller size counts, so neither the value is read nor the slot written beyond its end.
    // An 8-byte value in a 4-byte field loses its last four bytes; a shorter value leaves the rest
    // of the slot as it was.
    std::memcpy(slot, bytes.data(), std::min<size_t>(bytes.size(), field.length));
  }
}

// The values of a record or of its keys, with the flag of the next field.
struct Area {
  std::byte* values;
  DriverFlag* nulls;

  // Values lie at their offsets, but flags lie close together in the order of the calls. If fields
  // A and C are in the record and B between them is only in the keys, C has the record's second
  // flag. A null sets its flag and leaves the slot untouched.
  void put(OpenTable& open, const FieldDescription& field, const ValueBytes& value, uint16_t offset) {
    *nulls++ = value.IsNull();
    if (!value.IsNull()) writeValue(open, field, value, values + offset);
  }
};

// Delivers one table's part of the current row. The leading table must be read first for each row,
// since its call moves the shared cursor and the other tables then read the row it stopped at.
// Both areas are copies, so moving their flag pointers does not affect the caller.
DriverCode readRow(OpenTable& open, Area record, Area keys, DriverFlag* got) {
  const TestServer::Table* table = open.find();
  if (!table || !open.cursor) return DriverCode::FileNotFound;
  Cursor& cursor = *open.cursor;
  // The comparison uses the old nextRow. With two rows, the calls compare 0, 1 and 2 with 2, and
  // the third finds the end.
  if (open.leadsQuery) cursor.hasRow = cursor.nextRow++ < cursor.rowCount;
  *got = cursor.hasRow;
  // The end of the rows is a success with the flag at 0, not an error.
  if (!cursor.hasRow) return DriverCode::Ok;

  // Rows are counted once per query row, not once per table, and the count runs on through later
  // queries of the same server. With failsAtRow at 3 the third row fails; 0 fails none, because
  // the count is raised before it is compared.
  if (open.leadsQuery && ++open.server->rowsRead == open.server->failsAtRow) return DriverCode::Failed;
  const size_t row = cursor.nextRow - 1;
  for (const FieldDescription& field : open.wanted.fields) {
    // A field that is wanted in neither area must not reach put, or it would use up a flag and
    // shift those after it.
    if (!field.inRecord && !field.inKeys) continue;
    const auto column = std::ranges::find(table->columns, field.name, &FieldDescription::name);
    // The column was there when the engine asked for the description, but a test may have removed
    // or renamed it since.
    if (column == table->columns.end()) return DriverCode::FileIntegrity;
    // The longest column sets the number of rows, so shorter ones run out earlier and give nulls
    // from there on.
    const ValueBytes value = row < column->rows.size() ? column->rows[row] : ValueBytes();
    if (field.inRecord) record.put(open, field, value, field.recordOffset);
    if (field.inKeys) keys.put(open, field, value, field.keyOffset);
  }
  return DriverCode::Ok;
}

// Converts the value to the type of the answer, so callers can pass a bool or a size_t, and
// returns Ok so that an entry can end with it.
template <class Answer>
DriverCode say(Answer* answer, auto value) {
  *answer = Answer(value);
  return DriverCode::Ok;
}

}  // namespace

// The engine requires these entries, or asks them, and they have nothing to do.
#define CONSTANT_ENTRY(name, code)                                      \
  extern "C" __attribute__((visibility("default"))) DriverCode name() { \
    return DriverCode::code;                                            \
  }
// clang-format off
CONSTANT_ENTRY(SQLInitPhysicalDatabase, Ok) CONSTANT_ENTRY(SQLTermPhysicalDatabase, Ok)
CONSTANT_ENTRY(SQLCanReadSortedOrder, Ok) CONSTANT_ENTRY(SQLCanReadRangeOfValues, Ok)
CONSTANT_ENTRY(SQLCanBuildIndex, Ok) CONSTANT_ENTRY(SQLCanFetchNRecurringRecords, Ok)
CONSTANT_ENTRY(SQLCanUseRecordLocking, Ok) CONSTANT_ENTRY(SQLCanUseFileLocking, Ok)
CONSTANT_ENTRY(SQLFreeStdProcParamInfoEx, Ok) CONSTANT_ENTRY(SQLFetchStdProcParamInfoEx, Ok)
CONSTANT_ENTRY(SQLFreeSQLQueryVer110, Ok) CONSTANT_ENTRY(SQLFreeJoinOptionInfo, Ok)
CONSTANT_ENTRY(SQLFreeDatabaseNameVer17, Ok)
CONSTANT_ENTRY(SQLLogOnSQLServerWithPrivateInfo, NotSupported) CONSTANT_ENTRY(SQLChooseSQLTable, NotSupported)
CONSTANT_ENTRY(SQLFetchTableNameListVer19, NotSupported) CONSTANT_ENTRY(SQLFreeTableNameList, NotSupported)
CONSTANT_ENTRY(SQLOpenDataAndIndexFileIfRecog, NotSupported)
CONSTANT_ENTRY(SQLOpenDataFileAndIndexChoice, NotSupported)
CONSTANT_ENTRY(SQLBuildAndExecSQLQueryVer60, NotSupported)
CONSTANT_ENTRY(SQLLookupMatchingRecurringRecord, NotSupported)
CONSTANT_ENTRY(SQLFetchMemoField, NotSupported) CONSTANT_ENTRY(SQLFreeMemoField, NotSupported)
CONSTANT_ENTRY(SQLUseRecordLocking, NotSupported) CONSTANT_ENTRY(SQLUseFileLocking, NotSupported)
CONSTANT_ENTRY(SQLFetchTableParamInfo, NotSupported) CONSTANT_ENTRY(SQLPromptForTableParams, NotSupported)
CONSTANT_ENTRY(SQLFreeTableParamInfo, NotSupported)
    // clang-format on

    // ---- The library

    VR_DRIVER_ENTRY(sql_entry, PhysSQLVersionNumber)(uint16_t* major, uint16_t* minor, DriverMessage) {
  *major = 1;
  return say(minor, 55);
}

VR_DRIVER_ENTRY(sql_entry, SQLServerCompatible)
(DriverFlag* isSQLDriver, DriverFlag* buildsQueries, DriverFlag* executesQueries, DriverMessage) {
  *isSQLDriver = *buildsQueries = *executesQueries = 1;
  return DriverCode::Ok;
}

VR_DRIVER_ENTRY(sql_entry, SQLCanRecognizeDataFile)(uint32_t* answer, DriverMessage) {
  return say(answer, true);
}

VR_DRIVER_ENTRY(sql_entry, SQLCanFetchDataFileInfo)(uint32_t* answer, DriverMessage) {
  return say(answer, true);
}

VR_DRIVER_ENTRY(sql_entry, SQLCanFetchDataFileIndexInfo)(IndexInfoSupport* support, DriverMessage) {
  return say(support, IndexInfoSupport::AllKnown);
}

VR_DRIVER_ENTRY(sql_entry, SQLGetCapability)
(const SQLServerLogOnBlock*, SQLSession session, SQLCapability which, SQLAnswer* answer, DriverMessage) {
  using enum SQLCapability;
  // These two hold without a session. The others need one whose server claims to group; the null
  // test has to stand before serverOf, which dereferences the handle.
  const bool always = which == Loaded || which == GroupsOnlyWhenSelecting;
  const bool claimed = which == Groups || which == Selects || which == OrConditions || which == NullTests ||
                       which == OrdersTextsLikeReport;
  const bool has = always || (claimed && session && serverOf(session).claimsToGroup);
  return say(answer, has ? SQLAnswer::Yes : SQLAnswer::No);
}

// Without a join to offer, its tables would be looked up one by one.
VR_DRIVER_ENTRY(sql_entry, SQLFetchJoinOptionInfo)
(SQLJoinOption** options, uint16_t, uint16_t* count, DriverMessage) {
  // Static, because the caller keeps the pointer after the call. SQLFreeJoinOptionInfo therefore
  // has nothing to release.
  static SQLJoinOption equal;
  options[0] = &equal;
  return say(count, 1);
}

// It offers no server to choose from.
VR_DRIVER_ENTRY(sql_entry, SQLFetchDatabaseNameVer17)
(char** names, uint16_t, uint16_t* count, const char* server, DriverMessage) {
  static char type[] = "Memory";
  names[0] = type;
  // The count is 1 if a server name was given and 0 if it is null or empty.
  return say(count, server && *server);
}

// ---- Sessions

VR_DRIVER_ENTRY(sql_entry, SQLLogOnSQLServerVer16)
(SQLServerLogOnBlock* block, SQLSession* session, char*, DriverFlag, DriverMessage) {
  if (!FindTestServer) return DriverCode::ServerNotOpened;
  // The new shared_ptr belongs to the handle until SQLLogOffSQLServer deletes it.
  return say(session, reinterpret_cast<SQLSession>(new Session(FindTestServer(block->server))));
}

VR_DRIVER_ENTRY(sql_entry, SQLLogOffSQLServer)(SQLSession session, DriverMessage) {
  // Ends only this session's share in the server. Tables that are still open hold shares of their
  // own.
  const std::unique_ptr<Session> ended(reinterpret_cast<Session*>(session));
  return DriverCode::Ok;
}

VR_DRIVER_ENTRY(sql_entry, SQLGetFunctionInfoFromServer)
(SQLSession session, SQLFunctionInfo** info, uint16_t, DriverMessage) {
  // Without a session the answer is Ok and the caller's info pointer stays as it was.
  if (!session) return DriverCode::Ok;
  const TestServer& server = serverOf(session);
  if (server.functionsAnswer != DriverCode::Ok) return server.functionsAnswer;
  *info = new SQLFunctionInfo;
  // The lists are given as pointers into the server's vectors, so a test should not change these
  // while the engine uses the info.
  for (size_t group = 0; group < std::size(server.functions); ++group)
    (*info)->lists[group] = {server.functions[group].data(), uint16_t(server.functions[group].size())};
  return DriverCode::Ok;
}

VR_DRIVER_ENTRY(sql_entry, SQLFreeFunctionInfoFromServer)(SQLFunctionInfo* info, DriverMessage) {
  const std::unique_ptr<SQLFunctionInfo> freed(info);
  return DriverCode::Ok;
}

VR_DRIVER_ENTRY(sql_entry, SQLParseSQLExpressionOnServer)
(SQLSession session, const char* text, uint16_t, const char* const*, const char* const*, FieldType* type,
 uint16_t* length, DriverMessage) {
  TestServer& server = serverOf(session);
  // Noted before the decision, so a test also sees the expressions that were refused.
  server.askedExpressions.emplace_back(text);
  if (!server.expressionType) return DriverCode::Handled;
  *type = *server.expressionType;
  return say(length, server.expressionLength);
}

VR_DRIVER_ENTRY(olap_entry, SQLFetchSubVariables)
(SQLSession session, uint32_t* count, char*** names, char*** values, DriverMessage) {
  // Only the two arrays are allocated here. Their elements point into the server's own strings,
  // which must stay unchanged until the arrays are freed.
  auto& variables = serverOf(session).cubeVariables;
  *names = new char*[variables.size()];
  *values = new char*[variables.size()];
  for (size_t i = 0; i < variables.size(); ++i) {
    (*names)[i] = variables[i].first.data();
    (*values)[i] = variables[i].second.data();
  }
  return say(count, variables.size());
}

VR_DRIVER_ENTRY(olap_entry, SQLFreeSubVariables)(uint32_t*, char*** names, char*** values, DriverMessage) {
  // Deletes the arrays with delete[], as they were made with new[], and leaves the strings to the
  // server.
  const std::unique_ptr<char*[]> freedNames(*names), freedValues(*values);
  return DriverCode::Ok;
}

// ---- Tables

VR_DRIVER_ENTRY(sql_entry, SQLOpenDataFileIfRecognizedVer19)
(SQLSession session, SQLServerLogOnBlock*, const char* location, TableKind, const char**,
 DriverFlag* recognized, SQLDataFile* file, DriverMessage) {
  if (serverOf(session).openAnswer != DriverCode::Ok) return serverOf(session).openAnswer;
  auto open = std::make_unique<OpenTable>(OpenTable{*reinterpret_cast<Session*>(session), location});
  *recognized = open->find() != nullptr;
  // An unknown table is no error: the answer is Ok with a handle of 0, and the unique_ptr deletes
  // the unused OpenTable. Otherwise the handle takes over ownership until SQLCloseDataFile.
  return say(file, *recognized ? reinterpret_cast<SQLDataFile>(open.release()) : 0);
}

VR_DRIVER_ENTRY(sql_entry, SQLCloseDataFile)(SQLSession, SQLDataFile* file, DriverMessage) {
  const std::unique_ptr<OpenTable> closed(&tableOf(*file));
  return say(file, 0);
}

VR_DRIVER_ENTRY(sql_entry, SQLFetchDataFileInfoVer70Ex)
(SQLDataFile file, DriverFlag, DataFileInfo** info, SQLParamListB**, DriverMessage) {
  const TestServer::Table* table = tableOf(file).find();
  if (!table) return DriverCode::FileNotFound;
  TableDescription description{table->kind, table->name, table->subType};
  // Takes only the FieldDescription part of each column, without its rows. The key length equals
  // the field's length, so a column can serve whole as a key.
  for (const FieldDescription& column : table->columns)
    description.fields.emplace_back(column).keyLength = column.length;
  *info = new TableBlock(std::move(description), FieldLayout::Current);
  return DriverCode::Ok;
}

VR_DRIVER_ENTRY(sql_entry, SQLFreeDataFileInfo)(DataFileInfo** info, DriverMessage) {
  freeDriverBlock(info);
  return DriverCode::Ok;
}

VR_DRIVER_ENTRY(sql_entry, SQLFetchDataFileIndexInfo)
(SQLDataFile, const DataFileInfo* table, IndexInfo** info, DriverMessage) {
  TableIndexes indexes;
  // A table of three fields gets three indexes, with the keys 0, 1 and 2.
  for (uint16_t field = 0; field < table->fieldCount; ++field)
    indexes.indexes.push_back({.keyFields = {field}});
  *info = new IndexBlock(std::move(indexes));
  return DriverCode::Ok;
}

VR_DRIVER_ENTRY(sql_entry, SQLFreeDataFileIndexInfo)(IndexInfo** info, DriverMessage) {
  freeDriverBlock(info);
  return DriverCode::Ok;
}

// ---- Reading

VR_DRIVER_ENTRY(sql_entry, SQLBuildAndExecSQLQueryVer70Ex)
(SQLSession, SQLServerLogOnBlock*, const SQLDataFile* files, const DataFileInfo* const* descriptions,
 SQLParamListB* const*, const SQLSortFields*, const IndexInfo* const*, const LookupOptions* const*,
 uint16_t tableCount, const SQLQueryTableRecord* const*, uint16_t, const SQLLink* const*, uint16_t,
 DriverFlag, DriverFlag, const SQLUserClauses*, SQLGeneratedClauses*, DriverFlag groupOnServer,
 const SQLWantedField*, uint16_t, const SQLSortFields*, const SQLExpression*, uint16_t expressionCount,
 const SQLQueryOptions* options, DriverMessage) {
  // Refused even if the server claims to group, because readRow can deliver plain rows only.
  if (groupOnServer || expressionCount > 0) return DriverCode::NotSupported;
  // Answered before any table is touched, so the engine can repeat the same call until the server
  // is idle. A query that cannot be cancelled starts even on a busy server.
  if (options && options->canCancel && tableCount && tableOf(files[0]).server->isBusy)
    return DriverCode::StillExecuting;
  const auto cursor = std::make_shared<Cursor>();
  // Ties the tables to one cursor, whose row count is that of the longest column in any of them.
  // Tables of 3 and 5 rows give 5 rows, the last two with nulls for the first table.
  for (uint16_t i = 0; i < tableCount; ++i) {
    OpenTable& open = tableOf(files[i]);
    const TestServer::Table* table = open.find();
    if (!table) return DriverCode::FileNotFound;
    for (const TestServer::Column& column : table->columns)
      cursor->rowCount = std::max(cursor->rowCount, column.rows.size());
    // Holds which fields are wanted and their offsets in the record and the keys, which readRow
    // goes by.
    open.wanted = describeTable(*descriptions[i], FieldLayout::Current);
    open.cursor = cursor;
    // Assigned for each table, since one that led an earlier query may now follow.
    open.leadsQuery = i == 0;
  }
  return DriverCode::Ok;
}

VR_DRIVER_ENTRY(sql_entry, SQLTermDataFileForReading)(SQLDataFile file, DriverMessage) {
  // Gives up this table's share of the cursor only. The table stays open, its memos can still be
  // fetched, and a new query can use it again.
  tableOf(file).cursor.reset();
  return DriverCode::Ok;
}

VR_DRIVER_ENTRY(sql_entry, SQLNRecurringRecordsToRead)(SQLDataFile file, uint32_t* count, DriverMessage) {
  return say(count, tableOf(file).cursor ? tableOf(file).cursor->rowCount : 0);
}

VR_DRIVER_ENTRY(sql_entry, SQLReadNextRecurringRecord)
(SQLSession, SQLDataFile file, std::byte* values, DriverFlag* nulls, std::byte* keys, DriverFlag* keyNulls,
 DriverFlag* got, uint32_t* skipped, DriverMessage) {
  *skipped = 0;
  return readRow(tableOf(file), {values, nulls}, {keys, keyNulls}, got);
}

VR_DRIVER_ENTRY(sql_entry, SQLReadFlatRecord)
(SQLSession, SQLDataFile file, std::byte* values, DriverFlag* nulls, std::byte* keys, DriverFlag* keyNulls,
 DriverFlag* got, DriverMessage) {
  // Takes the same path as SQLReadNextRecurringRecord, so it also moves the cursor if this table
  // leads the query.
  return readRow(tableOf(file), {values, nulls}, {keys, keyNulls}, got);
}

VR_DRIVER_ENTRY(sql_entry, SQLFetchPersistentMemoField)
(SQLDataFile file, const std::byte* slot, char** memo, DriverMessage) {
  const OpenTable& open = tableOf(file);
  const uint32_t place = valueAs<uint32_t>(slot);
  // The slot must be one that writeValue filled for this same table, since places are counted per
  // open table.
  if (place >= open.memos.size()) return DriverCode::Failed;
  *memo = newDriverMemo(open.memos[place], open.memoTypes[place]);
  return DriverCode::Ok;
}

VR_DRIVER_ENTRY(sql_entry, SQLFreePersistentMemoField)(SQLDataFile, char** memo, DriverMessage) {
  // Releases what newDriverMemo made for the caller. The table's own copy remains, so the same
  // slot can be fetched again.
  freeDriverText(memo);
  return DriverCode::Ok;
}
