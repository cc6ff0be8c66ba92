#include "engine/analysis/group_members.h"

#include <algorithm>

#include "engine/analysis/reading_selection.h"
#include "engine/analysis/run.h"
#include "report/definition/report_definition.h"
#include "report/fields/formula_field.h"

namespace vr {
namespace {

// What all conditions of a group rest on: its field, as it takes no null, what lies behind it, and how texts
// are compared.
std::string groundOf(const RDGroupOptions& options, const RDReportDefinition& report) {
  RDFormulaFieldDefinition* const order = options.GetSpecifiedOrderFormula();
  SelectionTexts texts;
  if (order) AddGround({&order, 1}, *report.GetDocument(), texts);
  std::ranges::sort(texts);
  const RDFieldDefinition* const field = options.GetConditionField();  // A file's may be gone.
  std::string ground = "\n" + (field ? field->GetFormulaReference() : "");
  for (const std::string& text : texts) ground += "\n" + text;
  return RestsOnTextOrder(order) && report.IsCaseInsensitiveCompare() ? ground + "\nin any case" : ground;
}

}  // namespace

void AddMembers(const RDGroupOptions& options, const RDReportDefinition& report, GroupMembers& members) {
  if (!options.IsSpecifiedOrderWithOthersKept()) return;
  const std::string ground = groundOf(options, report);
  std::vector<std::string>& conditions = members.emplace_back();
  for (const RDValueRange& named : options.GetSpecifiedGroups()->ranges)
    conditions.push_back(named.condition + ground);
  std::ranges::sort(conditions);
}

bool Includes(const GroupMembers& read, const GroupMembers& wanted) {
  return std::ranges::all_of(read, [&](const auto& taken) {
    return std::ranges::any_of(wanted, [&](const auto& now) { return std::ranges::includes(taken, now); });
  });
}

}  // namespace vr
