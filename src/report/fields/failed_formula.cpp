/*
 * Finds the formula field whose compiled formula is the one recorded in an error's chain,
 * comparing by identity and not by name or text.
 */
#include "report/fields/failed_formula.h"

#include "formula/error.h"
#include "report/definition/report_definition.h"
#include "report/fields/field_manager.h"
#include "report/fields/formula_field.h"

namespace vr {

RDFormulaFieldDefinition* FindFailedFormula(const RDReportDefinition& report, const QMErrorInfoPtr& failure) {
  const FLFormulaErrorInfo* record = FLFormulaErrorInfo::FindInChain(failure);
  if (!record || !record->formula()) return nullptr;
  // The selection formulas are tried first, and the walk through the field manager is made only if
  // none of them matches.
  for (RDFormulaFieldDefinition* selection :
       {report.GetRecordSelectionFormula(), report.GetGroupSelectionFormula(),
        report.GetSupplementarySelectionFormula()})
    if (selection && selection->AsFormula() == record->formula()) return selection;
  RDFormulaFieldDefinition* found = nullptr;
  report.GetFieldManager().ForEach<RDFormulaFieldDefinition>([&](RDFormulaFieldDefinition& formula) {
    if (formula.AsFormula() == record->formula()) found = &formula;
    // Answering false ends the walk at the first match.
    return !found;
  });
  return found;
}

}  // namespace vr
