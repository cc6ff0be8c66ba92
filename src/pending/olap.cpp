// The values of OLAP grids for charts: not built until there are such values.
#include "charts/data/value_grid_definition.h"

namespace vr {

ErrorCode createOlapValueGrid(RDReportDefinition&, std::unique_ptr<RDValueGridDefinitionBase>&) {
  return QMSetError(error::notImplemented);
}

}  // namespace vr
