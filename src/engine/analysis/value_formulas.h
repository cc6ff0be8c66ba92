// The formulas whose results are kept with a record. Those of formats and selections are evaluated by their
// users.
#pragma once
#include <functional>
#include <vector>

#include "report/fields/field_walk.h"

namespace vr {

class RDFormulaFieldDefinition;

// Null for what is no such formula, or is not used.
RDFormulaFieldDefinition* AsValueFormula(RDFieldDefinition*);

// Appends the field and all that it rests on, each formula behind those that it uses. Left out are formulas
// that are `taken` already, and those that `wanted` refuses, with what they rest on. Circles end where they
// began; a formula that rests on too many others throws error::formulaTooComplex.
void AppendInOrder(RDFieldDefinition*, const std::function<bool(const RDFormulaFieldDefinition&)>& wanted,
                   FieldCollector& taken, std::vector<RDFormulaFieldDefinition*>&);

}  // namespace vr
