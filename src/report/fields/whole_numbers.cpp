/*
 * Picks the type by which a field's values, or a total of them, are formatted: a Number that is
 * taken to hold whole numbers becomes Int32s. The question passes from summaries and group names
 * down to the field beneath them, and ends at a column's description, at the field's own type or
 * at a prompted field.
 */
#include "report/fields/whole_numbers.h"

#include "database/access/read/field_services.h"
#include "database/definition/database_definition.h"
#include "database/dictionary/document.h"
#include "database/dictionary/field.h"
#include "database/documents/document_fields.h"
#include "database/drivers/whole_numbers_api.h"
#include "database/sources/table_field.h"
#include "report/fields/database_field.h"
#include "report/fields/special_fields.h"
#include "report/fields/summary_field.h"
#include "report/fields/summary_kinds.h"
#include "values/default_format.h"

namespace vr {
namespace {

bool isWholeColumn(const RDDatabaseFieldDefinition& field) {
  const DBDatabaseDefinition* database = field.GetDatabaseDefinition();
  if (!database) return false;
  const DBOpenedDatabase& opened = database->GetOpenedDatabase();
  const std::string name = field.GetFormulaName();
  // A column found here settles the answer, also when it is not whole; the document's fields are
  // asked only if this lookup finds nothing.
  if (const auto column = DBDefLookUpField(opened, name))
    return column->record().driverWord2 == kColumnOfWholeNumbers;
  const DictField* shown = DBFindDocumentField(opened, name);
  if (const auto* result = dynamic_cast<const DictResultField*>(shown)) return result->GetColumn().isWhole;
  const DBTableField* physical = shown ? shown->GetPhysicalField() : nullptr;
  return physical && physical->GetPhysFieldInfo().driverWord2 == kColumnOfWholeNumbers;
}

// Sums and single values of whole numbers are whole. Other totals have decimals: the average of 1 and 2.
bool keepsWholeNumbers(VRSummaryType operation) {
  const SummaryResult result = summaryKindOf(operation).result;
  return result == SummaryResult::Total || result == SummaryResult::Value;
}

bool holdsWholeNumbers(const RDFieldDefinition& field) {
  // formatTypeOf comes here with numbers only, but the field beneath a group name or a summary can
  // have another type, which answers by itself.
  if (field.GetValueType() != FieldType::Number) return IsIntegerType(field.GetValueType());
  if (const auto* column = dynamic_cast<const RDDatabaseFieldDefinition*>(&field))
    return isWholeColumn(*column);
  if (const auto* name = dynamic_cast<const RDGroupNameFieldDefinition*>(&field))
    return name->GetConditionField() && holdsWholeNumbers(*name->GetConditionField());
  // A sum of a sum of whole numbers is whole, while an average is refused before its field is
  // asked.
  if (const auto* summary = dynamic_cast<const RDSummaryFieldDefinitionBase*>(&field))
    return keepsWholeNumbers(summary->GetSummaryOperation()) && summary->GetSummarizedField() &&
           holdsWholeNumbers(*summary->GetSummarizedField());
  // Whoever is asked may answer with decimals. Only a format that follows the system would show them.
  return field.IsPromptingVarField() && defaultFormatFor(FieldType::Number).common->useSystemDefaults;
}

}  // namespace

FieldType formatTypeOf(const RDFieldDefinition& field) {
  const FieldType type = field.GetValueType();
  return type == FieldType::Number && holdsWholeNumbers(field) ? FieldType::Int32s : type;
}

FieldType formatTypeOfTotal(VRSummaryType operation, const RDFieldDefinition& summarized) {
  // The total does not exist yet, so its type comes from the operation and the field. Where that
  // is Number, a sum over a whole column gives Int32s; a currency total keeps its type.
  const FieldType type = summaryTypeOf(operation, summarized);
  return type == FieldType::Number && keepsWholeNumbers(operation) && holdsWholeNumbers(summarized)
             ? FieldType::Int32s
             : type;
}

}  // namespace vr
