// What report objects ask of charts, maps and OLAP grids, and how a cross-tab gets onto a page.
#include "engine/grids/object/cross_tab_object.h"

namespace vr {

ErrorCode createGridOrAnalysisObject(uint16_t recordTag, std::unique_ptr<RDReportObject>& object) {
  if (recordTag != kCrossTabObjectKind.recordTag) return QMSetError(error::notImplemented);
  object = kCrossTabObjectKind.make();
  return 0;
}

}  // namespace vr
