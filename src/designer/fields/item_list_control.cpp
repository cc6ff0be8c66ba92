/*
 * Keeps the rows of a list box in step with the field items of its owner, so that a row's index is
 * also the index of its item. Focus changes, selection changes and double clicks arrive in
 * OnChildNotify. RefreshCurrent turns the selection into the current item, and the action button
 * and the opening of tables depend on that. Code that selects rows or removes items itself has to
 * refresh afterwards, because the current item is a plain pointer into the owner's items.
 */
#include "designer/fields/item_list_control.h"

namespace vr {

// ---- The selection

int ItemListControl::GetCurrentIndex() const {
  // A list box in which only one row can be selected answers LB_ERR here, which tells the two
  // kinds of list apart.
  const int selected = GetSelCount();
  if (selected == LB_ERR) return GetCurSel();  // It selects one row only.
  return selected == 1 ? GetSelItems().front() : -1;
}

bool ItemListControl::HasMultipleSelection() const {
  return GetSelCount() > 1;
}

int ItemListControl::GetSelectedItems(QMPtrArray<VFieldListItem>& selected, bool skipContainers) const {
  std::vector<int> rows;
  if (GetSelCount() != LB_ERR)
    rows = GetSelItems();
  else if (GetCurSel() != LB_ERR)
    rows = {GetCurSel()};
  // Rows without an item and skipped containers are not added but still count in the answer, so it
  // can exceed the number of items appended.
  for (int row : rows)
    if (row < items_.GetSize() && !(skipContainers && items_[row]->IsContainer())) selected.Add(items_[row]);
  return int(rows.size());
}

// A list in which several rows can be selected refuses SetCurSel.
void ItemListControl::SelectEntry(int index) {
  // With -1, SetCurSel answers LB_ERR even when it has cleared the selection. GetSelCount then
  // tells whether the list is one that needs SetSel, where -1 with false deselects all rows.
  if (SetCurSel(index) == LB_ERR && GetSelCount() != LB_ERR) SetSel(index, index >= 0);
  RefreshCurrent();
}

int ItemListControl::SelectEntryByText(std::string_view start, int after) {
  const int found = SelectString(after, start);
  // A list box sends no LBN_SELCHANGE for a selection made by message, so the current item is
  // brought up to date here.
  RefreshCurrent();
  return found;
}

void ItemListControl::RefreshCurrent() {
  const int index = GetCurrentIndex();
  currentItem_ = index >= 0 && index < items_.GetSize() ? items_[index] : nullptr;
  // A row that is neither selectable nor a table leaves no current item, although GetCurrentIndex
  // still answers its index.
  if (currentItem_ && !currentItem_->IsSelectable() && !currentItem_->IsTable()) currentItem_ = nullptr;
  UpdateControls();
}

// ---- Rows

void ItemListControl::ResetEntries() {
  ResetContent();
  RefreshCurrent();
}

void ItemListControl::RefillEntries() {
  // Index -1 appends, so the rows match the items only if the list was empty before.
  for (const auto& item : items_) InsertEntry(*item);
  RefreshCurrent();
}

int ItemListControl::InsertEntry(VFieldListItem& item, int index) {
  return InsertString(index, item.GetText().empty() ? " " : item.GetText());
}

bool ItemListControl::ToggleCurrentChildren() {
  if (HasMultipleSelection()) return false;
  if (!currentItem_) return true;
  if (!currentItem_->IsContainer()) return false;
  const int index = GetCurrentIndex();
  int32_t change = 0;
  // This changes items_ first; the rows follow below. A table at row 2 that opens with three
  // columns gives change 3, and rows 3 to 5 are inserted from items 3 to 5.
  if (auto e = currentItem_->ToggleChildren(items_, index, /*indent=*/true, change)) QMReportError(e, this);
  for (int row = index + 1; row <= index + change; ++row) InsertEntry(*items_[row], row);
  // Closing gives a negative change. With -3 the row behind the table is deleted three times,
  // since the rows below move up each time.
  for (; change < 0; ++change) DeleteString(index + 1);
  UpdateControls();
  return true;
}

// ---- What follows the selection

void ItemListControl::SetPartner(ItemListPartner* partner) {
  partner_ = partner;
  if (partner_) partner_->AttachList(*this);
}

void ItemListControl::SetActionButton(CWnd* button) {
  actionButton_ = button;
  UpdateActionButton();
}

void ItemListControl::UpdateControls() {
  UpdateActionButton();
}

void ItemListControl::UpdateActionButton() {
  if (actionButton_) actionButton_->EnableWindow(currentItem_ && currentItem_->IsGroupable());
}

// ---- What the user does

void ItemListControl::OnEntrySetFocus() {
  if (partner_) partner_->AttachList(*this);
  UpdateControls();
}

void ItemListControl::OnEntrySelChange() {
  RefreshCurrent();
}

bool ItemListControl::OnEntryDblClk() {
  if (partner_ && currentItem_)
    for (bool pressed : {true, false}) partner_->GetButton().SendMessage(BM_SETSTATE, pressed);
  return ToggleCurrentChildren();
}

bool ItemListControl::OnChildNotify(const Msg& m, intptr_t& answer) {
  if (m.id == WM_COMMAND) {
    if (m.code() == LBN_SETFOCUS) OnEntrySetFocus();
    if (m.code() == LBN_SELCHANGE) OnEntrySelChange();
    // A double click that is dealt with stops here, while focus and selection changes still reach
    // the base class.
    if (m.code() == LBN_DBLCLK && OnEntryDblClk()) return true;
  }
  return ControlObject::OnChildNotify(m, answer);
}

// ---- Several columns

void ItemListControl::SetupWindow() {
  ControlObject::SetupWindow();
  updateColumnWidth();
}

intptr_t ItemListControl::OnMessage(const Msg& m) {
  const intptr_t answer = ControlObject::OnMessage(m);
  if (m.id == WM_SIZE) updateColumnWidth();
  return answer;
}

// A column is twice as wide as the list, so that only one is seen at a time.
void ItemListControl::updateColumnWidth() {
  if (multiColumn_) SetColumnWidth(2 * GetClientRect().width());
}

}  // namespace vr
