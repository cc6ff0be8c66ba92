#include "report/objects/group_naming.h"

#include "report/fields/formula_field.h"
#include "report/objects/group_options.h"

namespace vr {

RDFormulaFieldDefinition* NamingFormulaOf(const RDGroupOptions& options) {
  RDFormulaFieldDefinition* formula = options.GetGroupNameFormula();
  // A name from another field is a formula, too.
  const int32_t source = options.groupNameSource;
  const bool names = source > 0 && source <= RDGroupOptions::kNameFromFormula && formula;
  return names && formula->HasText() ? formula : nullptr;
}

}  // namespace vr
