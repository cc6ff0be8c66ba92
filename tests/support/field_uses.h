// Which fields count as used or held: a dialog that was cancelled leaves all of them as they were.
#pragma once
#include "report/fields/field_manager.h"

namespace vr {

inline std::string usesOf(const RDFieldManager& fields) {
  std::string uses;
  for (size_t kind = 0; kind < kFieldKindCount; ++kind)
    for (const RDFieldDefinition* field : fields.GetFields(FieldKind(kind)))
      if (field->IsUsedOrHeld())
        uses += field->GetFormulaName() + " " + std::to_string(field->GetUseCount()) + " " +
                std::to_string(field->GetHoldCount()) + "|";
  return uses;
}

}  // namespace vr
