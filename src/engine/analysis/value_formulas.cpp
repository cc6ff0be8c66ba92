/*
 * Tells value formulas by their kind and puts them in order by walking depth first over their
 * references, each one being appended once that walk returns.
 */
#include "engine/analysis/value_formulas.h"

#include "platform/system/stack.h"
#include "report/fields/formula_field.h"

namespace vr {

RDFormulaFieldDefinition* AsValueFormula(RDFieldDefinition* field) {
  using enum FLFormulaKind;
  constexpr FLFormulaKind kKinds[] = {Named, AnonymousNumber, RunningTotalCondition, AnonymousTyped};
  if (!field || !field->IsFormulaField() || !field->IsUsed()) return nullptr;
  auto* formula = static_cast<RDFormulaFieldDefinition*>(field);
  return std::ranges::count(kKinds, formula->GetFormulaKind()) ? formula : nullptr;
}

void AppendInOrder(RDFieldDefinition* field,
                   const std::function<bool(const RDFormulaFieldDefinition&)>& wanted, FieldCollector& taken,
                   std::vector<RDFormulaFieldDefinition*>& formulas) {
  RDFormulaFieldDefinition* formula = AsValueFormula(field);
  // The formula is taken before its references are walked, which ends circles: if A uses B and B
  // uses A, a start at A stops at the second A and appends B, then A.
  if (!formula || !wanted(*formula) || !taken.Add(formula)) return;
  if (isStackNearlyFull()) QMThrowError(error::formulaTooComplex);
  for (RDFieldDefinition* used : formula->GetReferencedFields()) AppendInOrder(used, wanted, taken, formulas);
  formulas.push_back(formula);
}

}  // namespace vr
