/*
 * Serves the columns of a table as a one-based collection of the report's field definitions. The
 * columns are read on first use and then kept, so that counting, indexing and finding by name
 * agree with each other. GetItemByName only finds the position and leaves it to Item to get the
 * field.
 */
#include "automation/database/table_fields.h"

#include "report/definition/report_definition.h"
#include "report/document/report_document.h"
#include "report/fields/field_manager.h"

namespace vr {

const std::vector<DBColumnInfo>& CMDatabaseFieldDefinitions::columns() {
  if (columns_) return *columns_;
  std::vector<DBColumnInfo> all, joined;
  refuse(database().GetTableFields(table_, all));
  // A joined position that the table no longer has is passed over: of {0, 7} in a table of five
  // columns, only column 0 is shown.
  if (joined_)
    for (const uint16_t place : *joined_)
      if (place < all.size()) joined.push_back(all[place]);
  return columns_.emplace(joined_ ? std::move(joined) : std::move(all));
}

int32_t CMDatabaseFieldDefinitions::Count() {
  return int32_t(columns().size());
}

Result<RDDatabaseFieldDefinition*> CMDatabaseFieldDefinitions::Item(int32_t index) {
  if (index < 1 || index > Count()) return DISP_E_BADINDEX;
  const DBColumnInfo& column = columns()[size_t(index) - 1];
  RDDatabaseFieldDefinition* field = nullptr;
  if (auto e = document()->GetReportDefinition()->GetFieldManager().GetDatabaseField(
          column.name, column.tableAlias, field))
    return e;
  // Once this hold has ended, the field finds its column by name when it is used, whatever the database has
  // done until then.
  const FieldReference held(nullptr, field, CountedAs::Hold);
  return field;
}

Result<RDDatabaseFieldDefinition*> CMDatabaseFieldDefinitions::GetItemByName(std::string name) {
  if (name.empty()) return nullptr;
  const auto found = std::ranges::find(columns(), name, &DBColumnInfo::name);
  if (found == columns().end()) return QMSetError(error::invalidName);
  return Item(int32_t(found - columns().begin()) + 1);
}

}  // namespace vr
