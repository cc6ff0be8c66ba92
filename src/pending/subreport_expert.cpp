// The report expert, as it makes a subreport.
#include "designer/experts/subreport/subreport_choice.h"

namespace vr {

ErrorCode runSubreportExpert(CWnd*, SubreportChoice&) {
  return QMSetError(error::notImplemented);
}

}  // namespace vr
