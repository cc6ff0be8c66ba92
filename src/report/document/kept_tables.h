// A report finds tables beside itself when they are gone from their stored places.
#pragma once
#include <functional>
#include <string>

#include "database/access/table_locations.h"

namespace vr {

class RDReportDocument;

// The file beside which a report seeks its tables and cubes: that of the main report, and its own while it is
// being imported as a subreport.
std::string FileOfTables(const RDReportDocument&);

// Call it before the report is written to another folder, or goes on there. Its tables and those of its
// subreports stay the ones that were found beside it so far, whatever has their names in the other folder.
void KeepTablesElsewhere(RDReportDocument&, const std::string& newPath, DBRelativePaths);
// A call that takes them back to the files where they are found now. While a report is written to another
// folder, files are sought from there, and one of the same name would take the place of one that is missing.
std::function<void()> WayBackForTables(RDReportDocument&);
// Saves the report into a host's storage, beside which nothing lies. QMDoc::SaveEmbedding tells the rest.
ErrorCode SaveForHost(RDReportDocument&, IStorage&, bool sameAsLoad);

}  // namespace vr
