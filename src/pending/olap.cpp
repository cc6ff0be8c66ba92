// Charts of OLAP grids.
#include "charts/data/value_grid_definition.h"

namespace vr {

ErrorCode createOlapValueGrid(RDReportDefinition&, std::unique_ptr<RDValueGridDefinitionBase>&) {
  return QMSetError(error::notImplemented);
}

}  // namespace vr
