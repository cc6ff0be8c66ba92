#include "designer/host/database/repair_formulas.h"

#include "designer/formula/editor.h"
#include "formula/error.h"
#include "report/commands/fields/formula_commands.h"
#include "report/definition/report_definition.h"
#include "report/document/report_document.h"
#include "report/fields/field_manager.h"
#include "report/fields/formula_field.h"
#include "report/fields/special_fields.h"
#include "report/fields/sql_expression.h"

namespace vr {
namespace {

// An error may have outlived its formula, so that is looked for among those that there are.
RDFormulaFieldDefinition* findFailed(const RDReportDefinition& report, const QMErrorInfoPtr& failure) {
  const FLFormulaErrorInfo* record = FLFormulaErrorInfo::FindInChain(failure);
  if (!record || !record->formula()) return nullptr;
  for (RDFormulaFieldDefinition* selection :
       {report.GetRecordSelectionFormula(), report.GetGroupSelectionFormula(),
        report.GetSupplementarySelectionFormula()})
    if (selection && selection->AsFormula() == record->formula()) return selection;
  RDFormulaFieldDefinition* found = nullptr;
  report.GetFieldManager().ForEach<RDFormulaFieldDefinition>([&](RDFormulaFieldDefinition& formula) {
    if (formula.AsFormula() == record->formula()) found = &formula;
    return !found;
  });
  return found;
}

}  // namespace

void RepairFormulas(CWnd* parent, RDReportDocument& document, QMErrorInfoPtr failure) {
  const RDReportDefinition& report = *document.GetReportDefinition();
  while (RDFormulaFieldDefinition* formula = findFailed(report, failure)) {
    const FormulaText before{formula->GetFormulaText(), formula->GetSyntax()};
    if (!EditFormulaOfObject(parent, *formula, failure)) return;
    const FormulaText edited{formula->GetFormulaText(), formula->GetSyntax()};
    if (edited.text == before.text && edited.syntax == before.syntax) return;
    // The editor has changed only the formula. With the command, all that shows it follows.
    formula->SetFormulaTextAndSyntax(before.text, before.syntax);
    const ErrorCode e =
        document.SubmitCommand(std::make_unique<EditFormulaCommand>(document, *formula, edited));
    if (!e) return;
    failure = QMMakeCurrentError(e);
  }
  if (auto* expression = findFailedSQLExpression(report.GetFieldManager(), failure))
    EditSQLExpression(parent, *expression, /*isNew=*/false, failure);
  else
    QMReportError(QMSetCurrentError(failure), parent);
}

}  // namespace vr
