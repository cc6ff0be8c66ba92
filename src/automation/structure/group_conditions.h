// How clients name what begins a new group.
#pragma once
#include "automation/served/body.h"
#include "model/enums.h"
#include "values/field_type.h"

namespace vr {

class RDFieldDefinition;
class RDGroupOptions;

// The engine's number of a condition. E_INVALIDARG for a type that forms no groups,
// error::invalidGroupCondition for a condition that the type does not know. Also called
// ConvertGroupCondition.
Result<int32_t> numberOfGroupCondition(FieldType, VRGroupCondition);
VRGroupCondition groupConditionOf(const RDGroupOptions&);
// Of a condition and an order that exclude each other, the later one counts. The original order stays when
// the condition ends.
void takeCondition(RDGroupOptions&, int32_t condition);
void takeOrder(RDGroupOptions&, VRSortDirection);

// The condition stays if the field's type knows it, or else makes way for the first of that type.
// E_INVALIDARG for a field that forms no groups.
Status setConditionField(RDGroupOptions&, RDFieldDefinition&);

}  // namespace vr
