/*
 * Moves fields from a tree into an ordered list, by buttons, double clicks and dragging. The rows
 * are only a view: a derived page keeps the real entries, and changes them in AddEntry,
 * RemoveEntry and MoveEntry. After each change ListEntries builds the rows anew from
 * GetListedFields, so row numbers and entries agree again.
 */
#include "designer/experts/pages/field_list_page.h"

#include "designer/common/browse_field.h"
#include "designer/common/field_values.h"
#include "designer/experts/pages/group_changes.h"
#include "designer/experts/pages/selected_field.h"
#include "designer/fields/report_field_item.h"
#include "framework/app/message.h"
#include "report/definition/report_definition.h"

namespace vr {

FieldListPage::FieldListPage(uint16_t templateId, CWnd* expert, ReportExpertInfo& settings,
                             const Controls& ids)
    : VWizardPageDialog(templateId, expert),
      settings_(settings),
      ids_(ids),
      list_(this, ids.list, items_, {.allowsReorder = true}) {
  FollowFields(settings);
  filler_.SetReport(&settings.GetReportDefinition().GetFieldManager());
}

bool FieldListPage::OnInitDialog() {
  list_.Setup();
  // Runs when the list is about to delete a row. Answering false keeps the list from deleting one
  // itself, after the entry has been removed and the rows rebuilt.
  list_.SetDeleteFilter([this](VFieldListItem&) {
    removeSelected();
    UpdateControls();
    return false;  // The rows are new already.
  });
  tree_.SubclassDlgItem(ids_.tree, *this);
  if (auto e = filler_.Fill(tree_)) QMReportError(e, this);
  return VWizardPageDialog::OnInitDialog();
}

void FieldListPage::UpdateControls() {
  const RDFieldDefinition* field = SelectedFieldOf(tree_);
  enable(ids_.add, field && CanAdd(*field));
  enable(ids_.browse, field && CanBrowseField(*field));
  enable(ids_.remove, GetSelectedEntry() >= 0);
}

intptr_t FieldListPage::OnMessage(const Msg& m) {
  if (m.key() == command(ids_.add) || m.id == QM_TREE_DOUBLE_CLICK) {
    addSelected();
    return 0;
  }
  if (m.key() == command(ids_.remove)) {
    removeSelected();
    return 0;
  }
  if (m.key() == command(ids_.browse)) {
    if (RDFieldDefinition* field = SelectedFieldOf(tree_)) BrowseFieldData(this, *field);
    return 0;
  }
  switch (m.id) {
    case DM_ITEM_DROPPED: addDropped({&droppedItem(m)}); return 0;
    case DM_ITEMS_DROPPED: addDropped(droppedItems(m)); return 0;
    // Noted while the item is still in items_, because its row can no longer be looked up after
    // the move.
    case DM_ITEM_REMOVING: dragged_ = items_.Find(&droppedItem(m)); return 0;
    // The dragged row has left the list by now. It goes behind the current one.
    case DM_ITEM_MOVED: {
      // If A of A, B, C, D is dropped behind C, the list holds B, C, D and C is row 1. The target
      // is 2, the place of A in the finished order B, C, A, D.
      const int target = GetSelectedEntry() + 1;
      if (dragged_ >= 0) MoveEntry(dragged_, target);
      ListEntries(target);
      return 0;
    }
  }
  return VWizardPageDialog::OnMessage(m);
}

// ---- The tree

void FieldListPage::addSelected() {
  RDFieldDefinition* field = SelectedFieldOf(tree_);
  // What the page has not saved yet is written before the entries change; if that fails, nothing
  // is added.
  if (!field || !CanAdd(*field) || !UpdateData(true)) return;
  ListEntries(AddEntry(*field, GetSelectedEntry() + 1));
  tree_.SelectNextItem(tree_.GetSelectedItem());
}

void FieldListPage::addDropped(const QMPtrArray<VFieldListItem>& items) {
  if (!UpdateData(true)) return;
  int row = GetSelectedEntry();
  std::optional<int> first;
  for (VFieldListItem* item : items)
    if (RDFieldDefinition* field = item->GetField(); field && CanAdd(*field)) {
      // AddEntry may answer another row than the one asked for, so the next field goes behind the
      // row it answers. Three fields dropped at row 1 normally take 2, 3 and 4, and the first of
      // them is selected.
      row = AddEntry(*field, row + 1);
      if (!first) first = row;
    }
  ListEntries(first.value_or(row));
}

// ---- The list

void FieldListPage::ListEntries(int selected) {
  // The list gives up its rows before the items behind them are deleted.
  list_.ResetEntries();
  items_.DeleteAll();
  for (RDFieldDefinition* field : GetListedFields()) items_.Add(std::make_unique<VChosenFieldItem>(*field));
  list_.RefillEntries();
  // After the last of three rows is removed, selected is 2 and becomes 1. An empty list gives -1,
  // which selects nothing.
  list_.SelectEntry(std::min(selected, items_.GetSize() - 1));
}

void FieldListPage::MoveSelectedEntry(int step) {
  const int row = GetSelectedEntry(), target = row + step;
  if (row < 0 || target < 0 || target >= items_.GetSize()) return;
  MoveEntry(row, target);
  ListEntries(target);
}

void FieldListPage::removeSelected() {
  const int row = GetSelectedEntry();
  if (row < 0) return;
  RemoveEntry(row);
  // The same number now means the row that followed the removed one.
  ListEntries(row);
}

}  // namespace vr
