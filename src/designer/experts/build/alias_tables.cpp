#include "designer/experts/build/build_steps.h"
#include "olap/outline/olap_database.h"
#include "report/definition/report_definition.h"
#include "report/fields/database_field.h"
#include "report/fields/field_manager.h"

namespace vr {
namespace {

ErrorCode setAliasTable(const ExpertBuild& build, const RDFieldDefinition* field, const std::string& table) {
  const auto* column = dynamic_cast<const RDDatabaseFieldDefinition*>(field);
  if (!column || !column->IsOlapField()) return 0;
  return OLAPDatabase::SetAliasTable(build.report.GetDatabaseDefinition().GetOpenedDatabase(),
                                     column->GetFieldHandle(), table);
}

}  // namespace

ErrorCode ApplyAliasTables(ExpertBuild& build) {
  const ReportExpertInfo& settings = build.settings;
  if (!settings.defaultAliasTable.empty())
    for (const RDFieldDefinition* field : build.report.GetFieldManager().GetFields(FieldKind::Database))
      if (auto e = setAliasTable(build, field, settings.defaultAliasTable)) return e;
  for (size_t i = 0; i < std::min(settings.fields.size(), settings.aliasTables.size()); ++i)
    if (auto e = setAliasTable(build, settings.fields[i].get(), settings.aliasTables[i])) return e;
  return 0;
}

}  // namespace vr
