// All parameters of a report, used or not.
#pragma once
#include "automation/served/collection.h"
#include "report/fields/parameter_field.h"
#include "served/IParameterFieldDefinitions.h"

namespace vr {

class CMParameterFieldDefinitions
    : public Collection<CMParameterFieldDefinitions, IParameterFieldDefinitions> {
 public:
  using Collection::Collection;

  int32_t Count() const;
  Result<RDPromptingVarFieldDefinition*> Item(int32_t index) const;
  Result<RDPromptingVarFieldDefinition*> Add(Ready, std::string name, VRFieldValueType);
  Status Delete(Ready, const VARIANT& positionOrName);  // error::fieldInUse while something needs it
  // Finds a parameter by its name, in the subreport of that name, or in this report when none is named.
  Result<RDPromptingVarFieldDefinition*> GetItemByName(std::string name, const VARIANT& subreport) const;

 private:
  RDFieldManager& fields() const;
};

}  // namespace vr
