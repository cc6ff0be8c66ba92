// The columns that a report needs without counting them.
#pragma once
#include <vector>

#include "report/fields/field_reference.h"

namespace vr {

class RDReportDefinition;

// Uses the columns of SQL expressions (useColumnsOfSQLExpressions), and those whose values parameters offer.
// While the answer lives, a verification maps them like those of other fields, and the user hears of one that
// is lost.
std::vector<FieldReference> useUncountedColumns(RDReportDefinition&);

}  // namespace vr
