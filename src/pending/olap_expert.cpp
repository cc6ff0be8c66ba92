// The expert for OLAP grids.
#include "designer/olap/expert/run_expert.h"

#include "designer/experts/report_expert_info.h"

namespace vr {

bool RunOLAPGridExpert(CWnd*, ReportExpertInfo&, const OlapExpertStart&) {
  static_cast<void>(QMSetError(error::notImplemented));
  return false;
}

}  // namespace vr
