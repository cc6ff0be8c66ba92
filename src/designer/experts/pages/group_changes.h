// What the steps that change the groups of the settings take care of.
#pragma once
#include <map>

#include "designer/experts/report_expert_info.h"

namespace vr {

// Groups and summaries whose fields another step has deleted are none any more. A formula that has become a
// text is counted where it was added up.
void FollowFields(ReportExpertInfo&);

// Percentages and the chart name groups and summaries by their places. As long as this lives those may come,
// go and move, and afterwards:
//   - a percentage follows the group that is its whole, or becomes one of the report if that group does not
//     enclose it any more;
//   - the chart goes on showing its innermost group and its summary, as far as that is still possible.
class GroupPlaces {
 public:
  explicit GroupPlaces(ReportExpertInfo&);
  GroupPlaces(const GroupPlaces&) = delete;
  ~GroupPlaces();

 private:
  void rememberChart();
  void followGroupsOfChart() const;
  void followSummaryOfChart() const;

  ReportExpertInfo& settings_;
  std::map<const GroupWizardSortItem*, const GroupWizardInfo*> wholes_;
  // Of the chart: the group in which it stands, the innermost one that it shows, and its summary there.
  const GroupWizardInfo *around_ = nullptr, *shown_ = nullptr;
  std::optional<const GroupWizardSortItem*> summary_;  // null: that which only the chart shows
};

}  // namespace vr
