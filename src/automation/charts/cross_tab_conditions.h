// The rows and columns of a cross-tab that a chart of it shows.
#pragma once
#include "automation/served/body.h"
#include "charts/data/cross_tab_value_grid.h"

namespace vr {

std::vector<RDFieldDefinition*> shownGroups(const RDCrossTabValueGridDefinition&);
// The first must be an outermost row or column; the second one that may divide it. Others answer
// error::invalidCrossTabField.
Status showGroup(RDCrossTabValueGridDefinition&, const RDFieldDefinition&);
// Counts from 0. Where an inner row divides an outer one, the outer one stays for as long.
Status hideGroup(RDCrossTabValueGridDefinition&, size_t);

}  // namespace vr
