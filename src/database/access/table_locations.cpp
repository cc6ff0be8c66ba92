/*
 * Keeps the three paths that a table record can have pointing at the right files: its own place
 * (folder and file name), the database file that holds it and the dictionary that describes it.
 * The choosing functions get a path from a dialog and hand it on to the setters. A setter that
 * propagates finds the other tables by the old path, so it compares before the table's own path is
 * overwritten. The changes are made in the records in memory; no file is moved or copied here.
 * Stored paths are looked up from connection.reportFolder, so DBKeepFoundFiles needs that to be
 * still the old folder.
 */
#include "database/access/table_locations.h"

#include <algorithm>

#include "database/access/database_dialogs.h"
#include "database/access/open_error.h"
#include "database/access/server_files.h"
#include "database/access/table_driver.h"
#include "database/drivers/driver_dll.h"
#include "framework/app/message.h"
#include "framework/base/path.h"
#include "framework/base/text.h"
#include "platform/system/file.h"
#include "platform/window/message_box.h"
#include "text_ids.h"

namespace vr {
namespace {

// A table without a database file matches no path, not even an empty one.
bool hasDatabaseFile(const DBTableRecord& table, std::string_view path) {
  return table.databaseFile && sameStoredPath(table.databaseFile->path, path);
}

// One half is enough. "C:\data\orders.mdb" matches a location with the folder "C:\data\" and
// another file name, and also one with the file name "ORDERS.MDB" in another folder. An empty half
// of the path matches nothing; otherwise a bare file name would match locations that have no
// folder either.
bool liesAtOneOf(std::string_view path, std::span<const DBFileLocation> locations) {
  const DBFileLocation own = DBFileLocation::FromPath(path);
  return std::ranges::any_of(locations, [&](const DBFileLocation& location) {
    return (!own.folder.empty() && sameStoredPath(own.folder, location.folder)) ||
           (!own.fileName.empty() &&
            DBCompareNames(own.fileName, location.fileName, DBNameMatch::IgnoringCase));
  });
}

// Looks the stored path up from the old folder and from the new one. If both lead to the same
// file, the stored text can stay. If they differ, the place found from the old folder is the one
// to keep.
std::string pathToKeep(const std::string& stored, const std::string& folder, const std::string& newFolder,
                       const std::set<std::string>& sharedNames) {
  const std::string found = findStoredFile(stored, folder);
  // The set holds names in capitals, so the file name is put in capitals before the search.
  const bool mayBeAnother =
      sharedNames.contains(upperText(fileNameOf(stored))) || found != findStoredFile(stored, newFolder);
  // When no file is there, the place found is no better than the stored text, which then stays for
  // a later search.
  return mayBeAnother && fileExists(found) ? found : stored;
}

}  // namespace

ErrorCode DBAskForOtherFile(CWnd* owner, std::string& path) {
  // The first filter lists just files with the present name, so that the same file in another
  // folder is easy to pick; the second lists all.
  const std::vector<DBFileFilter> filters = {{resourceText(textId::currentFile), fileNameOf(path)},
                                             {resourceText(textId::allFiles), "*.*"}};
  return GetDatabaseDialogs().ChooseFile(owner, filters, path);
}

// True means that the table already has its new path. On false no table has changed.
bool DBAskForMissingFile(const DBConnectionRecord& connection, DBTableRecord& table,
                         const std::string& path) {
  constexpr uint32_t kAskLookForFile = 50109;  // the id of a text
  if (!DBShowsErrors()) return false;
  // Taken before the first dialog, since the dialogs may replace the current error.
  const QMErrorInfoPtr missing = QMGetCurrentError();
  const std::string text = QMFormatMessage(error::fileNotFoundAt.value, table.name, path).value_or("") +
                           "\r\r" + resourceText(kAskLookForFile);
  std::string found = path;
  // The file dialog opens only after a Yes. Its result is an error code, so cancelling or failing
  // there ends as a No does.
  if (QMMessageBox(nullptr, text, resourceText(error::databaseErrorCaption.value),
                   MB_YESNO | MB_ICONEXCLAMATION) != IDYES ||
      DBAskForOtherFile(nullptr, found)) {
    // The caller answers why the file was not opened, not what the dialogs have left as the current error.
    static_cast<void>(QMSetCurrentError(missing));
    DBNoteErrorAsTold();
    return false;
  }
  table.SetFullPath(found);
  // Suppose "C:\a\orders.dbf" is missing and the user picks "D:\b\orders2.dbf". Another table on
  // the same missing file goes to "D:\b\orders2.dbf" as well, whatever its name. One on
  // "C:\a\items.dbf" goes to "D:\b\items.dbf".
  for (const auto& other : connection.Tables()) {
    if (other->isServerTable) continue;
    const std::string before = DBResolveTablePath(*other, connection.reportFolder),
                      now = before == path ? found : folderOf(found) + fileNameOf(before);
    // A table moves only if its file is missing from the same folder and is there in the new one.
    // The table that was just given its file fails this test, because its file exists, and so
    // stays as it is.
    if (folderOf(before) == folderOf(path) && !fileExists(before) && fileExists(now)) other->SetFullPath(now);
  }
  return true;
}

void DBSetTableLocation(DBConnectionRecord& connection, DBTableRecord& table, const DBFileLocation& location,
                        DBPropagate propagate) {
  // Read before anything changes, because the other tables are recognised by it. They take the
  // file name alone and keep their folder.
  const std::string oldPath = table.GetFullPath();
  if (propagate == DBPropagate::ToTablesWithSameFile)
    for (const auto& other : connection.Tables())
      if (sameStoredPath(other->GetFullPath(), oldPath)) other->fileName = location.fileName;
  table.location = location.folder;
  table.fileName = location.fileName;
}

void DBKeepFoundFiles(DBConnectionRecord& connection, const std::string& newFolder, DBRelativePaths relative,
                      const std::set<std::string>& sharedNames) {
  // Gives the text to store for one path. A relative path that finds a file beside the report's
  // new place stays, even if its name is among the shared ones; the rest is decided by pathToKeep.
  const auto kept = [&](const std::string& stored) {
    const bool stays = relative == DBRelativePaths::Stay && !newFolder.empty() && isRelativePath(stored) &&
                       fileExists(DBPlaceOfGivenFile(stored, newFolder));
    return stays ? stored : pathToKeep(stored, connection.reportFolder, newFolder, sharedNames);
  };
  for (const auto& table : connection.Tables()) {
    // The dictionary and the database file are handled before server tables are skipped, because a
    // server table may have them too. Its own location is no file path to look up.
    if (table->dictionaryFile) table->dictionaryFile = kept(*table->dictionaryFile);
    if (table->databaseFile) table->databaseFile->path = kept(table->databaseFile->path);
    if (table->isServerTable) continue;
    // A missing one has no place yet. Another of its name would be found.
    if (DBReadsOnlyGivenFile(*table) && !fileExists(DBResolveTablePath(*table, connection.reportFolder)))
      continue;
    // SetFullPath splits the path into folder and file name anew, so it is called only when the
    // text has changed.
    const std::string stored = table->GetFullPath(), path = kept(stored);
    if (path != stored) table->SetFullPath(path);
  }
  // Each entry pairs a path with the text stored for it. An entry goes when that text would no
  // longer lead to the same file after the move.
  std::erase_if(connection.storedServerPaths, [&](const auto& file) {
    const auto& [path, stored] = file;
    // A report without a file has found it from the folder in which a program was.
    const bool isFromProgram = connection.reportFolder.empty() && isRelativePath(stored);
    // For a relative text in a report without a folder, the entry survives only if the new folder
    // is known and the text finds the same file from there. In the other cases it survives if its
    // text could stay unchanged.
    return isFromProgram ? newFolder.empty() || !sameFile(findStoredFile(stored, newFolder), path)
                         : kept(stored) != stored;
  });
}

// The cast assigns just the DBLocationRecord part, so the target keeps its fields, indexes and
// session. The folder and file name lie outside that part and are copied by themselves.
void DBCopyTableLocation(const DBTableRecord& from, DBTableRecord& to) {
  static_cast<DBLocationRecord&>(to) = from;
  to.location = from.location;
  to.fileName = from.fileName;
}

// A server table's location is a name and not a path, so it is compared as text in any letter
// case.
bool DBSamePath(const DBConnectionRecord& connection, const DBTableRecord& table, std::string_view path) {
  const std::string own = DBResolveTablePath(table, connection.reportFolder);
  return table.isServerTable ? DBCompareNames(own, path, DBNameMatch::IgnoringCase)
                             : sameStoredPath(own, path);
}

// The table counts itself if it has a folder. Without one it is left out, so the answer can be 0.
size_t DBCountTablesWithFileName(const DBConnectionRecord& connection, const DBTableRecord& table) {
  return std::ranges::count_if(connection.Tables(), [&](const auto& other) {
    return !other->location.empty() &&
           DBCompareNames(other->fileName, table.fileName, DBNameMatch::IgnoringCase);
  });
}

// There is one entry for every table, server tables included, so that DBSetLocations can match
// them by position. The list of tables must keep its order between the two calls. A server table's
// location is taken as it stands, because it is not to be split like a path.
std::vector<DBFileLocation> DBCollectLocations(const DBConnectionRecord& connection) {
  std::vector<DBFileLocation> locations;
  for (const auto& table : connection.Tables())
    locations.push_back(table->isServerTable
                            ? DBFileLocation{.fileName = table->fileName, .folder = table->location}
                            : DBSplitLocation(table->GetFullPath()));
  return locations;
}

// Surplus locations or tables are left alone. Nothing is propagated, because each table has an
// entry of its own.
void DBSetLocations(DBConnectionRecord& connection, std::span<const DBFileLocation> locations) {
  for (size_t i = 0; i < std::min(locations.size(), connection.Tables().size()); ++i)
    if (!locations[i].folder.empty())
      DBSetTableLocation(connection, *connection.Tables()[i], locations[i], DBPropagate::No);
}

// Marks are only set here; a table that lies elsewhere keeps the mark it had. For a server table
// an empty folder matches nothing.
void DBMarkTablesAtLocations(DBConnectionRecord& connection, std::span<const DBFileLocation> locations) {
  for (const auto& table : connection.Tables()) {
    auto isThere = [&](const DBFileLocation& location) {
      if (!table->isServerTable) return sameStoredPath(folderOf(table->GetFullPath()), location.folder);
      return !location.folder.empty() &&
             DBCompareNames(table->location, location.folder, DBNameMatch::IgnoringCase);
    };
    if (std::ranges::any_of(locations, isThere)) table->markedForRelocation = true;
  }
}

// The folder is put before the name without a separator, so it must end with one: "C:\reports\"
// and "sales.mdb" give "C:\reports\sales.mdb". Whether the file exists is not checked.
std::string DBGetDatabaseFilePath(const DBTableRecord& table, std::string_view defaultFolder) {
  if (!table.databaseFile) return {};
  const std::string& path = table.databaseFile->path;
  return folderOf(path).empty() ? std::string(defaultFolder) + path : path;
}

size_t DBCountTablesWithDatabaseFile(const DBConnectionRecord& connection, const DBTableRecord& table) {
  if (!table.databaseFile) return 0;
  return std::ranges::count_if(connection.Tables(), [&](const auto& other) {
    return hasDatabaseFile(*other, table.databaseFile->path);
  });
}

// The old path is a copy, because callers pass the path of a table that changes here.
void DBReplaceSecondLocation(DBConnectionRecord& connection, std::string oldPath, std::string_view newPath) {
  for (const auto& table : connection.Tables())
    if (hasDatabaseFile(*table, oldPath)) table->databaseFile->path = newPath;
}

void DBSetTableDatabaseFile(DBConnectionRecord& connection, DBTableRecord& table, const DBDatabaseFile& file,
                            std::string_view connectText, DBPropagate propagate) {
  if (!table.databaseFile) return;
  // The other tables are changed first, while this one still has the old path to compare with.
  if (propagate == DBPropagate::ToTablesWithSameFile && file.tableName.empty() && connectText.empty())
    DBReplaceSecondLocation(connection, table.databaseFile->path, file.path);
  // Needed when nothing was propagated; after a propagation it writes the same path again.
  table.databaseFile->path = file.path;
  if (!file.tableName.empty()) table.databaseFile->tableName = file.tableName;
  if (!connectText.empty()) table.connectText = connectText;
}

// Unlike in DBSetTableDatabaseFile, empty texts are written too and so clear the old ones.
void DBSetDatabaseTexts(DBConnectionRecord& connection, std::string_view path, std::string_view connectText,
                        std::string_view secondLocation) {
  for (const auto& table : connection.Tables()) {
    if (!hasDatabaseFile(*table, path)) continue;
    table->connectText = connectText;
    table->secondLocation = secondLocation;
  }
}

bool DBSecondLocationMatches(const DBConnectionRecord& connection,
                             std::span<const DBFileLocation> locations) {
  return std::ranges::any_of(connection.Tables(), [&](const auto& table) {
    return table->databaseFile && liesAtOneOf(table->databaseFile->path, locations);
  });
}

ErrorCode DBChooseDatabaseFile(CWnd* owner, DBConnectionRecord& connection, DBTableRecord& table) {
  if (!table.databaseFile) return QMSetError(error::notSupported);
  std::string path = DBGetDatabaseFilePath(table, connection.reportFolder);
  if (auto e = DBAskForOtherFile(owner, path)) return e;
  // The count includes the table itself, so the user is asked only if at least one other table
  // shares the file.
  const bool all = DBCountTablesWithDatabaseFile(connection, table) > 1 &&
                   QMMessageBoxFmt(owner, textId::propagateSetLocation, textId::askChangeAccessLocations,
                                   MB_YESNO | MB_ICONQUESTION) == IDYES;
  // With just the path given, the table name and the connect text stay, and the condition for
  // propagating is met.
  DBSetTableDatabaseFile(connection, table, {.path = path}, {},
                         all ? DBPropagate::ToTablesWithSameFile : DBPropagate::No);
  return 0;
}

// The record is stored before the log-on is rebuilt, and stays stored if that fails.
ErrorCode DBSetTableLocationRecord(DBTableRecord& table, DBLocationRecord record) {
  static_cast<DBLocationRecord&>(table) = std::move(record);
  return table.databaseFile ? DBRebuildDatabaseLogOn(table) : 0;
}

ErrorCode DBRebuildDatabaseLogOn(DBTableRecord& table) {
  if (table.connectText.empty()) return 0;
  std::shared_ptr<PhysDbDriver> driver;
  if (auto e = DBGetTableFileDriver(table, driver)) return e;
  FileLogOn parsed;
  if (auto e = driver->ParseLogOnInfo(table.connectText, parsed)) return e;
  // If the driver found nothing in the text, the log-on and the text both stay as they are.
  if (parsed == FileLogOn()) return 0;

  DBServerLogOn& logOn = table.logOn ? *table.logOn : table.logOn.emplace();
  logOn.SetStrings({.serverName = parsed.server, .database = parsed.database, .userId = parsed.user});
  // A text without a password does not overwrite the log-on's password with an empty one.
  if (!parsed.password.empty()) logOn.password = parsed.password;
  // The report stores the connect text, so its new form gets no password.
  FileLogOn stored = DBGetTableFileLogOn(table);
  // Only this copy loses the password; the table's log-on keeps it for the session. If the driver
  // then fails to write the text, the log-on already has the new values.
  stored.password.clear();
  return driver->RebuildConnectBuf(stored, table.connectText);
}

// Here too the old path is a copy, as in DBReplaceSecondLocation.
void DBReplaceFileLocation(DBConnectionRecord& connection, std::string oldPath, std::string_view newPath) {
  for (const auto& table : connection.Tables())
    if (table->dictionaryFile && sameStoredPath(*table->dictionaryFile, oldPath))
      table->dictionaryFile = newPath;
}

void DBReplaceFileLocationExact(DBConnectionRecord& connection, std::string oldPath,
                                std::string_view newPath) {
  // The comparison heeds letter case, and a table without a dictionary equals no path, not even an
  // empty one.
  for (const auto& table : connection.Tables())
    if (table->dictionaryFile == oldPath) table->dictionaryFile = newPath;
}

bool DBFileLocationMatches(const DBConnectionRecord& connection, std::span<const DBFileLocation> locations) {
  return std::ranges::any_of(connection.Tables(), [&](const auto& table) {
    return table->dictionaryFile && liesAtOneOf(*table->dictionaryFile, locations);
  });
}

ErrorCode DBChooseTableFile(CWnd* owner, DBConnectionRecord& connection, DBTableRecord& table,
                            DBPropagate propagate) {
  if (!table.dictionaryFile) return QMSetError(error::notSupported);
  std::string path = *table.dictionaryFile;
  if (auto e = DBAskForOtherFile(owner, path)) return e;
  // Runs while the table still has its old path, which is what the others are compared with.
  if (propagate == DBPropagate::ToTablesWithSameFile)
    DBReplaceFileLocation(connection, *table.dictionaryFile, path);
  table.dictionaryFile = path;
  return 0;
}

}  // namespace vr
