#include "report/fields/sample_length.h"

#include "database/access/read/field_services.h"
#include "database/definition/database_definition.h"
#include "report/fields/database_field.h"
#include "report/fields/summary_field.h"

namespace vr {
namespace {

// Our drivers tell the characters in their first word, and give each the bytes that it may take in UTF-8. To
// other drivers that word means something else, so the length must agree. One character saves no room, and
// may well be a code.
bool tellsCharacters(const DBFieldRecord& column) {
  const uint32_t characters = column.driverWord1;
  return characters > 1 && (column.length == 4 * characters + 1 || column.length == 3 * characters + 1);
}

}  // namespace

uint32_t sampleLengthOf(const RDFieldDefinition& field) {
  if (field.GetValueType() != FieldType::String) return field.GetLength();
  const RDFieldDefinition* shown = &field;
  // The least or the greatest text of a column is as long as the others.
  if (const auto* summary = dynamic_cast<const RDSummaryFieldDefinitionBase*>(&field))
    shown = summary->GetSummarizedField();
  const auto* ofDatabase = dynamic_cast<const RDDatabaseFieldDefinition*>(shown);
  const DBDatabaseDefinition* database = ofDatabase ? ofDatabase->GetDatabaseDefinition() : nullptr;
  if (!database) return field.GetLength();
  const auto column = DBDefLookUpField(database->GetOpenedDatabase(), ofDatabase->GetFormulaName());
  return column && tellsCharacters(column->record()) ? column->record().driverWord1 + 1 : field.GetLength();
}

}  // namespace vr
