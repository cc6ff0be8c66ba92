// Cross-tabs over the tables of a cube.
#include "engine/grids/object/cross_tab_object.h"
#include "engine/value_grids/cross_tab_grid.h"
#include "framework/base/error.h"
#include "report/definition/report_definition.h"

namespace vr {

// Without the outline of the cube a member would count again in the total above it.
ErrorCode DSCrossTabGrid::ApplyOutlineOrder() {
  const RDReportDefinition* report = GetCrossTab().GetReportDefinition();
  return report->GetDatabaseDefinition().CountCubes() ? QMSetError(error::notImplemented) : 0;
}

}  // namespace vr
