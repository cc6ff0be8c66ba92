// The columns that a report's design uses. Their counts don't tell: the records of the last run also hold on
// to what they were read and grouped by, when the report has no use for it any more.
#pragma once
#include <vector>

namespace vr {

class RDDatabaseFieldDefinition;
class RDReportDefinition;

// The columns that a report uses, also those in its SQL expressions. Throws what fails.
std::vector<const RDDatabaseFieldDefinition*> ColumnsOfDesign(RDReportDefinition&);

// Whether other columns make other records: distinct ones, and those of a cube, which are combinations of the
// members that its columns show.
bool RecordsFollowColumns(const RDReportDefinition&);

}  // namespace vr
