/*
 * Collects the fields that a field draws on and answers true at the first one evaluated while
 * printing records, unless it is a summary, a group name or an empty formula.
 */
#include "report/fields/print_state.h"

#include <algorithm>

#include "report/fields/field_walk.h"
#include "report/fields/formula_field.h"

namespace vr {

bool dependsOnPages(RDFieldDefinition& field) {
  FieldCollector fields;
  field.EnumerateFields(fields, {.formatFormulas = true});
  return std::ranges::any_of(fields, [](const RDFieldDefinition* used) {
    const auto* formula = dynamic_cast<const RDFormulaFieldDefinition*>(used);
    return used->IsEvaluatedWhilePrintingRecords() && !used->IsSummaryField() && !used->IsGroupNameField() &&
           !(formula && formula->IsEmpty());
  });
}

}  // namespace vr
