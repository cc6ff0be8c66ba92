/*
 * Sorts groups by their summaries and turns the result into commands on the report. The dialog
 * edits GroupWizardInfo objects directly: each summary carries its own direction or kNotSorted,
 * and their sequence gives the priority of the sorts. RunGroupSortExpert reads these objects from
 * the report, shows the dialog, and submits whatever differs as one composite command.
 * RunTopNSortDialog instead edits copies and gives them back to the caller after OK. Rows of the
 * sorted list hold the addresses of summaries, so those objects must stay alive while the list
 * shows them.
 */
#include "designer/sorting/group_sort_expert.h"

#include "designer/sorting/summary_choices.h"
#include "report/bands/areas.h"
#include "report/commands/command_groups.h"
#include "report/commands/fields/sort_records.h"
#include "report/commands/groups/group_commands.h"
#include "report/definition/report_definition.h"
#include "report/definition/sort_field.h"
#include "report/document/report_document.h"

namespace vr {

// ---- The dialog

GroupSortType GroupSortExpert::getType(size_t tab) const {
  const auto& summaries = groups_[int32_t(tab)]->summaries;
  const auto used = std::ranges::find_if(summaries, [](auto& summary) { return summary->IsSorted(); });
  // Ranking needs a summary to rank by, so a group that asks for top or bottom but sorts by none
  // counts as All. The first sorted summary decides the direction.
  if (!getOptions(tab).GetTopOrBottomN() || used == summaries.end()) return GroupSortType::All;
  return (*used)->sortDirection == vrDescendingOrder ? GroupSortType::TopN : GroupSortType::BottomN;
}

void GroupSortExpert::showSummaries(size_t tab, GroupSortType type) {
  auto& choices = control<CComboBox>(kSummary);
  choices.ResetContent();
  control<CListBox>(kSorted).ResetContent();
  int used = -1;  // the first, as for the type: behind it may stand one that only the caller has chosen
  for (auto& summary : groups_[int32_t(tab)]->summaries) {
    const int row = choices.AddString(DescribeSummary(summary->GetSummary()));
    if (!summary->IsSorted()) continue;
    // For All, each sorted summary goes into the second list; for a ranking, only the first one
    // matters and becomes the choice in the combo box.
    if (type == GroupSortType::All)
      addSorted(*summary);
    else if (used < 0)
      used = row;
  }
  choices.SetCurSel(std::max(used, 0));
}

// The sorted ones come first, in the order of the list.
bool GroupSortExpert::saveSummaries(size_t tab, GroupSortType type) {
  auto& summaries = groups_[int32_t(tab)]->summaries;
  if (type != GroupSortType::All) {
    // The row number serves as an index into the summaries, which showSummaries has listed in the
    // same order.
    const int32_t chosen = selectedRow(kSummary);
    // A ranking goes by one summary, so the others lose their direction. If no row is chosen, they
    // all do, and the answer is false.
    for (int32_t i = 0; i < summaries.GetSize(); ++i)
      summaries[i]->sortDirection = i != chosen                   ? GroupWizardSortItem::kNotSorted
                                    : type == GroupSortType::TopN ? vrDescendingOrder
                                                                  : vrAscendingOrder;
    return chosen >= 0;
  }
  // With summaries A, B, C and the list showing C, B, row 0 gives C, A, B and row 1 gives C, B, A.
  // The objects themselves move, so the addresses in the list stay valid, and the loop ends at the
  // first row that does not exist.
  for (int row = 0; const GroupWizardSortItem* sorted = sortedAt(row); ++row)
    summaries.InsertAt(At(row), summaries.Remove(sorted));
  return false;
}

void GroupSortExpert::dropSummaries(size_t tab) {
  for (auto& summary : groups_[int32_t(tab)]->summaries)
    summary->sortDirection = GroupWizardSortItem::kNotSorted;
}

void GroupSortExpert::UpdateControls() {
  TabbedSortExpert::UpdateControls();
  const GroupWizardSortItem* sorted = sortedAt(selectedRow(kSorted));
  show({kSorted, kRemove, kDirection, kAscending, kDescending}, getChosenType() == GroupSortType::All);
  // Removing and changing a direction need a marked row; without one, both directions are also
  // shown as unchecked.
  enable({kRemove, kAscending, kDescending}, sorted);
  setChecked(kAscending, sorted && sorted->sortDirection == vrAscendingOrder);
  setChecked(kDescending, sorted && sorted->sortDirection == vrDescendingOrder);
}

// Space adds the summary that the closed list shows.
bool GroupSortExpert::PreTranslateMessage(const Msg& m) {
  const bool isSpace = m.id == WM_KEYDOWN && m.wParam == VK_SPACE;
  const auto* summaries = isSpace ? item<CComboBox>(kSummary) : nullptr;
  // An open list keeps the key for itself, and in a ranking there is no second list to add to.
  if (!summaries || GetFocus() != summaries || summaries->GetDroppedState() ||
      getChosenType() != GroupSortType::All)
    return TabbedSortExpert::PreTranslateMessage(m);
  addChosen();
  UpdateControls();
  return true;
}

intptr_t GroupSortExpert::OnMessage(const Msg& m) {
  if (picks_.IsPick(m)) {
    addChosen();
    return 0;
  }
  switch (m.key()) {
    case command(kRemove): remove(); return 0;
    case command(kAscending):
    case command(kDescending):
      // The direction is written straight into the group's summary; the row's text does not
      // mention it and needs no refresh.
      if (GroupWizardSortItem* sorted = sortedAt(selectedRow(kSorted)))
        sorted->sortDirection = m.key() == command(kAscending) ? vrAscendingOrder : vrDescendingOrder;
      return 0;
  }
  return TabbedSortExpert::OnMessage(m);
}

GroupWizardSortItem* GroupSortExpert::sortedAt(int row) const {
  auto& list = control<CListBox>(kSorted);
  return row >= 0 && row < list.GetCount() ? reinterpret_cast<GroupWizardSortItem*>(list.GetItemData(row))
                                           : nullptr;
}

void GroupSortExpert::addSorted(GroupWizardSortItem& summary) {
  auto& list = control<CListBox>(kSorted);
  list.SetItemData(list.AddString(DescribeSummary(summary.GetSummary())), uintptr_t(&summary));
}

void GroupSortExpert::addChosen() {
  const int chosen = selectedRow(kSummary);
  // A summary that is sorted already has its row, and a second one would refer to the same object.
  if (getChosenType() != GroupSortType::All || chosen < 0 || summaries()[chosen]->IsSorted()) return;
  summaries()[chosen]->sortDirection = vrAscendingOrder;
  addSorted(*summaries()[chosen]);
  auto& list = control<CListBox>(kSorted);
  list.SetCurSel(list.GetCount() - 1);
}

void GroupSortExpert::remove() {
  auto& list = control<CListBox>(kSorted);
  const int row = list.GetCurSel();
  GroupWizardSortItem* sorted = sortedAt(row);
  if (!sorted) return;
  sorted->sortDirection = GroupWizardSortItem::kNotSorted;
  list.DeleteString(row);
  // The mark goes to the row that moved up, or to the new last one. In an empty list this is -1,
  // which marks nothing.
  list.SetCurSel(std::min(row, list.GetCount() - 1));
}

// ---- Running it

namespace {

std::unique_ptr<GroupWizardInfo> readGroup(const RDReportDefinition& report, const RDGroupAreaPair& group,
                                           const RDFieldDefinition* wanted) {
  auto info = std::make_unique<GroupWizardInfo>(group.GetGroupOptions());
  info->existing = true;
  for (const SummaryInOrder& summary : CollectSummariesInOrder(report, group)) {
    SummaryOperands operands = summary.field->GetOperands();
    operands.field = summary.field;  // Groups are sorted by the summary, not by the field that it summarizes.
    auto& item = info->summaries.Add(std::make_unique<GroupWizardSortItem>(operands));
    item.sortDirection = summary.direction;
    // The summary that the caller asks for starts out sorted, in descending order, unless the
    // report already gives it a direction, which is kept.
    if (summary.field == wanted && !item.IsSorted()) item.sortDirection = vrDescendingOrder;
  }
  return info;
}

std::unique_ptr<QMCompositeCommand> sortCommand(RDReportDocument& report,
                                                const std::vector<RDGroupAreaPair*>& pairs,
                                                const QMOwnerArray<GroupWizardInfo>& groups) {
  auto all = std::make_unique<QMStepwiseGroupCommand>(report, SortGroupsCommand::kName);
  // keys owns the sort fields to which sorts points. Holding them by unique_ptr keeps their
  // addresses fixed while the vector grows, and both last until the order command has been built
  // and compared.
  std::vector<std::unique_ptr<RDSortField>> keys;
  std::vector<const RDSortField*> sorts;
  for (size_t i = 0; i < pairs.size(); ++i) {
    const RDGroupAreaPair& group = *pairs[i];
    const GroupWizardInfo& wanted = *groups[int32_t(i)];
    // Only the options can differ; the other settings are passed on as the group has them.
    auto change = std::make_unique<ChangeGroupCommand>(
        report, group,
        ChangeGroupCommand::Change{wanted.options, group.repeatGroupHeader, group.keepGroupTogether,
                                   group.groupIndent});
    if (change->ChangesValue()) all->Add(std::move(change));
    for (auto& item : wanted.summaries)
      if (item->IsSorted())
        sorts.push_back(
            keys.emplace_back(std::make_unique<RDSortField>(item->GetField(), item->sortDirection)).get());
  }
  // One command takes the sorts of all listed groups together, in the order of the groups and,
  // within each, of its summaries.
  auto order = std::make_unique<SortGroupsCommand>(report, sorts);
  if (order->ChangesValue()) all->Add(std::move(order));
  return all;
}

}  // namespace

bool RunGroupSortExpert(CWnd* parent, RDReportDefinition& report, const RDFieldDefinition* summary) {
  QMOwnerArray<GroupWizardInfo> groups;
  std::vector<RDGroupAreaPair*> pairs;
  size_t firstTab = 0;
  for (uint16_t n = 0; RDGroupAreaPair* pair = report.GetGroupAreaPair(n); ++n) {
    auto group = readGroup(report, *pair, summary);
    // Groups without summaries get no tab. groups and pairs grow together, so that an index means
    // the same group in both: if the report's group 0 has no summary, its group 1 becomes tab 0.
    if (group->summaries.IsEmpty()) continue;
    if (std::ranges::any_of(group->summaries, [&](auto& item) { return item->GetField() == summary; }))
      firstTab = pairs.size();
    groups.Add(std::move(group));
    pairs.push_back(pair);
  }
  if (groups.IsEmpty()) return false;
  if (GroupSortExpert(parent, GroupSortExpert::AsDialog, groups, firstTab).DoModal() != IDOK) return false;
  RDReportDocument& document = *report.GetDocument();
  // The check has to follow DoModal, as the state can change while the user is editing.
  if (document.IsPrintFormatting()) {  // It began while the dialog was open.
    QMReportError(QMSetError(error::fileInUse), parent);
    return false;
  }

  bool changes = false;
  const auto sort = [&]() -> ErrorCode {
    auto command = sortCommand(document, pairs, groups);
    // An empty command means that OK was pressed with everything as before. It is not submitted,
    // and the function answers false.
    changes = !command->IsEmpty();
    return changes ? document.SubmitCommand(std::move(command)) : 0;
  };
  if (auto e = guarded(sort)) {
    QMReportError(e, parent);
    return false;
  }
  return changes;
}

bool RunTopNSortDialog(CWnd* parent, QMOwnerArray<GroupWizardInfo>& groups) {
  if (groups.IsEmpty()) return false;
  QMOwnerArray<GroupWizardInfo> edited;
  for (auto& group : groups) edited.Add(std::make_unique<GroupWizardInfo>(*group));
  if (GroupSortExpert(parent, GroupSortExpert::AsDialog, edited).DoModal() != IDOK) return false;
  // Only the options and summaries are given back; whatever else the caller's objects hold stays
  // as it was.
  for (int32_t i = 0; i < groups.GetSize(); ++i) {
    groups[i]->options = edited[i]->options;
    groups[i]->summaries = std::move(edited[i]->summaries);
  }
  return true;
}

}  // namespace vr
