// The entries that build a query over open tables, and read its records. sql_api.h tells what the parameters
// without a name are.
#include <limits>

#include "database/drivers/sql_turns_api.h"
#include "plugins/database/common/sql_driver/handles.h"
#include "plugins/database/common/sql_driver/library.h"

namespace vr::sql {
namespace {

QueryLink queryLinkOf(const SQLLink& link, std::span<const DataFileInfo* const> tables) {
  auto positionOf = [&](const DataFileInfo* table) {
    const auto found = std::ranges::find(tables, table);
    if (found == tables.end())
      throw Failure(DriverCode::Failed, textId::sqlBadRequest, {table ? table->name : ""});
    return size_t(found - tables.begin());
  };
  QueryLink result{positionOf(link.from), positionOf(link.to), {}, link.join, link.partialMatch != 0};
  for (uint16_t i = 0; i < link.fieldCount; ++i)
    result.fields.emplace_back(link.fromFields[i], link.toFields[i]);
  return result;
}

// The key fields are those of the chosen indexes, one index after the other.
KeyFields keyFieldsOf(const IndexInfo* info, const LookupOptions* options) {
  KeyFields key{.partialMatch = options && options->partialMatch};
  if (!info || !info->chosenCount) return key;
  const TableIndexes indexes = describeIndexes(*info);
  for (const uint16_t chosen : indexes.chosen)
    if (chosen < indexes.indexes.size())
      std::ranges::copy(indexes.indexes[chosen].keyFields, std::back_inserter(key.positions));
  return key;
}

SQLUserParts userPartsOf(const SQLUserClauses* clauses) {
  if (!clauses) return {};
  const auto partOf = [](const SQLUserClauses::Clause& clause) {
    return SQLUserParts::Clause{clause.replaced != 0, driverText(clause.before), driverText(clause.after)};
  };
  return {partOf(clauses->from), partOf(clauses->where), partOf(clauses->groupBy), partOf(clauses->orderBy)};
}

std::span<const SQLSortField> sortFieldsOf(const SQLSortFields* list) {
  return list ? driverArray(list->fields, list->count) : std::span<const SQLSortField>();
}

void handOutClauses(const SQLGeneratedParts& parts, SQLGeneratedClauses& generated) {
  const auto handOut = [](const SQLGeneratedParts::Clause& part, SQLGeneratedClauses::Clause& clause) {
    clause.keyword = newDriverText(part.keyword);
    clause.body = newDriverText(part.body);
  };
  generated.select = newDriverText(parts.select);
  handOut(parts.from, generated.from);
  handOut(parts.where, generated.where);
  handOut(parts.groupBy, generated.groupBy);
  handOut(parts.orderBy, generated.orderBy);
  generated.omitted = parts.omitted;
}

// Answers whether the query has begun to deliver. The caller can cancel only between two waits.
bool startQuery(Query& query, const SQLQueryOptions* options) {
  constexpr uint32_t kMostMillisecondsOfWait = 1000;
  if (options && options->canCancel)
    return query.startWithin(
        std::chrono::milliseconds(std::min(options->waitMilliseconds, kMostMillisecondsOfWait)));
  query.start();
  return true;
}

// Runs a step of a table's query, then writes the table's fields of the present row. Only the first table of
// a group moves the query; the others take their columns from where it stands.
template <class Move>
DriverCode readRecord(SQLDataFile file, FieldArea record, FieldArea keys, DriverFlag& gotRecord,
                      DriverMessage message, Move move) {
  gotRecord = 0;
  return answer(message, [&] {
    const OpenTable& table = tableOf(file);
    Query& query = table.runningQuery();
    if (table.position == 0) move(query);
    gotRecord = query.write(table.position, record, keys);
  });
}

}  // namespace

// While the query is still executing, the same call goes on waiting for it. When only the text is wanted, the
// database is still shown one that the user has edited.
VR_DRIVER_ENTRY(sql_entry, SQLBuildAndExecSQLQueryVer70Ex)
(SQLSession session, SQLServerLogOnBlock* block, const SQLDataFile* files,
 const DataFileInfo* const* descriptions, SQLParamListB* const* params, const SQLSortFields* sorts,
 const IndexInfo* const* indexes, const LookupOptions* const* lookups, uint16_t tableCount,
 const SQLQueryTableRecord* const* ranges, uint16_t rangeCount, const SQLLink* const* links,
 uint16_t linkCount, DriverFlag drivesRead, DriverFlag textOnly, const SQLUserClauses* userClauses,
 SQLGeneratedClauses* generated, DriverFlag groupOnServer, const SQLWantedField* wanted, uint16_t wantedCount,
 const SQLSortFields* groups, const SQLExpression* expressions, uint16_t expressionCount,
 const SQLQueryOptions* options, DriverMessage message) {
  if (tableCount == 0) return DriverCode::NotSupported;

  const auto build = [&] {
    std::vector<QueryTable> tables;
    for (uint16_t i = 0; i < tableCount; ++i) {
      const OpenTable& open = tableOf(files[i]);
      tables.push_back({open.table, open.columns, describeTable(*descriptions[i], FieldLayout::Current),
                        argumentsFor(open.table, params ? params[i] : nullptr)});
    }
    if (!sessionOf(session)->isSqlite()) giveDistinctAliases(tables);
    std::vector<QueryLink> queryLinks;
    for (const SQLLink* link : std::span(links, linkCount))
      queryLinks.push_back(queryLinkOf(*link, {descriptions, tableCount}));
    const ServerWork work{.ranges = driverArray(ranges, rangeCount),
                          .selection = options ? options->selection : nullptr,
                          .sorts = sortFieldsOf(sorts),
                          .groups = sortFieldsOf(groups),
                          .wanted = driverArray(wanted, wantedCount),
                          .expressions = driverArray(expressions, expressionCount),
                          .isGrouped = groupOnServer != 0,
                          .isDistinct = options && options->distinct,
                          .startsAtOnce = drivesRead && !textOnly,
                          .letterCase = tableOf(files[0]).letterCase,
                          .userParts = userPartsOf(userClauses)};
    // Rows are wanted only when the query runs.
    const std::shared_ptr<Session> source =
        textOnly ? sessionOf(session)
                 : driverPart().sessionFor(sessionOf(session), tables, block ? block->openOptions : nullptr);
    const auto query = std::make_shared<Query>(
        source, Select(std::move(tables), std::move(queryLinks)),
        keyFieldsOf(indexes ? indexes[0] : nullptr, lookups ? lookups[0] : nullptr), work);
    if (textOnly && work.userParts != SQLUserParts()) query->check();
    return query;
  };

  bool isExecuting = false;
  const DriverCode code = answer(message, [&] {
    std::shared_ptr<Query> query = tableOf(files[0]).query;
    if (!query || !query->isStarting()) query = build();
    if (drivesRead && !textOnly) isExecuting = !startQuery(*query, options);
    if (generated && !isExecuting) handOutClauses(query->shownParts(), *generated);
    for (uint16_t i = 0; i < tableCount; ++i) {
      OpenTable& open = tableOf(files[i]);
      open.query = query;
      open.position = i;
      open.drivesRead = drivesRead;
    }
  });
  return code == DriverCode::Ok && isExecuting ? DriverCode::StillExecuting : code;
}

VR_DRIVER_ENTRY(sql_entry, SQLCancelExecution)
(SQLSession, SQLServerLogOnBlock*, const SQLDataFile* files, const DataFileInfo* const*, uint16_t tableCount,
 void*, DriverMessage) {
  for (const SQLDataFile file : std::span(files, tableCount)) tableOf(file).query.reset();
  return DriverCode::Ok;
}

VR_DRIVER_ENTRY(sql_entry, SQLFreeSQLQueryVer110)(SQLGeneratedClauses* generated, DriverMessage) {
  if (!generated) return DriverCode::Ok;
  freeDriverText(&generated->select);
  for (auto* clause : {&generated->from, &generated->where, &generated->groupBy, &generated->orderBy}) {
    freeDriverText(&clause->keyword);
    freeDriverText(&clause->body);
  }
  return DriverCode::Ok;
}

VR_DRIVER_ENTRY(sql_entry, SQLTermDataFileForReading)(SQLDataFile file, DriverMessage) {
  tableOf(file).query.reset();
  return DriverCode::Ok;
}

// To count the records of the driving table would be to read them twice.
VR_DRIVER_ENTRY(sql_entry, SQLNRecurringRecordsToRead)
(SQLDataFile file, uint32_t* count, DriverMessage message) {
  *count = 0;
  const OpenTable& table = tableOf(file);
  if (table.drivesRead || !table.query) return DriverCode::Ok;
  return answer(message, [&] {
    *count = uint32_t(std::min<uint64_t>(table.query->countRows(), std::numeric_limits<uint32_t>::max()));
  });
}

// ---- Records

VR_DRIVER_ENTRY(sql_entry, SQLIsNextRecordThere)
(SQLDataFile file, uint32_t milliseconds, DriverFlag* isThere, DriverMessage message) {
  *isThere = 1;  // so a failure comes with the record
  return answer(message, [&] {
    const OpenTable& table = tableOf(file);
    if (table.query) *isThere = table.query->isNextThereWithin(std::chrono::milliseconds(milliseconds));
  });
}

VR_DRIVER_ENTRY(sql_entry, SQLReadNextRecurringRecord20)
(SQLSession, SQLDataFile file, std::byte* values, DriverFlag* nulls, std::byte* keys, DriverFlag* keyNulls,
 DriverFlag* gotRecord, uint32_t* skipped, const SQLWantedField*, uint16_t, const SQLReadStatus* status,
 DriverMessage message) {
  if (skipped) *skipped = 0;
  const DriverCode code = readRecord(file, {values, nulls}, {keys, keyNulls}, *gotRecord, message,
                                     [](Query& query) { query.next(); });
  if (code != DriverCode::Ok || !status || !status->wantsComputed) return code;
  return answer(message, [&] {
    tableOf(file).runningQuery().writeComputed({status->computedValues, status->computedNulls});
  });
}

// A table that a report has stored as flat gives its first row.
VR_DRIVER_ENTRY(sql_entry, SQLReadFlatRecord20)
(SQLSession, SQLDataFile file, std::byte* values, DriverFlag* nulls, std::byte* keys, DriverFlag* keyNulls,
 DriverFlag* gotRecord, const SQLWantedField*, uint16_t, const SQLReadStatus*, DriverMessage message) {
  return readRecord(file, {values, nulls}, {keys, keyNulls}, *gotRecord, message, [](Query& query) {
    query.rewind();
    query.next();
  });
}

VR_DRIVER_ENTRY(sql_entry, SQLLookupMatchingRecurringRecord)
(SQLSession, SQLDataFile file, const std::byte* key, const DriverFlag* partNulls, uint16_t partCount,
 DriverFlag firstTime, std::byte* values, DriverFlag* nulls, std::byte* keys, DriverFlag* keyNulls,
 DriverFlag* gotRecord, DriverMessage message) {
  return readRecord(file, {values, nulls}, {keys, keyNulls}, *gotRecord, message, [&](Query& query) {
    if (firstTime)
      query.lookUp(key, {partNulls, partCount});
    else
      query.next();
  });
}

VR_DRIVER_ENTRY(sql_entry, SQLResetRecurringRecord)(SQLSession, SQLDataFile file, DriverMessage message) {
  return answer(message, [&] { tableOf(file).runningQuery().rewind(); });
}

VR_DRIVER_ENTRY(sql_entry, SQLFetchPersistentMemoField)
(SQLDataFile file, const std::byte* slot, char** memo, DriverMessage message) {
  return answer(message, [&] {
    const OpenTable& table = tableOf(file);
    *memo = table.runningQuery().newMemo(table.position, slot);
    if (!*memo) throw Failure(DriverCode::Failed, textId::sqlBadRequest, {table.table.name});
  });
}

VR_DRIVER_ENTRY(sql_entry, SQLFreePersistentMemoField)(SQLDataFile, char** memo, DriverMessage) {
  freeDriverText(memo);
  return DriverCode::Ok;
}

}  // namespace vr::sql
