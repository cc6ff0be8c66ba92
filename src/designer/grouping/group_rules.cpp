#include "designer/grouping/group_rules.h"

#include "designer/grouping/group_choices.h"
#include "report/bands/areas.h"
#include "report/definition/report_definition.h"
#include "report/fields/formula_field.h"

namespace vr {

RDGroupAreaPair* existingGroup(const RDReportDefinition& report, const RDGroupOptions& options) {
  const RDFieldDefinition* field = options.GetConditionField();
  if (!field) return nullptr;
  return report.FindGroupAreaPair(options, /*ignoreOrder=*/true,
                                  /*fieldOnly=*/!hasGroupPeriods(field->GetValueType()));
}

RDAreaPair* summarizedGroup(RDReportDefinition& report, const RDGroupOptions& options,
                            const SummaryDesign& summary) {
  if (!summary.levels.empty()) return pairOfLevel(report, summary.levels.front());
  return existingGroup(report, options);
}

namespace {

bool isNewSummary(RDReportDefinition& report, const GroupingState& state) {
  const SummaryDesign& summary = *state.summary;
  const auto isShownAt = [&](uint16_t level) {
    const RDAreaPair* pair = pairOfLevel(report, level);
    return pair && isShown(summary, *pair);
  };
  if (!summary.levels.empty()) return !std::ranges::all_of(summary.levels, isShownAt);
  if (state.use == GroupingUse::ChangeSummary) return true;
  const RDAreaPair* group = summarizedGroup(report, state.now.options, summary);
  return state.now.options.GetConditionField() && !(group && isShown(summary, *group));
}

// Another group has the same field, and the same period.
bool isTaken(RDReportDefinition& report, const GroupingState& state) {
  const RDGroupOptions &given = state.given.options, &now = state.now.options;
  const bool byPeriod = hasGroupPeriods(now.GetConditionField()->GetValueType());
  if (state.use == GroupingUse::ChangeGroup && given.GetConditionField() == now.GetConditionField() &&
      (!byPeriod || given.GetCondition() == now.GetCondition()))
    return false;
  return existingGroup(report, now);
}

bool hasChanged(const GroupingState& state) {
  const RDGroupOptions &given = state.given.options, &now = state.now.options;
  const RDFormulaFieldDefinition* formula = given.GetGroupNameFormula();
  const auto groups = [](const RDGroupOptions& o) {
    return o.GetSpecifiedGroups() ? *o.GetSpecifiedGroups() : RDValueRangeList{};
  };
  return given.GetConditionField() != now.GetConditionField() ||
         given.GetSortDirection() != now.GetSortDirection() || given.GetCondition() != now.GetCondition() ||
         state.given.repeatHeader != state.now.repeatHeader ||
         state.given.keepTogether != state.now.keepTogether || groups(given) != groups(now) ||
         given.GetSpecifiedOthersName() != now.GetSpecifiedOthersName() ||
         (formula ? formula->GetFormulaText() : "") != state.nameFormula;
}

}  // namespace

bool canFinish(RDReportDefinition& report, const GroupingState& state) {
  const RDGroupOptions& now = state.now.options;
  if (now.GetSortDirection() == vrSpecifiedOrder && !now.GetSpecifiedGroups()) return false;
  if (state.summary) return isNewSummary(report, state);
  if (state.use >= GroupingUse::CrossTabRow) return true;
  if (!now.GetConditionField() || isTaken(report, state)) return false;
  return state.use == GroupingUse::InsertGroup || hasChanged(state);
}

}  // namespace vr
