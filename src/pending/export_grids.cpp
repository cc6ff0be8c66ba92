// OLAP grids for export libraries.
#include "output/export/grids/grid_cells.h"

namespace vr {

ErrorCode ExportGridCells::fetchOlapValues(RDGridObject&) {
  return QMSetError(error::notImplemented);
}
void ExportLayout::describeOlapGrid(RDGridObject&, ExportGridObject&) {}

}  // namespace vr
