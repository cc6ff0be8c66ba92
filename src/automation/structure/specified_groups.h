// The named groups of a specified order as clients see them: an array of 2 by n texts, names and conditions.
#pragma once
#include "automation/served/body.h"
#include "platform/com/variant.h"
#include "report/objects/group_options.h"

namespace vr {

Variant arrayOfGroups(const RDValueRangeList*);  // Null gives an array of 2 by 0.
// Replaces the groups by those of the array, of which it leaves out the ones without a condition.
// E_INVALIDARG if it is no such array; then `groups` is as it was.
Status takeGroups(const VARIANT& array, RDValueRangeList& groups);

// The same as a property of whatever forms groups. error::notSpecifiedOrder when they have another order.
Result<Variant> specifiedGroupsOf(const RDGroupOptions&);
Status setSpecifiedGroups(RDGroupOptions&, const VARIANT& array);

}  // namespace vr
