/*
 * Keeps a list of what the report selects by in step with a SelectionEditor. The editor's
 * conditions come first, then a row for each selection formula that has no conditions. Adding a
 * condition or choosing another row saves the current condition first, since the controls are
 * about to show something else; select() then rebuilds the rows and fills the controls anew. The
 * current row is either a condition, which the editor remembers, or a whole formula, which whole_
 * remembers, and select() sets both together.
 */
#include "designer/selection/selection_page.h"

#include "designer/fields/report_field_item.h"
#include "framework/app/message.h"
#include "report/definition/report_definition.h"
#include "text_ids.h"

namespace vr {

SelectionFieldsExpertPage::SelectionFieldsExpertPage(CWnd* expert, RDReportDefinition& report,
                                                     SelectionEditor& editor)
    : VWizardPageDialog(kTemplate, expert), editor_(editor) {
  filler_.SetReport(&report.GetFieldManager());
}

bool SelectionFieldsExpertPage::OnInitDialog() {
  editor_.Reread();  // The expert's other pages may have removed tables.
  condition_.Setup();
  list_.Setup();
  list_.SetDeleteFilter([this](VFieldListItem&) {
    removeRow();
    return false;  // The rows are new already.
  });
  tree_.SubclassDlgItem(kFields, *this);
  if (auto e = filler_.Fill(tree_)) QMReportError(e, this);
  const bool focusFree = VWizardPageDialog::OnInitDialog();
  select(0);
  return focusFree;
}

VFieldListItem* SelectionFieldsExpertPage::selectedItem() const {
  VFieldListItem* item = fieldItemOf(tree_, tree_.GetSelectedItem());
  return item && item->IsFieldItem() ? item : nullptr;
}

void SelectionFieldsExpertPage::UpdateControls() {
  VFieldListItem* item = selectedItem();
  const RDFieldDefinition* field = item ? item->GetField() : nullptr;
  enable(kAdd, field && canAdd(*field));
  enable(kRemove, whole_ || (editor_.GetCurrent() && editor_.IsEditable()));
  show(kWhole, whole_.has_value());
  enable(ConditionControls::kBrowse, condition_.CanBrowse());
}

intptr_t SelectionFieldsExpertPage::OnMessage(const Msg& m) {
  if (condition_.OnMessage(m)) UpdateControls();
  switch (m.key()) {
    case command(kConditions, LBN_SELCHANGE): chooseRow(); return 0;
    case command(kAdd):
    case QM_TREE_DOUBLE_CLICK: addCondition(selectedItem()); return 0;
    case command(kRemove): removeRow(); return 0;
    case DM_ITEM_DROPPED: addCondition(&droppedItem(m)); return 0;
  }
  return VWizardPageDialog::OnMessage(m);
}

// With no current condition there is nothing to write, so an empty list or a whole formula never
// blocks leaving the page.
bool SelectionFieldsExpertPage::save() {
  return !editor_.GetCurrent() || condition_.SaveTo(editor_);
}

void SelectionFieldsExpertPage::select(int row) {
  listRows();
  // With 2 conditions and 1 whole formula, row 2 gives whole = 0, the first of wholes_, and row 1
  // gives -1, a condition. An empty list turns row 0 into -1, which selects nothing.
  row = std::min(row, items_.GetSize() - 1);
  const int whole = row - int(editor_.GetCount());
  whole_ = whole < 0 ? std::nullopt : std::optional(wholes_[size_t(whole)]);
  editor_.Select(row < 0 || whole_ ? std::nullopt : std::optional(size_t(row)));
  selectCurrentRow();
  condition_.ShowCurrent(editor_);
  setText(kWhole, whole_ ? editor_.GetText(*whole_) : "");
}

void SelectionFieldsExpertPage::listRows() {
  // The list lets go of its entries before the items behind them are deleted, and takes them up
  // again once the new ones are complete.
  list_.ResetEntries();
  items_.DeleteAll();
  wholes_.clear();
  for (size_t i = 0; i < editor_.GetCount(); ++i) {
    RDFieldDefinition& field = editor_.GetField(i);
    items_.Add(std::make_unique<VReportFieldListItem>(FieldDisplayName(field, true), &field));
  }
  for (const auto& [selection, name] : {std::pair(SelectionEditor::Records, textId::recordSelectionFormula),
                                        std::pair(SelectionEditor::Groups, textId::groupSelectionFormula)}) {
    if (editor_.HasConditions(selection)) continue;
    wholes_.push_back(selection);
    items_.Add(std::make_unique<VFieldListItem>(VFieldListItem::Kind::ReportField, resourceText(name)));
  }
  list_.RefillEntries();
}

int SelectionFieldsExpertPage::currentRow() const {
  if (whole_) return int(editor_.GetCount() + size_t(std::ranges::find(wholes_, *whole_) - wholes_.begin()));
  return editor_.GetCurrent() ? int(*editor_.GetCurrent()) : -1;
}

void SelectionFieldsExpertPage::chooseRow() {
  const int chosen = list_.GetCurrentIndex();
  if (chosen < 0 || chosen == currentRow()) return;
  // save() must still find the old condition as the editor's current one. If it refuses, the mark
  // returns to the old row.
  if (save())
    select(chosen);
  else
    selectCurrentRow();
}

bool SelectionFieldsExpertPage::canAdd(const RDFieldDefinition& field) const {
  const SelectionEditor::Selection selection = editor_.SelectionOf(field);
  // A selection that is held as a formula without conditions takes no fields until that formula is
  // removed.
  return IsSelectionField(field, selection == SelectionEditor::Records) && editor_.HasConditions(selection);
}

void SelectionFieldsExpertPage::addCondition(VFieldListItem* item) {
  RDFieldDefinition* field = item ? item->GetField() : nullptr;
  const auto added = field && canAdd(*field) && save() ? editor_.AddField(*field) : std::nullopt;
  if (added)
    select(int(*added));
  else
    selectCurrentRow();  // A drag has marked another.
}

void SelectionFieldsExpertPage::removeRow() {
  const int removed = currentRow();
  if (removed < 0 || (!whole_ && !editor_.IsEditable())) return;
  if (auto e = whole_ ? editor_.SetText(*whole_, "") : editor_.RemoveCurrent()) {
    QMReportError(e, this);
    return;
  }
  // The next row has moved up to this number; after the last row was removed, select() falls back
  // to the new last one.
  select(removed);
}

}  // namespace vr
