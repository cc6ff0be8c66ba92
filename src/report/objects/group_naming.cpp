#include "report/objects/group_naming.h"

#include "report/bands/areas.h"
#include "report/definition/report_definition.h"
#include "report/fields/formula_field.h"
#include "report/fields/special_fields.h"
#include "report/objects/group_options.h"

namespace vr {

RDFormulaFieldDefinition* NamingFormulaOf(const RDGroupOptions& options) {
  RDFormulaFieldDefinition* formula = options.GetGroupNameFormula();
  // A name from another field is a formula, too.
  const int32_t source = options.groupNameSource;
  const bool names = source > 0 && source <= RDGroupOptions::kNameFromFormula && formula;
  return names && formula->HasText() ? formula : nullptr;
}

bool ShowsNumbers(const RDFieldDefinition& field) {
  if (!field.IsNumeric()) return false;
  const auto* name = dynamic_cast<const RDGroupNameFieldDefinition*>(&field);
  if (!name || name->GetGroupKind() != GroupOwner::Report) return true;
  const RDReportDefinition* report = field.GetReportDefinition();
  const RDGroupAreaPair* group = report ? report->GetGroupAreaPair(name->GetGroupNumber()) : nullptr;
  return !group || !NamingFormulaOf(group->GetGroupOptions());
}

}  // namespace vr
