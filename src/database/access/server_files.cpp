#include "database/access/server_files.h"

#include "database/access/file_location.h"
#include "database/access/registry/connection_text.h"
#include "database/access/registry/driver_names.h"
#include "platform/system/file.h"
#include "platform/system/names.h"
#include "platform/system/registry.h"

namespace vr {
namespace {

bool isDataSourceName(const std::string& name) {
  const std::string key = "Software\\ODBC\\ODBC.INI\\" + name;
  return name.find('\\') == name.npos &&
         (registryKeyExists(HKEY_CURRENT_USER, key) || registryKeyExists(HKEY_LOCAL_MACHINE, key));
}

bool namesServerFile(std::string_view driverName, const std::string& serverName) {
  return !serverName.empty() && DBDriverNamesMatch(driverName, "XQSODBC.DLL") &&
         !isDataSourceName(serverName);
}

bool liesInServerFile(const DBTableRecord& table) {
  if (!table.isServerTable || !table.logOn) return false;
  const std::string backEnd =
      table.connectBuffer ? DBGetConnectValue("driver", table.connectBuffer->Text()) : "";
  return !equalNames(backEnd, "PostgreSQL") && namesServerFile(table.driverName, table.logOn->serverName);
}

}  // namespace

void DBLocateServerFiles(DBConnectionRecord& connection) {
  if (connection.reportFolder.empty()) return;
  const std::map<std::string, std::string> before = std::exchange(connection.storedServerPaths, {});
  for (const auto& table : connection.Tables()) {
    if (!liesInServerFile(*table)) continue;
    std::string& path = table->logOn->serverName;
    const std::string stored = before.contains(path) ? before.at(path) : path;
    const std::string found = findStoredFile(stored, connection.reportFolder);

    if (!fileExists(found)) {
      const bool isKnownElsewhere = fileExists(path) && (path != stored || table->session != kNoSession);
      // A name that leads nowhere may be that of a data source which this machine lacks.
      if (isKnownElsewhere || (path == stored && !fileExists(path))) continue;
    }
    if (!sameStoredPath(found, path)) table->session = kNoSession;
    if (found != stored) connection.storedServerPaths[found] = stored;
    path = found;
  }
}

std::string DBFindServerFile(std::string_view driverName, const std::string& serverName,
                             std::string_view folder) {
  if (!namesServerFile(driverName, serverName)) return serverName;
  const std::string found = findStoredFile(serverName, folder);
  return fileExists(found) ? found : serverName;
}

}  // namespace vr
