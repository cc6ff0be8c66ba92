// What charts and maps show of OLAP grids, and the outlines of OLAP servers: not built until there are such
// grids.
#include "engine/analysis/items/value_grid_snapshot.h"
#include "engine/value_grids/cross_tab_grid.h"
#include "framework/base/error.h"

namespace vr {

ErrorCode createOlapSnapshot(std::unique_ptr<DSValueGridSnapshot>&) {
  return QMSetError(error::notImplemented);
}

// No report reads from an OLAP server yet.
ErrorCode DSCrossTabGrid::ApplyOutlineOrder() {
  return 0;
}

}  // namespace vr
