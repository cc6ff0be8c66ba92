// Makes the kinds of objects for the readers of reports that lie above the report model. OLAP grids are not
// built yet.
#include "charts/chart/chart_object.h"
#include "charts/maps/map_object.h"
#include "engine/grids/object/cross_tab_object.h"

namespace vr {

ErrorCode createGridOrAnalysisObject(uint16_t recordTag, std::unique_ptr<RDReportObject>& object) {
  for (const ObjectKind* kind : {&kCrossTabObjectKind, &kChartObjectKind, &kMapObjectKind})
    if (kind->recordTag == recordTag) {
      object = kind->make();
      return 0;
    }
  return QMSetError(error::notImplemented);
}

}  // namespace vr
