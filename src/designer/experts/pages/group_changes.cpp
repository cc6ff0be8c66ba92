#include "designer/experts/pages/group_changes.h"

#include "report/fields/summary_kinds.h"

namespace vr {

void ForgetLostFields(QMOwnerArray<GroupWizardInfo>& groups) {
  const PercentageBases percentages(groups);
  for (int32_t i = groups.GetSize(); i-- > 0;) {
    if (!groups[i]->options.GetConditionField()) {
      groups.DeleteAt(i);
      continue;
    }
    auto& summaries = groups[i]->summaries;
    for (int32_t s = summaries.GetSize(); s-- > 0;) {
      const SummaryOperands summary = summaries[s]->GetSummary();
      if (!summary.field || (!summary.second && summaryKindOf(summary.operation).hasSecondField()))
        summaries.DeleteAt(s);
    }
  }
}

PercentageBases::PercentageBases(const QMOwnerArray<GroupWizardInfo>& groups) : groups_(groups) {
  for (auto& group : groups)
    for (auto& summary : group->summaries)
      if (const int32_t level = summary->uses.percentageBase; level > 0 && level <= groups.GetSize())
        wholes_[summary.get()] = groups[level - 1];
}

PercentageBases::~PercentageBases() {
  for (int32_t i = 0; i < groups_.GetSize(); ++i)
    for (auto& summary : groups_[i]->summaries)
      if (const auto known = wholes_.find(summary.get()); known != wholes_.end()) {
        const int32_t whole = groups_.Find(known->second);
        summary->uses.percentageBase = whole < i ? uint16_t(whole + 1) : 0;
      }
}

}  // namespace vr
