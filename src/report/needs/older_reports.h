// What a report's document asks of the readers of other reports.
#pragma once
#include <string>

#include "framework/base/error.h"

namespace vr {

class RDReportDocument;
struct IStorage;

// Reports from before version 5. error::notOlderReport: it is none, and nothing has changed.
ErrorCode importOlderReportFile(RDReportDocument&, const std::string& path, bool withoutData);
ErrorCode importOlderReportStorage(RDReportDocument&, IStorage&, bool withoutData);
ErrorCode checkSubreportsForReimport(RDReportDocument&);
ErrorCode loadCustomizedInstances(RDReportDocument&);  // from "ObjectInstancesStream"

}  // namespace vr
