#include "engine/analysis/group_members.h"

#include <algorithm>

#include "engine/analysis/run.h"
#include "report/bands/areas.h"
#include "report/definition/report_definition.h"
#include "report/fields/field_walk.h"
#include "report/fields/formula_field.h"

namespace vr {
namespace {

// What all conditions of a group rest on: its field, as it takes no null, the formulas behind it, and how
// texts are compared.
std::string groundOf(const RDGroupOptions& options, const RDReportDefinition& report) {
  RDFormulaFieldDefinition* order = options.GetSpecifiedOrderFormula();
  FieldCollector fields;
  if (order) order->EnumerateFields(fields, {});
  std::vector<std::string> texts;
  for (const RDFieldDefinition* field : fields)
    if (field->IsFormulaField() && field != order) {
      const auto* formula = static_cast<const RDFormulaFieldDefinition*>(field);
      texts.push_back("\n" + formula->GetFormulaName() + "\n" + formula->GetFormulaText());
    }
  std::ranges::sort(texts);
  std::string ground = "\n" + options.GetConditionField()->GetFormulaReference();
  for (const std::string& text : texts) ground += text;
  return CompareTexts(fields) && report.IsCaseInsensitiveCompare() ? ground + "\nin any case" : ground;
}

}  // namespace

GroupMembers DescribeMembers(std::span<RDGroupAreaPair* const> groupsWithoutOthers) {
  GroupMembers members;
  for (const RDGroupAreaPair* group : groupsWithoutOthers) {
    const RDGroupOptions& options = group->GetGroupOptions();
    const std::string ground = groundOf(options, *group->GetReportDefinition());
    std::vector<std::string>& conditions = members.emplace_back();
    for (const RDValueRange& named : options.GetSpecifiedGroups()->ranges)
      conditions.push_back(named.condition + ground);
    std::ranges::sort(conditions);
  }
  return members;
}

bool Includes(const GroupMembers& read, const GroupMembers& wanted) {
  return std::ranges::all_of(read, [&](const auto& taken) {
    return std::ranges::any_of(wanted, [&](const auto& now) { return std::ranges::includes(taken, now); });
  });
}

}  // namespace vr
