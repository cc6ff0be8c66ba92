/*
 * Builds the list of tables that take part in a read, and the descriptions and indexes that
 * drivers get for them. DBBuildReadTableList gathers tables from the used fields, the server
 * request and the pushed-down expressions, then sorts them as in the report. DBAddReadTable is the
 * one way into the list and keeps each table unique. The plan owns its entries but only points to
 * the connection's table records, which must outlive it.
 */
#include "database/access/read/read_plan.h"

#include <algorithm>

#include "database/access/table_driver.h"

namespace vr {

TableDescription DBMakeDataFileInfo(const DBTableRecord& table) {
  TableDescription description{table.kind, table.physicalName, table.subType, table.fields};
  for (FieldDescription& field : description.fields) {
    // The fields are copied from the stored table, so any marks and offsets they bring along are
    // cleared.
    field.inRecord = field.inKeys = false;
    field.recordOffset = field.keyOffset = 0;
    if (field.keyLength == 0) field.keyLength = field.length;  // The driver gave no length for keys.
  }
  // DBPlaceKeyFields replaces both numbers once a field of the table is marked for keys.
  if (table.creationFlag) description.keyAreaLength = description.keyFieldCount = 0xFFFF;
  return description;
}

TableIndexes DBMakeIndexInfo(const DBTableRecord& table) {
  return {.indexes = table.indexes};
}

DBReadTable* DBFindReadTable(const DBReadPlan& plan, const DBTableRecord& record) {
  // Tables are matched by the address of their record, not by name. The pointer returned stays
  // good while the list grows or is sorted, since each entry is allocated on its own.
  for (const auto& table : plan.tables)
    if (table->record == &record) return table.get();
  return nullptr;
}

ErrorCode DBAddReadTable(DBReadPlan& plan, DBTableRecord& record) {
  if (DBFindReadTable(plan, record)) return 0;
  if (record.kind == TableKind::StoredProcedure && !record.parameters)
    return QMSetError(error::fileIntegrityError);
  auto table = std::make_unique<DBReadTable>();
  table->record = &record;
  plan.tables.push_back(std::move(table));
  return 0;
}

ErrorCode DBCollectUsedFields(const DBOpenedDatabase& database, std::vector<DBTableColumn>& fields) {
  fields = database.fields.UsedFields();
  for (const SQLQueryField& wanted : database.serverRequest.wantedFields) {
    if (DBIsComputedField(wanted)) continue;
    DBTableRecord* table = DBFindTableRecord(database.Connection(), wanted.table);
    const auto number = table ? DBFindField(*table, wanted.field) : std::nullopt;
    // This covers both a table that is not found and a field that its table lacks.
    if (!number) return QMSetError(error::notSupported);
    // A field that is also in use by the report may now be listed twice. Callers must put up with
    // that.
    fields.push_back({table, *number});
  }
  return 0;
}

// The first of several tables that could drive a read does. Which one that is must not depend on the order in
// which fields came into use: a stored report takes them into use in another one.
static void sortAsInReport(const DBConnectionRecord& connection, DBReadPlan& plan) {
  // The sort key is the table's position in the connection's list. If the report has A, B and C, a
  // plan of C and A becomes A and C.
  const auto placeOf = [&](const std::unique_ptr<DBReadTable>& table) {
    return std::ranges::find(connection.Tables(), table->record,
                             [](const auto& record) { return record.get(); });
  };
  std::ranges::sort(plan.tables, {}, placeOf);
}

ErrorCode DBBuildReadTableList(const DBOpenedDatabase& database, DBReadPlan& plan) {
  // This destroys the earlier entries, so pointers to them must not be kept across the call.
  plan = {};
  std::vector<DBTableColumn> fields;
  if (auto e = DBCollectUsedFields(database, fields)) return e;
  for (const DBTableColumn field : fields)
    if (auto e = DBAddReadTable(plan, *field.table)) return e;

  // A summary or an expression needs its table, though no field of it may be read.
  for (const SQLQueryField& wanted : database.serverRequest.wantedFields) {
    // A computed field may name no table, and then it adds none.
    if (wanted.table.empty()) continue;
    DBTableRecord* table = DBFindTableRecord(database.Connection(), wanted.table);
    if (!table) return QMSetError(error::notSupported);
    if (auto e = DBAddReadTable(plan, *table)) return e;
  }
  // A name that the connection does not know is passed over here, whereas an unknown table of a
  // wanted field above fails the call.
  for (const std::string& name : database.pushDown.expressionTables)
    if (DBTableRecord* table = DBFindTableRecord(database.Connection(), name))
      if (auto e = DBAddReadTable(plan, *table)) return e;
  sortAsInReport(database.Connection(), plan);
  return 0;
}

ErrorCode DBListAllReadTables(const DBOpenedDatabase& database, DBReadPlan& plan) {
  plan = {};
  // The connection's list already has the report's order, so no sorting is needed.
  for (const auto& table : database.Connection().Tables())
    if (auto e = DBAddReadTable(plan, *table)) return e;
  return 0;
}

bool DBIsQueryTable(const DBTableRecord& table) {
  SQLCompatibility answer;
  if (table.isServerTable) {
    std::shared_ptr<PhysSQLDriver> driver;
    // Error codes are 0 on success, so each step runs only if the one before it worked, and
    // canBuildQuery is read only after the driver has answered.
    return !DBGetTableServerDriver(table, driver) && !driver->SQLServerCompatible(answer) &&
           answer.canBuildQuery;
  }
  std::shared_ptr<PhysDbDriver> driver;
  return !DBGetTableFileDriver(table, driver) && !driver->SQLCompatible(answer) && answer.canBuildQuery;
}

}  // namespace vr
