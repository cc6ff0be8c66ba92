/*
 * Answers two yes-or-no questions about a report by looking through its groups, cross-tabs,
 * formulas and selections. One ground is enough for a yes, and each helper tests a single object
 * for one such ground. The first question needs the analysis, from which it takes formulas by
 * evaluation level; the second gets by with the report.
 */
#include "engine/analysis/reading_order.h"

#include <algorithm>

#include "engine/analysis/reading_selection.h"
#include "engine/analysis/report_analysis.h"
#include "formula/ufl/definition.h"
#include "formula/ufl/libraries.h"
#include "formula/variables/variable.h"
#include "report/bands/areas.h"
#include "report/definition/formatted_report.h"
#include "report/fields/formula_field.h"
#include "report/fields/used_fields.h"
#include "report/needs/grids.h"
#include "report/objects/group_options.h"
#include "report/objects/report_object.h"

namespace vr {
namespace {

// Pages go on with such a variable as reading has left it, so the order in which the records set it counts.
bool carriesVariableToPrinting(const RDFormulaFieldDefinition* formula) {
  // Both must hold for one and the same variable: a global one that no page uses does not count,
  // nor does a local one. A null formula gives false.
  return formula && std::ranges::any_of(formula->GetCompiled().variables, [](const auto& variable) {
           return variable->GetScope() != FLScope::Local && variable->IsUsedWhilePrinting();
         });
}

bool callsFunctionWithState(const RDFieldDefinition* field) {
  const auto* formula = static_cast<const RDFormulaFieldDefinition*>(field);
  // An index for which the libraries give no function counts as one without state.
  return formula->IsUsed() && std::ranges::any_of(formula->GetCompiled().userFunctions, [](uint16_t index) {
           const FLUserFunctionDef* function = FLUserFunctionLibraries::GetFunction(index);
           return function && function->keepsState;
         });
}

// A formula of before reading is asked too, though no record changes its value. That costs a wait, no result.
bool setsVariableOfPages(const std::unique_ptr<DSFormulaAssociationItem>& item) {
  // Formulas of another kind are passed over here; NeedsRecordOrder puts the selections to
  // carriesVariableToPrinting itself.
  const RDFormulaFieldDefinition* formula = item->GetField();
  return formula && formula->GetFormulaKind() == FLFormulaKind::Named && carriesVariableToPrinting(formula);
}

// The groups of the cross-tab stand in the order in which their records were read.
bool keepsOriginalOrder(RDReportObject* crossTab) {
  // If the cast fails, the loop ends before its first turn and the answer is false.
  auto* contents = dynamic_cast<CrossTabContents*>(crossTab);
  for (size_t i = 0; contents && i < contents->GetGroupCount(); ++i)
    if (contents->GetGroup(i)->GetSortDirection() == vrOriginalOrder) return true;
  return false;
}

}  // namespace

bool NeedsRecordOrder(const DSReportAnalysis& analysis) {
  const RDFormattedReport& report = analysis.GetFormattedReport();
  return !report.GetGroupSortFields().empty() ||
         std::ranges::any_of(report.GetAreaPairs(), &RDAreaPair::UsesHierarchicalGrouping) ||
         std::ranges::any_of(report.GetCrossTabs(), keepsOriginalOrder) ||
         std::ranges::any_of(SelectionsInUse(report), carriesVariableToPrinting) ||
         std::ranges::any_of(analysis.GetFormulas(EvaluationLevel::BeforeReading), setsVariableOfPages) ||
         std::ranges::any_of(analysis.GetFormulas(EvaluationLevel::WhileReading), setsVariableOfPages) ||
         std::ranges::any_of(report.GetUsedFields()->GetFields(FieldKind::Formula), callsFunctionWithState);
}

bool NeedsOrderOfDatabase(const RDFormattedReport& report) {
  const auto counts = [](const RDFieldDefinition* field) {
    const auto* formula = static_cast<const RDFormulaFieldDefinition*>(field);
    // A used formula of another evaluation level does not count, nor does an empty one of this
    // level.
    return formula->IsUsed() && formula->GetEvaluationLevel() == EvaluationLevel::WhileReading &&
           !formula->IsEmpty();
  };
  // Sorted groups and hierarchical grouping, which suffice for NeedsRecordOrder, play no part
  // here.
  return std::ranges::any_of(report.GetUsedFields()->GetFields(FieldKind::Formula), counts) ||
         SelectsByVariables(report) || std::ranges::any_of(report.GetCrossTabs(), keepsOriginalOrder);
}

}  // namespace vr
