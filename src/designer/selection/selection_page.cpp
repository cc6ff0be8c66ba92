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
  list_.SetDeleteFilter([this](VFieldListItem&) {
    removeCondition();
    return false;  // The rows are new already.
  });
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
  if (condition_.OnMessage(m)) UpdateControls();
  switch (m.key()) {
    case command(kConditions, LBN_SELCHANGE): chooseCondition(); return 0;
    case command(kAdd):
    case QM_TREE_DOUBLE_CLICK: addCondition(selectedItem()); return 0;
    case command(kRemove): removeCondition(); return 0;
    case DM_ITEM_DROPPED: addCondition(&droppedItem(m)); return 0;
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
  selectCurrentRow();
}

void SelectionFieldsExpertPage::selectCurrentRow() {
  list_.SelectEntry(editor_.GetCurrent() ? int(*editor_.GetCurrent()) : -1);
}

void SelectionFieldsExpertPage::chooseCondition() {
  const int chosen = list_.GetCurrentIndex();
  if (chosen < 0 || editor_.GetCurrent() == size_t(chosen)) return;
  if (save())
    select(size_t(chosen));
  else
    selectCurrentRow();
}

void SelectionFieldsExpertPage::addCondition(VFieldListItem* item) {
  RDFieldDefinition* field = item ? item->GetField() : nullptr;
  const auto added = field && save() ? editor_.AddField(*field) : std::nullopt;
  if (added)
    select(added);
  else
    selectCurrentRow();  // A drag has marked another.
}

void SelectionFieldsExpertPage::removeCondition() {
  const auto removed = editor_.GetCurrent();
  if (!removed || !editor_.IsEditable()) return;
  if (auto e = editor_.RemoveCurrent()) {
    QMReportError(e, this);
    return;
  }
  const size_t left = editor_.GetCount();
  select(left ? std::optional(std::min(*removed, left - 1)) : std::nullopt);
}

}  // namespace vr
