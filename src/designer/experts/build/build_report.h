#pragma once
#include "platform/base/error.h"

namespace vr {

class RDReportDocument;
class ReportExpertInfo;

// Makes the report that its expert's settings describe: fields under their headings, groups, totals, grids,
// charts, texts, pictures, a subreport, and the style. It needs no window. What an earlier run of the expert
// has made is replaced; what the user has placed stays.
//
// None of this can be undone. A step that fails leaves out what it was to make, and the others go on; the
// answer is the first failure.
ErrorCode BuildExpertReport(RDReportDocument&, ReportExpertInfo&);

}  // namespace vr
