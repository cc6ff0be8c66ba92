// What report objects ask of grids, charts and maps, and of their proxies.
#include "report/objects/report_object.h"

namespace vr {

ErrorCode createGridOrAnalysisObject(uint16_t, std::unique_ptr<RDReportObject>&) {
  return QMSetError(error::notImplemented);
}

// No object has a proxy so far, so nobody comes here.
void refreshFontObject(RDReportObject&) {
  QMThrowError(error::notImplemented);
}
void releaseFontObject(RDReportObject&) {
  QMThrowError(error::notImplemented);
}

}  // namespace vr
