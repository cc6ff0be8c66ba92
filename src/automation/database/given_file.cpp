#include "automation/database/given_file.h"

#include "database/access/file_location.h"
#include "database/access/opened_database.h"
#include "database/access/server_files.h"
#include "database/definition/database_definition.h"
#include "framework/base/path.h"
#include "platform/system/file.h"

namespace vr {

static std::string wholePath(const std::string& path) {
  const std::string whole = QMFullPath(path);
  return !path.starts_with('/') && sameFile(path, whole) ? whole : path;
}

std::string GivenFile(const DBDatabaseDefinition& database, const std::string& path) {
  return database.GetOpenedDatabase().Connection().reportFolder.empty() ? wholePath(path) : path;
}

std::string GivenServer(std::string_view driverName, const std::string& server) {
  const std::string whole = wholePath(server);
  const bool isFile = whole != server && DBFindServerFile(driverName, server, folderOf(whole)) != server;
  return isFile ? whole : server;
}

void KeepGivenPath(DBDatabaseDefinition& database, const std::string& wholePath, const std::string& given) {
  DBConnectionRecord& connection = database.GetOpenedDatabase().Connection();
  const std::string& folder = connection.reportFolder;
  if (wholePath != given && (folder.empty() || sameFile(findStoredFile(given, folder), wholePath)))
    connection.storedServerPaths[wholePath] = given;
}

}  // namespace vr
