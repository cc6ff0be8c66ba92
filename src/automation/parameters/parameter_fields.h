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
  // In the subreport of that name, or here when there is none.
  Result<RDPromptingVarFieldDefinition*> GetItemByName(std::string name, const VARIANT& subreport) const;

 private:
  RDFieldManager& fields() const;
};

}  // namespace vr
