/*
 * Collects references to the columns behind SQL expressions, then to those that parameters name as
 * their linked field.
 */
#include "report/fields/uncounted_columns.h"

#include "report/definition/report_definition.h"
#include "report/fields/database_field.h"
#include "report/fields/field_manager.h"
#include "report/fields/parameter_field.h"
#include "report/fields/sql_expression.h"

namespace vr {

std::vector<FieldReference> useUncountedColumns(RDReportDefinition& report) {
  std::vector<FieldReference> uses = useColumnsOfSQLExpressions(report);
  const RDFieldManager& fields = report.GetFieldManager();
  // The first null parameter ends the loop. A parameter without a linked name adds no reference,
  // so the name is tested before the lookup.
  for (size_t i = 0; const RDPromptingVarFieldDefinition* parameter = fields.GetParameterField(i); ++i)
    if (const std::string& name = parameter->settings().linkedFieldName; !name.empty())
      uses.emplace_back(nullptr, fields.FindDatabaseFieldByAnyName(name));
  return uses;
}

}  // namespace vr
