/*
 * Shows one table in a modal dialog: its fields with a description of the selected one, and its
 * indexes with the key fields of the selected one. The selected field can also be browsed for its
 * values. The index list is built anew for each use and not kept, because indexes can be added and
 * deleted here. After such a change the field description and both index lists are refreshed
 * together.
 */
#include "designer/linking/dialogs/table_description.h"

#include "database/access/tables/table_questions.h"
#include "database/definition/observers.h"
#include "designer/common/browse_field.h"
#include "designer/linking/index_service.h"
#include "dialogs/link-tables.h"
#include "framework/dialogs/control_dialog.h"
#include "framework/dialogs/dialog_items.h"
#include "report/definition/report_definition.h"
#include "report/fields/database_field.h"
#include "report/fields/field_manager.h"
#include "report/fields/field_reference.h"

namespace vr {
namespace {

class VTableDescriptionDialog : public TDialog {
 public:
  VTableDescriptionDialog(CWnd* parent, RDReportDefinition& report, DBTableItemBase& table,
                          TableLinkSet* indexes, int row)
      : TDialog(parent, kTemplate), report_(report), table_(table), indexEditor_(indexes), firstRow_(row) {}

 private:
  using enum tableDescriptionDialog::Id;

  void SetupDialog() override;
  void UpdateControls() override;
  intptr_t OnMessage(const Msg&) override;

  DBFieldItemBase* selectedField() const;  // null: none
  std::string describe(const DBFieldItemBase&) const;
  void showFieldDescription();
  void fillIndexes();
  void showIndexFields();
  void browseField();

  RDReportDefinition& report_;
  DBTableItemBase& table_;
  // Null makes the indexes read-only. UpdateControls then disables the buttons to add and delete,
  // and OnMessage relies on that when it uses the pointer.
  TableLinkSet* const indexEditor_;
  const int firstRow_;
  // A run of the report may verify the table while the dialog is open, and some of its fields go then.
  const DBFieldRefs items_ = DBTableRef(&table_).GetFieldRefs();
  TDialogListBox fields_{this, kFields}, indexes_{this, kIndexes}, indexFields_{this, kIndexFields};
};

void VTableDescriptionDialog::SetupDialog() {
  setText(kTable, table_.GetName());
  // The rows follow the order of items_, and selectedField uses the row number as the position
  // there.
  for (const auto& field : items_) fields_.AddString(DBIndexDescription(*field->GetTarget()));
  fields_.SetCurSel(firstRow_);
  // Selecting a row from code sends no LBN_SELCHANGE, so the description has to be filled
  // explicitly.
  showFieldDescription();
  fillIndexes();
}

void VTableDescriptionDialog::UpdateControls() {
  const DBFieldItemBase* field = selectedField();
  const int index = indexes_.GetCurSel();
  enable(kBrowse, field && HasBrowsableValues(field->GetValueType()));
  enable(kAddIndex, indexEditor_ && indexEditor_->CanAttachIndex());
  // The row can serve as the index number, because fillIndexes lists every index in order without
  // gaps.
  enable(kDeleteIndex, indexEditor_ && index >= 0 && indexEditor_->CanDeleteIndex(uint16_t(index)));
}

// ---- Fields

DBFieldItemBase* VTableDescriptionDialog::selectedField() const {
  const int row = fields_.GetCurSel();
  // Callers treat a reference without a target like a missing selection.
  return row >= 0 && size_t(row) < items_.size() ? items_[size_t(row)]->GetTarget() : nullptr;
}

// What the database says of the field, and the indexes that have it.
std::string VTableDescriptionDialog::describe(const DBFieldItemBase& field) const {
  const std::vector<DBTableItemIndex> indexes = table_.BuildIndexList();
  const bool isIndexed = std::ranges::any_of(
      indexes, [&](const DBTableItemIndex& index) { return index.FindKeyField(field).has_value(); });
  std::string text = field.GetDescription();
  if (!isIndexed) return text;
  // An edit control needs both characters to break a line. A field without a description of its
  // own starts directly with the index text, with no blank line above it.
  return text + (text.empty() ? "" : "\r\n") + table_.GetIndexDescription(field);
}

void VTableDescriptionDialog::showFieldDescription() {
  const DBFieldItemBase* field = selectedField();
  setText(kFieldName, field ? field->GetName() : "");
  setText(kDescription, field ? describe(*field) : "");
}

void VTableDescriptionDialog::browseField() {
  const DBFieldItemBase* chosen = selectedField();
  // A double click on a field gets here without the button, so the test that disables the button
  // is repeated.
  if (!chosen || !HasBrowsableValues(chosen->GetValueType())) return;
  RDDatabaseFieldDefinition* column = nullptr;
  // A result other than zero means there is no column to browse.
  if (report_.GetFieldManager().GetDatabaseField(chosen->GetName(), table_.GetName(), column)) return;
  const FieldReference field(nullptr, column);  // keeps the column, which the report may not use
  BrowseFieldData(this, *column);
}

// ---- Indexes

void VTableDescriptionDialog::fillIndexes() {
  indexes_.ResetContent();
  for (uint16_t number = 0; number < table_.BuildIndexList().size(); ++number)
    indexes_.AddString(table_.GetIndexText(number));
  // No index is selected after the reset, so this empties the list of key fields, which would
  // otherwise still show those of the former selection.
  showIndexFields();
}

void VTableDescriptionDialog::showIndexFields() {
  indexFields_.ResetContent();
  const std::vector<DBTableItemIndex> indexes = table_.BuildIndexList();
  const int chosen = indexes_.GetCurSel();
  // The row was filled from an earlier list, so it is checked against the one just built.
  if (chosen < 0 || size_t(chosen) >= indexes.size()) return;
  for (const DBFieldItemBase* field : indexes[size_t(chosen)].keyFields)
    indexFields_.AddString(field->GetName());
}

intptr_t VTableDescriptionDialog::OnMessage(const Msg& m) {
  switch (m.key()) {
    case command(kFields, LBN_SELCHANGE): showFieldDescription(); return 0;
    case command(kFields, LBN_DBLCLK):
    case command(kBrowse): browseField(); return 0;
    case command(kIndexes, LBN_SELCHANGE): showIndexFields(); return 0;
    case command(kAddIndex):
    case command(kDeleteIndex):
      // Both buttons share this case and are told apart by their control. The lists are rebuilt
      // only if the editor reports success.
      if (m.control() == kAddIndex ? indexEditor_->AttachIndex(this)
                                   : indexEditor_->DeleteIndex(uint16_t(indexes_.GetCurSel()))) {
        // The description names the indexes that have the field, so it is out of date as soon as
        // one is added or deleted.
        showFieldDescription();
        fillIndexes();
      }
      return 0;
  }
  return TDialog::OnMessage(m);
}

}  // namespace

void RunTableDescriptionDialog(CWnd* parent, RDReportDefinition& report, DBTableItemBase& table,
                               TableLinkSet* indexes, int row) {
  // A table without fields has no row to select first, so no dialog appears.
  if (table.GetFieldList().empty()) return;
  VTableDescriptionDialog(parent, report, table, indexes, row).DoModal();
}

}  // namespace vr
