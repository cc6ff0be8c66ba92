// Makes cross-tabs for the readers of reports. Charts, maps and OLAP grids are not built yet.
#include "engine/grids/object/cross_tab_object.h"

namespace vr {

ErrorCode createGridOrAnalysisObject(uint16_t recordTag, std::unique_ptr<RDReportObject>& object) {
  if (recordTag != kCrossTabObjectKind.recordTag) return QMSetError(error::notImplemented);
  object = kCrossTabObjectKind.make();
  return 0;
}

}  // namespace vr
