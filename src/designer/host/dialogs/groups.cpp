// The dialogs for sections and groups, and for the order of groups and records.
#include <algorithm>

#include "database/definition/database_definition.h"
#include "designer/grouping/grouping_sheet.h"
#include "designer/host/report_design.h"
#include "designer/olap/members/top_n.h"
#include "designer/sections/section_sheet.h"
#include "designer/sorting/group_dialogs.h"
#include "designer/sorting/group_sort_expert.h"
#include "designer/sorting/hierarchy_dialog.h"
#include "designer/sorting/sort_order_dialog.h"
#include "report/bands/areas.h"
#include "report/commands/fields/sort_records.h"
#include "report/commands/groups/group_commands.h"
#include "report/definition/report_definition.h"
#include "report/definition/sort_field.h"

namespace vr {
namespace {

std::vector<RDGroupAreaPair*> groupsOf(const RDReportDefinition& report) {
  std::vector<RDGroupAreaPair*> groups;
  for (uint16_t i = 0; i < report.GetNumberOfGroups(); ++i) groups.push_back(report.GetGroupAreaPair(i));
  return groups;
}

// What a dialog answers may have been deleted while it was open.
bool isGroupOf(const RDReportDefinition& report, const RDGroupAreaPair* group) {
  return group && report.GetAreaPairIndex(group) >= 0;
}

}  // namespace

Status ReportDesign::formatSections(Ready, RDSection* section) {
  VFormatSectionSheet sheet(nullptr, report(), section);
  return sheet.DoModal() == IDOK ? submit(sheet.MakeCommand()) : Status();
}

// ---- Groups

Status ReportDesign::insertGroup(Ready) {
  GroupDesign design;
  if (!askForGroup(nullptr, report(), GroupingUse::InsertGroup, design)) return {};
  return submit<InsertGroupCommand>(NewGroup{design.options, design.repeatHeader, design.keepTogether,
                                             /*insertNameField=*/true});
}

Status ReportDesign::DeleteGroup(Ready, HostWindow parent) {
  if (!report().GetNumberOfGroups()) return {};
  DeleteGroupDialog dialog(parent);
  dialog.FillGroups(report().GetAreaPairs());
  if (dialog.DoModal() != IDOK || !isGroupOf(report(), dialog.GetChosenGroup())) return {};
  return submit<DeleteGroupCommand>(*dialog.GetChosenGroup());
}

Status ReportDesign::deleteGroupByGroupSection(Ready, RDSection& section) {
  for (RDGroupAreaPair* group : groupsOf(report()))
    if (section.GetAreaPair() == group) return submit<DeleteGroupCommand>(*group);
  return E_INVALIDARG;
}

Status ReportDesign::changeGroupExpert(Ready, HostWindow parent) {
  ChangeGroupDialog dialog(parent);
  dialog.FillGroups(report().GetAreaPairs());
  const auto answer = dialog.DoModal();
  if (answer == IDCANCEL) return {};
  const std::vector<RDGroupAreaPair*>& order = dialog.GetOrder();
  if (!std::ranges::is_permutation(order, groupsOf(report()))) return {};
  if (order != groupsOf(report()))
    if (auto failure = submit<ReorderGroupCommand>(order)) return failure;

  RDGroupAreaPair* const group = dialog.GetChosenGroup();
  if (answer != ChangeGroupDialog::kOptions || !isGroupOf(report(), group)) return {};
  GroupDesign design{group->GetGroupOptions(), group->repeatGroupHeader, group->keepGroupTogether};
  if (!askForGroup(parent, report(), GroupingUse::ChangeGroup, design) || !isGroupOf(report(), group))
    return {};
  return submit<ChangeGroupCommand>(
      *group, ChangeGroupCommand::Change{design.options, design.repeatHeader, design.keepTogether,
                                         group->groupIndent});
}

Status ReportDesign::changeReportHierarchicalOptions(Ready, HostWindow parent) {
  return ChangeReportHierarchicalOptions(parent, object());
}

// ---- Orders

Status ReportDesign::editReportRecordSortOrder(Ready, HostWindow parent) {
  QMOwnerArray<RDSortField> keys;
  for (const auto& key : report().GetRecordSortFields()) keys.Add(std::make_unique<RDSortField>(*key));
  if (!RunSortOrderDialog(parent, report(), keys)) return {};
  std::vector<const RDSortField*> sorts;
  for (const auto& key : keys) sorts.push_back(&*key);
  return submit<SortRecordsCommand>(sorts);
}

// Without groups, the report of a cube may show the first members of a dimension.
Status ReportDesign::editGroupSortOrder(Ready, HostWindow parent, RDFieldObject* object) {
  if (!report().GetNumberOfGroups() && report().GetDatabaseDefinition().CountCubes() > 0) {
    RunTopNDialog(parent, this->object());
    return {};
  }
  const RDFieldDefinition* const field = object ? object->GetFieldDefinition() : nullptr;
  if (RunGroupSortExpert(parent, report(), field && field->IsSummaryField() ? field : nullptr))
    this->object().SetModified(true);
  return {};
}

}  // namespace vr
