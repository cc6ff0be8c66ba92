// Asks the outline driver for the variables of a cube's server. No other driver knows them.
#include "database/access/registry/driver_names.h"
#include "database/access/registry/driver_registry.h"
#include "database/drivers/olap_driver.h"
#include "olap/cubes/cube_info.h"

namespace vr {

ErrorCode fetchCubeVariables(OlapCube& cube, std::vector<std::pair<std::string, std::string>>& variables) {
  variables.clear();
  auto* info = dynamic_cast<RDOlapCubeInfo*>(&cube);
  if (!info) return QMSetError(error::notSupported);
  DBSessionHandle handle = kNoSession;
  if (auto e = info->LogOnToServer(kOlapOutlineDriver, handle)) return e;
  const std::shared_ptr<DBSession> session = DBRegistry().LookupSession(handle);
  auto* driver = session ? dynamic_cast<OlapDriver*>(session->driver.get()) : nullptr;
  return driver ? driver->SQLFetchSubVariables(session->connection, variables)
                : QMSetError(error::notSupported);
}

}  // namespace vr
