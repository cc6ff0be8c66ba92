// The page of the report expert on which the user chooses by which fields the report selects.
#pragma once
#include "designer/dragging/drag_manager.h"
#include "designer/experts/wizard_page_dialog.h"
#include "designer/fields/field_tree_filler.h"
#include "designer/selection/condition_controls.h"
#include "dialogs/select-expert.h"

namespace vr {

// The expert keeps the editor, and takes its texts when it finishes.
class SelectionFieldsExpertPage : public VWizardPageDialog {
 public:
  SelectionFieldsExpertPage(CWnd* expert, RDReportDefinition&, SelectionEditor&);

 private:
  using enum expertSelectionPage::Id;

  bool OnInitDialog() override;
  void UpdateControls() override;
  intptr_t OnMessage(const Msg&) override;
  bool OnMayLeave() override { return save(); }

  bool save();
  void select(int row);  // or the last one
  void listRows();
  int currentRow() const;  // -1: none
  void selectCurrentRow() { list_.SelectEntry(currentRow()); }
  void chooseRow();
  bool canAdd(const RDFieldDefinition&) const;
  void addCondition(VFieldListItem*);
  void removeRow();
  VFieldListItem* selectedItem() const;  // of the tree; null for a heading or a table

  SelectionEditor& editor_;
  // The formulas that have no conditions. They can only be read, or removed.
  std::vector<SelectionEditor::Selection> wholes_;
  std::optional<SelectionEditor::Selection> whole_;  // that of the current row
  ConditionControls condition_{*this};
  VFieldTreeFiller filler_{FieldListing::All, {.cubeFields = true}};
  DragManagerTree tree_{filler_};
  FieldItems items_;  // one for each condition, then one for each of `wholes_`
  DragManagerListBox list_{this, kConditions, items_, {}};
};

}  // namespace vr
