/*
 * Searches from a field through the formulas it refers to, until it meets one that was added as
 * changed.
 */
#include "engine/analysis/changed_formulas.h"

#include "report/fields/formula_field.h"

namespace vr {

bool ChangedFormulas::Affect(const RDFieldDefinition* field) const {
  if (formulas_.empty() || !field) return false;
  std::vector<const RDFieldDefinition*> waiting{field};
  // Queues each field once, so formulas that refer to each other in a circle cannot keep the loop
  // running.
  std::unordered_set<const RDFieldDefinition*> seen{field};
  while (!waiting.empty()) {
    const RDFieldDefinition* next = waiting.back();
    waiting.pop_back();
    if (!next->IsFormulaField()) continue;
    if (formulas_.contains(next)) return true;
    for (const RDFieldDefinition* used :
         static_cast<const RDFormulaFieldDefinition*>(next)->GetReferencedFields())
      if (seen.insert(used).second) waiting.push_back(used);
  }
  return false;
}

}  // namespace vr
