/*
 * Supplies the rows of the report's tables and columns, and puts off work until it is asked for.
 * Toggling a table inserts its columns right behind it in the caller's list, or takes them out
 * again. A column carries its DBColumnInfo and turns to the field manager for a report field only
 * when GetField may create one, keeping the result in field_ from then on.
 */
#include "designer/fields/database_items.h"

#include "database/definition/database_definition.h"
#include "database/definition/observers.h"
#include "report/fields/database_field.h"
#include "report/fields/field_manager.h"

namespace vr {

// ---- Columns

VDBFieldItem::VDBFieldItem(RDFieldManager& fields, std::string text, DBColumnInfo column, Place place)
    : VFieldListItem(Kind::DatabaseField, std::move(text), place),
      fields_(fields),
      column_(std::move(column)) {}

VDBFieldItem::VDBFieldItem(const VDBFieldItem& other)
    : VFieldListItem(other), fields_(other.fields_), column_(other.column_) {
  // field_ is not in the initializer list, so it starts as the header says, empty and counted as
  // Hold; Set then points it at the other's field.
  field_.Set(other.field_.get());
}

std::unique_ptr<VFieldListItem> VDBFieldItem::Clone() const {
  return std::make_unique<VDBFieldItem>(*this);
}

RDFieldDefinition* VDBFieldItem::GetField(bool create) {
  if (field_ || !create) return field_.get();
  RDDatabaseFieldDefinition* field = nullptr;
  // On failure field_ stays empty, the answer is null, and the next call tries again.
  if (!fields_.GetDatabaseField(column_.name, column_.tableAlias, field)) field_.Set(field);
  return field_.get();
}

bool VDBFieldItem::StandsFor(const RDFieldDefinition& field) {
  // Names are compared, so the question never makes a field.
  return field.IsDatabaseField() && field.GetName() == column_.name &&
         static_cast<const RDDatabaseFieldDefinition&>(field).GetTableAlias() == column_.tableAlias;
}

DBFieldItemBase* VDBFieldItem::GetSourceObject() {
  const DBDatabaseDefinition* database = fields_.GetDatabaseDefinition();
  if (!database) return nullptr;
  for (const auto& table : database->CollectTables())
    if (table->GetTableText() == column_.tableAlias)
      return DBFindFieldObject(table->GetTarget()->GetFieldList(), column_.tableAlias + "." + column_.name);
  return nullptr;
}

std::string VDBFieldItem::GetDisplayText(bool fullName) {
  return DBDisplayText(fullName ? column_.tableAlias + "." + column_.name : column_.name,
                       column_.description);
}

// ---- Tables

VDBTableItem::VDBTableItem(RDFieldManager& fields, std::string text, std::string alias, Columns columns,
                           Place place)
    : VFieldListItem(Kind::Table, std::move(text), place),
      fields_(fields),
      alias_(std::move(alias)),
      columns_(columns) {}

std::unique_ptr<VFieldListItem> VDBTableItem::Clone() const {
  auto copy = std::make_unique<VDBTableItem>(*this);
  // The copy has no columns behind it, whatever the original has.
  copy->columns_.added = false;
  return copy;
}

ErrorCode VDBTableItem::ToggleChildren(FieldItems& rows, int32_t index, bool indent, int32_t& change) {
  if (!AreChildrenAdded()) return AddChildren(rows, index, indent, change);
  change = -RemoveChildren(rows, index);
  return 0;
}

ErrorCode VDBTableItem::AddChildren(FieldItems& rows, int32_t index, bool indent, int32_t& added) {
  added = 0;
  FieldList list;
  FieldListBuilder builder(fields_, list, {.indent = indent, .memoAndBinary = columns_.allTypes});
  if (auto e = builder.AppendColumnItems(alias_)) return QMSetError(error::tableFieldsNotListed, e);
  // With the table at 4, the first column goes to 5 and the second to 6, and added ends as 2.
  for (FieldListItem& item : list)
    rows.InsertAt(At{index + ++added},
                  std::make_unique<VDBFieldItem>(fields_, std::move(item.text), std::move(item.column)));
  columns_.added = true;
  return 0;
}

int32_t VDBTableItem::RemoveChildren(FieldItems& rows, int32_t index) {
  const int32_t removed = removeRowsBehind(rows, index, Kind::DatabaseField);
  columns_.added = false;
  return removed;
}

ErrorCode ExpandAllTableItems(FieldItems& rows) {
  for (int32_t index = 0; index < rows.GetSize(); ++index) {
    if (!rows[index]->IsTable() || rows[index]->AreChildrenAdded()) continue;
    int32_t added = 0;
    if (auto e = rows[index]->ToggleChildren(rows, index, /*indent=*/true, added)) return e;
    // Skips the new columns: a table at 0 with three of them leaves index at 3, and the loop goes
    // on with 4.
    index += added;
  }
  return 0;
}

}  // namespace vr
