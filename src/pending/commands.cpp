// The dialogs that commands run.
#include "framework/base/error.h"
#include "report/commands/fields/experts.h"

namespace vr {

ErrorCode runStyleExpert(CWnd*, int32_t&, bool&) {
  return QMSetError(error::notImplemented);
}
ErrorCode runReportExpert(CWnd*, RDReportDocument&, int32_t, IDispatch*) {
  return QMSetError(error::notImplemented);
}

}  // namespace vr
