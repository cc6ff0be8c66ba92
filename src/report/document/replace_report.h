// Gives a report the contents of a file, as a new report that begins as a copy of another one.
#pragma once
#include <string>

#include "framework/base/error.h"

namespace vr {

class RDReportDocument;

// The report keeps its path and its storage, which the next save writes; undo and redo end. The file may be
// of any version. After a failure the report is as it was. A subreport answers error::notSupported.
ErrorCode ReplaceReport(RDReportDocument&, const std::string& path);

}  // namespace vr
