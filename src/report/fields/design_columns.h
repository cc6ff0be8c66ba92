// The columns that a report's design uses. Their counts don't tell: the records of the last run also hold on
// to what they were read and grouped by, when the report has no use for it any more.
#pragma once
#include <vector>

namespace vr {

class RDDatabaseFieldDefinition;
class RDReportDefinition;

// The columns that a report uses, also those in its SQL expressions. Throws what fails.
std::vector<const RDDatabaseFieldDefinition*> ColumnsOfDesign(RDReportDefinition&);

}  // namespace vr
