#include "engine/analysis/changed_formulas.h"

#include "report/fields/formula_field.h"

namespace vr {
namespace {

bool restsOnOneOf(const std::unordered_set<const RDFieldDefinition*>& formulas,
                  const RDFieldDefinition* field, std::unordered_set<const RDFieldDefinition*>& seen) {
  if (!field || !field->IsFormulaField() || !seen.insert(field).second) return false;
  if (formulas.contains(field)) return true;
  return std::ranges::any_of(
      static_cast<const RDFormulaFieldDefinition*>(field)->GetReferencedFields(),
      [&](const RDFieldDefinition* used) { return restsOnOneOf(formulas, used, seen); });
}

}  // namespace

bool ChangedFormulas::Affect(const RDFieldDefinition* field) const {
  std::unordered_set<const RDFieldDefinition*> seen;
  return !formulas_.empty() && restsOnOneOf(formulas_, field, seen);
}

}  // namespace vr
