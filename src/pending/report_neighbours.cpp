// The model as clients and the designer see it: not built until the object model has proxies for it.
#include "report/needs/automation.h"
#include "report/needs/designer.h"

namespace vr {

ErrorCode arrangeColumns(RDReportDocument&, ArrangeOptions) {
  return QMSetError(error::notImplemented);
}

}  // namespace vr
