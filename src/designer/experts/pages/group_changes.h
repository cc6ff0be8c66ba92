// What the steps that change the groups of the settings take care of.
#pragma once
#include <map>

#include "designer/experts/group_wizard.h"

namespace vr {

// Groups and summaries whose fields another step has deleted are none any more.
void ForgetLostFields(QMOwnerArray<GroupWizardInfo>&);

// Percentages name the group that is their whole by its place. As long as this lives groups may come, go and
// move: then percentages follow their group, or become those of the report if it does not enclose them any
// more.
class PercentageBases {
 public:
  explicit PercentageBases(const QMOwnerArray<GroupWizardInfo>&);
  PercentageBases(const PercentageBases&) = delete;
  ~PercentageBases();

 private:
  const QMOwnerArray<GroupWizardInfo>& groups_;
  std::map<const GroupWizardSortItem*, const GroupWizardInfo*> wholes_;
};

}  // namespace vr
