// When the sheet for groups and summaries has what it needs, and something to do.
#pragma once
#include "designer/grouping/summary_design.h"

namespace vr {

enum class GroupingUse {
  InsertGroup,
  ChangeGroup,
  InsertSummary,
  InsertSubtotal,
  InsertGrandTotal,
  ChangeSummary,
  CrossTabRow,  // Of this and the next ones, the field is given.
  CrossTabColumn,
  ChartSort,
};

struct GroupingState {
  GroupingUse use;
  const GroupDesign &given, &now;
  std::string nameFormula;                 // that the group is to have; empty for its own field
  const SummaryDesign* summary = nullptr;  // for the uses that make or change one
};

// False: something is missing, the report has it already, or nothing has changed.
bool canFinish(RDReportDefinition&, const GroupingState&);

// The group that the report has by this field, and by this period or by named groups, in whatever order.
// Null: it has none.
RDGroupAreaPair* existingGroup(const RDReportDefinition&, const RDGroupOptions&);

// Where a summary is computed. Null: in a group that is yet to be made, or in a cross-tab.
RDAreaPair* summarizedGroup(RDReportDefinition&, const RDGroupOptions&, const SummaryDesign&);

}  // namespace vr
