/*
 * Edits the ranking of a cross-tab's groups, one tab for each group. The base class asks for the
 * type and the summaries of a tab and has them saved, and both are kept in the group's
 * RDGroupOptions. Run as a dialog, it works on copies, which reach the caller's groups only after
 * OK.
 */
#include "designer/sorting/cross_tab_sort_expert.h"

#include "designer/sorting/summary_choices.h"
#include "framework/app/message.h"
#include "text_ids.h"

namespace vr {

GroupSortType CrossTabTopNExpert::getType(size_t tab) const {
  const RDGroupOptions& options = getOptions(tab);
  // The direction tells top from bottom only when the options rank at all; otherwise the type is
  // All, whichever way they sort.
  if (!options.GetTopOrBottomN()) return GroupSortType::All;
  return options.GetSortDirection() == vrDescendingOrder ? GroupSortType::TopN : GroupSortType::BottomN;
}

void CrossTabTopNExpert::showSummaries(size_t tab, GroupSortType) {
  auto& choices = control<CComboBox>(kSummary);
  choices.ResetContent();
  for (const SummaryOperands& summary : summaries_) choices.AddString(DescribeSummary(summary));
  const size_t ranking = getOptions(tab).rankingSummary;
  // A stored index beyond the summaries falls back to the first.
  choices.SetCurSel(ranking < summaries_.size() ? int(ranking) : 0);

  // The groups are always ranked by their grand totals.
  auto& rankedBy = control<CComboBox>(kRankedBy);
  rankedBy.ResetContent();
  rankedBy.SetCurSel(rankedBy.AddString(resourceText(textId::grandTotal)));
}

bool CrossTabTopNExpert::saveSummaries(size_t tab, GroupSortType type) {
  const int chosen = selectedRow(kSummary);
  if (chosen < 0) return false;
  RDGroupOptions& options = getOptions(tab);
  options.rankingSummary = uint16_t(chosen);
  // The ranking summary is stored for All too, but the direction stays untouched.
  if (type == GroupSortType::All) return false;
  options.SetSortDirection(type == GroupSortType::TopN ? vrDescendingOrder : vrAscendingOrder);
  return true;
}

bool RunCrossTabTopNExpert(CWnd* parent, QMOwnerArray<RDGroupOptions>& groups,
                           std::span<const SummaryOperands> summaries) {
  if (groups.IsEmpty()) return false;
  QMOwnerArray<RDGroupOptions> edited;
  for (auto& group : groups) edited.Add(std::make_unique<RDGroupOptions>(*group));
  if (CrossTabTopNExpert(parent, CrossTabTopNExpert::AsDialog, edited, summaries).DoModal() != IDOK)
    return false;
  for (int32_t i = 0; i < groups.GetSize(); ++i) *groups[i] = *edited[i];
  return true;
}

}  // namespace vr
