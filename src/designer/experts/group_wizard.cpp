/*
 * Holds the groups and summaries that an expert edits as objects of its own, and reads the
 * summaries of a group from the report. CollectSummariesInOrder supplies them with their sort
 * directions. The items refer to their fields by counted references, and a copy of an item or a
 * group can be edited without changing its source. UsesTable follows these references down to the
 * database fields.
 */
#include "designer/experts/group_wizard.h"

#include "report/bands/areas.h"
#include "report/definition/report_definition.h"
#include "report/definition/sort_field.h"
#include "report/fields/database_field.h"

namespace vr {

bool RestsOnTable(RDFieldDefinition* field, std::string_view alias) {
  FieldCollector fields;
  if (field) field->EnumerateFields(fields, {.throughSummaries = true});
  return std::ranges::any_of(fields, [&](const RDFieldDefinition* used) {
    auto* column = dynamic_cast<const RDDatabaseFieldDefinition*>(used);
    return column && column->GetTableAlias() == alias;
  });
}

GroupWizardSortItem::GroupWizardSortItem(const SummaryOperands& summary, const SummaryUses& how)
    : operation(summary.operation),
      parameter(summary.parameter),
      uses(how),
      field_(nullptr, summary.field, CountedAs::Hold),
      second_(nullptr, summary.second, CountedAs::Hold) {}

// The other constructor takes new holds on the fields. It knows nothing of the sort direction, so
// that is copied here.
GroupWizardSortItem::GroupWizardSortItem(const GroupWizardSortItem& other)
    : GroupWizardSortItem(other.GetSummary(), other.uses) {
  sortDirection = other.sortDirection;
}

// Leaves the sort direction and the uses as they are.
void GroupWizardSortItem::SetSummary(const SummaryOperands& summary) {
  operation = summary.operation;
  parameter = summary.parameter;
  field_.Set(summary.field);
  second_.Set(summary.second);
}

bool GroupWizardSortItem::UsesTable(std::string_view alias) const {
  return RestsOnTable(field_.get(), alias) || RestsOnTable(second_.get(), alias);
}

// A copy does not keep the charted summary alive: the group that was read from the report does.
GroupWizardInfo::GroupWizardInfo(const GroupWizardInfo& other)
    : options(other.options),
      chartedSummary(nullptr, other.chartedSummary.get(), CountedAs::Nothing),
      shown(other.shown),
      existing(other.existing) {
  for (auto& summary : other.summaries) summaries.Add(std::make_unique<GroupWizardSortItem>(*summary));
}

bool GroupWizardInfo::UsesTable(std::string_view alias) const {
  return RestsOnTable(options.GetConditionField(), alias) ||
         std::ranges::any_of(summaries, [&](auto& summary) { return summary->UsesTable(alias); });
}

// With summaries A, B and C and groups sorted by C, the result is C with its direction, then A and
// B as not sorted.
std::vector<SummaryInOrder> CollectSummariesInOrder(const RDReportDefinition& report,
                                                    const RDGroupAreaPair& group) {
  std::vector<RDFieldDefinition*> fields;
  // The cast in add relies on getting nothing but summary fields from this call.
  group.CollectSummaries(fields, /*fromSections=*/false);
  std::vector<SummaryInOrder> ordered;
  const auto add = [&](RDFieldDefinition* field, VRSortDirection direction) {
    ordered.push_back({static_cast<RDSummaryFieldDefinition*>(field), direction});
  };
  // The erasure is also the test: a key that sorts by a summary of another group erases nothing
  // and is skipped. One that is found leaves the list, so the second loop cannot add it again.
  for (auto& key : report.GetGroupSortFields())
    if (std::erase(fields, key->GetField())) add(key->GetField(), key->GetDirection());
  for (RDFieldDefinition* field : fields)
    if (field->IsUsedOrHeld()) add(field, GroupWizardSortItem::kNotSorted);
  return ordered;
}

}  // namespace vr
