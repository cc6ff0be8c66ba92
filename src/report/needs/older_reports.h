// What a report's document asks of the readers of other reports.
#pragma once
#include <string>

#include "framework/base/error.h"

namespace vr {

class RDReportDocument;
struct IStorage;

// Reads a report from before version 5. Any other report answers error::notOlderReport, and then nothing has
// changed.
ErrorCode importOlderReportFile(RDReportDocument&, const std::string& path, bool withoutData);
ErrorCode importOlderReportStorage(RDReportDocument&, IStorage&, bool withoutData);

}  // namespace vr
