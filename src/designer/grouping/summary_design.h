// What the sheet for summaries asks for, and the rules by which it offers and accepts it.
#pragma once
#include <vector>

#include "report/commands/groups/summary_choice.h"
#include "report/fields/field_reference.h"
#include "report/objects/group_options.h"

namespace vr {

class RDAreaPair;

struct GroupDesign {
  RDGroupOptions options;  // attached to no group
  bool repeatHeader = false, keepTogether = false;
};

struct SummaryDesign {
  FieldReference field;  // what is summarized
  SummaryChoice choice;  // The second field in it is the one below.
  FieldReference second;
  std::vector<uint16_t> levels;  // that show it: 0 is the report, 1 to n are its groups
  bool ofChart = false;          // The summary can be a percentage of the chart's total.
  GroupDesign group;             // The group that shows the summary if there are no levels.
};

// The design of a summary that exists. One of a cross-tab or a chart has no levels.
SummaryDesign designOf(const RDSummaryFieldDefinition&);

// The operations that a field offers, in the order of the list. The first one is proposed.
std::vector<VRSummaryType> offeredSummaries(const RDFieldDefinition&);
bool canShowPercentage(const RDReportDefinition&, const RDFieldDefinition&, VRSummaryType);
// Whether the report shows this summary of the group, or of the report.
bool isShown(const SummaryDesign&, const RDAreaPair&);

}  // namespace vr
