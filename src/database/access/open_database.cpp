/*
 * Finds the driver that opens a path, and keeps the outcome in a DBLogOnInfo. An opening first
 * closes whatever that object held. The path then goes down to offerToDrivers, which takes driver
 * names from the registry and hands the loaded drivers to the offerPath of their type. An answer
 * of 0 is no proof of success, since an unrecognised path gives it too, so callers also look at
 * the kind. Directory entries are walked by a position that the driver keeps behind the handle.
 */
#include "database/access/open_database.h"

#include "database/access/database_dialogs.h"
#include "database/access/file_location.h"
#include "database/access/open_error.h"
#include "database/access/registry/driver_registry.h"
#include "framework/app/message.h"
#include "framework/base/path.h"
#include "framework/options/options_store.h"
#include "platform/window/wait_cursor.h"

namespace vr {
namespace {

// Also true for DictionaryDocument and QueryFile, which have a kind but neither a driver nor a
// handle.
bool isOpened(const DBLogOnInfo& opened) {
  return opened.kind != DBOpenedKind::Nothing;
}

// An opening begins with nothing, whatever closing the last one has answered.
void startOpening(DBLogOnInfo& opened, const std::string& path) {
  static_cast<void>(DBCloseOpened(opened));
  // `path` must not refer to `opened.path`: the close above has emptied that string before it is
  // copied here.
  opened.path = path;
}

DictionaryLogOn dictionaryLogOnOf(const std::string& path, const FileLogOn& logOn) {
  return {
      .location = path, .user = logOn.user, .password = logOn.password, .withoutPrompt = !logOn.user.empty()};
}

// ---- Each of these leaves the kind Nothing when the driver does not recognise the path.

ErrorCode offerPath(const std::shared_ptr<PhysDirDriver>& driver, const FileLogOn& logOn,
                    DBLogOnInfo& opened) {
  const DirectoryOpenOptions options = {logOn.user, logOn.password, !logOn.user.empty()};
  bool recognized = false;
  if (auto e = driver->OpenDirectoryIfRecognized(opened.path, options, recognized, opened.handle)) return e;
  if (!recognized) return 0;
  // Kind and driver are set only once the path is recognised. DBCloseOpened closes through
  // whichever driver is set, so one stored earlier would be asked to close a handle that it never
  // opened.
  opened.kind = DBOpenedKind::Directory;
  opened.directoryDriver = driver;
  opened.fileLogOn = logOn;
  return 0;
}

ErrorCode offerPath(const std::shared_ptr<PhysDictDriver>& driver, const FileLogOn& logOn,
                    DBLogOnInfo& opened) {
  const DictionaryLogOn options = dictionaryLogOnOf(opened.path, logOn);
  bool recognized = false;
  if (auto e = driver->OpenDictionaryIfRecognized(opened.path, options, recognized, opened.handle)) return e;
  if (!recognized) return 0;
  opened.kind = DBOpenedKind::Dictionary;
  opened.dictionaryDriver = driver;
  opened.fileLogOn = logOn;
  return 0;
}

ErrorCode offerPath(const std::shared_ptr<PhysDbDriver>& driver, const FileLogOn& logOn,
                    DBLogOnInfo& opened) {
  OpenedDataFile file;
  if (auto e =
          driver->OpenDataFileIfRecognized(opened.path, {.withDefaultIndex = true, .logOn = logOn}, file))
    return e;
  if (!file.recognized) return 0;
  opened.kind = DBOpenedKind::DataFile;
  opened.fileDriver = driver;
  opened.handle = file.handle;
  opened.tableName = file.name;
  opened.fileLogOn = logOn;
  return 0;
}

// A file driver that cannot tell its own files from others gets only those that name it.
template <class Driver>
bool takesUnknownPaths(Driver& driver) {
  // Directory and dictionary drivers are not asked and take every path. A file driver that fails
  // to answer counts as one that cannot tell.
  bool takes = true;
  if constexpr (std::is_same_v<Driver, PhysDbDriver>)
    if (driver.CanRecognizeDataFile(takes)) return false;
  return takes;
}

// Stops at the first driver that recognises the path. Each refusal replaces the one before: if the
// first driver fails and the second merely does not recognise the path, the answer is 0 and the
// first failure is forgotten.
template <class Driver>
ErrorCode offerToDrivers(DBDriverFamily family, const std::string& path, const DBOpenOptions& options,
                         DBLogOnInfo& opened) {
  startOpening(opened, path);
  const bool isNamed = !options.driverName.empty();
  const std::vector<std::string> names =
      isNamed ? std::vector{options.driverName} : DBRegistry().DriversForPath(family, path);
  // Only the file family reports an empty list. Without directory or dictionary drivers the answer
  // is silently 0, and offerToAllFamilies goes on.
  if (names.empty() && family == DBDriverFamily::File && DBShowsErrors())
    QMShowErrorCode(error::noDriverLibraries);

  QMErrorInfoPtr lastAnswer;
  for (const std::string& name : names) {
    std::shared_ptr<Driver> driver;
    if (auto e = DBRegistry().GetDriver(name, driver)) {
      // These two errors cost only this driver its turn and leave `lastAnswer` alone. Any other
      // ends the search.
      if (e != error::notSupported && e != error::databaseDllError) return e;
      if (DBShowsErrors()) QMShowErrorCode(error::driverLibraryNotOpened, name);
      continue;
    }
    if (!isNamed && !takesUnknownPaths(*driver)) continue;
    const ErrorCode result = offerPath(driver, options.logOn, opened);
    if (isOpened(opened) || result == error::tableNotOpened) return result;
    // The error is kept as an object, because the next driver may set another current error before
    // this one is answered.
    lastAnswer = result ? QMMakeCurrentError(result) : QMErrorInfoPtr();
  }
  return lastAnswer ? QMSetCurrentError(lastAnswer) : ErrorCode{};
}

// The caller must have called startOpening, as offerPath reads `opened.path`. Unlike in
// offerToDrivers, a driver that cannot be loaded is a failure here.
template <class Driver>
ErrorCode offerToNamedDriver(const DBOpenOptions& options, DBLogOnInfo& opened) {
  std::shared_ptr<Driver> driver;
  if (auto e = DBRegistry().GetDriver(options.driverName, driver))
    return QMSetError(error::dictionaryIntegrityError, e);
  return offerPath(driver, options.logOn, opened);
}

// From then on the dictionary lists only what its user may see.
ErrorCode limitDictionary(DBLogOnInfo& opened) {
  if (opened.fileLogOn.user.empty()) return 0;
  const ErrorCode result = opened.dictionaryDriver->FetchLimitedDictInfo(
      opened.handle, dictionaryLogOnOf(opened.path, opened.fileLogOn));
  // A driver without this feature leaves the dictionary unlimited, which counts as success. After
  // another failure the item is still open, with its kind set.
  return result == error::notImplemented ? ErrorCode{} : result;
}

ErrorCode offerToAllFamilies(const std::string& path, const DBOpenOptions& options, DBLogOnInfo& opened) {
  // The log-on goes to every family, but the driver's name counts for data files only.
  const DBOpenOptions anyDriver = {.logOn = options.logOn};
  ErrorCode result = DBOpenDirectoryPath(path, anyDriver, opened);
  // A failing directory driver ends the search. A failing dictionary driver does not, unless it
  // answers tableNotOpened: data files are still tried.
  if (result || isOpened(opened)) return result;

  result = DBOpenDictionaryPath(path, anyDriver, opened);
  if (isOpened(opened)) return limitDictionary(opened);
  if (result == error::tableNotOpened) return result;
  // The driver of a damaged dictionary has recognised it, although no other does.
  const QMErrorInfoPtr damage =
      result == error::fileIntegrityError ? QMMakeCurrentError(result) : QMErrorInfoPtr();

  if (!options.driverName.empty()) {
    result = DBOpenDataFilePath(path, options, opened);
    if (isOpened(opened) || result == error::tableNotOpened) return result;
  }
  result = DBOpenDataFilePath(path, anyDriver, opened);
  // Damage counts only if the file drivers neither open the path nor fail. With fileIntegrityError
  // from the dictionaries and 0 from the files, DBOpenDatabasePath then reports fileNotOpened with
  // the damage as its cause, and not unknownDatabaseType.
  return damage && !result && !isOpened(opened) ? QMSetCurrentError(damage) : result;
}

ErrorCode askUntilOpened(CWnd* owner, const DBOpenOptions& options, DBLogOnInfo& opened) {
  for (;;) {
    std::string path;
    bool wantsExplorer = false;
    if (auto e = GetDatabaseDialogs().ChooseDatabase(owner, DBDatabaseFileFilters(), path, wantsExplorer))
      return e;
    if (wantsExplorer) {
      bool done = false;
      const ErrorCode result = GetDatabaseDialogs().ExploreDatabases(owner, opened, done);
      if (done) return result;
      continue;
    }
    SetReportDirectory(path);
    const CWaitCursor waiting;
    const ErrorCode result = DBOpenDatabasePath(path, options, opened);
    // DBOpenDatabasePath wraps its failures in these two codes, so only success and tableNotOpened
    // leave the loop here. After the others the user is asked again.
    if (result != error::unknownDatabaseType && result != error::fileNotOpened) return result;
    QMShowErrorCode(result, path);
  }
}

}  // namespace

DBLogOnInfo::~DBLogOnInfo() {
  // An item often ends while an error is on its way to the caller. If closing fails too, the
  // earlier error is put back.
  const QMErrorInfoPtr current = QMGetCurrentError();
  if (DBCloseOpened(*this)) static_cast<void>(QMSetCurrentError(current));
}

ErrorCode DBCloseOpened(DBLogOnInfo& opened) {
  ErrorCode result = 0;
  if (opened.fileDriver) result = opened.fileDriver->CloseDataFile(opened.handle);
  if (opened.dictionaryDriver) result = opened.dictionaryDriver->CloseDictionary(opened.handle);
  if (opened.directoryDriver) result = opened.directoryDriver->CloseDirectory(opened.handle);
  if (opened.session)
    result = opened.session->driver->SQLCloseDataFile(opened.session->connection, opened.handle);
  // Only the base part can be assigned, as DBLogOnInfo forbids copying. The reset comes after the
  // close, which needs the drivers, and makes a second close do nothing.
  static_cast<DBOpenedItem&>(opened) = {};
  return result;
}

ErrorCode DBOpenDataFile(const std::shared_ptr<PhysDbDriver>& driver, const std::string& path,
                         const FileLogOn& logOn, DBLogOnInfo& opened) {
  startOpening(opened, path);
  if (auto e = offerPath(driver, logOn, opened)) return e;
  return isOpened(opened) ? ErrorCode{} : DBFailFileNotRecognized(path);
}

ErrorCode DBOpenServerByName(const std::shared_ptr<DBSession>& session, const SQLTableToOpen& table,
                             DBLogOnInfo& opened) {
  startOpening(opened, table.location);
  bool canRecognize = false;
  if (auto e = session->driver->SQLCanRecognizeDataFile(canRecognize)) return e;
  SQLTableToOpen wanted = table;
  // Without private data from the caller, the driver gets the place in `opened`. `wanted` is a
  // copy, so the caller's table keeps its null pointer.
  if (!wanted.privateData) wanted.privateData = &opened.privateData;
  OpenedDataFile file;
  if (canRecognize)
    if (auto e =
            session->driver->SQLOpenDataFileIfRecognized(session->connection, session->state, wanted, file))
      return e;
  if (!file.recognized) return DBFailTableNotFound(table.location);
  opened.kind = DBOpenedKind::ServerTable;
  opened.session = session;
  opened.handle = file.handle;
  opened.tableName = file.name;
  opened.privateData = *wanted.privateData;
  return 0;
}

// In this and the next two functions the driver type must fit the family: names are listed by
// family, but fetched as that type.
ErrorCode DBOpenDirectoryPath(const std::string& path, const DBOpenOptions& options, DBLogOnInfo& opened) {
  return offerToDrivers<PhysDirDriver>(DBDriverFamily::Directory, path, options, opened);
}

ErrorCode DBOpenDictionaryPath(const std::string& path, const DBOpenOptions& options, DBLogOnInfo& opened) {
  return offerToDrivers<PhysDictDriver>(DBDriverFamily::Dictionary, path, options, opened);
}

ErrorCode DBOpenDataFilePath(const std::string& path, const DBOpenOptions& options, DBLogOnInfo& opened) {
  return offerToDrivers<PhysDbDriver>(DBDriverFamily::File, path, options, opened);
}

ErrorCode DBOpenWithDriverName(const std::string& path, const DBOpenOptions& options, DBLogOnInfo& opened) {
  startOpening(opened, path);
  // A name of any other family is looked up as a file driver.
  if (DBDriverFamilyOf(options.driverName) == DBDriverFamily::Dictionary)
    return offerToNamedDriver<PhysDictDriver>(options, opened);
  return offerToNamedDriver<PhysDbDriver>(options, opened);
}

ErrorCode DBOpenDatabasePath(const std::string& path, const DBOpenOptions& options, DBLogOnInfo& opened) {
  startOpening(opened, path);
  if (hasFileExtension(path, "dct") || hasFileExtension(path, "dc5"))
    opened.kind = DBOpenedKind::DictionaryDocument;
  if (hasFileExtension(path, "qry")) opened.kind = DBOpenedKind::QueryFile;
  if (isOpened(opened)) return 0;

  const ErrorCode result = offerToAllFamilies(path, options, opened);
  if (!result && isOpened(opened)) return 0;
  if (result == error::tableNotOpened) return result;
  const ErrorCode failure =
      QMSetError(result ? error::fileNotOpened : error::unknownDatabaseType, result, path);
  // A dictionary that could not be limited to its user is still open here. This closes it and
  // keeps the path.
  startOpening(opened, path);
  return failure;
}

ErrorCode DBOpenChosenDatabase(CWnd* owner, const DBOpenOptions& options, DBLogOnInfo& opened) {
  startOpening(opened, {});
  if (auto e = askUntilOpened(owner, options, opened)) return e;
  // The explorer may report that it is done without having opened anything, which gives the same
  // answer as a query file.
  if (!isOpened(opened) || opened.kind == DBOpenedKind::QueryFile) return QMSetError(error::notSupported);
  return 0;
}

ErrorCode DBDirFirstEntry(const DBLogOnInfo& directory, bool& found) {
  found = false;
  if (directory.kind != DBOpenedKind::Directory) return 0;
  return directory.directoryDriver->FirstDirectoryEntry(directory.handle, found);
}

ErrorCode DBDirNextEntry(const DBLogOnInfo& directory, bool& found) {
  found = false;
  if (directory.kind != DBOpenedKind::Directory) return 0;
  return directory.directoryDriver->NextDirectoryEntry(directory.handle, found);
}

// The oldest drivers cannot seek, and an entry need not have a name besides that of its file.
ErrorCode DBDirSeekEntry(const DBLogOnInfo& directory, const std::string& name, DirectoryFile& file,
                         bool& found) {
  found = false;
  if (directory.kind != DBOpenedKind::Directory) return 0;
  PhysDirDriver& driver = *directory.directoryDriver;
  if (auto e = driver.SeekDirectoryEntry(directory.handle, name, found)) return e;
  if (found) return driver.FetchDirectoryEntryFileInfo(directory.handle, file);
  // Two files may have names that differ only in letter case.
  for (const DBNameMatch match : {DBNameMatch::Exact, DBNameMatch::Loose}) {
    // The exact pass covers the whole directory before the loose one begins. For "orders" among
    // "Orders" and "orders", the second entry wins although the first would match loosely. On a
    // match the directory stays at that entry, so DBFetchDirEntryInfo can open it.
    if (auto e = DBDirFirstEntry(directory, found)) return e;
    while (found) {
      if (auto e = driver.FetchDirectoryEntryFileInfo(directory.handle, file)) return e;
      for (const std::string& own : {file.tableName, file.path, fileNameOf(file.path)})
        if (DBCompareNames(own, name, match)) return 0;
      if (auto e = DBDirNextEntry(directory, found)) return e;
    }
  }
  // `found` is false here, but `file` may still describe the last entry that was looked at.
  return 0;
}

ErrorCode DBFetchDirEntryInfo(const DBLogOnInfo& directory, DBLogOnInfo& entry, std::string_view wantedPath) {
  if (directory.kind != DBOpenedKind::Directory) return 0;
  DirectoryFile file;
  if (auto e = directory.directoryDriver->FetchDirectoryEntryFileInfo(directory.handle, file)) return e;
  startOpening(entry, file.path);
  // No driver is loaded for an unwanted entry, so a caller can go through a directory cheaply in
  // search of one path.
  if (!wantedPath.empty() && !sameStoredPath(wantedPath, file.path)) return 0;

  ErrorCode result = 0;
  for (const std::string& driverName : file.driverNames) {
    result = DBOpenWithDriverName(file.path, {file.logOn.value_or(directory.fileLogOn), driverName}, entry);
    if (!isOpened(entry)) continue;
    // These fields are set after the opening, because each attempt resets `entry`. The directory's
    // table name replaces the one from the driver.
    if (!file.tableName.empty()) entry.tableName = file.tableName;
    entry.keepsPathWhole = DBIsJetDirectoryDriver(directory.directoryDriver->GetDriverName());
    entry.location.databaseFile = {file.directoryPath.empty() ? directory.path : file.directoryPath,
                                   file.tableName};
    entry.location.connectText = file.connectText;
    return 0;
  }
  // Also reached when the entry names no drivers, with 0 as the cause. Otherwise the cause is the
  // answer of the last driver tried.
  return QMSetError(error::databaseFileNotFound,
                    DBFailAndShow(error::fileNotOpenedCheckLocation, file.path, result));
}

}  // namespace vr
