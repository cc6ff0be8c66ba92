// The classes of grids that archives and the clipboard name, and the kinds of objects for readers of reports.
#include "charts/chart/chart_object.h"
#include "charts/maps/map_object.h"
#include "engine/grids/object/cross_tab_object.h"
#include "olap/cubes/cube_fields.h"
#include "olap/grid/olap_grid_object.h"

namespace vr {
namespace {

// Archives name rows and columns as two classes, while one class serves both here. These two types
// fix the axis, so that an object can be made without arguments.
struct ArchivedRow : RDCrossTabGroup {
  ArchivedRow() : RDCrossTabGroup(Axis::Rows) {}
};
struct ArchivedColumn : RDCrossTabGroup {
  ArchivedColumn() : RDCrossTabGroup(Axis::Columns) {}
};

constexpr ArchivedClass kGridClasses[] = {
    archived<RDCrossTabObject>("RDCrossTabObject"),
    archived<ArchivedRow>("RDCrossTabRow"),
    archived<ArchivedColumn>("RDCrossTabColumn"),
    archived<RDCrossTabCell>("RDCrossTabCell"),
};

}  // namespace

void registerGridClasses() {
  registerArchivedClasses(kGridClasses);
  registerCubeClasses();
  registerOlapGridClasses();
}

// Makes an empty object of the kind whose record tag matches; its contents are still to be read.
// With an unknown tag the object is left alone and the answer is an error.
ErrorCode createGridOrAnalysisObject(uint16_t recordTag, std::unique_ptr<RDReportObject>& object) {
  for (const ObjectKind* kind :
       {&kCrossTabObjectKind, &kOlapGridObjectKind, &kChartObjectKind, &kMapObjectKind})
    if (kind->recordTag == recordTag) {
      object = kind->make();
      return 0;
    }
  return QMSetError(error::notSupported);
}

}  // namespace vr
