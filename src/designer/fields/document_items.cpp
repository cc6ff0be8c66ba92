/*
 * Makes rows for the tables and fields of a document, which they reach through references that can
 * come back null. Opening a table row takes a use of the table with LogOnForUse and inserts its
 * fields behind the row. Closing or destroying the row gives that use back, and childrenAdded_
 * records whether one is held.
 */
#include "designer/fields/document_items.h"

#include "database/documents/field_manager.h"

namespace vr {
namespace {

bool showsFormulas(const DictDocument& document, const DictTable* table) {
  return table == &document.GetFieldManager().GetFormulaTable();
}

}  // namespace

// ---- Fields

VDatabaseFieldListItem::VDatabaseFieldListItem(DictDocument& document, DictTable* table, DictField* field,
                                               std::string text)
    : VFieldListItem(Kind::ListField, std::move(text)), document_(document), table_(table), source_(field) {}

std::unique_ptr<VFieldListItem> VDatabaseFieldListItem::Clone() const {
  // The definition in field_ is not passed on; the copy looks it up when it is first asked.
  return std::make_unique<VDatabaseFieldListItem>(document_, GetTable(),
                                                  static_cast<DictField*>(source_.GetTarget()), GetText());
}

DictTable* VDatabaseFieldListItem::GetTable() const {
  return static_cast<DictTable*>(table_.GetTarget());
}

RDFieldDefinition* VDatabaseFieldListItem::GetField(bool create) {
  auto* source = static_cast<DictField*>(source_.GetTarget());
  // When the source has gone, a definition that is already held is still the answer.
  if (!field_ && create && source)
    field_.Set(document_.GetFieldManager().FindFieldForDictField(*source, DictCreate::IfMissing));
  return field_.get();
}

bool VDatabaseFieldListItem::IsChoosable() const {
  return !showsFormulas(document_, GetTable());
}

// ---- Tables

VDatabaseTableListItem::VDatabaseTableListItem(DictDocument& document, DictTable* table, std::string text)
    : VFieldListItem(Kind::ListTable, std::move(text)), document_(document), table_(table) {}

std::unique_ptr<VFieldListItem> VDatabaseTableListItem::Clone() const {
  return std::make_unique<VDatabaseTableListItem>(document_, GetTable(), GetText());
}

DictTable* VDatabaseTableListItem::GetTable() const {
  return static_cast<DictTable*>(table_.GetTarget());
}

bool VDatabaseTableListItem::IsChoosable() const {
  return !showsFormulas(document_, GetTable());
}

// The indent argument is ignored, as AddChildren puts a tab before every name.
ErrorCode VDatabaseTableListItem::ToggleChildren(FieldItems& rows, int32_t index, bool, int32_t& change) {
  if (!AreChildrenAdded()) return AddChildren(rows, index, change);
  change = -RemoveChildren(rows, index);
  return 0;
}

ErrorCode VDatabaseTableListItem::AddChildren(FieldItems& rows, int32_t index, int32_t& added) {
  added = 0;
  DictTable* table = GetTable();
  // Fails before the rows or childrenAdded_ change, so the table stays closed.
  if (!table || !table->LogOnForUse()) return QMSetError(error::tableFieldsNotListed);
  for (DBFieldItemBase* field : table->GetFieldList())
    rows.InsertAt(At{index + ++added},
                  std::make_unique<VDatabaseFieldListItem>(document_, table, static_cast<DictField*>(field),
                                                           "\t" + field->GetName()));
  childrenAdded_ = true;
  return 0;
}

int32_t VDatabaseTableListItem::RemoveChildren(FieldItems& rows, int32_t index) {
  const int32_t removed = removeRowsBehind(rows, index, Kind::ListField);
  // The use of the table ends only after its field rows have been taken out.
  closeTable();
  return removed;
}

void VDatabaseTableListItem::closeTable() {
  // The flag is cleared as it is read, so RemoveChildren followed by the destructor releases the
  // table only once. A table that has gone is not released.
  if (std::exchange(childrenAdded_, false) && GetTable()) GetTable()->ReleaseUse();
}

}  // namespace vr
