// The dialogs that commands run.
#include "framework/base/error.h"
#include "report/commands/fields/experts.h"

namespace vr {

ErrorCode runReportExpert(CWnd*, RDReportDocument&, int32_t, IDispatch*) {
  return QMSetError(error::notImplemented);
}

}  // namespace vr
