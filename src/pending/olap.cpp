// Cubes and their fields: not built until there are OLAP grids.
#include "report/needs/olap.h"

#include "charts/data/value_grid_definition.h"
#include "database/definition/database_definition.h"

namespace vr {
namespace {

ErrorCode notBuilt() {
  return QMSetError(error::notImplemented);
}

}  // namespace

ErrorCode fetchCubeVariables(OlapCube&, std::vector<std::pair<std::string, std::string>>&) {
  return notBuilt();
}
std::optional<std::string> DBDatabaseDefinition::GetOlapAncestor(DBFieldHandle, std::string_view, uint16_t) {
  static_cast<void>(notBuilt());
  return {};
}
ErrorCode createOlapValueGrid(RDReportDefinition&, std::unique_ptr<RDValueGridDefinitionBase>&) {
  return notBuilt();
}

}  // namespace vr
