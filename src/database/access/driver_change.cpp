/*
 * Carries a wish for another driver from the options into the table records.
 * DBOptionsSetNamedValue stores the wish and may raise driverChangePending; DBOptionsApply later
 * uses up that flag and passes each table to DBSessionReplaceDriver. That function picks the
 * driver by family, and takeDriver rewrites the record. DBDefDriverChangeNeeded is asked both when
 * the wish is noted and when it is applied, because tables may have changed in between.
 */
#include "database/access/driver_change.h"

#include <algorithm>
#include <filesystem>

#include "database/access/registry/driver_registry.h"
#include "database/dictionary/document.h"
#include "database/sources/table_source.h"
#include "framework/base/text.h"

namespace vr {
namespace {

constexpr size_t kMostRequestedDriverBytes = 31;
constexpr char kStandInDatabaseFile[] = "c:\\new.mdb", kStandInDictionary[] = "c:\\file.ddf";

// The file driver that belongs to the driver of a directory or a dictionary: "XQBJET.DLL" for "XQIRJET.DLL"
// and "XQCTJET.DLL".
std::string fileDriverOfFamily(const std::string& name) {
  // Of "XQIRJET.DLL" the first four characters go, and "JET.DLL" remains. A name shorter than that
  // makes substr throw.
  constexpr size_t kPrefixLength = 4;
  return "XQB" + name.substr(kPrefixLength);
}

// "Orders" of the file "/srv/Orders.dbf". The tables of a database file have no extension.
std::string nameOnServer(const DBTableRecord& table) {
  return table.databaseFile ? table.fileName : std::filesystem::path(table.fileName).stem().string();
}

bool takeDriver(DBTableRecord& table, const std::string& name) {
  // With a matching driver the record stays untouched, so its session and log-on survive.
  if (DBDriverNamesMatch(table.driverName, name)) return false;
  // This needs the old isServerTable, so it comes before the flag is overwritten below. A table
  // that was on a server already keeps its full path.
  const bool comesToServer = !table.isServerTable && DBDriverFamilyOf(name) == DBDriverFamily::Server;
  const std::string path = comesToServer ? nameOnServer(table) : table.GetFullPath();
  table.driverName = name;
  table.isServerTable = DBDriverFamilyOf(name) == DBDriverFamily::Server;
  table.SetFullPath(path);
  // What was bound to the old driver goes: session, connect buffer, private data and log-on. Only
  // a server table gets a fresh log-on.
  table.session = kNoSession;
  table.connectBuffer.reset();
  table.privateData = {};
  table.logOn.reset();
  if (table.isServerTable) table.logOn.emplace();
  return true;
}

}  // namespace

void DBOptionsSetNamedValue(DBOpenedDatabase& database, bool requested, std::string_view driverName) {
  database.options.driverChangeRequested = requested;
  database.options.requestedDriver = cutText(driverName, kMostRequestedDriverBytes);
  // The flag is only raised here. If the wish is withdrawn later, it stays up until DBOptionsApply
  // takes it down and finds nothing to do.
  if (DBDefDriverChangeNeeded(database)) database.driverChangePending = true;
}

bool DBDefDriverChangeNeeded(const DBOpenedDatabase& database) {
  const std::string& name = database.options.requestedDriver;
  if (!database.options.driverChangeRequested || name.empty()) return false;
  return std::ranges::any_of(
             database.Connection().Tables(),
             [&](const auto& table) { return !DBDriverNamesMatch(table->driverName, name); }) &&
         DBKnownDriverIsAvailable(name);
}

bool DBDefIsDriverChangePending(const DBOpenedDatabase& database) {
  return database.driverChangePending && !database.HasDocument();
}

bool DBOptionsApply(DBOpenedDatabase& database) {
  // The order matters. During a read the first test ends the condition before std::exchange can
  // clear the flag; with a document the flag is cleared and nothing else happens.
  if (database.read || !std::exchange(database.driverChangePending, false) || database.HasDocument())
    return false;
  bool changed = false;
  if (DBDefDriverChangeNeeded(database))
    for (const auto& table : database.Connection().Tables())
      changed |= DBSessionReplaceDriver(*table, database.options.requestedDriver);
  database.driverChanged |= changed;
  database.options.driverChangeRequested = false;
  database.options.requestedDriver.clear();
  return changed;
}

bool DBSessionReplaceDriver(DBTableRecord& table, std::string_view driverName) {
  const std::string name = DBLogicalDriverName(driverName);
  // Server and file drivers are taken as named. The other two families only fill in a missing
  // place here, then go on to their file driver below.
  switch (DBDriverFamilyOf(name)) {
    case DBDriverFamily::Server:
    case DBDriverFamily::File: return takeDriver(table, name);
    case DBDriverFamily::Directory:
      if (!table.databaseFile) {
        table.fileName.clear();
        table.databaseFile = {kStandInDatabaseFile, kStandInDatabaseFile};
      }
      break;
    case DBDriverFamily::Dictionary:
      if (!table.dictionaryFile) table.dictionaryFile = kStandInDictionary;
      break;
    default: return false;
  }
  const std::string fileDriver = fileDriverOfFamily(name);
  // The table takes the file driver only if that one is available; otherwise the answer is false.
  return DBKnownDriverIsAvailable(fileDriver) && takeDriver(table, fileDriver);
}

bool DBDefUsesJetOrDao(const DBOpenedDatabase& database) {
  if (database.HasDocument())
    return std::ranges::any_of(database.document->CollectTables(), &DBTableSource::IsJetOrDaoDriver);
  return std::ranges::any_of(database.Connection().Tables(),
                             [](const auto& table) { return DBIsJetDriver(table->driverName); });
}

DBDriverChoices DBDefListDriverChoices(const DBOpenedDatabase& database) {
  if (database.HasDocument()) return {};
  DBDriverChoices choices{.requested = database.options.driverChangeRequested};
  for (const auto& table : database.Connection().Tables()) {
    if (choices.usedNames.find(table->driverName) != std::string::npos) continue;
    choices.usedNames += " " + table->driverName;
    // A driver without a type name adds nothing, so usedTypes may have fewer entries than
    // usedNames.
    if (const auto type = DBKnownDriverTypeName(table->driverName)) choices.usedTypes += " " + *type;
  }
  for (const std::string& name : DBRegistry().ListDrivers()) {
    if (!DBKnownDriverIsListed(name)) continue;
    // The size before push_back is the index this offer is about to get: 2 when two offers stand
    // before it.
    if (DBDriverNamesMatch(name, database.options.requestedDriver)) choices.selected = choices.offers.size();
    choices.offers.push_back({name, DBKnownDriverTypeName(name).value_or("")});
  }
  return choices;
}

}  // namespace vr
