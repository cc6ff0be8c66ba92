// The fields by which a report is grouped for a page dimension, when its tables are not those of the cube.
#pragma once
#include <string>
#include <vector>

#include "designer/olap/expert/expert_data.h"

namespace vr {

class CWnd;

// Changes the fields, and the groups of the report with them: each field has one, and the last field's is the
// outermost of those that are new. False: the user cancelled, and nothing has changed.
bool askForGroupFields(CWnd* parent, OLAPGridExpertData&, RDOlapDimensionFieldDefinition&,
                       std::vector<RDFieldDefinition*>& fields);

}  // namespace vr
