// The entries that build a query over open tables, and read its records.
#include <limits>

#include "plugins/database/x2sodbc/handles.h"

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
  const TableIndexes indexes = info ? describeIndexes(*info) : TableIndexes();
  for (const uint16_t chosen : indexes.chosen)
    if (chosen < indexes.indexes.size())
      std::ranges::copy(indexes.indexes[chosen].keyFields, std::back_inserter(key.positions));
  return key;
}

bool hasUserText(const SQLUserClauses* clauses) {
  if (!clauses) return false;
  auto isWritten = [](const SQLUserClauses::Clause& clause) {
    return clause.replaced || !valueText(clause.before).empty() || !valueText(clause.after).empty();
  };
  return std::ranges::any_of(std::array{clauses->from, clauses->where, clauses->groupBy, clauses->orderBy},
                             isWritten);
}

void handOutClauses(const Clauses& clauses, SQLGeneratedClauses& generated) {
  generated.select = newDriverText("SELECT " + clauses.values);
  generated.from = {newDriverText(" FROM "), newDriverText(clauses.from)};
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

// Ranges and sort fields are offers, which this driver passes over as its capabilities say. It refuses all
// that would change the rows.
VR_DRIVER_ENTRY(sql_entry, SQLBuildAndExecSQLQueryVer70Ex)
(SQLSession session, SQLServerLogOnBlock*, const SQLDataFile* files, const DataFileInfo* const* descriptions,
 SQLParamListB* const*, const SQLSortFields*, const IndexInfo* const* indexes,
 const LookupOptions* const* lookups, uint16_t tableCount, const SQLQueryTableRecord* const*, uint16_t,
 const SQLLink* const* links, uint16_t linkCount, DriverFlag drivesRead, DriverFlag textOnly,
 const SQLUserClauses* userClauses, SQLGeneratedClauses* generated, DriverFlag groupOnServer,
 const SQLWantedField*, uint16_t, const SQLSortFields*, const SQLExpression*, uint16_t expressionCount,
 const SQLQueryOptions* options, DriverMessage message) {
  if (tableCount == 0 || groupOnServer || expressionCount > 0 || (options && options->distinct) ||
      hasUserText(userClauses))
    return DriverCode::NotSupported;

  return answer(message, [&] {
    std::vector<QueryTable> tables;
    for (uint16_t i = 0; i < tableCount; ++i) {
      const OpenTable& open = tableOf(files[i]);
      tables.push_back({open.table, open.columns, describeTable(*descriptions[i], FieldLayout::Current)});
    }
    std::vector<QueryLink> queryLinks;
    for (const SQLLink* link : std::span(links, linkCount))
      queryLinks.push_back(queryLinkOf(*link, {descriptions, tableCount}));

    const auto query =
        std::make_shared<Query>(sessionOf(session), Select(std::move(tables), queryLinks),
                                keyFieldsOf(indexes ? indexes[0] : nullptr, lookups ? lookups[0] : nullptr));
    if (drivesRead && !textOnly) query->start();
    if (generated) handOutClauses(query->clauses(), *generated);
    for (uint16_t i = 0; i < tableCount; ++i) {
      OpenTable& open = tableOf(files[i]);
      open.query = query;
      open.position = i;
      open.drivesRead = drivesRead;
    }
  });
}

VR_DRIVER_ENTRY(sql_entry, SQLFreeSQLQueryVer110)(SQLGeneratedClauses* generated, DriverMessage) {
  if (!generated) return DriverCode::Ok;
  for (char** text : {&generated->select, &generated->from.keyword, &generated->from.body})
    freeDriverText(text);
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

VR_DRIVER_ENTRY(sql_entry, SQLReadNextRecurringRecord20)
(SQLSession, SQLDataFile file, std::byte* values, DriverFlag* nulls, std::byte* keys, DriverFlag* keyNulls,
 DriverFlag* gotRecord, uint32_t* skipped, const SQLWantedField*, uint16_t, const SQLReadStatus*,
 DriverMessage message) {
  if (skipped) *skipped = 0;
  return readRecord(file, {values, nulls}, {keys, keyNulls}, *gotRecord, message,
                    [](Query& query) { query.next(); });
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
