// What a user has chosen in an expert so far, only to tell whether he has changed something:
//
//   const ExpertChoices before(settings);
//   ...
//   if (ExpertChoices(settings) != before) ...   // ask whether it may be lost
#pragma once
#include "designer/experts/report_expert_info.h"
#include "engine/grids/cross_tab_description.h"

namespace vr {

class ExpertChoices {
 public:
  explicit ExpertChoices(const ReportExpertInfo&);
  bool operator==(const ExpertChoices&) const = default;

 private:
  struct Group {
    CrossTabGroupDescription options;
    std::vector<SummaryOperands> summaries;
    std::vector<VRSortDirection> sorts;  // by the summaries
    bool shown;
    bool operator==(const Group&) const = default;
  };

  std::vector<const RDFieldDefinition*> fields_;
  std::vector<Group> groups_;
  CrossTabDescription crossTab_;
  bool hasChart_;
  std::vector<std::string> texts_;  // the selections, and those of a letter
  std::vector<Block> pictures_;
  SectionLayoutRecord label_;
  int32_t style_;
  const RDReportDocument* subreport_ = nullptr;
  bool changesSubreport_ = false;
  std::optional<std::string> title_;
};

}  // namespace vr
