/*
 * Keeps the report's groups in step with the members selected for a dimension. GroupByMembers
 * makes one group per selected generation, with a named range for each selected member of that
 * generation, and reuses groups that exist. FindGroupBy and PutGroupsFirst find and order groups
 * by the dimension their condition field belongs to. In the list of groups, place 0 is the
 * outermost.
 */
#include "designer/olap/pages/page_groups.h"

#include "designer/grouping/group_choices.h"
#include "olap/cubes/cube_fields.h"
#include "olap/grid_choice.h"
#include "report/definition/report_definition.h"
#include "report/fields/database_field.h"
#include "report/fields/field_manager.h"

namespace vr {
namespace {

bool isGroupBy(const GroupWizardInfo& group, std::string_view dimension) {
  const RDFieldDefinition* field = group.options.GetConditionField();
  return field && IsFieldOfDimension(dimension, *field);
}

// The column has the members' names, whatever they are shown as.
ErrorCode nameMembers(RDOlapDimensionFieldDefinition& dimension, const RDOlapDimensionSelection& selection,
                      int16_t generation, bool useAliases, const RDFieldDefinition& column,
                      RDValueRangeList& named) {
  named.othersMode = OthersMode::Discarded;
  for (const OlapMemberItem& member : selection.members) {
    // Takes the members of this generation only; depth counts from 0, so generation 2 wants paths
    // of depth 1.
    if (!IsMemberPathAtDepth(member.uniqueName, size_t(generation - 1))) continue;
    std::string name, shown;
    if (auto e = dimension.GetMemberDisplayName(member.uniqueName, false, name)) return e;
    if (auto e = dimension.GetMemberDisplayName(member.uniqueName, useAliases, shown)) return e;
    named.ranges.push_back(namedGroupOf(column, name, shown));
  }
  return 0;
}

// What the user has made of such a group stays.
std::unique_ptr<GroupWizardInfo> takeGroup(QMOwnerArray<GroupWizardInfo>& groups, RDFieldDefinition& field) {
  // Takes the group out of the list, which also keeps it from being deleted when GroupByMembers
  // clears the dimension's groups.
  for (int32_t i = 0; i < groups.GetSize(); ++i)
    if (groups[i]->options.GetConditionField() == &field) return groups.RemoveAt(i);
  return std::make_unique<GroupWizardInfo>(RDGroupOptions(&field));
}

}  // namespace

ErrorCode GroupByMembers(OLAPGridExpertData& data, RDOlapDimensionFieldDefinition& dimension,
                         const RDOlapDimensionSelection& selection, std::vector<RDFieldDefinition*>& fields) {
  const std::string &name = dimension.GetDimensionName(),
                    table = TableOfDimension(data.report().GetDatabaseDefinition(), name);
  std::vector<RDFieldDefinition*> columns;
  std::vector<RDValueRangeList> named;
  // The column of generation 1 is called "Level 0".
  for (int16_t generation = selection.lastGeneration; generation >= selection.firstGeneration; --generation) {
    RDDatabaseFieldDefinition* column = nullptr;
    if (auto e = data.report().GetFieldManager().GetDatabaseField(
            name + ", Level " + std::to_string(generation - 1), table, column))
      return e;
    columns.push_back(column);
    if (auto e = nameMembers(dimension, selection, generation, data.choice().options.useAliases, *column,
                             named.emplace_back()))
      return e;
  }

  // All steps that can return an error are done, so a failure leaves the report's groups
  // untouched.
  QMOwnerArray<GroupWizardInfo>& groups = data.settings().groups;
  QMOwnerArray<GroupWizardInfo> made;
  for (size_t i = 0; i < columns.size(); ++i) {
    std::unique_ptr<GroupWizardInfo> group = takeGroup(groups, *columns[i]);
    group->options.SetSortDirection(vrSpecifiedOrder);
    group->options.SetSpecifiedGroups(&named[i]);
    made.Add(std::move(group));
  }
  // The reused groups are in "made" by now, so this removes just the dimension's leftovers.
  // Inserting at the front then reverses the order: Level 2, 1, 0 in "made" become Level 0, 1, 2
  // in the report.
  data.RemoveGroupsOfDimension(name);
  while (!made.IsEmpty()) groups.InsertAt(At{0}, made.RemoveAt(0));
  fields = std::move(columns);
  return 0;
}

int32_t FindGroupBy(const QMOwnerArray<GroupWizardInfo>& groups, std::string_view dimension) {
  int32_t place = 0;
  while (place < groups.GetSize() && !isGroupBy(*groups[place], dimension)) ++place;
  // Without such a group this is the size of the list, not -1.
  return place;
}

void PutGroupsFirst(QMOwnerArray<GroupWizardInfo>& groups, std::span<const std::string> dimensions) {
  // Counts the groups already put in front. With X, B1, A1, B2 and the dimensions A, B the result
  // is A1, B1, B2, X: groups of one dimension keep their order, and the others move back.
  int32_t place = 0;
  for (const std::string& dimension : dimensions)
    for (int32_t i = place; i < groups.GetSize(); ++i)
      if (isGroupBy(*groups[i], dimension)) {
        std::unique_ptr<GroupWizardInfo> group = groups.RemoveAt(i);
        // The target is not behind the place just emptied, so the groups after it do not shift and
        // the loop misses none.
        groups.InsertAt(At{place++}, std::move(group));
      }
}

}  // namespace vr
