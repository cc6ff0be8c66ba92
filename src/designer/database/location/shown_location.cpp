/*
 * Puts together a table's path and the file that contains it or, for Jet drivers only, the
 * dictionary that describes it; the database file wins if both are present.
 */
#include "designer/database/location/shown_location.h"

#include "database/access/registry/driver_names.h"
#include "database/access/table_record.h"

namespace vr {

bool ShowsDictionary(const DBTableRecord& table) {
  return table.dictionaryFile && DBIsJetDriver(table.driverName);
}

std::string ShownLocation(const DBTableRecord& table) {
  if (table.databaseFile) return table.GetFullPath() + kBeforeDatabaseFile + table.databaseFile->path;
  if (ShowsDictionary(table)) return table.fileName + kBeforeDictionary + *table.dictionaryFile;
  return table.GetFullPath();
}

}  // namespace vr
