/*
 * Picks the formulas of reading time that can be left until printing asks for them.
 * FindDeferredFormulas first gathers in NeededFields what groups, sorts, summaries, grids,
 * selections and alerts lead to, then adds formulas that cannot wait and those whose values are
 * looked up in neighbouring records. The gathering has to be finished before the second loop,
 * because a formula late in the list can make an earlier one needed.
 */
#include "engine/analysis/deferred_formulas.h"

#include "formula/builtins/builtin.h"
#include "formula/run/code.h"
#include "report/bands/areas.h"
#include "report/definition/formatted_report.h"
#include "report/definition/report_alert.h"
#include "report/definition/sort_field.h"
#include "report/fields/formula_field.h"
#include "report/fields/summary_field.h"
#include "report/fields/used_fields.h"
#include "report/objects/report_object.h"

namespace vr {
namespace {

constexpr FieldWalk kNeeded{.throughSummaries = true};

// Whether some function may answer something else for the same arguments.
bool callsUnstableFunction(const FLCode& code) {
  // Decode says where the next instruction begins, so the position must not be advanced by a fixed
  // step.
  for (uint32_t at = 0; at < code.size();) {
    const FLInstruction instruction = code.Decode(at);
    if (FLOperandOf(instruction.opcode) == FLOperand::Call) {
      const FLBuiltin* function = FLFindBuiltin(instruction.function);
      // A function that is not found counts as unstable, so in doubt the formula is evaluated
      // while reading.
      if (!function || !function->folds) return true;
    }
    at = instruction.next;
  }
  return false;
}

// Whether a formula can be evaluated later: neither when nor how often that is done matters.
bool canWait(const RDFormulaFieldDefinition& formula) {
  const FLFormulaKind kind = formula.GetFormulaKind();
  const FLCode* code = formula.GetCompiled().code.get();
  // A formula without compiled code has no calls to object to and passes the last test.
  return (kind == FLFormulaKind::Named || kind == FLFormulaKind::AnonymousTyped) &&
         formula.IsEmpty() &&  // It keeps no state.
         !(code && callsUnstableFunction(*code));
}

class NeededFields {
 public:
  void add(RDFieldDefinition* field) {
    // Null is let through, so that callers can pass on a selection or condition that the report
    // does not have.
    if (field) field->EnumerateFields(fields_, kNeeded);
  }
  void add(const RDFormattedReport& report) {
    for (const RDGroupAreaPair* group : report.GetGroupPairs())
      group->VisitUsedFields(fields_, kNeeded, /*withSections=*/false);
    for (const RDSortField* sort : report.GetRecordSortFields()) add(sort->GetField());
    for (size_t i = 0; RDFieldDefinition* summary = report.GetUsedFields()->GetAllSummaryFieldAt(i); ++i)
      add(summary);
    // Only grids, charts and maps count here. A field that a plain object shows is not made needed
    // by that, or hardly any formula could be deferred.
    for (const RDSection* section : report.GetSections())
      for (auto& object : section->GetObjects())
        if (object->IsCrossTabObject() || object->IsChartObject() || object->IsMapObject())
          object->GetUsedFields(fields_, kNeeded);
    add(report.GetRecordSelectionFormula());
    add(report.GetDefinition().GetSupplementarySelectionFormula());
    for (const Ref<RDReportAlert>& alert : report.GetDefinition().GetReportAlerts()) {
      add(alert->GetConditionFormula());
      add(alert->GetMessageFormula());
    }
  }
  bool contains(const RDFieldDefinition* field) const { return fields_.Contains(field); }

 private:
  FieldCollector fields_;
};

}  // namespace

std::unordered_set<const RDFieldDefinition*> FindDeferredFormulas(const RDFormattedReport& report) {
  NeededFields needed;
  needed.add(report);
  const std::vector<RDFieldDefinition*>& formulas = report.GetUsedFields()->GetFields(FieldKind::Formula);
  for (RDFieldDefinition* field : formulas) {
    const auto& formula = static_cast<const RDFormulaFieldDefinition&>(*field);
    // Adding the formula also brings in what it uses. If A cannot wait and refers to B, B is
    // needed too, even though B alone could wait.
    if (field->IsEvaluatedWhileReadingRecords() && !canWait(formula)) needed.add(field);
    // Values of the records around the current one are looked up, not computed.
    if (field->IsEvaluatedWhilePrintingRecords() && formula.GetProperties().UsesPreviousOrNext)
      for (RDFieldDefinition* used : formula.GetReferencedFields())
        if (used->IsFormulaField() && used->IsEvaluatedWhileReadingRecords()) needed.add(used);
  }

  std::unordered_set<const RDFieldDefinition*> deferred;
  for (const RDFieldDefinition* field : formulas)
    if (field->IsEvaluatedWhileReadingRecords() && !needed.contains(field) &&
        canWait(static_cast<const RDFormulaFieldDefinition&>(*field)))
      deferred.insert(field);
  return deferred;
}

}  // namespace vr
