// What clients share with the formulas of a report: its global variables, and the sources of unbound fields.
#include "automation/report/report.h"
#include "database/access/table_info.h"
#include "database/definition/database_definition.h"
#include "formula/values/run_value.h"
#include "formula/variables/value_set.h"
#include "formula/variables/variable.h"
#include "framework/base/decimal.h"
#include "framework/base/text.h"
#include "framework/base/variant.h"
#include "platform/base/enum_size.h"
#include "platform/base/enum_value.h"
#include "platform/base/text.h"
#include "platform/system/locale.h"
#include "report/commands/fields/formula_commands.h"
#include "report/definition/formula_interface.h"
#include "report/definition/report_definition.h"
#include "report/document/report_document.h"
#include "report/fields/formula_field.h"
#include "report/objects/field_object.h"

namespace vr {
namespace {

constexpr FLValueType kVariableTypes[] = {FLValueType::Number, FLValueType::Currency, FLValueType::Boolean,
                                          FLValueType::Date,   FLValueType::Time,     FLValueType::DateTime,
                                          FLValueType::String};  // by VRReportVariableValueType
static_assert(std::size(kVariableTypes) == enumSize<VRReportVariableValueType>());

FLFormulaVariableManager& variablesOf(const ServedBody& body) {
  RDReportFormulaInterface* formulas = body.document()->GetFormulaInterface();
  if (!formulas) throw std::bad_alloc();
  return formulas->GetVariableManager();
}

// A variable's value while a client handles an event; error::reportVariableNotFound ends the call without the
// variable.
FLRunValue& valueOf(const ServedBody& body, FLFormulaVariable*& variable, const std::string& name) {
  variable = variablesOf(body).FindVariable(name, FLScope::Global, nullptr);
  if (!variable) refuse(QMSetError(error::reportVariableNotFound));
  FLVariableValueSet* values = body.document()->GetFaces().eventReader->GetVariableValues();
  if (!values) throw COleException(E_ACCESSDENIED);
  return values->ValueOf(*variable);
}

Variant toVariant(const FLRunValue& value) {
  switch (value.kind()) {
    case FLRunKind::Number:
    case FLRunKind::Currency:
    case FLRunKind::Integer: return value.amount();
    case FLRunKind::Boolean: return value.boolean();
    case FLRunKind::Date: return DateToVariant(value.day());
    case FLRunKind::Time: return TimeToVariant(value.seconds());
    case FLRunKind::DateTime: return DateTimeToVariant(value.when().day, value.when().seconds);
    case FLRunKind::String: return std::string(value.text());
    default: return {};
  }
}

// A client's value as a variable keeps it; an empty one when the variable cannot hold it.
FLRunValue fromVariant(FLValueType type, const VARIANT& given) {
  switch (type) {
    case FLValueType::Number:
      return IsVariantNumber(given) ? FLRunValue::Number(toHundredths(VariantToDouble(given))) : FLRunValue();
    case FLValueType::Currency:
      return IsVariantNumber(given) ? FLRunValue::Currency(toHundredths(VariantToDouble(given)))
                                    : FLRunValue();
    case FLValueType::Boolean:
      return IsVariantBool(given) ? FLRunValue::Boolean(VariantToBool(given)) : FLRunValue();
    case FLValueType::String:
      return IsVariantString(given)
                 ? FLRunValue::String(QMString::Left(VariantToString(given), kFLAnyTextLength - 1))
                 : FLRunValue();
    default: break;
  }
  if (!IsVariantDate(given)) return {};
  const DateTime when = VariantToDateTime(given);
  switch (type) {
    case FLValueType::Date: return FLRunValue::Date(when.day);
    case FLValueType::Time: return FLRunValue::Time(when.seconds);
    case FLValueType::DateTime: return FLRunValue::DateTime(when);
    default: return {};
  }
}

}  // namespace

// ---- Variables

// The size of an array is not read: each variable holds a single value.
Status CMReport::AddReportVariable(Ready, VRReportVariableValueType type, const RequiredText& name, int32_t,
                                   const VARIANT&) {
  if (!isKnownValue(type)) return E_INVALIDARG;
  FLFormulaVariableManager& variables = variablesOf(*this);
  if (variables.FindVariable(name.text, FLScope::Global, nullptr))
    return QMSetError(error::reportVariableExists);
  variables.AddVariable(name.text, kVariableTypes[type], FLScope::Global, nullptr).AddDeclaration();
  return {};
}

Result<Variant> CMReport::GetReportVariableValue(Running, const RequiredText& name) const {
  FLFormulaVariable* variable = nullptr;
  return toVariant(valueOf(*this, variable, name.text));
}

Status CMReport::SetReportVariableValue(Running, const RequiredText& name, const VARIANT& given) {
  FLFormulaVariable* variable = nullptr;
  FLRunValue& value = valueOf(*this, variable, name.text);
  FLRunValue taken = fromVariant(variable->GetValueType(), given);
  if (!taken) return E_INVALIDARG;
  value = std::move(taken);
  return {};
}

// ---- Unbound fields

// A column's name without all that is neither a letter nor a digit.
static std::string objectNameOf(std::string_view column) {
  std::string name;
  for (size_t at = 0; at < column.size();)
    if (const char32_t c = nextCharacter(column, at); IsCharAlphaNumeric(c)) appendCharacter(name, c);
  return name;
}

// An unbound field is a formula that names no field, or since it was bound nothing but one. Other formulas
// compute something, and stay as they are.
static RDFormulaFieldDefinition* findUnboundField(const RDReportDocument& report, std::string_view column) {
  const auto* object = dynamic_cast<RDFieldObject*>(report.FindNamedObject(objectNameOf(column)));
  auto* formula = dynamic_cast<RDFormulaFieldDefinition*>(object ? object->GetFieldDefinition() : nullptr);
  if (!formula || (!formula->IsCompiled() && formula->Compile())) return nullptr;
  if (!formula->IsEvaluatedWhileReadingRecords()) return nullptr;
  const auto fields = formula->GetReferencedFields();
  const bool bound = fields.size() == 1 && formula->GetFormulaText() == fields[0]->GetFormulaReference();
  return fields.empty() || bound ? formula : nullptr;
}

// Whole numbers, whose types come before FieldType::Number, can stand in a field for numbers.
static bool canShow(const RDFormulaFieldDefinition& formula, FieldType column) {
  const FieldType type = formula.GetValueType();
  return type == column || (type == FieldType::Number && column < FieldType::Number);
}

Status CMReport::AutoSetUnboundFieldSource(Ready, VRBindingMatchType match, const VARIANT& withSubreports) {
  RDReportDefinition& report = definition();
  const DBDatabaseDefinition& database = report.GetDatabaseDefinition();
  for (uint16_t table = 0; table < database.GetTableCount(); ++table) {
    std::vector<DBColumnInfo> columns;
    if (auto e = database.GetTableFields(table, columns)) return e;
    for (const DBColumnInfo& column : columns) {
      RDFormulaFieldDefinition* formula = findUnboundField(*document(), column.name);
      if (!formula || (match == vrBMTNameAndValue && !canShow(*formula, column.type))) continue;
      FormulaText source{"{" + column.tableAlias + "." + column.name + "}", FLSyntax::Vantrel};
      // Formulas cannot name each column: some are pictures, or have a line break in their names.
      if (CheckFormulaText(*formula, source)) continue;
      RecordChange();
      if (auto e = report.SetSelectionFormula(*formula, std::move(source.text), source.syntax)) return e;
    }
  }
  if (isMissing(withSubreports)) return {};
  if (!IsVariantBool(withSubreports)) return E_INVALIDARG;
  if (!VariantToBool(withSubreports)) return {};
  for (int32_t i = 0; RDReportDocument* subreport = document()->GetSubreport(i); ++i)
    if (auto s = static_cast<CMReport&>(subreport->GetFaces())
                     .AutoSetUnboundFieldSource({}, match, withSubreports))
      return s;
  return {};
}

}  // namespace vr
