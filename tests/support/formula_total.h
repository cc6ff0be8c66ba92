// Which group's total a formula uses.
#pragma once
#include "report/fields/summary_field.h"

namespace vr {

// The number of the group of its first total; -1 without one.
inline int16_t levelOfTotal(const FieldReference& formula) {
  FieldCollector fields;
  formula->EnumerateFields(fields, {});
  for (const RDFieldDefinition* field : fields)
    if (auto* total = dynamic_cast<const RDSummaryFieldDefinition*>(field)) return total->GetGroupNumber();
  return -1;
}

}  // namespace vr
