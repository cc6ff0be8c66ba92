/*
 * Keeps track of the files that tables read, above all where a server's name or the Database value
 * of its connect text is a file. serverFileOf reads such a path and setServerFile writes a new one
 * to the place it came from. The connection's storedServerPaths leads from the path where a file
 * was found to the one that the report calls it, so that later searches start from the report's
 * own. When a table is turned to another file its session handle is cleared, since that session
 * belongs to the former file.
 */
#include "database/access/server_files.h"

#include <algorithm>
#include <iterator>
#include <span>

#include "database/access/file_location.h"
#include "database/access/registry/connection_text.h"
#include "database/access/registry/data_source.h"
#include "database/access/registry/driver_names.h"
#include "framework/base/path.h"
#include "platform/system/file.h"
#include "platform/system/names.h"

namespace vr {
namespace {

// Drivers whose "server" can be a file: a SQLite database, or the definition of cubes.
constexpr std::string_view kSqlDrivers[] = {"XQSODBC.DLL", "XQSADO.DLL"},
                           kCubeDrivers[] = {kOlapOutlineDriver, kOlapServerDriver};
constexpr char kFileBackEnd[] = "SQLite", kDatabaseKey[] = "Database";

// Names are compared by DBDriverNamesMatch and not as plain text, so use this for any new check of
// a driver.
bool isAmong(std::span<const std::string_view> drivers, std::string_view driverName) {
  return std::ranges::any_of(drivers,
                             [&](std::string_view name) { return DBDriverNamesMatch(driverName, name); });
}

bool mayReadServerFile(std::string_view driverName) {
  return isAmong(kSqlDrivers, driverName) || isAmong(kCubeDrivers, driverName);
}

// Nothing when there is no data source of that name.
std::optional<std::string> backEndOfDataSource(const std::string& name) {
  return DBDataSourceValue(name, "Driver");
}

// A registered data source goes first: if "Sales" is one, it stays a server's name even when a
// file is called so too.
bool namesServerFile(std::string_view driverName, const std::string& serverName) {
  return !serverName.empty() && mayReadServerFile(driverName) && !backEndOfDataSource(serverName);
}

// A missing buffer and a missing value both give an empty text.
std::string connectValueOf(const DBTableRecord& table, std::string_view key) {
  return table.connectBuffer ? DBEffectiveConnectValue(key, table.connectBuffer->Text()) : "";
}

// An empty answer means that the table names no server file. A path also proves that the table has
// a log-on, which setServerFile needs.
std::string serverFileOf(const DBTableRecord& table) {
  if (!table.isServerTable || !table.logOn) return {};
  return DBNamedServerFile(table.driverName, table.logOn->serverName,
                           table.connectBuffer ? table.connectBuffer->Text() : "");
}

// The old Database value is taken out and the new one put at the end.
// "Driver=SQLite;Database=/a.db" with the path "/b}c.db" becomes
// "Driver=SQLite;Database={/b}}c.db}".
DBGlobalBuffer withServerFile(DBGlobalBuffer buffer, const std::string& path) {
  std::string text = DBWithoutConnectKeys(buffer.Text(), {kDatabaseKey});
  if (!text.empty() && !text.ends_with(';')) text += ';';
  text += std::string(kDatabaseKey) + "={";
  for (const char c : path) text.append(c == '}' ? 2 : 1, c);  // Within braces, "}" is written twice.
  // Only the text at the front is replaced; bytes that the buffer holds behind it stay.
  buffer.bytes.replace(0, buffer.Text().size(), text + '}');
  return buffer;
}

// Writes where DBNamedServerFile will read: a Database value goes before the server's name, so
// changing the name beside it would have no effect. The buffer is replaced and not edited, as
// others may share it, and DBWayBackToServerFiles notices a change by the pointer.
void setServerFile(DBTableRecord& table, const std::string& path) {
  if (connectValueOf(table, kDatabaseKey).empty())
    table.logOn->serverName = path;
  else
    table.connectBuffer = std::make_shared<DBGlobalBuffer>(withServerFile(*table.connectBuffer, path));
}

std::string fileOf(const DBTableRecord& table) {
  return table.isServerTable ? serverFileOf(table) : table.GetFullPath();
}

struct LocatedFile {
  std::string path;    // by which the table names it now
  std::string stored;  // what the report calls it
  std::string found;
};

// Nothing for a table that keeps its server's name.
std::optional<LocatedFile> locateServerFile(const DBTableRecord& table,
                                            const std::map<std::string, std::string>& storedPaths,
                                            const std::string& reportFolder) {
  const std::string path = serverFileOf(table);
  if (path.empty()) return {};
  // The search starts from the report's own path, even when the table already names the place of
  // an earlier find.
  const std::string stored = storedPaths.contains(path) ? storedPaths.at(path) : path;
  // A given file is looked for only at its own place, so that a file of the same name beside the
  // report does not take over.
  const std::string found =
      path == table.givenFile ? DBPlaceOfGivenFile(path, reportFolder) : findStoredFile(stored, reportFolder);
  if (!fileExists(found)) {
    // A file that was found from another folder before, or is in use, keeps the path that it has.
    const bool isKnownElsewhere = fileExists(path) && (path != stored || table.session != kNoSession);
    // A name that leads nowhere may be that of a data source which this machine lacks.
    if (isKnownElsewhere || (path == stored && !fileExists(path))) return {};
  }
  // This is also reached without a find when the former place is empty now: if "/r/a.db" has gone
  // and the report says "/x/a.db", the table leaves "/r/a.db".
  return LocatedFile{path, stored, found};
}

// A path together with the way to change it where it is kept. The functions refer to the tables
// and the connection, and must be called while those exist.
struct StoredFile {
  std::string path;
  std::function<void(const std::string&)> move;
};

// One table can give several entries: its dictionary, its database file and its own or its
// server's file. Empty paths are left out, and equal ones are kept, since each has its own place
// to change.
std::vector<StoredFile> storedFilesOf(DBConnectionRecord& connection) {
  std::map<std::string, std::string>& storedPaths = connection.storedServerPaths;
  std::vector<StoredFile> files;
  const auto add = [&](const std::string& path, std::function<void(const std::string&)> move) {
    if (!path.empty()) files.push_back({path, std::move(move)});
  };
  for (const auto& owned : connection.Tables()) {
    DBTableRecord& table = *owned;
    if (table.dictionaryFile)
      add(*table.dictionaryFile, [&](const std::string& path) { table.dictionaryFile = path; });
    if (table.databaseFile)
      add(table.databaseFile->path, [&](const std::string& path) { table.databaseFile->path = path; });
    if (!table.isServerTable) {
      add(table.GetFullPath(), [&](const std::string& path) { table.SetFullPath(path); });
      continue;
    }
    const std::string found = serverFileOf(table);
    // Listed is the path of the report and not the place of the last find, because moved files are
    // searched by what the report says.
    add(storedPaths.contains(found) ? storedPaths.at(found) : found, [&](const std::string& path) {
      setServerFile(table, path);
      table.session = kNoSession;
      // The new path is now the report's own, so an entry that leads from it to an earlier one
      // must go.
      storedPaths.erase(path);
    });
  }
  return files;
}

}  // namespace

// The paths of all connections concerned are collected first and searched for together, and only
// then are tables changed. Without a report folder there is nothing to search from.
void DBFollowMovedFiles(DBConnectionRecord& connection, std::span<DBConnectionRecord* const> around) {
  const std::string& folder = connection.reportFolder;
  if (folder.empty()) return;
  std::vector<StoredFile> files = storedFilesOf(connection);
  // A subreport that is being imported has still the folder of its own file.
  const bool isWithin = !around.empty() && around.front()->reportFolder == folder;
  if (isWithin)
    for (DBConnectionRecord* other : around)
      std::ranges::move(storedFilesOf(*other), std::back_inserter(files));
  // Reports in one folder share the former folder of the first, so that their files are followed
  // from the same place.
  std::string& formerFolder = (isWithin ? *around.front() : connection).formerFolder;
  std::vector<std::string> paths;
  for (const StoredFile& file : files) paths.push_back(file.path);
  const std::map<std::string, std::string> moved = findMovedFiles(paths, folder, formerFolder);
  // Matched by path, so several tables that read one file all move with it.
  for (const StoredFile& file : files)
    if (const auto found = moved.find(file.path); found != moved.end()) file.move(found->second);
}

// Only looks: the functions that would change a path are not called. A file that several tables
// read is listed several times.
std::vector<std::string> DBFoundFiles(DBConnectionRecord& connection) {
  std::vector<std::string> files;
  for (const StoredFile& file : storedFilesOf(connection))
    files.push_back(findStoredFile(file.path, connection.reportFolder));
  return files;
}

// Builds storedServerPaths anew while the tables are searched, and looks up the old entries in a
// copy. A file found where the report says gets no entry.
void DBLocateServerFiles(DBConnectionRecord& connection) {
  if (connection.reportFolder.empty()) return;
  const std::map<std::string, std::string> before = std::exchange(connection.storedServerPaths, {});
  for (const auto& table : connection.Tables()) {
    // Tables without a server are not searched here, but their entries must be carried over or
    // they would be lost with the old map.
    if (!table->isServerTable)
      for (const std::string& path : {table->GetFullPath(), table->dictionaryFile.value_or("")})
        if (const auto given = before.find(path); given != before.end())
          connection.storedServerPaths.insert(*given);
    const std::optional<LocatedFile> file = locateServerFile(*table, before, connection.reportFolder);
    if (!file) continue;
    // The session survives when both paths mean the same file, even if they are written
    // differently.
    if (!sameStoredPath(file->found, file->path)) table->session = kNoSession;
    // If the report says "/old/a.db" and the file was found as "/r/a.db", the entry leads from
    // "/r/a.db" to "/old/a.db".
    if (file->found != file->stored) connection.storedServerPaths[file->found] = file->stored;
    if (file->found != file->path) setServerFile(*table, file->found);
  }
}

// Tries this one table without changing it. Only when its file is at another place are all tables
// located again, since they share the map of stored paths.
void DBLocateMovedServerFile(DBConnectionRecord& connection, const DBTableRecord& table) {
  if (connection.reportFolder.empty()) return;
  const std::optional<LocatedFile> file =
      locateServerFile(table, connection.storedServerPaths, connection.reportFolder);
  if (file && file->found != file->path) DBLocateServerFiles(connection);
}

// Takes a copy of names, buffers and stored paths now, and returns the function that puts them
// back. It refers to the connection and its tables, so these must still exist, with their log-ons,
// when it is called.
std::function<void()> DBWayBackToServerFiles(DBConnectionRecord& connection) {
  struct Place {
    DBTableRecord& table;
    std::string serverName;
    std::shared_ptr<DBGlobalBuffer> connectBuffer;
  };
  std::vector<Place> places;
  for (const auto& table : connection.Tables())
    if (table->logOn) places.push_back({*table, table->logOn->serverName, table->connectBuffer});
  return [&connection, places = std::move(places), stored = connection.storedServerPaths] {
    for (const auto& [table, serverName, connectBuffer] : places) {
      // A table that nobody changed keeps its session, and need not log on again.
      if (table.logOn->serverName == serverName && table.connectBuffer == connectBuffer) continue;
      table.logOn->serverName = serverName;
      table.connectBuffer = connectBuffer;
      table.session = kNoSession;
    }
    connection.storedServerPaths = stored;
  };
}

// Only the first call counts, so paths that are set later do not become the report's own. Both the
// found and the stored paths are noted, as a program may give either.
void DBRememberOwnFiles(DBConnectionRecord& connection) {
  if (connection.ownFiles) return;
  std::vector<std::string>& files = connection.ownFiles.emplace();
  for (const auto& table : connection.Tables()) files.push_back(fileOf(*table));
  for (const auto& [found, stored] : connection.storedServerPaths) files.push_back(stored);
}

// Marks a path that was given from outside and leads nowhere, so that locateServerFile does not
// replace it by a file beside the report. "/data/a.db" and "data/a.db" can be marked, but a plain
// "a.db" cannot.
void DBNoteGivenFile(const DBConnectionRecord& connection, DBTableRecord& table) {
  const std::string path = fileOf(table), &folder = connection.reportFolder;
  // A name without a folder may be that of a data source, and paths of other systems lead nowhere here.
  const bool leadsToFolder = path.starts_with('/') || (isRelativePath(path) && !folderOf(path).empty());
  const bool isOwn = connection.ownFiles && std::ranges::any_of(*connection.ownFiles, [&](const auto& own) {
                       return equalNames(own, path);
                     });
  // A program may give the path of the file beside the report from its own folder.
  const bool isMissing = leadsToFolder && !fileExists(DBPlaceOfGivenFile(path, folder)) &&
                         !sameFile(findStoredFile(path, {}), findStoredFile(path, folder));
  // Written in either case, so that the mark of an earlier path does not stay.
  table.givenFile = isMissing && !isOwn ? path : "";
}

// The folder is put before a relative path as it is, so it has to end with a separator: "/r/" and
// "data/a.db" give "/r/data/a.db".
std::string DBPlaceOfGivenFile(const std::string& path, std::string_view reportFolder) {
  return findStoredFile(isRelativePath(path) ? std::string(reportFolder) + path : path, {});
}

// The mark holds only while the table still names that file; after a change of path it has no
// effect.
bool DBReadsOnlyGivenFile(const DBTableRecord& table) {
  return !table.givenFile.empty() && fileOf(table) == table.givenFile;
}

// The file must exist, and drivers of cubes do not count, though they can name a server file too.
bool DBLiesInSqliteFile(const DBTableRecord& table) {
  return isAmong(kSqlDrivers, table.driverName) && fileExists(serverFileOf(table));
}

bool DBNamesSqliteFile(std::string_view driverName, const std::string& serverName,
                       std::string_view connectText) {
  return isAmong(kSqlDrivers, driverName) &&
         fileExists(DBNamedServerFile(driverName, serverName, connectText));
}

// Exchanges the found path for the report's own in a copy. A Database value without an entry
// leaves the text as it is.
DBGlobalBuffer DBWithStoredServerPath(const DBConnectionRecord& connection, const DBGlobalBuffer& buffer) {
  const auto stored = connection.storedServerPaths.find(DBEffectiveConnectValue(kDatabaseKey, buffer.Text()));
  return stored == connection.storedServerPaths.end() ? buffer : withServerFile(buffer, stored->second);
}

// The connect text decides before the data source, and without either the back end counts as
// SQLite. With no data source, "/r/a.db" as the server's name is itself the file, but a Database
// value "/r/b.db" goes before it. A registered source without a Database value gives nothing,
// because its name is no path.
std::string DBNamedServerFile(std::string_view driverName, const std::string& serverName,
                              std::string_view connectText) {
  if (!mayReadServerFile(driverName)) return {};
  const std::optional<std::string> registered = backEndOfDataSource(serverName);
  const std::string backEnd = DBEffectiveConnectValue("Driver", connectText);
  if (!equalNames(backEnd.empty() ? registered.value_or(kFileBackEnd) : backEnd, kFileBackEnd)) return {};
  const std::string named = DBEffectiveConnectValue(kDatabaseKey, connectText);
  return named.empty() && !registered ? serverName : named;
}

// Never fails: a name that is no file's, or whose file cannot be found, comes back unchanged.
std::string DBFindServerFile(std::string_view driverName, const std::string& serverName,
                             std::string_view folder) {
  if (!namesServerFile(driverName, serverName)) return serverName;
  const std::string found = findStoredFile(serverName, folder);
  return fileExists(found) ? found : serverName;
}

}  // namespace vr
