#include "report/objects/group_naming.h"

#include "report/bands/areas.h"
#include "report/definition/report_definition.h"
#include "report/fields/formula_field.h"
#include "report/fields/special_fields.h"
#include "report/formats/field_format.h"
#include "report/formats/value_formatting.h"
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

void FitFormatToPeriod(RDFieldFormat& format, const RDFieldDefinition& field) {
  const auto* name = dynamic_cast<const RDGroupNameFieldDefinition*>(&field);
  const RDGroupOptions* group = name ? name->FindGroup() : nullptr;
  const FieldType type = field.GetValueType();
  if (!group || !IsMomentType(type)) return;
  constexpr DateTime kAny{};
  RDFieldFormat fitted = format;
  FLValue::GroupValueForCondition(&kAny, type, group->GetCondition(), false, &fitted);
  if (*fitted.date == *format.date && *fitted.time == *format.time) return;
  fitted.common.edit().useSystemDefaults = false;  // These show whole dates.
  format = fitted;
}

}  // namespace vr
