/*
 * Builds the whole formatted report, collects the fields that its objects use, adds those of the
 * bursting fields and of the two search formulas, and keeps the database columns among them that
 * are in use.
 */
#include "report/fields/design_columns.h"

#include "database/definition/database_definition.h"
#include "report/definition/formatted_report.h"
#include "report/fields/bursting_field.h"
#include "report/fields/database_field.h"
#include "report/fields/formula_field.h"
#include "report/fields/special_fields.h"

namespace vr {

std::vector<const RDDatabaseFieldDefinition*> ColumnsOfDesign(RDReportDefinition& report) {
  const auto whole = makeRef<RDFormattedReport>(report);
  // A build that fails throws here, before anything is collected, so a caller never gets a partial
  // list.
  QMThrowError(whole->Build(
      {.highestLevel = UINT16_MAX, .withSummaries = true, .withPagePair = true, .keepCollected = true}));
  FieldCollector fields;
  whole->CollectUsedObjects(fields);
  // No page shows these fields, but a report from an older file counts them as used.
  for (const auto& bursting : report.GetBurstingFields()) bursting->EnumerateFields(fields, kAllFields);
  for (RDFormulaFieldDefinition* search : {report.GetRecordSearchFormula(), report.GetGroupSearchFormula()})
    if (search) search->EnumerateFields(fields, kAllFields);

  std::vector<const RDDatabaseFieldDefinition*> columns;
  const auto take = [&](const RDFieldDefinition* field) {
    const auto* column = dynamic_cast<const RDDatabaseFieldDefinition*>(field);
    if (column && column->IsUsed()) columns.push_back(column);
  };
  for (const RDFieldDefinition* field : fields) {
    take(field);
    // The columns that an SQL expression refers to go through the same test of use. A column that
    // is collected by itself and also named in an expression is pushed twice, so callers must
    // expect duplicates.
    if (auto* expression = dynamic_cast<const RDSQLExpressionFieldDefinition*>(field))
      for (const RDFieldDefinition* column : expression->GetReferencedFields()) take(column);
  }
  return columns;
}

bool RecordsFollowColumns(const RDReportDefinition& report) {
  return report.GetDatabaseOptions().selectDistinct || report.GetDatabaseDefinition().CountCubes() > 0;
}

}  // namespace vr
