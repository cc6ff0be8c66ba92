#include "designer/selection/selection_page.h"

#include "designer/fields/report_field_item.h"
#include "report/definition/report_definition.h"

namespace vr {

SelectionFieldsExpertPage::SelectionFieldsExpertPage(CWnd* expert, RDReportDefinition& report,
                                                     SelectionEditor& editor)
    : VWizardPageDialog(kPage, expert), editor_(editor) {
  filler_.SetReport(&report.GetFieldManager());
}

bool SelectionFieldsExpertPage::OnInitDialog() {
  editor_.Reread();  // The expert's other pages may have removed tables.
  condition_.Setup();
  list_.Setup();
  tree_.SubclassDlgItem(kFields, *this);
  if (auto e = filler_.Fill(tree_)) QMReportError(e, this);
  const bool focusFree = VWizardPageDialog::OnInitDialog();
  select(editor_.GetCount() ? std::optional<size_t>(0) : std::nullopt);
  return focusFree;
}

VFieldListItem* SelectionFieldsExpertPage::selectedItem() const {
  VFieldListItem* item = fieldItemOf(tree_, tree_.GetSelectedItem());
  return item && item->IsFieldItem() ? item : nullptr;
}

void SelectionFieldsExpertPage::UpdateControls() {
  VFieldListItem* item = selectedItem();
  const RDFieldDefinition* field = item ? item->GetField() : nullptr;
  enable(kAdd, field && IsSelectionField(*field, editor_.SelectionOf(*field) == SelectionEditor::Records));
  enable(kRemove, editor_.GetCurrent() && editor_.IsEditable());
  enable(ConditionControls::kBrowse, condition_.CanBrowse());
}

intptr_t SelectionFieldsExpertPage::OnMessage(const Msg& m) {
  condition_.OnMessage(m);
  switch (m.key()) {
    case command(kConditions, LBN_SELCHANGE): chooseCondition(); return 0;
    case command(kAdd):
    case QM_TREE_DOUBLE_CLICK: addCondition(selectedItem()); return 0;
    case command(kRemove): removeCondition(list_.GetCurrentItem()); return 0;
    case DM_ITEM_DROPPED: addCondition(&droppedItem(m)); return 0;
    case DM_ITEM_REMOVING: removeCondition(&droppedItem(m)); return 0;
  }
  return VWizardPageDialog::OnMessage(m);
}

bool SelectionFieldsExpertPage::save() {
  return !editor_.GetCurrent() || condition_.SaveTo(editor_);
}

void SelectionFieldsExpertPage::select(std::optional<size_t> index) {
  editor_.Select(index);
  listConditions();
  condition_.ShowCurrent(editor_);
}

void SelectionFieldsExpertPage::listConditions() {
  list_.ResetEntries();
  items_.DeleteAll();
  for (size_t i = 0; i < editor_.GetCount(); ++i) {
    RDFieldDefinition& field = editor_.GetField(i);
    items_.Add(std::make_unique<VReportFieldListItem>(FieldDisplayName(field, true), &field));
  }
  list_.RefillEntries();
  list_.SelectEntry(editor_.GetCurrent() ? int(*editor_.GetCurrent()) : -1);
}

void SelectionFieldsExpertPage::chooseCondition() {
  const int chosen = list_.GetCurrentIndex();
  if (chosen < 0 || editor_.GetCurrent() == size_t(chosen)) return;
  select(save() ? size_t(chosen) : editor_.GetCurrent());
}

void SelectionFieldsExpertPage::addCondition(VFieldListItem* item) {
  RDFieldDefinition* field = item ? item->GetField() : nullptr;
  if (!field || !save()) return;
  if (const auto added = editor_.AddField(*field)) select(added);
}

void SelectionFieldsExpertPage::removeCondition(const VFieldListItem* item) {
  size_t index = 0;
  while (index < editor_.GetCount() && items_[int(index)] != item) ++index;
  if (index == editor_.GetCount()) return;
  editor_.Select(index);
  if (auto e = editor_.RemoveCurrent()) QMReportError(e, this);
  const size_t left = editor_.GetCount();
  select(left ? std::optional(std::min(index, left - 1)) : std::nullopt);
}

}  // namespace vr
