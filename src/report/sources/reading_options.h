// The options of a report on which it depends what its databases answer. Whoever changes one tells so. Then
// the records are read anew, as HasSavedData tells at once. Those that there were stay until others have
// come, and serve again when the options are what they were.
//
//   const std::string before = DescribeReadingOptions(report);
//   report.GetReportDefinition()->GetDatabaseDefinition().options().useIndexForSpeed = false;
//   OnReadingOptionsChanged(report, before);
#pragma once
#include <string>

namespace vr {

class RDReportDocument;

std::string DescribeReadingOptions(const RDReportDocument&);
void OnReadingOptionsChanged(RDReportDocument&, const std::string& before);  // also for its subreports

}  // namespace vr
