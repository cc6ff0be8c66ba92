#pragma once
#include "platform/base/error.h"

namespace vr {

class RDReportDefinition;

// Whether a report can be run: its page has room, and no field is needed before it can be evaluated. Groups
// of cross-tabs that have lost their field leave them.
ErrorCode CheckBeforeRun(RDReportDefinition&);

}  // namespace vr
