/*
 * Fills two combo boxes that work as a pair: a table is chosen in one, and the other then shows
 * its fields. LoadTables fetches the table items and Fill makes rows of them. A change of
 * selection hands the chosen item to the field box and refills it. Rows keep bare pointers to
 * items that the boxes own, so the items must outlive the rows' use.
 */
#include "designer/fields/table_combo_boxes.h"

namespace vr {
namespace {

template <class Item>
Item* itemAt(const CComboBox& combo, int row) {
  return row < 0 ? nullptr : reinterpret_cast<Item*>(combo.GetItemData(row));
}

}  // namespace

// Number and the types ordered before it go with one another; a type after Number goes only with
// itself.
bool AreLinkCompatibleTypes(FieldType a, FieldType b) {
  return a == b || (a <= FieldType::Number && b <= FieldType::Number);
}

// ---- Fields

void VTableFieldComboBox::SetTable(VDBTableItem* table) {
  changed_ |= table != table_;
  table_ = table;
}

void VTableFieldComboBox::Fill() {
  ResetContent();
  // The fields are fetched again only after the table has changed. A new wantedType alone just
  // filters the items already there.
  if (std::exchange(changed_, false)) {
    fields_.DeleteAll();
    int32_t added = 0;  // The table itself has no row here, so its fields follow row -1.
    if (ErrorCode e = table_ ? table_->AddChildren(fields_, -1, false, added) : 0) QMReportError(e, this);
  }
  AddString("");
  for (const auto& field : fields_)
    if (wantedType == FieldType::Unknown || AreLinkCompatibleTypes(field->GetValueType(), wantedType))
      SetItemData(AddString(field->GetText()), reinterpret_cast<uintptr_t>(field.get()));
}

bool VTableFieldComboBox::SelectField(const RDFieldDefinition* field) {
  // The search goes up from the last row and stops at row 0, the empty one, which counts as not
  // found.
  int row = field ? GetCount() - 1 : -1;
  while (row > 0 && !itemAt<VFieldListItem>(*this, row)->StandsFor(*field)) --row;
  SetCurSel(row > 0 ? row : -1);
  return row > 0;
}

RDFieldDefinition* VTableFieldComboBox::GetSelectedField() const {
  VFieldListItem* item = itemAt<VFieldListItem>(*this, GetCurSel());
  return item ? item->GetField() : nullptr;
}

// ---- Tables

ErrorCode VTableComboBox::LoadTables(RDFieldManager* fields) {
  // The field box may point into tables_, so it must let go before the items are deleted.
  fields_.SetTable(nullptr);
  tables_.DeleteAll();
  if (!fields) return 0;
  FieldList list;
  if (auto e = FieldListBuilder(*fields, list).BuildFieldList()) return e;
  std::erase_if(list, [](const FieldListItem& item) { return item.kind == FieldListItem::Column; });
  addFieldItems(tables_, *fields, list);
  return 0;
}

void VTableComboBox::Fill() {
  ResetContent();
  AddString("");
  for (const auto& table : tables_)
    SetItemData(AddString(table->GetText()), reinterpret_cast<uintptr_t>(table.get()));
}

int VTableComboBox::FindHeading(std::string_view name) const {
  int row = GetCount() - 1;
  while (row > 0 && itemAt<VDBTableItem>(*this, row)->GetTableName() != name) --row;
  return std::max(row, 0);
}

void VTableComboBox::OnSelectionChange() {
  auto* table = itemAt<VDBTableItem>(*this, GetCurSel());
  // Choosing the same table again keeps the selected field.
  if (table == fields_.GetTable()) return;
  fields_.SetTable(table);
  fields_.Fill();
  fields_.SetCurSel(0);
}

bool VTableComboBox::OnChildNotify(const Msg& m, intptr_t& answer) {
  if (m.id == WM_COMMAND && m.code() == CBN_SELCHANGE) OnSelectionChange();
  return ControlObject::OnChildNotify(m, answer);
}

}  // namespace vr
