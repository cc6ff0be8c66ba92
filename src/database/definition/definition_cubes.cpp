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

// Logs on to the table's server, and answers its driver. Null if either fails.
OlapDriver* readyDriver(DBConnectionRecord& connection, DBTableRecord& table,
                        std::shared_ptr<DBSession>& session) {
  // A nonzero answer from DBReadyTableSession is a failure, and the cast gives null for a driver
  // of another kind. The driver belongs to the session, so the caller has to keep `session` for as
  // long as it uses the pointer.
  return DBReadyTableSession(connection, table, session) ? nullptr
                                                         : dynamic_cast<OlapDriver*>(session->driver.get());
}

}  // namespace

size_t DBDatabaseDefinition::CountCubes() const {
  return std::ranges::count_if(database_->Connection().Tables(), isCube);
}

bool DBDatabaseDefinition::UsesScriptMethod() const {
  return options().dataSourceWord != 0 && CountCubes() > 0;  // 0: the cube is read without a script.
}

// True means that the variables were fetched. A given cube is asked directly. Without one, the
// first cube table of the connection is logged on and its driver asked, so later cube tables are
// not consulted.
bool DBDatabaseDefinition::GetOlapServerVariables(
    OlapCube* cube, std::vector<std::pair<std::string, std::string>>& variables) {
  if (cube) return !fetchCubeVariables(*cube, variables);
  DBConnectionRecord& connection = database_->Connection();
  const auto table = std::ranges::find_if(connection.Tables(), isCube);
  std::shared_ptr<DBSession> session;
  // This has to come before the iterator is dereferenced: a connection without cubes has no table
  // to log on.
  if (table == connection.Tables().end()) return false;
  OlapDriver* driver = readyDriver(connection, **table, session);
  return driver && !driver->SQLFetchSubVariables(session->connection, variables);
}

// No value stands for every way of not finding an ancestor: a field that doesn't resolve or isn't
// a cube's, a failed log-on or fetch, or an empty name. Callers can't tell these apart.
std::optional<std::string> DBDatabaseDefinition::GetOlapAncestor(DBFieldHandle field, std::string_view member,
                                                                 uint16_t generation) {
  const auto column = database_->fields.Resolve(field);
  if (!column || !DBIsCubeTable(*column->table)) return {};
  std::shared_ptr<DBSession> session;
  OlapDriver* driver = readyDriver(database_->Connection(), *column->table, session);
  std::string ancestor;
  if (!driver ||
      driver->SQLFetchAncestorNameOfMember(session->connection, std::string(member), generation, ancestor))
    return {};
  return ancestor.empty() ? std::nullopt : std::optional(ancestor);
}

}  // namespace vr
