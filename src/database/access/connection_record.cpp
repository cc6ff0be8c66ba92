/*
 * Keeps the table records of one report, finds them by name or by server, and finds names for new
 * and renamed ones. DBMakeTableRecord checks and completes a record before Append takes it, so a
 * step that fails adds no table. Append, Remove and RemoveAll change the list of tables only
 * inside OpenedDatabaseList::Change, because other threads look at the tables through that list.
 * The objects that ItemOf makes are keyed by the address of their record, and go before it does.
 */
#include "database/access/connection_record.h"

#include <algorithm>
#include <utility>

#include "database/access/database_dialogs.h"
#include "database/access/registry/driver_names.h"
#include "database/access/registry/opened_list.h"
#include "database/access/registry/session.h"
#include "database/access/remembered_parameters.h"
#include "database/access/table_names.h"
#include "database/definition/table_item.h"
#include "framework/options/options_store.h"

namespace vr {
namespace {

// Fields and indexes are numbered with 16 bits.
bool isSoundTable(const DBTableRecord& table) {
  // Key fields are positions in table.fields: with three fields 0 to 2 pass, and 3 makes the table
  // unsound.
  for (const DBIndexRecord& index : table.indexes)
    for (uint16_t field : index.keyFields)
      if (field >= table.fields.size()) return false;
  return table.fields.size() <= UINT16_MAX && table.indexes.size() <= UINT16_MAX &&
         table.generatedIndexCount <= table.indexes.size();
}

DBTableRecord* findTableExcept(const DBConnectionRecord& connection, std::string_view name,
                               const DBTableRecord* except) {
  // The loose pass starts only when no table matched exactly, so an exact match late in the list
  // wins over a loose one before it.
  for (DBNameMatch match : {DBNameMatch::Exact, DBNameMatch::Loose})
    for (const auto& table : connection.Tables())
      if (table.get() != except && DBCompareNames(table->name, name, match)) return table.get();
  return nullptr;
}

}  // namespace

DBConnectionRecord::DBConnectionRecord() {
  OpenedDatabaseList::Add(*this);
}

DBConnectionRecord::~DBConnectionRecord() {
  OpenedDatabaseList::Remove(*this);
}

DBTableRecord& DBConnectionRecord::Append(DBTableRecord values) {
  // The vector holds pointers, so its growth moves no record and the returned reference stays good
  // until the table is removed.
  auto table = std::make_unique<DBTableRecord>(std::move(values));
  OpenedDatabaseList::Change([&] { tables_.push_back(std::move(table)); });
  return *tables_.back();
}

ErrorCode DBConnectionRecord::Remove(const DBTableRecord& table) {
  const auto place = std::ranges::find(tables_, &table, &std::unique_ptr<DBTableRecord>::get);
  if (place == tables_.end()) return QMSetError(error::dictionaryIntegrityError);
  items_.extract(&table);  // It has left the map when its dependents hear that it goes.
  DBLinkRemoveForTable(links, table);
  // The record dies here, so its links had to go first and `table` must not be used afterwards.
  OpenedDatabaseList::Change([&] { tables_.erase(place); });
  return 0;
}

void DBConnectionRecord::RemoveAll() {
  std::exchange(items_, {});  // As in Remove, the map is empty when their dependents hear.
  links.clear();
  OpenedDatabaseList::Change([&] { tables_.clear(); });
}

DBTableItem& DBConnectionRecord::ItemOf(DBTableRecord& table) {
  std::unique_ptr<DBTableItem>& item = items_[&table];
  if (!item) item = std::make_unique<DBTableItem>(*this, table);
  return *item;
}

void DBConnectionRecord::OnFieldsChanged(const DBTableRecord& table) {
  // A table whose object was never asked for has nothing to refresh, and none is made for it.
  if (const auto item = items_.find(&table); item != items_.end()) item->second->Refresh();
}

DBTableRecord* DBFindTableRecord(const DBConnectionRecord& connection, std::string_view name) {
  return findTableExcept(connection, name, nullptr);
}

ErrorCode DBChooseTableName(const DBConnectionRecord& connection, std::string& name,
                            const DBTableRecord* except) {
  std::string proposal = DBNameForTable(name);
  // With aliases on, the first round asks nobody; after a clash each further round asks, if the
  // connection allows it. With Orders and Orders_1 taken, a proposal Orders that nobody edits ends
  // as Orders_1_1. `name` is written only after the loop, so cancelling leaves it as it was.
  for (bool ask = !GetDatabaseOptions().Aliases;; ask = true) {
    if (ask && connection.asksForNames)
      if (auto e = GetDatabaseDialogs().ConfirmAlias(proposal)) return e;
    if (!findTableExcept(connection, proposal, except)) break;
    proposal += "_1";
  }
  name = std::move(proposal);
  return 0;
}

ErrorCode DBMakeTableRecord(DBConnectionRecord& connection, DBTableRecord values, DBTableNaming naming,
                            DBTableRecord*& made) {
  made = nullptr;
  if (!isSoundTable(values)) return QMSetError(error::dictionaryIntegrityError);
  if (naming == DBTableNaming::Choose)
    if (auto e = DBChooseTableName(connection, values.name)) return e;
  if (!values.isServerTable && values.fileName.empty()) values.SetFullPath(values.location);
  // Other kinds lose their parameters here, so the step below concerns stored procedures alone.
  if (values.kind != TableKind::StoredProcedure) values.parameters.reset();
  if (values.logOn && values.parameters && !values.parameters->empty())
    if (auto e = SyncStoredProcParams(
            connection, values.physicalName, *values.parameters,
            {.useDriverValues = connection.changeKind == DBChangeKind::OldParametersRead}))
      return e;
  made = &connection.Append(std::move(values));
  return 0;
}

ErrorCode DBRenameTableRecord(DBConnectionRecord& connection, DBTableRecord& table, std::string proposal,
                              const DBRenameCallback& onRename) {
  // The table itself is left out of the search, so its present name is no clash.
  if (auto e = DBChooseTableName(connection, proposal, &table)) return e;
  // The old name is passed as a view of table.name, so the callback must run before the assignment
  // below.
  if (onRename) onRename(table.name, proposal);
  table.name = std::move(proposal);
  return 0;
}

std::vector<size_t> DBFindServerTables(const DBConnectionRecord& connection, std::string_view driverName,
                                       const DBLogOnTexts& logOn, const DBGlobalBuffer* connectBuffer) {
  std::vector<size_t> positions;
  for (size_t i = 0; i < connection.Tables().size(); ++i) {
    const DBTableRecord& table = *connection.Tables()[i];
    if (!table.isServerTable || !table.logOn || !DBDriverNamesMatch(table.driverName, driverName)) continue;
    if (DBLeadsThere({*table.logOn, table.connectBuffer.get()}, {logOn, connectBuffer}, DBLogOnMatch::User))
      positions.push_back(i);
  }
  return positions;
}

ErrorCode DBFindTablesOnSameServer(const DBConnectionRecord& connection, const DBTableRecord& table,
                                   std::vector<size_t>& positions) {
  positions.clear();
  if (!table.isServerTable) return QMSetError(error::notSupported);
  // A server table without log-on values gives an empty list and no error.
  if (table.logOn)
    positions = DBFindServerTables(connection, table.driverName, *table.logOn, table.connectBuffer.get());
  return 0;
}

}  // namespace vr
