// What a definition knows of cubes without their outlines.
#include <algorithm>

#include "database/access/table_driver.h"
#include "database/definition/table_drivers.h"
#include "database/definition/work.h"
#include "database/drivers/olap_driver.h"
#include "report/needs/olap.h"

namespace vr {
namespace {

bool isCube(const std::unique_ptr<DBTableRecord>& table) {
  return DBIsCubeTable(*table);
}

}  // namespace

size_t DBDatabaseDefinition::CountCubes() const {
  return std::ranges::count_if(database_->Connection().Tables(), isCube);
}

bool DBDatabaseDefinition::UsesScriptMethod() const {
  return options().dataSourceWord != 0 && CountCubes() > 0;
}

bool DBDatabaseDefinition::GetOlapServerVariables(
    OlapCube* cube, std::vector<std::pair<std::string, std::string>>& variables) {
  if (cube) return !fetchCubeVariables(*cube, variables);
  DBConnectionRecord& connection = database_->Connection();
  const auto table = std::ranges::find_if(connection.Tables(), isCube);
  std::shared_ptr<DBSession> session;
  if (table == connection.Tables().end() || DBReadyTableSession(connection, **table, session)) return false;
  auto* driver = dynamic_cast<OlapDriver*>(session->driver.get());
  return driver && !driver->SQLFetchSubVariables(session->connection, variables);
}

}  // namespace vr
