/*
 * Renames things in a report at random, to names with quotes, dots, braces, blanks or other odd
 * characters, and answers which new names were taken. renameRandomly draws a name and one of the
 * functions in kRenames. That function builds a command for the document, or gives null if the
 * report has nothing of its kind, and the document takes or refuses the command. Last, one table
 * gets an alias, through the client objects instead of a command.
 */
#include "random_names.h"

#include "chance.h"
#include "client/Database.h"
#include "client/DatabaseTable.h"
#include "client/DatabaseTables.h"
#include "report/commands/fields/alert_commands.h"
#include "report/commands/fields/formula_commands.h"
#include "report/commands/fields/parameter_commands.h"
#include "report/commands/fields/running_total_commands.h"
#include "report/commands/fields/sql_expression_commands.h"
#include "report/definition/report_alert.h"
#include "report/definition/report_definition.h"
#include "report/document/report_document.h"
#include "report/fields/field_manager.h"
#include "report/fields/field_names.h"
#include "support/handles.h"
#include "support/hosted_report.h"

namespace vr {
namespace random_names {

constexpr const char* kNames[] = {"it's", "say \"hi\"", "a.b", "Größe 2", "//no", "Sum",  "1st",
                                  "a@b",  "sales.id",   "#",   "?",       "@x",   "100%", "{x}"};

// Rename and kind have to match, because the command is told the present name of a field of that
// kind.
template <class Rename, FieldKind kind>
std::unique_ptr<QMCommand> renameField(RDReportDocument& report, const std::string& name, Chance& chance) {
  const auto& fields = report.GetReportDefinition()->GetFieldManager().GetFields(kind);
  if (fields.empty()) return nullptr;
  return std::make_unique<Rename>(report, fields[chance.below(fields.size())]->GetName(), name);
}

std::unique_ptr<QMCommand> renameAlert(RDReportDocument& report, const std::string& name, Chance&) {
  const auto& alerts = report.GetReportDefinition()->GetReportAlerts();
  if (alerts.empty()) return nullptr;
  // The whole definition is copied and just its name changed, so the alert's other settings go
  // back as they were.
  AlertDefinition renamed = describeAlert(*alerts[0]);
  renamed.name = name;
  return std::make_unique<ModifyAlertCommand>(report, *alerts[0], renamed);
}

constexpr std::unique_ptr<QMCommand> (*kRenames[])(RDReportDocument&, const std::string&, Chance&) = {
    renameField<RenameFormulaCommand, FieldKind::Formula>,
    renameField<RenameParameterCommand, FieldKind::Parameter>,
    renameField<RenameRunningTotalCommand, FieldKind::RunningTotal>,
    renameField<RenameSQLExpressionCommand, FieldKind::SQLExpression>,
    renameAlert,
};

}  // namespace random_names

std::string renameRandomly(const client::Report& report, uint32_t seed) {
  using namespace random_names;
  RDReportDocument& document = documentOf(report.get());
  Chance chance(seed);
  std::string given;
  for (int left = 4; left; --left) {
    const std::string name = chance.any(kNames);
    std::unique_ptr<QMCommand> rename = chance.any(kRenames)(document, name, chance);
    // SubmitCommand gives something true when it refuses, and a null command means that there was
    // nothing to rename. Neither adds to the answer.
    if (rename && !document.SubmitCommand(std::move(rename))) given += name + "; ";
  }
  const client::DatabaseTables tables = report.Database().Tables();
  const std::string alias = chance.any(kNames);
  // Tables count from 1: with two of them, 1 + below(2) gives 1 or 2.
  const std::string refused =
      failureOf([&] { tables[int32_t(1 + chance.below(size_t(tables.Count())))].setName(alias); });
  return refused.empty() ? given + "table " + alias : given;
}

}  // namespace vr
