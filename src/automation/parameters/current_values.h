// The values with which the next run begins. They lie in the parameters of the main report's job, also those
// for its subreports, and stay there through all runs until the saved data are discarded.
//
// These are called by members of interfaces, and fail by exceptions.
#pragma once
#include "report/sources/prompting_value.h"

namespace vr {

// Null when nothing has been given yet. Also: GetCurrentValueHolder.
const DSPromptingVarValue* FindCurrentValues(const RDPromptingVarFieldDefinition&);

enum class Giving { Replace, Add };
// Null takes the place of all others. Adding what is there already is error::parameterValueExists.
void GiveCurrentValue(RDPromptingVarFieldDefinition&, const ValueBytes&, Giving);
void AddCurrentRange(RDPromptingVarFieldDefinition&, const DSPromptingVarValue::Range&);
void TakeDatabaseValues(RDPromptingVarFieldDefinition&);  // those that its parameter has
void ClearCurrentValues(const RDPromptingVarFieldDefinition&);

}  // namespace vr
