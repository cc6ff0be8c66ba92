// What the report model asks of the reading of records.
#pragma once
#include "framework/base/error.h"

namespace vr {

class RDReportDocument;

// Parameter fields have come or gone.
ErrorCode refreshDataSourceParameters(RDReportDocument&);

}  // namespace vr
