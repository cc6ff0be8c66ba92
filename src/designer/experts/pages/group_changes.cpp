/*
 * Keeps the groups, summaries and chart of the settings consistent while groups come, go or move.
 * GroupPlaces translates places into pointers when it is constructed, and its destructor searches
 * for these pointers and writes the new places back. Whoever changes the list therefore only has
 * to keep such an object alive around the change. FollowFields does so itself while it drops what
 * has lost its field and repairs summaries whose operation no longer suits the field.
 */
#include "designer/experts/pages/group_changes.h"

#include "designer/grouping/summary_design.h"
#include "designer/sorting/summary_choices.h"
#include "report/fields/summary_kinds.h"

namespace vr {

// Keeps the field and replaces the operation. The percentage is checked after SetSummary, because
// it is the new operation that may not allow one.
static void takeUsualSummary(const RDReportDefinition& report, GroupWizardSortItem& summary) {
  RDFieldDefinition& field = *summary.GetField();
  summary.SetSummary({&field, usualSummaryOf(field)});
  if (!canShowPercentage(report, field, summary.operation)) summary.uses.isPercentage = false;
}

void FollowFields(ReportExpertInfo& settings) {
  // Has to exist before the first deletion. Its destructor runs after the loop and renumbers what
  // is left.
  const GroupPlaces places(settings);
  QMOwnerArray<GroupWizardInfo>& groups = settings.groups;
  // Both loops run backwards, so that a deletion does not shift the entries still to be visited.
  for (int32_t i = groups.GetSize(); i-- > 0;) {
    if (!groups[i]->options.GetConditionField()) {
      groups.DeleteAt(i);
      continue;
    }
    auto& summaries = groups[i]->summaries;
    for (int32_t s = summaries.GetSize(); s-- > 0;) {
      const SummaryOperands summary = summaries[s]->GetSummary();
      // An operation that works on two fields is lost as soon as either of them is gone.
      if (!summary.field || (!summary.second && summaryKindOf(summary.operation).hasSecondField()))
        summaries.DeleteAt(s);
      else if (!IsPossible(summary))
        takeUsualSummary(settings.GetReportDefinition(), *summaries[s]);
    }
  }
}

GroupPlaces::GroupPlaces(ReportExpertInfo& settings) : settings_(settings) {
  const auto& groups = settings.groups;
  // percentageBase counts from 1: a 2 means groups[1], and 0 means the whole report, for which
  // nothing is remembered.
  for (auto& group : groups)
    for (auto& summary : group->summaries)
      if (const int32_t level = summary->uses.percentageBase; level > 0 && level <= groups.GetSize())
        wholes_[summary.get()] = groups[level - 1];
  if (settings.chart.IsWanted()) rememberChart();
}

GroupPlaces::~GroupPlaces() {
  const auto& groups = settings_.groups;
  for (int32_t i = 0; i < groups.GetSize(); ++i)
    for (auto& summary : groups[i]->summaries)
      if (const auto known = wholes_.find(summary.get()); known != wholes_.end()) {
        // Only a group further out can be the whole. For a summary in group 2, a whole now at 0
        // gives 1, while one at 2 or behind it gives 0, the report.
        const int32_t whole = groups.Find(known->second);
        summary->uses.percentageBase = whole < i ? uint16_t(whole + 1) : 0;
      }
  // This goes first, because the summary is looked up in the innermost group that results from the
  // new place.
  followGroupsOfChart();
  if (summary_) followSummaryOfChart();
}

// ---- The chart

static const GroupWizardSortItem* itemOf(const GroupWizardInfo& group, const ChartSummary& summary) {
  const auto place = int32_t(summary.index);
  return place < group.summaries.GetSize() ? group.summaries[place] : nullptr;
}

void GroupPlaces::rememberChart() {
  const ChartChoice& chart = settings_.chart.choice;
  const auto& groups = settings_.groups;
  const auto count = size_t(groups.GetSize());
  if (chart.place > 0 && chart.place <= count) around_ = groups[chart.place - 1];
  const size_t innermost = chart.groups.GetInnermostGroup(chart.place);
  if (chart.layout != ValueGridKind::Group || innermost >= count) return;
  shown_ = groups[int32_t(innermost)];
  const std::vector<ChartSummary> offered = ChartSource(groups).groups[innermost].summaries;
  if (chart.groups.summary < offered.size()) summary_ = itemOf(*shown_, offered[chart.groups.summary]);
}

// A chart shows only the one or two groups right below its place.
void GroupPlaces::followGroupsOfChart() const {
  ChartChoice& chart = settings_.chart.choice;
  // A place is the number of groups around the chart: if its surrounding group is now at index 2,
  // the place becomes 3. Without such a group the place stays as it was.
  const int32_t around = settings_.groups.Find(around_), shown = settings_.groups.Find(shown_);
  const int32_t place = around >= 0 ? around + 1 : chart.place;
  // With place 1 the shown group may be at index 1, which makes one group, or at 2, which makes
  // two. Anywhere else the chart cannot reach it, and its choice is left alone.
  if (shown_ && shown != place && shown != place + 1) return;
  chart.place = uint16_t(place);
  if (shown_) chart.groups.twoGroups = shown > place;
}

void GroupPlaces::followSummaryOfChart() const {
  ChartChoice& chart = settings_.chart.choice;
  // The offer is built again from the changed groups, since the remembered summary may now stand
  // at another index in it.
  const ChartSource source(settings_.groups);
  const size_t innermost = chart.groups.GetInnermostGroup(chart.place);
  if (innermost >= source.groups.size()) return;
  const std::vector<ChartSummary>& offered = source.groups[innermost].summaries;
  for (size_t i = 0; i < offered.size(); ++i)
    if (itemOf(*settings_.groups[int32_t(innermost)], offered[i]) == *summary_) chart.groups.summary = i;
}

}  // namespace vr
