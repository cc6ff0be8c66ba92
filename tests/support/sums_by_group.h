// What charts and maps show of a report's groups.
#pragma once
#include "charts/data/group_value_grid.h"

namespace vr {

// The sums of a field for each group right below that level. What fails here throws.
std::unique_ptr<RDValueGridDefinitionBase> sumsByGroup(RDReportDefinition&, uint16_t level,
                                                       const char* field);

}  // namespace vr
