// Arranging the objects of a report in columns: not built until reports take a style.
#include "report/needs/automation.h"
#include "report/needs/designer.h"

namespace vr {

ErrorCode arrangeColumns(RDReportDocument&, ArrangeOptions) {
  return QMSetError(error::notImplemented);
}

}  // namespace vr
