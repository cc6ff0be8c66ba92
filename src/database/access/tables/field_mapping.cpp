#include "database/access/tables/field_mapping.h"

#include <algorithm>
#include <set>

#include "database/access/database_dialogs.h"
#include "database/access/read/field_services.h"
#include "database/access/server/clause_text.h"
#include "platform/window/application.h"

namespace vr {
namespace {

// With a display there is a user, who may also map fields that the report has only looked at: these have a
// handle too, but no count.
std::set<uint16_t> fieldsToMap(const DBOpenedDatabase& database, const DBTableRecord& table) {
  std::set<uint16_t> fields;
  for (DBFieldHandle handle : database.fields.Handles()) {
    const DBFieldChain::Counts counts = database.fields.CountsOf(handle);
    const auto field = database.fields.Resolve(handle);
    if (field && field->table == &table && (hasDisplay() || counts.uses + counts.holds > 0))
      fields.insert(field->number);
  }
  for (const DBLinkRecord& link : database.Connection().links) {
    if (link.from == &table) fields.insert(link.fromFields.begin(), link.fromFields.end());
    if (link.to != &table) continue;
    for (uint16_t index : link.ServingIndexes())
      if (index < table.indexes.size())
        fields.insert(table.indexes[index].keyFields.begin(), table.indexes[index].keyFields.end());
  }
  return fields;
}

bool canMapTo(FieldType type, const DBTableRecord& current, std::optional<uint16_t> field) {
  return field && *field < current.fields.size() &&
         IsUnmappableFieldType(type) == IsUnmappableFieldType(current.fields[*field].type);
}

std::vector<SQLRenamedColumn> renamedColumns(const DBConnectionRecord& connection, const DBTableRecord& table,
                                             const DBTableRecord& current, const DBFieldMapping& mapping) {
  std::vector<SQLRenamedColumn> columns;
  for (const auto& [before, number] : mapping) {
    if (number >= current.fields.size() || current.fields[number].name == before) continue;
    const bool isOnlyOne = std::ranges::none_of(connection.Tables(), [&, &name = before](const auto& other) {
      return other.get() != &table && DBFindField(*other, name);
    });
    columns.push_back({{table.name, before, isOnlyOne}, current.fields[number].name});
  }
  return columns;
}

struct MappedColumn {
  DBFieldHandle handle = kNoFieldHandle;
  DBColumnInfo before;
  std::optional<DBColumnInfo> now;
};

}  // namespace

bool IsUnmappableFieldType(FieldType type) {
  constexpr int kFirstWithoutPlainValue = 12;  // FieldType::TransientMemo
  return (int(type) < 0 || int(type) >= kFirstWithoutPlainValue) && type != FieldType::DateTime;
}

ErrorCode DBMapTableFields(const DBOpenedDatabase& database, const DBTableRecord& stored,
                           const DBTableRecord& current, DBFieldMapping& mapping) {
  mapping.clear();
  std::vector<DBFieldMapItem> items;
  for (uint16_t number : fieldsToMap(database, stored)) {
    const DBFieldRecord& field = stored.fields.at(number);
    const std::optional<uint16_t> sameName = DBFindFieldAgain(stored, field.name, current);
    items.push_back({field.name, field.description, field.type,
                     canMapTo(field.type, current, sameName) ? sameName : std::nullopt});
  }
  const bool isMapped = database.listener && database.listener->MapFields(items, stored, current);
  if (!isMapped && std::ranges::any_of(items, [](const DBFieldMapItem& item) { return !item.mappedTo; }))
    if (auto e = GetDatabaseDialogs().MapFields(items, current)) return e;
  for (const DBFieldMapItem& item : items)
    mapping[item.name] = canMapTo(item.type, current, item.mappedTo) ? *item.mappedTo : kUnmappedField;
  return 0;
}

void DBDefReplaceTable(DBOpenedDatabase& database, DBTableRecord& stored, DBTableRecord current,
                       const DBFieldMapping& mapping) {
  std::vector<MappedColumn> columns;
  for (DBFieldHandle handle : database.fields.Handles()) {
    const auto field = database.fields.Resolve(handle);
    DBColumnInfo before;
    if (field && field->table == &stored && !DBDefDescribeField(database, handle, before))
      columns.push_back({handle, std::move(before)});
  }
  SQLRenameColumns(database.serverRequest.userParts,
                   renamedColumns(database.Connection(), stored, current, mapping));
  DBReplaceTableRecord(database.Connection(), stored, std::move(current), mapping);

  // The listener compiles formulas, which look their fields up, so all is settled before it hears of any.
  for (MappedColumn& column : columns) {
    const auto mapped = mapping.find(column.before.name);
    DBColumnInfo now;
    if (mapped != mapping.end() && mapped->second < stored.fields.size() &&
        !database.fields.Rebind(column.handle, {&stored, mapped->second}) &&
        !DBDefDescribeField(database, column.handle, now))
      column.now = std::move(now);
    else
      database.fields.Remove(column.handle);
  }
  if (!database.listener) return;
  for (const MappedColumn& column : columns)
    database.listener->OnColumnChanged(column.handle, &column.before, column.now ? &*column.now : nullptr);
  database.listener->OnColumnChanged(kNoFieldHandle, nullptr, nullptr);
}

}  // namespace vr
