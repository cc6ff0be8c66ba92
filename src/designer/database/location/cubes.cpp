/*
 * Finds a replacement for a cube on a server chosen anew, and lists the alias tables that a cube's
 * driver offers. The first path logs on with only the driver's name given, lists the cubes there
 * and matches them by the last part of their location, then fills the caller's choice. The second
 * gets a ready session for the table and asks its OLAP driver. Both return the first error they
 * meet.
 */
#include "designer/database/location/cubes.h"

#include <algorithm>

#include "database/access/registry/driver_registry.h"
#include "database/access/registry/log_on.h"
#include "database/access/table_driver.h"
#include "database/drivers/olap_driver.h"
#include "designer/database/choosers/table_names.h"

namespace vr {
namespace {

// "shop.Sales" is the cube "Sales" in the file "shop.cube".
std::string_view nameOfCube(std::string_view location) {
  // Without a dot, rfind gives npos, and npos + 1 wraps to 0, so the whole location is the name.
  return location.substr(location.rfind('.') + 1);
}

}  // namespace

ErrorCode ChooseOtherCube(const DBTableRecord& table, DataExplorerChoice& choice) {
  DBClientLogOn client = {.driverName = table.driverName};
  if (auto e = DBLogOnAnew(client, choice.session)) return e;
  std::vector<SQLTableName> cubes;
  if (auto e = ListServerTables(*DBRegistry().LookupSession(choice.session), cubes)) return e;
  // Only the last parts are compared, so "shop.Sales" finds "store.Sales". With several matches
  // the first in the list is taken.
  const auto same = std::ranges::find(cubes, nameOfCube(table.location),
                                      [](const SQLTableName& cube) { return nameOfCube(cube.location); });
  // An empty list fails here too, since its size is not 1, so front() below has an element to
  // return.
  if (same == cubes.end() && cubes.size() != 1) return QMSetError(error::databaseFileNotFound);
  const SQLTableName& chosen = same == cubes.end() ? cubes.front() : *same;
  choice.kind = ExplorerNodeKind::Table;
  choice.tableName = chosen.location;
  choice.tableKind = chosen.kind;
  choice.driverName = table.driverName;
  return 0;
}

ErrorCode ListAliasTables(DBConnectionRecord& connection, DBTableRecord& table,
                          std::vector<std::string>& names) {
  // Shares ownership of the session, which keeps it alive while its driver is in use below.
  std::shared_ptr<DBSession> session;
  if (auto e = DBReadyTableSession(connection, table, session)) return e;
  auto* driver = dynamic_cast<OlapDriver*>(session->driver.get());
  // The cast gives null for a driver of another kind, and that is reported as not supported.
  return driver ? driver->SQLFetchAliasTables(session->connection, names) : QMSetError(error::notSupported);
}

}  // namespace vr
