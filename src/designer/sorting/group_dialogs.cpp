/*
 * Lists the report's groups and records what the user decides about them, without touching the
 * report. FillGroups collects the groups, and each row carries its group's index there, so a row
 * still leads to its group after it has moved. The results are plain pointers to groups that the
 * report's pairs hold, read from the rows when the user confirms or asks for options.
 */
#include "designer/sorting/group_dialogs.h"

#include "report/bands/areas.h"

namespace vr {

void GroupChoiceDialog::FillGroups(const QMOwnerArray<RDAreaPair>& pairs) {
  groups_.clear();
  for (int32_t i = 0; i < pairs.GetSize(); ++i)
    if (auto* group = dynamic_cast<RDGroupAreaPair*>(pairs[i])) groups_.push_back(group);
}

bool GroupChoiceDialog::OnInitDialog() {
  const bool focusFree = QMDialog::OnInitDialog();
  list_.SubclassDlgItem(kGroups, *this);
  for (size_t i = 0; i < groups_.size(); ++i) {
    const std::string grouping = groups_[i]->DescribeGrouping(RDGroupAreaPair::Wording::Long);
    list_.AddItem(grouping.empty() ? groups_[i]->GetDescription() : grouping.substr(2),
                  int32_t(i));  // after ": "
  }
  list_.SetCurSel(0);
  return focusFree;
}

RDGroupAreaPair* GroupChoiceDialog::groupAt(int row) const {
  const GroupListItem* item = list_.GetItem(row);
  return item ? groups_[size_t(item->value)] : nullptr;
}

// ---- Their order

bool ChangeGroupDialog::OnInitDialog() {
  // Results of an earlier run are dropped before the rows are filled again.
  order_.clear();
  chosen_ = nullptr;
  return GroupChoiceDialog::OnInitDialog();
}

void ChangeGroupDialog::UpdateControls() {
  enable(kOptions, list_.GetCount() > 0);
  enable(kUp, list_.GetCount() > 1);
  enable(kDown, list_.GetCount() > 1);
}

intptr_t ChangeGroupDialog::OnMessage(const Msg& m) {
  switch (m.key()) {
    case command(kUp): move(-1); return 0;
    case command(kDown): move(1); return 0;
    case command(kOptions):
    case command(kGroups, LBN_DBLCLK): openOptions(); return 0;
  }
  return GroupChoiceDialog::OnMessage(m);
}

// The last row moves down to the top, and the first one up to the bottom.
void ChangeGroupDialog::move(int step) {
  const int row = list_.GetCurSel(), count = list_.GetCount();
  if (!list_.GetItem(row)) return;
  // The item is copied because RemoveItem destroys the one that the row refers to.
  const GroupListItem moved = *list_.GetItem(row);
  // Adding count keeps the sum from going negative: of 3 rows, row 0 with step -1 gives 2, and row
  // 2 with step 1 gives 6 % 3 = 0.
  const int place = (row + step + count) % count;
  list_.RemoveItem(row);
  list_.InsertItem(place, moved);
  list_.SetCurSel(place);
}

void ChangeGroupDialog::takeOrder() {
  order_.clear();
  for (int row = 0; row < list_.GetCount(); ++row) order_.push_back(groupAt(row));
}

void ChangeGroupDialog::openOptions() {
  chosen_ = groupAt(list_.GetCurSel());
  if (!chosen_) return;
  // The order is taken here as well, so that rows moved before the options were opened are not
  // lost.
  takeOrder();
  EndDialog(kOptions);
}

void ChangeGroupDialog::OnOK() {
  takeOrder();
  GroupChoiceDialog::OnOK();
}

// ---- The one to delete

void DeleteGroupDialog::UpdateControls() {
  enable(IDOK, list_.GetCount() > 0);
}

intptr_t DeleteGroupDialog::OnMessage(const Msg& m) {
  if (m.key() != command(kGroups, LBN_DBLCLK)) return GroupChoiceDialog::OnMessage(m);
  OnOK();
  return 0;
}

void DeleteGroupDialog::OnOK() {
  chosen_ = groupAt(list_.GetCurSel());
  GroupChoiceDialog::OnOK();
}

}  // namespace vr
