// The groups by which a report repeats its OLAP grid for the members of a page dimension. Each is a group by
// a column of the dimension's table, as the server driver shows cubes.
#pragma once
#include <span>
#include <string>
#include <vector>

#include "designer/olap/expert/expert_data.h"

namespace vr {

// Groups the report by each generation of the selection, the first one outermost, with a named group for each
// selected member; the records of others are left out. These are the outermost groups then, and all others by
// the dimension go. The selection lists its members one by one. Answers the fields, innermost first; after a
// failure nothing has changed.
ErrorCode GroupByMembers(OLAPGridExpertData&, RDOlapDimensionFieldDefinition&,
                         const RDOlapDimensionSelection&, std::vector<RDFieldDefinition*>& fields);

// Where the first group by the dimension stands; behind all if there is none.
int32_t FindGroupBy(const QMOwnerArray<GroupWizardInfo>&, std::string_view dimension);
// Puts the groups by these dimensions before all others, and in their order.
void PutGroupsFirst(QMOwnerArray<GroupWizardInfo>&, std::span<const std::string> dimensions);

}  // namespace vr
