// What makes a report of the expert's settings.
#include "designer/experts/build/build_report.h"

namespace vr {

ErrorCode BuildExpertReport(RDReportDocument&, ReportExpertInfo&) {
  return QMSetError(error::notImplemented);
}

}  // namespace vr
