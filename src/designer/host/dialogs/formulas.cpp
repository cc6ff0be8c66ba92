// A report's selections, and its new formulas, SQL expressions and parameters.
#include "database/definition/database_definition.h"
#include "designer/fields/name_dialog.h"
#include "designer/formula/editor.h"
#include "designer/formula/new_formula.h"
#include "designer/host/report_design.h"
#include "designer/selection/edit_selection.h"
#include "report/commands/fields/parameter_commands.h"
#include "report/definition/report_definition.h"
#include "report/fields/field_manager.h"
#include "report/fields/special_fields.h"

namespace vr {

// ---- What the report selects

Status ReportDesign::editRecordSelectionFormula(Ready, HostWindow parent) {
  return EditSelectionAsText(parent, report(), SelectionEditor::Records);
}

Status ReportDesign::editGroupSelectionFormula(Ready, HostWindow parent) {
  return EditSelectionAsText(parent, report(), SelectionEditor::Groups);
}

// The selection expert tells the user itself what is wrong.
Status ReportDesign::selectExpert(Ready, HostWindow parent, RDFieldObject* object) {
  EditSelectionFormula(parent, report(), {.field = object ? object->GetFieldDefinition() : nullptr});
  return {};
}

// ---- New fields

Status ReportDesign::newFormula(Ready, HostWindow parent) {
  MakeNamedFormula(parent, report().GetFieldManager());
  return {};
}

One ReportDesign::needSQLExpressions() const {
  const DBDatabaseDefinition& database = report().GetDatabaseDefinition();
  return database.HasServerTables() && !database.UsesDictionary();
}

Status ReportDesign::newSQLExpressionField(Ready, HostWindow parent) {
  RDFieldManager& fields = report().GetFieldManager();
  const std::optional<std::string> name = askForFieldName(parent, fields, FieldKind::SQLExpression);
  if (!name) return {};
  requireReady();
  RDSQLExpressionFieldDefinition* field = nullptr;
  if (auto e = report().GetFieldManager().GetSQLExpressionField(*name, field)) return e;
  EditSQLExpression(parent, *field, /*isNew=*/true);
  return {};
}

Status ReportDesign::newParameterField(Ready, HostWindow parent) {
  std::string name;
  std::unique_ptr<QMCommand> command;
  if (auto e = RunNewParameterField(parent, object(), name, command)) return e;
  return command ? submit(std::move(command)) : Status();
}

}  // namespace vr
