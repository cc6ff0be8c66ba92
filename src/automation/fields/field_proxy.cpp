#include "automation/fields/field_proxy.h"

#include "automation/fields/field_values.h"
#include "formula/variables/value_set.h"
#include "report/document/report_document.h"
#include "report/fields/formula_field.h"
#include "report/needs/automation.h"
#include "report/sources/record_reader.h"

namespace vr {

VRFieldKind RDFieldDefinitionProxy::Kind() const {
  switch (field().GetStorageKind()) {
    case FieldKind::Database: return vrDatabaseField;
    case FieldKind::Formula: return vrFormulaField;
    case FieldKind::Summary: return vrSummaryField;
    case FieldKind::SpecialVar: return vrSpecialVarField;
    case FieldKind::GroupName: return vrGroupNameField;
    case FieldKind::Parameter: return vrParameterField;
    case FieldKind::RunningTotal: return vrRunningTotalField;
    case FieldKind::SQLExpression: return vrSQLExpressionField;
    default: return {};
  }
}

VRFieldValueType RDFieldDefinitionProxy::ValueType() const {
  return ToAutomationValueType(field().GetValueType());
}

Result<Variant> RDFieldDefinitionProxy::valueAt(RecordSlot slot) const {
  RDFieldDefinition& shown = field();
  DSRecordReader* reader = document()->GetFaces().eventReader;
  if (!reader || !shown.IsUsed() || shown.IsMemo() || shown.IsBinary()) return Variant();
  // What a formula counts in variables counts only where a section shows it.
  const auto* formula = dynamic_cast<const RDFormulaFieldDefinition*>(&shown);
  Ref<FLVariableValueSet> variables;
  if (formula && formula->IsEvaluatedWhilePrintingRecords() && reader->GetVariableValues())
    if (auto e = reader->EvaluateVariables(variables, FLValueSetKind::Printing)) return e;
  Ref<DSDataValue> value;
  const void* bytes = nullptr;
  const ErrorCode failure = reader->GetValue(shown, slot, value);
  if (variables)
    if (auto e = reader->RestoreVariables(variables.get()); e && !failure) return e;
  if (failure) return failure;
  if (value)
    if (auto e = value->GetValuePtr(bytes)) return e;
  return ValueToVariant(shown.GetValueType(), bytes);
}

}  // namespace vr
