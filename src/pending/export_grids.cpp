// OLAP grids for export libraries: not built until there are such objects.
#include "output/export/grids/grid_cells.h"

namespace vr {

ErrorCode ExportGridCells::fetchOlapValues(RDGridObject&) {
  return QMSetError(error::notImplemented);
}
void ExportLayout::describeOlapGrid(RDGridObject&, ExportGridObject&) {}

}  // namespace vr
