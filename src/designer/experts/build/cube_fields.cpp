// The step for fields of a cube that is read as tables: alias tables, generations, and the top N.
#include <charconv>

#include "database/definition/database_definition.h"
#include "designer/experts/build/build_steps.h"
#include "designer/olap/members/top_n.h"
#include "olap/outline/olap_database.h"
#include "report/definition/report_definition.h"
#include "report/fields/database_field.h"
#include "report/fields/field_manager.h"

namespace vr {
namespace {

// Null, and a field that is no column of a cube, count as success, so callers may pass whatever
// the settings hold.
ErrorCode setAliasTable(const ExpertBuild& build, const RDFieldDefinition* field, const std::string& table) {
  const auto* column = dynamic_cast<const RDDatabaseFieldDefinition*>(field);
  if (!column || !column->IsOlapField()) return 0;
  return OLAPDatabase::SetAliasTable(build.report.GetDatabaseDefinition().GetOpenedDatabase(),
                                     column->GetFieldHandle(), table);
}

// A new column has its generation only at the end of its name: "Date, Gen 2".
void findGeneration(RDFieldDefinition* field) {
  auto* column = dynamic_cast<RDOLAPCrossTabFieldDefinition*>(field);
  // A generation that is already set stays.
  if (!column || column->GetGeneration()) return;
  const std::string& name = column->GetName();
  uint16_t generation = 0;
  // Reads the digits that end the name: in "Date, Gen 2" the last other character is at 9, so
  // parsing starts at 10 and gives 2. A name of digits alone is read from its start, since npos +
  // 1 is 0. Without digits at the end, or with a number too large for 16 bits, the generation
  // stays 0.
  std::from_chars(name.data() + name.find_last_not_of("0123456789") + 1, name.data() + name.size(),
                  generation);
  column->SetGeneration(generation);
}

}  // namespace

ErrorCode ApplyCubeSettings(ExpertBuild& build) {
  const ReportExpertInfo& settings = build.settings;
  // The default comes first, so that a table set for a single field below comes after it.
  if (!settings.defaultAliasTable.empty())
    for (const RDFieldDefinition* field : build.report.GetFieldManager().GetFields(FieldKind::Database))
      if (auto e = setAliasTable(build, field, settings.defaultAliasTable)) return e;
  // Both lists go by the same index, and the shorter one ends the loop.
  for (size_t i = 0; i < std::min(settings.fields.size(), settings.aliasTables.size()); ++i)
    if (auto e = setAliasTable(build, settings.fields[i].get(), settings.aliasTables[i])) return e;
  for (const Axis axis : kAxes)
    for (const VCrossTabGroupDescription& group : settings.crossTab.groups[axis])
      findGeneration(group.options.GetConditionField());
  return WriteTopN(ReadTopN(settings.fields), settings.olapTopN);
}

}  // namespace vr
