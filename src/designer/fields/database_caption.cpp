#include "designer/fields/database_caption.h"

#include "database/access/file_location.h"
#include "database/access/opened_database.h"
#include "database/access/registry/driver_names.h"
#include "database/access/registry/shown_server_type.h"
#include "database/definition/database_definition.h"

namespace vr {
namespace {

constexpr std::string_view kMetaCubeDriver = "XQSMCUBE.DLL";

std::string databaseOf(const DBDatabaseDefinition& database, uint16_t table, const DBDriverInfo& driver) {
  if (driver.onServer) {
    TableLogOn logOn;
    if (database.GetTableLogOnInfo(table, logOn)) return {};
    return logOn.database.empty() ? logOn.server : logOn.database;
  }
  DBTableLocation place;
  if (database.GetTableLocation(table, place)) return {};
  if (!place.subLocation.empty()) return place.location;  // a file that holds several tables
  std::string folder = DBFileLocation::FromPath(place.location).folder;
  if (folder.size() > 1) folder.pop_back();  // the separator at its end, unless it is the root
  return folder;
}

std::string captionOf(const DBDatabaseDefinition& database, uint16_t table) {
  DBDriverInfo driver;
  if (database.GetTableDllInfo(table, driver)) return {};
  const std::string name = databaseOf(database, table, driver);
  std::string kind = GetDatabaseKind(driver);
  if (name.empty() || kind.empty()) return name + kind;
  // The kind of a data source goes on with its name.
  if (const std::string again = " - " + name; kind.ends_with(again)) kind.resize(kind.size() - again.size());
  return name + " (" + kind + ")";
}

}  // namespace

// Most drivers say themselves what they read. kMetaCubeDriver goes by the name of its known type, and a
// server of cubes has no kind: its caption is only the database's name.
std::string GetDatabaseKind(const DBDriverInfo& driver) {
  if (DBDriverNamesMatch(driver.file, kMetaCubeDriver)) return *DBKnownDriverTypeName(driver.file);
  if (DBDriverNamesMatch(driver.file, kOlapServerDriver)) return {};
  // Some of the other drivers call themselves a "... DLL", which users need not read.
  const size_t library = driver.descriptiveName.find(" DLL");
  return DBShownServerType(driver.descriptiveName.substr(0, library ? library : std::string::npos));
}

std::string GetDatabaseCaption(const DBDatabaseDefinition& database, std::string_view table) {
  if (database.UsesDictionary())
    return DBFileLocation::FromPath(database.GetOpenedDatabase().location).GetBaseName();
  std::string alias;
  for (uint16_t place = 0; place < database.GetTableCount(); ++place)
    if (!database.GetTableAlias(place, alias) && alias == table) return captionOf(database, place);
  return {};
}

}  // namespace vr
