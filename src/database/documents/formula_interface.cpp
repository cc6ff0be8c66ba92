#include "database/documents/formula_interface.h"

#include "database/documents/field_manager.h"
#include "platform/system/stack.h"
#include "report/fields/field_data_value.h"

namespace vr {
namespace {

ErrorCode currentValueOf(DictField& field, ValueBytes& value) {
  // A spare byte ends a text that fills its field.
  std::vector<std::byte> buffer(field.GetLength() + 1);
  uint16_t length = 0;
  if (auto e = field.CopyValue(std::span(buffer).first(field.GetLength()), length); e || length == 0)
    return e;
  const FieldType type = field.GetValueType();
  if (!IsMemoType(type)) {
    value = ValueBytes::Copy(type, buffer.data(), length);
    return 0;
  }
  std::string text;
  if (auto e = field.GetMemoValue(buffer.data(), text)) return e;
  value = ValueBytes::OfText(text);
  return 0;
}

}  // namespace

DictFormulaInterface::DictFormulaInterface(DictFieldManagerBase& manager)
    : manager_(manager), variables_(makeRef<FLVariableValueSet>(this)) {}

bool DictFormulaInterface::ForEachField(const std::function<bool(FLField&)>& visit) {
  return manager_.ForEachFormulaField(visit);
}

ErrorCode DictFormulaInterface::LookupField(std::string_view name, FLField*& field) {
  field = manager_.FindFieldByFormulaName(name);
  return 0;
}

ErrorCode DictFormulaInterface::GetFieldData(FLField& field, FLDataValue& value) {
  value = nullptr;
  // The compiler cannot see a circle that leads through the document's fields.
  if (isStackNearlyFull()) return QMSetError(error::badFormulaCode);
  auto& definition = static_cast<RDFieldDefinition&>(field);
  ValueBytes bytes;
  if (auto* shown = dynamic_cast<DictFieldDefinition*>(&definition)) {
    if (auto e = currentValueOf(shown->GetDictField(), bytes)) return e;
  } else if (auto* formula = dynamic_cast<RDFormulaFieldDefinition*>(&definition)) {
    if (auto e = formula->Evaluate({})) return e;
    bytes = ValueBytes::Copy(formula->GetValueType(), formula->GetResultData());
  }
  if (!bytes.IsNull()) value = makeRef<DSCachedDataValue>(&definition, std::move(bytes));
  return 0;
}

}  // namespace vr
