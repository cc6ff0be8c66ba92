/*
 * Decides whether a draft of a group or a summary can be finished, by comparing it with the design
 * that was given and with the groups the report already has. canFinish rejects an incomplete
 * draft, then hands summaries to isNewSummary and plain groups to isTaken and hasChanged.
 * isNewSummary and isTaken both look for a match through existingGroup, so its idea of sameness
 * decides what counts as a duplicate.
 */
#include "designer/grouping/group_rules.h"

#include "designer/grouping/group_choices.h"
#include "report/bands/areas.h"
#include "report/definition/report_definition.h"
#include "report/fields/formula_field.h"

namespace vr {
namespace {

// Named groups end the periods of a date, though their condition is that of each day.
bool haveSamePeriods(const RDGroupOptions& a, const RDGroupOptions& b) {
  // Of the direction, only being in specified order or not matters: a monthly group matches
  // another monthly one whether they ascend or descend, but not one with named groups.
  return a.GetCondition() == b.GetCondition() &&
         (a.GetSortDirection() == vrSpecifiedOrder) == (b.GetSortDirection() == vrSpecifiedOrder);
}

}  // namespace

RDGroupAreaPair* existingGroup(const RDReportDefinition& report, const RDGroupOptions& options) {
  const RDFieldDefinition* field = options.GetConditionField();
  if (!field) return nullptr;
  // For fields of other types the condition is ignored, and the field alone makes the match.
  const bool byPeriod = IsMomentType(field->GetValueType());
  for (uint16_t n = 0; RDGroupAreaPair* group = report.GetGroupAreaPair(n); ++n)
    if (group->GetGroupOptions().GetConditionField() == field &&
        (!byPeriod || haveSamePeriods(group->GetGroupOptions(), options)))
      return group;
  return nullptr;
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
  // One level without the summary is enough: with levels 1 and 2 and the summary shown only at 1,
  // there is still something to add. A level that has no area pair counts as not shown.
  if (!summary.levels.empty()) return !std::ranges::all_of(summary.levels, isShownAt);
  if (state.use == GroupingUse::ChangeSummary) return true;
  const RDGroupOptions& now = state.now.options;
  const RDAreaPair* group = existingGroup(report, now);
  // A group that exists keeps its own named groups: those that were chosen here would be lost.
  return now.GetConditionField() &&
         !(group && (now.GetSortDirection() == vrSpecifiedOrder || isShown(summary, *group)));
}

// Whether another group has the same field and the same period.
bool isTaken(RDReportDefinition& report, const GroupingState& state) {
  const RDGroupOptions &given = state.given.options, &now = state.now.options;
  const bool byPeriod = IsMomentType(now.GetConditionField()->GetValueType());
  // The group being changed is itself in the report, so existingGroup would find it. While its
  // field and period stay the same, that match is no conflict. The field must not be null here,
  // which canFinish checks first.
  if (state.use == GroupingUse::ChangeGroup && given.GetConditionField() == now.GetConditionField() &&
      (!byPeriod || haveSamePeriods(given, now)))
    return false;
  return existingGroup(report, now);
}

bool hasChanged(const GroupingState& state) {
  const RDGroupOptions &given = state.given.options, &now = state.now.options;
  const RDFormulaFieldDefinition* formula = given.GetGroupNameFormula();
  // No list of named groups compares equal to an empty one.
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
  // Relies on the order of the enum. These uses may finish even when nothing has changed.
  if (state.use >= GroupingUse::CrossTabRow) return true;
  if (!now.GetConditionField() || isTaken(report, state)) return false;
  return state.use == GroupingUse::InsertGroup || hasChanged(state);
}

}  // namespace vr
