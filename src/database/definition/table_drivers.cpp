/*
 * Brings the driver names and server flags of a connection's tables into line with the drivers at
 * hand. DBResolveDrivers first exchanges older names, then checks each named driver and, where the
 * flag changes, divides the table's location anew.
 */
#include "database/definition/table_drivers.h"

#include "database/access/registry/driver_registry.h"

namespace vr {

void DBPreferNewerDrivers(DBConnectionRecord& connection) {
  for (const auto& table : connection.Tables())
    if (DBCompareNames(table->driverName, "XQBJET.DLL", DBNameMatch::IgnoringCase) && DBIsDAODriverPresent())
      table->driverName = "XQBDAO.DLL";
}

std::optional<std::string> DBResolveDrivers(DBConnectionRecord& connection) {
  DBPreferNewerDrivers(connection);
  std::optional<std::string> missing;
  for (const auto& table : connection.Tables()) {
    if (table->driverName.empty()) continue;
    if (!DBKnownDriverIsAvailable(table->driverName)) {
      // Only the first missing name is kept, but the loop goes on so that later tables are still
      // settled.
      if (!missing) missing = table->driverName;
      continue;
    }
    const bool onServer =
        DBDriverFamilyOf(table->driverName) == DBDriverFamily::Server || DBIsCubeTable(*table);
    if (onServer == table->isServerTable) continue;
    // How a location is divided into folder and file name depends on where the table lies.
    const std::string path = table->GetFullPath();
    // The flag must change between taking the path and setting it, as each uses the division that
    // the flag implies.
    table->isServerTable = onServer;
    table->SetFullPath(path);
  }
  return missing;
}

bool DBIsCubeTable(const DBTableRecord& table) {
  return DBDriverFamilyOf(table.driverName) == DBDriverFamily::Olap;
}

}  // namespace vr
