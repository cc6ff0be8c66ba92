/*
 * Turns the report's conditions and sort fields into ranges and index choices for a driver.
 * DBDefSetRangeFields and DBDefSetTableOrder store what may be served, DBDefCheckIndexUse decides
 * whether an index delivers the order, and DBChooseIndexForRead uses both results for one table.
 * The check has to follow the setting of the order, because a new order replaces the whole
 * sortOrder, including sortedByIndex. DBIndexedTable lets the same choice work for a report's
 * tables and for those of a document.
 */
#include "database/access/read/driver_ranges.h"

#include <algorithm>

#include "database/access/read/read_state.h"
#include "database/access/table_driver.h"
#include "database/documents/document_fields.h"
#include "database/documents/document_order.h"

namespace vr {
namespace {

// SQL-compatible tables are accepted without getting a driver. For the others, a driver that
// cannot be had means no.
bool driverReadsRanges(const DBTableRecord& table) {
  if (DBDefIsSqlCompatible(table)) return true;
  if (table.isServerTable) {
    std::shared_ptr<PhysSQLDriver> driver;
    // The error code is tested first, so the driver is asked only when there is one.
    return !DBGetTableServerDriver(table, driver) && driver->IsRangeOfValuesReadable();
  }
  std::shared_ptr<PhysDbDriver> driver;
  bool reads = false;
  // Two things must hold: the question itself succeeded, and the answer in `reads` is yes.
  return !DBGetTableFileDriver(table, driver) && !driver->CanReadRangeOfValues(reads) && reads;
}

// A driver takes a pair without ends for a test for null, and reads as many bytes as the field's type has.
bool canBeSaidToDriver(const ColumnRanges& condition, const DBFieldRecord& field) {
  // A size of 0 stands for a type without a fixed size, where each length fits. For a type of 8
  // bytes, an end of 4 bytes is refused.
  const auto fits = [&](const ValueBytes& end) {
    return end.IsNull() || FixedSizeOf(field.type) == 0 || end.size() == FixedSizeOf(field.type);
  };
  // The test for emptiness is needed because all_of is true for an empty list. One unfit entry
  // rules out the whole condition, so a driver does not get part of a list.
  return !condition.entries.empty() && std::ranges::all_of(condition.entries, [&](const RangeElement& entry) {
    // An entry from 5 upwards passes when testsNull is false, since one end is there. An entry
    // without ends passes only when testsNull is true.
    return (entry.lower.IsNull() && entry.upper.IsNull()) == condition.testsNull && fits(entry.lower) &&
           fits(entry.upper);
  });
}

// The range 1 to 5 passes; the list 1 to 5 and 8 to 9 has two entries and does not.
bool isOnePlainRange(const ColumnRanges& condition) {
  return condition.entries.size() == 1 && condition.positive && condition.pattern == PatternKind::None;
}

RangeDescription DBMakeDriverRange(const ColumnRanges& condition, const DBFieldRecord& field) {
  RangeDescription range{field.name, field.type, field.length, condition.positive, condition.pattern};
  for (const RangeElement& entry : condition.entries) range.pairs.push_back(DBDriverPairOf(entry));
  return range;
}

// The conditions on each of the table's fields, in their order.
std::vector<std::vector<const ColumnRanges*>> conditionsByField(const DBOpenedDatabase& database,
                                                                const DBIndexedTable& table) {
  // Each field has a place, empty when it has no usable condition, so field numbers index it
  // directly. The pointers lead into `rangeFields` and are good only until that is replaced.
  std::vector<std::vector<const ColumnRanges*>> conditions(table.fields.size());
  for (const ColumnRanges& condition : database.rangeFields) {
    const std::optional<uint16_t> number = table.numberOf(condition.column);
    if (number && canBeSaidToDriver(condition, table.fields[*number]))
      conditions[*number].push_back(&condition);
  }
  return conditions;
}

// The first table sets the measure. If it is a file, any other file will do, wherever it lies; if
// it is on a server, the other must be on the same one.
bool liesWith(const DBTableRecord& first, const DBTableRecord& other) {
  return first.isServerTable ? DBTablesOnSameServer(first, other) : !other.isServerTable;
}

}  // namespace

RangeDescription::Pair DBDriverPairOf(const RangeElement& entry, size_t keywordLength) {
  // An end that is not null must have at least `keywordLength` bytes. With a keyword of 2 bytes,
  // an end of 6 bytes yields its last 4; a missing end yields no bytes.
  const auto rest = [&](const ValueBytes& end) {
    const auto* bytes = static_cast<const uint8_t*>(end.data());
    return end.IsNull() ? std::vector<uint8_t>() : std::vector(bytes + keywordLength, bytes + end.size());
  };
  // For values above 5, the lower end is 5 and exclusive, and the missing upper end is marked
  // inclusive.
  return {rest(entry.lower), rest(entry.upper), entry.lower.IsNull() || entry.lowerInclusive,
          entry.upper.IsNull() || entry.upperInclusive};
}

void DBDefSetRangeFields(DBOpenedDatabase& database, std::vector<ColumnRanges> conditions) {
  // The conditions that stay keep their order, which matters because DBBuildRangesForIndex takes
  // the last usable one for a file's key.
  std::erase_if(conditions, [&](const ColumnRanges& condition) {
    if (const DBTableField* physical = DBPhysicalFieldOf(database, condition.column))
      return !DBSourceReadsRanges(physical->GetOwner());
    const auto field = database.fields.Resolve(condition.column);
    return !field || !driverReadsRanges(*field->table);
  });
  database.rangeFields = std::move(conditions);
}

// Writes each flag anew, so an earlier mark disappears with its condition. A condition without
// entries does not count.
void DBDefMarkRangedFields(const DBOpenedDatabase& database, std::span<DBRangedField> items) {
  for (DBRangedField& item : items)
    item.ranged = database.options.useIndexForSpeed &&
                  std::ranges::any_of(database.rangeFields, [&](const ColumnRanges& condition) {
                    return condition.column == item.field && !condition.entries.empty();
                  });
}

// The return value and `usableCount` answer different questions: three sort fields in files give
// true and 3, while a suitable order on one server gives true and 0.
bool DBDefCheckOrderOnOneServer(const DBOpenedDatabase& database, std::span<const DBSortField> order,
                                size_t& usableCount) {
  usableCount = 0;
  if (database.HasDocument()) return DBCheckDocumentOrder(database, order, usableCount);
  const DBTableRecord* first = nullptr;
  for (const DBSortField& sort : order) {
    const auto field = database.fields.Resolve(sort.field);
    if (!field) return false;
    if (!first) first = field->table;
    if (!liesWith(*first, *field->table)) return false;
  }
  // An empty order also ends here, with true and a count of 0.
  if (!first || !first->isServerTable) {
    usableCount = order.size();
    return true;
  }
  // On a server the fields that are used without being sorted by matter too.
  return std::ranges::all_of(database.fields.UsedFields(),
                             [&](DBTableColumn field) { return liesWith(*first, *field.table); });
}

void DBDefSetTableOrder(DBOpenedDatabase& database, std::vector<DBSortField> order, bool complete) {
  // Cleared first, so that a refused order leaves none behind instead of the previous one.
  database.sortOrder = {};
  size_t usableCount = 0;
  // The count is tested as well, because an order on a server and an empty one are approved with a
  // count of 0.
  if (database.options.useIndexForSpeed && DBDefCheckOrderOnOneServer(database, order, usableCount) &&
      usableCount > 0)
    database.sortOrder = {std::move(order), complete};
}

const DBTableRecord* DBDefGetTableOrderSession(const DBOpenedDatabase& database) {
  const DBTableRecord* table = nullptr;
  for (const DBSortField& sort : database.sortOrder.fields) {
    const auto field = database.fields.Resolve(sort.field);
    // A sort field that no longer resolves also gives null.
    if (!field || (table && field->table != table)) return nullptr;
    table = field->table;
  }
  return table;
}

bool DBDefSortStartsOnServer(const DBOpenedDatabase& database) {
  if (database.sortOrder.fields.empty()) return false;
  const DBFieldHandle first = database.sortOrder.fields[0].field;
  if (const DBTableField* physical = DBPhysicalFieldOf(database, first))
    return physical->GetOwner().IsServerSource();
  const auto field = database.fields.Resolve(first);
  return field && field->table->isServerTable;
}

// Finding no index is no failure: the answer is then 0 and `index` is empty.
ErrorCode DBDefFindSortIndex(const DBOpenedDatabase& database, std::optional<uint16_t>& index) {
  index.reset();
  if (database.HasDocument()) return DBFindDocumentSortIndex(database, index);
  const DBTableRecord* table = DBDefGetTableOrderSession(database);
  if (!table) return 0;
  DBReadPlan trial;
  if (!database.read) {
    // Puts the database's own options in force while the trial is planned, and ends with this
    // block.
    const DBOptionsScope options(database.options);
    if (auto e = DBDefPlanTables(database, trial)) return e;
  }
  const DBReadPlan& plan = database.read ? database.read->plan : trial;
  // An index orders only its own table, so that table must be the first one driven and must not be
  // part of a driving query.
  if (plan.driving.empty() || plan.driving[0]->record != table || plan.driving[0]->inDrivingQuery) return 0;
  if (DBSessionCanReadSortedOrder(database.Connection(), *plan.driving[0]->record))
    index = DBFindSortIndex(database, DBAsIndexedTable(database, *table));
  return 0;
}

ErrorCode DBDefCheckIndexUse(DBOpenedDatabase& database, DBSortDemand demand, bool& served) {
  served = false;
  DBSortOrder& order = database.sortOrder;
  // For an order that starts on a server nothing is looked up, and sortedByIndex keeps its value.
  if (!order.fields.empty() && !DBDefSortStartsOnServer(database)) {
    std::optional<uint16_t> index;
    if (auto e = DBDefFindSortIndex(database, index)) return e;
    // This outlasts the call: DBChooseIndexForRead picks a sort index only when the flag is set.
    order.sortedByIndex = index.has_value();
  }
  const bool inOrder = order.fields.empty() ? !DBDefAnyTableHasParams(database) : order.sortedByIndex;
  // When the report sorts by further fields, an index for the leading ones satisfies LeadingFields
  // but not AllFields.
  served =
      database.options.useIndexForSpeed && inOrder && (order.complete || demand != DBSortDemand::AllFields);
  return 0;
}

// Tables are compared by address, so `table` must be the record that the fields resolve to; with a
// copy, no field would be found.
DBIndexedTable DBAsIndexedTable(const DBOpenedDatabase& database, const DBTableRecord& table) {
  return {.fields = table.fields,
          .indexes = table.indexes,
          .onServer = table.isServerTable,
          .takesAnyRange = table.isServerTable && DBDefIsSqlCompatible(table),
          .numberOf = [&](DBFieldHandle handle) {
            const auto field = database.fields.Resolve(handle);
            return field && field->table == &table ? std::optional(field->number) : std::nullopt;
          }};
}

// For a file the indexes compete by their unbroken run of leading keys. With conditions on A and
// C, an index on A, B, C offers one range, because B stops it. For a server the ranges of the
// indexes are gathered into one list.
DBIndexRanges DBBuildRangesForIndex(const DBOpenedDatabase& database, const DBIndexedTable& table) {
  const auto conditions = conditionsByField(database, table);
  // Several indexes may begin with the same field; this keeps a server from getting its ranges
  // twice.
  std::vector<bool> handedOver(table.fields.size());

  DBIndexRanges best;
  for (size_t number = 0; number < table.indexes.size(); number++) {
    std::vector<RangeDescription> leading;
    for (const uint16_t key : table.indexes[number].keyFields) {
      if (key >= conditions.size()) break;
      std::vector<const ColumnRanges*> usable = conditions[key];
      // Works on a copy, so the conditions remain complete for the next index.
      if (!table.takesAnyRange)
        std::erase_if(usable, [](const ColumnRanges* one) { return !isOnePlainRange(*one); });
      if (usable.empty()) break;
      if (!table.onServer) {
        // A file takes one range for each key. The report itself selects by the others.
        leading.push_back(DBMakeDriverRange(*usable.back(), table.fields[key]));
      } else if (!handedOver[key]) {
        handedOver[key] = true;
        // Only the first range found sets the index; ranges from later indexes do not change it.
        if (best.ranges.empty()) best.index = uint16_t(number);
        for (const ColumnRanges* one : usable)
          best.ranges.push_back(DBMakeDriverRange(*one, table.fields[key]));
      }
    }
    // A tie keeps the earlier index. For a server `leading` stays empty, so this never replaces
    // what was gathered.
    if (leading.size() > best.ranges.size()) best = {std::move(leading), uint16_t(number)};
  }
  return best;
}

DBIndexRanges DBBuildRangesForIndex(const DBOpenedDatabase& database, const DBReadTable& table) {
  return DBBuildRangesForIndex(database, DBAsIndexedTable(database, *table.record));
}

// Does not look at takesAnyRange, so patterns, negated ranges and lists come out too.
std::vector<RangeDescription> DBBuildRangesForTable(const DBOpenedDatabase& database,
                                                    const DBIndexedTable& table) {
  std::vector<RangeDescription> ranges;
  const auto conditions = conditionsByField(database, table);
  for (size_t field = 0; field < conditions.size(); field++)
    for (const ColumnRanges* condition : conditions[field])
      ranges.push_back(DBMakeDriverRange(*condition, table.fields[field]));
  return ranges;
}

std::optional<uint16_t> DBFindSortIndex(const DBOpenedDatabase& database, const DBIndexedTable& table) {
  const std::vector<DBSortField>& order = database.sortOrder.fields;
  for (size_t number = 0; number < table.indexes.size() && !order.empty(); number++) {
    const IndexDescription& index = table.indexes[number];
    const auto sortsBy = [&](const DBSortField& sort, uint16_t key) {
      // An index has one direction for its keys, so an order with A ascending and B descending
      // matches none. A field of another table has no number and equals no key.
      return table.numberOf(sort.field) == key && sort.descending != index.ascending;
    };
    // The sizes are compared first, because std::equal gets no end for the keys and would
    // otherwise run past them.
    if (index.keyFields.size() == order.size() &&
        std::equal(order.begin(), order.end(), index.keyFields.begin(), sortsBy))
      return uint16_t(number);
  }
  return {};
}

std::vector<RangeDescription> DBChooseIndexForRead(const DBOpenedDatabase& database,
                                                   const DBIndexedTable& table, TableIndexes& choice,
                                                   bool readsRanges) {
  DBIndexRanges found;
  if (readsRanges) found = DBBuildRangesForIndex(database, table);
  // Without ranges the caller's rangeIndex is left alone.
  if (!found.ranges.empty()) choice.rangeIndex = found.index;
  if (database.sortOrder.sortedByIndex)
    if (const auto sortIndex = DBFindSortIndex(database, table)) choice.chosen = {*sortIndex};
  // The move is written out because a member of a local variable is not moved by itself on return.
  return std::move(found.ranges);
}

}  // namespace vr
