/*
 * Answers small questions about tables and fields from the opened database, without changing it.
 * Those about the query build on one another: whether it has been run is asked only once there is
 * a query document.
 */
#include "database/access/tables/table_questions.h"

#include <algorithm>

#include "database/access/read/field_services.h"
#include "database/definition/table_item.h"
#include "database/dictionary/document.h"

namespace vr {

std::string DBIndexDescription(const DBFieldItemBase& field) {
  return DBDisplayText(field.GetName(), field.GetDescription());
}

size_t DBDefCountUsedTableFields(const DBOpenedDatabase& database, DBTableItemBase& item) {
  if (item.IsDictionaryTable())
    return std::ranges::count_if(item.GetFieldList(), [](DBFieldItemBase* field) {
      return static_cast<DictField*>(field)->IsInUse();
    });
  // A table without a record in the connection counts none, as the loop then doesn't run.
  DBTableRecord* table = DBFindTableRecord(database.Connection(), item.GetName());
  size_t count = 0;
  for (uint16_t field = 0; table && field < table->fields.size(); ++field)
    if (database.fields.Find({table, field}) != kNoFieldHandle ||
        DBLinkFindFieldUse(database.Connection().links, *table, field))
      ++count;
  return count;
}

bool DBDefIsKeyField(const DBOpenedDatabase& database, std::string_view name) {
  // A name that isn't found answers false.
  const std::optional<DBTableColumn> field = DBDefLookUpField(database, name);
  return field && field->record().trailingWords[0] != 0 && field->record().values.empty();
}

bool DBDefQueryFlag(const DBOpenedDatabase& database) {
  return database.document && database.document->AsQuery();
}

bool DBDefIsQueryOpen(const DBOpenedDatabase& database) {
  return DBDefQueryFlag(database) && database.document->AsQuery()->GetQuery();
}

}  // namespace vr
