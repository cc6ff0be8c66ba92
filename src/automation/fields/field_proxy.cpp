/*
 * Answers for a field of any kind what clients read of it: its kind and value type in the clients'
 * own enums, its uses, and its values during an event of formatting. The header's three value
 * getters meet in valueAt, which peeks at a record slot through the document's event reader and
 * lets ValueToVariant turn the bytes into a Variant.
 */
#include "automation/fields/field_proxy.h"

#include "automation/fields/field_values.h"
#include "report/document/report_document.h"
#include "report/fields/summary_field.h"
#include "report/needs/automation.h"
#include "report/sources/shown_value.h"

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

int32_t RDFieldDefinitionProxy::UseCount() const {
  auto* summary = dynamic_cast<const RDSummaryFieldDefinition*>(&field());
  return int32_t(summary ? summary->GetUsesOfReport() : field().GetUseCount());
}

Result<Variant> RDFieldDefinitionProxy::valueAt(RecordSlot slot) const {
  RDFieldDefinition& shown = field();
  DSRecordReader* reader = document()->GetFaces().eventReader;
  if (!reader || !shown.IsUsed() || shown.IsMemo() || shown.IsBinary()) return Variant();
  Ref<DSDataValue> value;
  const void* bytes = nullptr;
  // value must outlive the conversion, since bytes is got from it. A slot that yields no value
  // leaves bytes null, and ValueToVariant makes that an empty Variant, not an error.
  if (auto e = PeekValue(*reader, shown, slot, value)) return e;
  if (value)
    if (auto e = value->GetValuePtr(bytes)) return e;
  return ValueToVariant(shown.GetValueType(), bytes);
}

}  // namespace vr
