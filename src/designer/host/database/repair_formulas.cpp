/*
 * Works through one failure after another with the user. Each round finds the formula behind the
 * failure, lets the user edit it, puts the former state back and submits the new text as a
 * command. An error from these last steps, or from compiling the selection formulas, becomes the
 * failure of the next round. A failure that belongs to no formula leaves the loop.
 */
#include "designer/host/database/repair_formulas.h"

#include "designer/formula/editor.h"
#include "report/commands/fields/formula_commands.h"
#include "report/definition/report_definition.h"
#include "report/document/report_document.h"
#include "report/fields/failed_formula.h"
#include "report/fields/field_manager.h"
#include "report/fields/formula_field.h"
#include "report/fields/special_fields.h"
#include "report/fields/sql_expression.h"

namespace vr {

void RepairFormulas(CWnd* parent, RDReportDocument& document, QMErrorInfoPtr failure) {
  RDReportDefinition& report = *document.GetReportDefinition();
  while (RDFormulaFieldDefinition* formula = FindFailedFormula(report, failure)) {
    const FormulaText before{formula->GetFormulaText(), formula->GetSyntax()};
    FieldRecord record;
    FieldFollowers followers;
    bool isMended = false;
    const auto edit = [&] {
      isMended = EditFormulaOfObject(parent, *formula, failure);
      return ErrorCode();
    };
    // Written before the editor opens, since the former state is read back from this record below.
    if (auto e = record.write(*formula)) return QMReportError(e, parent);
    if (auto e = followers.keepDuring(*formula, edit)) return QMReportError(e, parent);
    const FormulaText edited{formula->GetFormulaText(), formula->GetSyntax()};
    // Leaving the formula as it was ends the whole repair, as another round would meet the same
    // failure.
    if (!isMended || (edited.text == before.text && edited.syntax == before.syntax)) return;
    // The editor leaves no step in the history. So all goes back, and comes again with the command.
    formula->SetFormulaTextAndSyntax(before.text, before.syntax);
    ErrorCode e = record.read(*formula);
    if (!e) e = followers.restore(report);
    if (!e) e = document.SubmitCommand(std::make_unique<EditFormulaCommand>(document, *formula, edited));
    if (!e) e = report.CompileSelectionFormulas();  // Others may have lost the same column.
    if (!e) return;
    failure = QMMakeCurrentError(e);
  }
  if (auto* expression = findFailedSQLExpression(report.GetFieldManager(), failure))
    EditSQLExpression(parent, *expression, /*isNew=*/false, failure);
  else
    QMReportError(QMSetCurrentError(failure), parent);
}

}  // namespace vr
