#pragma once
#include "designer/experts/report_expert_info.h"

namespace vr {

// Makes what the user has chosen in an expert the report. It takes away what an earlier run has made and this
// one doesn't want again. Needs no window, and cannot be undone. Answers the first failure.
ErrorCode BuildExpertReport(RDReportDocument&, ReportExpertInfo&);

}  // namespace vr
