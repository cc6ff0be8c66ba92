// What report objects ask of grids, charts and maps.
#include "report/objects/report_object.h"

namespace vr {

ErrorCode createGridOrAnalysisObject(uint16_t, std::unique_ptr<RDReportObject>&) {
  return QMSetError(error::notImplemented);
}

}  // namespace vr
