/*
 * Remembers under each qualified field name the places of its table and field, so that a lookup
 * needs no search. Learning a table overwrites entries but removes none, so a lookup treats an
 * entry as a hint and tests it against the present tables.
 */
#include "database/definition/column_index.h"

namespace vr {

std::optional<DBTableColumn> DBColumnIndex::Find(const DBConnectionRecord& connection,
                                                 const std::string& name) const {
  const auto found = places_.find(name);
  if (found == places_.end() || found->second.table >= connection.Tables().size()) return {};
  DBTableRecord& table = *connection.Tables()[found->second.table];
  const uint16_t field = found->second.field;
  // A place can still be in range and hold another column by now, so the name is composed afresh
  // and compared.
  if (field >= table.fields.size() || DBQualifiedFieldName(table, field) != name) return {};
  return DBTableColumn{&table, field};
}

void DBColumnIndex::Learn(const DBTableRecord& table, uint16_t place) {
  // Of two fields with one name, the first is meant.
  for (size_t field = table.fields.size(); field-- > 0;)
    places_[DBQualifiedFieldName(table, uint16_t(field))] = {place, uint16_t(field)};
}

}  // namespace vr
