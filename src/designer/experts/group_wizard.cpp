#include "designer/experts/group_wizard.h"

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

GroupWizardSortItem::GroupWizardSortItem(const GroupWizardSortItem& other)
    : GroupWizardSortItem(other.GetSummary(), other.uses) {
  sortDirection = other.sortDirection;
}

bool GroupWizardSortItem::UsesTable(std::string_view alias) const {
  return RestsOnTable(field_.get(), alias) || RestsOnTable(second_.get(), alias);
}

GroupWizardInfo::GroupWizardInfo(const GroupWizardInfo& other)
    : options(other.options), existing(other.existing) {
  for (auto& summary : other.summaries) summaries.Add(std::make_unique<GroupWizardSortItem>(*summary));
}

bool GroupWizardInfo::UsesTable(std::string_view alias) const {
  return RestsOnTable(options.GetConditionField(), alias) ||
         std::ranges::any_of(summaries, [&](auto& summary) { return summary->UsesTable(alias); });
}

}  // namespace vr
