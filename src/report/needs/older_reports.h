// What a report's document asks of the readers of other reports.
#pragma once
#include <string>

#include "framework/base/error.h"

namespace vr {

class RDReportDocument;
struct IStorage;

// These read reports from before version 5. They answer error::notOlderReport if it is none, and then nothing
// has changed.
ErrorCode importOlderReportFile(RDReportDocument&, const std::string& path, bool withoutData);
ErrorCode importOlderReportStorage(RDReportDocument&, IStorage&, bool withoutData);

}  // namespace vr
