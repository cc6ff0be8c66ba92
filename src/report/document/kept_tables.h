// A report finds tables beside itself when they are gone from their stored places.
#pragma once
#include <string>

namespace vr {

class RDReportDocument;

// Call it before the report is written to another folder, or goes on there. Its tables and those of its
// subreports stay the ones that were found beside it so far, whatever has their names in the other folder.
void KeepTablesElsewhere(RDReportDocument&, const std::string& newPath);

}  // namespace vr
