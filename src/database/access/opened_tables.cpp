/*
 * Turns an opened data file, server table, dictionary or directory into table records of a
 * connection, and what a directory knows of relations into links. DBAddChosenTables branches on
 * the kind: dictionaries and directories are walked file by file, each directory entry passing
 * through the same function again, while a single table is described, made into a record and
 * added. New records go to the end of the table list, so a count taken beforehand shows whether
 * any came, and DBAddDirectoryLinks uses such a place to tell new tables from old. The remaining
 * functions find a table's file, by its stored path or through its dictionary.
 */
#include "database/access/opened_tables.h"

#include <algorithm>

#include "database/access/file_location.h"
#include "database/access/open_error.h"
#include "database/access/registry/driver_registry.h"
#include "database/access/registry/first_failure.h"
#include "database/access/server_files.h"
#include "database/access/table_comparison.h"
#include "database/access/table_driver.h"
#include "framework/app/message.h"
#include "framework/base/path.h"
#include "platform/system/file.h"
#include "platform/system/names.h"
#include "platform/window/wait_cursor.h"

namespace vr {
namespace {

// An empty log-on leaves the record's own as it is; any other replaces it whole.
void keepFileLogOn(DBTableRecord& table, const FileLogOn& logOn) {
  if (logOn == FileLogOn()) return;
  table.logOn = {{.serverName = logOn.server, .database = logOn.database, .userId = logOn.user},
                 logOn.password};
}

// The record is taken over, and its name is only a proposal that may still change when the record
// is made.
ErrorCode addProposedTable(DBConnectionRecord& connection, DBTableRecord table) {
  DBTableRecord* made = nullptr;
  return DBMakeTableRecord(connection, std::move(table), DBTableNaming::Choose, made);
}

ErrorCode addDictionaryTable(DBConnectionRecord& connection, const DBLogOnInfo& dictionary,
                             const DictionaryFile& file) {
  std::shared_ptr<PhysDbDriver> driver;
  if (auto e = DBRegistry().GetDriver(file.driverName, driver)) {
    // A driver that cannot be used concerns this file alone, as the next may name another. The
    // changed code keeps addDictionaryTables going, which would stop at either of these two. Other
    // codes pass unchanged.
    const bool isUnusable = e == error::databaseDllError || e == error::notSupported;
    return isUnusable ? QMSetError(error::dictionaryIntegrityError, e) : e;
  }
  DBTableRecord table = DBTableRecordFrom(file.table, file.indexes);
  // Assigns only the location part of the record. It comes before the name and path, which belong
  // to the table and not to the dictionary.
  static_cast<DBLocationRecord&>(table) = dictionary.location;
  table.name = DBProposeTableName(file.table.name, {}, file.path);
  table.driverName = driver->GetDriverName();
  table.dictionaryFile = dictionary.path;
  table.SetFullPath(DBPathOfDictionaryFile(dictionary.path, file));
  keepFileLogOn(table, dictionary.fileLogOn);
  return addProposedTable(connection, std::move(table));
}

// By the dictionary's own name or that of DBProposeTableName. Letter case counts only where a name has it
// exactly, as for the dictionary's driver.
const DictionaryFile* findNamed(const std::vector<DictionaryFile>& files, std::string_view tableName) {
  // Four passes over the files: exact own name, exact proposed name, then both again without
  // regard to case. With "ORDERS" and "orders" in the list, "orders" finds the second, although
  // the first would match loosely. The result points into `files` and is valid only as long as
  // that list is.
  for (const bool exactly : {true, false})
    for (const bool asProposed : {false, true})
      for (const DictionaryFile& file : files) {
        const std::string name =
            asProposed ? DBProposeTableName(file.table.name, {}, file.path) : file.table.name;
        if (exactly ? name == tableName : equalNames(name, tableName)) return &file;
      }
  return nullptr;
}

// Gets the names first and then the details of the one file that is wanted, so trouble with the
// others does not matter.
ErrorCode fetchNamedFile(const DBLogOnInfo& dictionary, std::string_view tableName, DictionaryFile& file) {
  std::vector<DictionaryFile> files;
  if (auto e = DBFetchDictionaryNames(dictionary, files)) return e;
  const DictionaryFile* named = findNamed(files, tableName);
  if (!named) return QMSetError(error::databaseFileNotFound);
  // Copied, because the list ends with this function.
  file = *named;
  // A driver that cannot give names alone has already told the fields, which saves the second
  // call.
  if (!file.table.fields.empty()) return 0;
  const DictionaryLogOn logOn = {dictionary.path, dictionary.location.connectText, dictionary.fileLogOn.user,
                                 dictionary.fileLogOn.password};
  // For a file without a name in the dictionary, the driver is asked by the name the caller gave.
  const std::string name(named->table.name.empty() ? tableName : named->table.name);
  return dictionary.dictionaryDriver->FetchDictFileInfo(dictionary.handle, name, logOn, file);
}

ErrorCode addDictionaryTables(DBConnectionRecord& connection, const DBLogOnInfo& dictionary,
                              std::string_view tableName) {
  // Failures that the next file would meet as well. They end the loop at once, even when earlier
  // files have already been added.
  constexpr ErrorCode kWouldRepeat[] = {error::memoryFull, error::notImplemented, error::databaseDllError,
                                        error::notSupported};
  // The single element is the place that fetchNamedFile fills.
  std::vector<DictionaryFile> files(1);
  if (auto e = tableName.empty() ? DBFetchDictionaryInfo(dictionary, files)
                                 : fetchNamedFile(dictionary, tableName, files[0]))
    return e;
  const size_t countBefore = connection.Tables().size();
  FirstFailure failure;
  for (const DictionaryFile& file : files) {
    const ErrorCode result = addDictionaryTable(connection, dictionary, file);
    if (std::ranges::count(kWouldRepeat, result)) return result;
    failure.Note(result);
  }
  // One added table is enough for success: if two of five files fail, the count has grown by three
  // and the failures are dropped.
  return connection.Tables().size() > countBefore ? ErrorCode{} : failure.Raise();
}

// Cancelling the name of one table leaves out only that one.
ErrorCode addDirectoryTables(DBConnectionRecord& connection, const DBLogOnInfo& directory) {
  bool found = false;
  if (auto e = DBDirFirstEntry(directory, found)) return e;
  if (!found) {
    // Only the message depends on the setting; the error is returned in either case.
    if (DBShowsErrors())
      QMShowErrorCode(error::noFilesInDirectory, folderOf(directory.path), fileNameOf(directory.path));
    return QMSetError(error::dictionaryIntegrityError);
  }
  const size_t countBefore = connection.Tables().size();
  while (found) {
    // Declared inside the loop, so nothing of one entry carries over to the next.
    DBLogOnInfo entry;
    if (auto e = DBFetchDirEntryInfo(directory, entry)) return e;
    // A cancelled name goes on to the next entry, while any other failure ends the walk. If every
    // name is cancelled, no table has come and the final count makes that an error.
    if (auto e = DBAddChosenTables(connection, entry); e && e != error::userCancelled) return e;
    if (auto e = DBDirNextEntry(directory, found)) return e;
  }
  return connection.Tables().size() > countBefore ? ErrorCode{} : QMSetError(error::dictionaryIntegrityError);
}

// Of several tables over one file, a new one.
DBTableRecord* findDirectoryTable(const DBConnectionRecord& connection, const std::string& file,
                                  size_t firstNewTable) {
  const auto& tables = connection.Tables();
  // The search starts at the first new table and wraps round: with five tables and the first new
  // one at 3, the order is 3, 4, 0, 1, 2. With no tables the loop does not run, so there is no
  // division by zero.
  for (size_t i = 0; i < tables.size(); ++i) {
    DBTableRecord& table = *tables[(firstNewTable + i) % tables.size()];
    if (!table.isServerTable && sameStoredPath(table.GetFullPath(), file)) return &table;
  }
  // When no stored path fits, the file is tried as a table's name.
  return DBFindTableRecord(connection, file);
}

ErrorCode addDirectoryLink(DBConnectionRecord& connection, const DirectoryLink& given,
                           DBLookupType lookupType, size_t firstNewTable) {
  DBLinkRecord link = {.from = findDirectoryTable(connection, given.fromFile, firstNewTable),
                       .to = findDirectoryTable(connection, given.toFile, firstNewTable),
                       .lookupType = lookupType,
                       .partialMatch = given.partialMatch};
  // The directory may know files for which the report has no table. Such a link is passed over and
  // is not a failure.
  if (!link.from || !link.to) return 0;
  const auto& tables = connection.Tables();
  // At least one end must be new. `firstNewTable` must not exceed the number of tables, since the
  // search begins there.
  const bool isOfNewTable =
      std::any_of(tables.begin() + ptrdiff_t(firstNewTable), tables.end(),
                  [&](const auto& table) { return table.get() == link.from || table.get() == link.to; });
  if (!isOfNewTable) return 0;
  // The directory gives the starting fields by name, while the link stores their places. The link
  // stays local until it is complete, so a name that is not found adds nothing.
  for (const std::string& name : given.fromFields) {
    const std::optional<uint16_t> field = DBFindField(*link.from, name);
    if (!field) return QMSetError(error::notSupported);
    link.fromFields.push_back(*field);
  }
  // The other end is given by an index of the target table, so its place must exist there before
  // it is chosen.
  if (given.toIndex >= link.to->indexes.size()) return QMSetError(error::notSupported);
  link.SetIndexChoice(given.toIndex);
  // The entries at both of its ends may name it.
  if (!std::ranges::count(connection.links, link)) connection.links.push_back(std::move(link));
  return 0;
}

// Asks for the links of the entry at which the directory now stands. An entry without a table in
// the report has none to offer, which is no failure.
ErrorCode fetchEntryLinks(const DBConnectionRecord& connection, const DBLogOnInfo& directory,
                          size_t firstNewTable, std::vector<DirectoryLink>& links) {
  DirectoryFile file;
  if (auto e = directory.directoryDriver->FetchDirectoryEntryFileInfo(directory.handle, file)) return e;
  const DBTableRecord* current = findDirectoryTable(connection, file.path, firstNewTable);
  if (!current) return 0;

  std::vector<TableDescription> descriptions;
  descriptions.reserve(connection.Tables().size());  // `tables` points to them, so they must not move.
  std::vector<DirectoryTable> tables;
  DirectoryTable currentTable;
  // The driver receives every table of the connection with its path, and the entry's own table
  // once more by itself, recognised by its address.
  for (const auto& table : connection.Tables()) {
    descriptions.push_back({table->kind, table->physicalName, table->subType, table->fields});
    tables.push_back({table->GetFullPath(), &descriptions.back()});
    if (table.get() == current) currentTable = tables.back();
  }
  const TableIndexes indexes = {current->indexes};
  return directory.directoryDriver->FetchDirectoryEntryFileLinks(directory.handle, tables, currentTable,
                                                                 &indexes, links);
}

}  // namespace

std::string DBPathOfDictionaryFile(const std::string& dictionaryPath, const DictionaryFile& file) {
  if (file.path.empty()) return dictionaryPath;
  // Beside "C:\data\main.dic", "orders.dat" becomes "C:\data\orders.dat", while "sub\orders.dat"
  // already has a folder and stays as it is. Joining them relies on folderOf keeping the final
  // separator.
  return folderOf(file.path).empty() ? folderOf(dictionaryPath) + file.path : file.path;
}

// A driver's name "#sales.2020" becomes "_sales_2020". Characters are compared as unsigned bytes,
// so those above 127 are not mistaken for control characters.
std::string DBProposeTableName(std::string_view driversName, std::string_view givenName,
                               std::string_view path) {
  std::string name(driversName);
  if (name.empty() && !givenName.empty()) return std::string(givenName);
  if (name.empty()) name = QMSplitPath(path).name;
  // In a formula a point parts the table from its field, a brace ends both, and these signs begin the names
  // of other fields.
  std::ranges::replace_if(
      name, [](uint8_t c) { return c == '.' || c == '}' || c < ' '; }, '_');
  // Looks at the first character only; the same signs further on are kept. An empty name has no
  // match, so its front is never touched.
  if (name.find_first_of("@?#%") == 0) name.front() = '_';
  return name;
}

DBTableRecord DBTableRecordFrom(const DBLogOnInfo& opened, const DBOpenedTableInfo& info) {
  DBTableRecord table = DBTableRecordFrom(info.table, info.indexes);
  static_cast<DBLocationRecord&>(table) = opened.location;
  table.description = info.comment.text;
  table.driverFlag = info.comment.flag;
  table.parameters = info.parameters;
  table.privateData = opened.privateData;
  // A session marks a server table; otherwise the file driver supplies the driver name and log-on.
  if (const DBSession* session = opened.session.get()) {
    table.isServerTable = true;
    table.driverName = session->driver->GetDriverName();
    table.logOn = {session->logOn};
    table.session = session->handle;
    table.connectBuffer = session->connectBuffer;
    // Must come before the name is proposed below. The path then counts as the driver's name and
    // goes ahead of `opened.tableName`, which only a file table without a physical name can still
    // use.
    if (table.physicalName.empty()) table.physicalName = opened.path;
  } else if (opened.fileDriver) {
    table.driverName = opened.fileDriver->GetDriverName();
    keepFileLogOn(table, opened.fileLogOn);
  }
  table.name = DBProposeTableName(table.physicalName, opened.tableName, opened.path);
  // Some paths must not be taken apart, so they go into the file name unchanged.
  if (opened.keepsPathWhole)
    table.fileName = opened.path;
  else
    table.SetFullPath(opened.path);
  return table;
}

ErrorCode DBAddChosenTables(DBConnectionRecord& connection, const DBLogOnInfo& opened,
                            std::string_view tableName) {
  // Only a dictionary makes use of `tableName`; for the other kinds it has no effect.
  if (opened.kind == DBOpenedKind::Dictionary) return addDictionaryTables(connection, opened, tableName);
  if (opened.kind == DBOpenedKind::Directory) return addDirectoryTables(connection, opened);
  DBOpenedTableInfo info;
  if (auto e = DBFetchOpenedInfo(connection, opened, info)) return e;
  return addProposedTable(connection, DBTableRecordFrom(opened, info));
}

ErrorCode DBAddDirectoryLinks(DBConnectionRecord& connection, const DBLogOnInfo& directory,
                              size_t firstNewTable) {
  // Other kinds have no links to add, so this is success and callers need not test the kind.
  if (directory.kind != DBOpenedKind::Directory) return 0;
  DefaultLookupType lookup;
  if (auto e = directory.directoryDriver->DefaultFileLinkLookupType(lookup)) return e;
  // The driver's number is checked before it is cast, so that no value beyond the last lookup type
  // gets into a link.
  if (lookup.type > uint16_t(DBLookupType::Series)) return QMSetError(error::notSupported);

  FirstFailure failure;
  bool found = false;
  if (auto e = DBDirFirstEntry(directory, found)) return e;
  while (found) {
    std::vector<DirectoryLink> links;
    ErrorCode result = fetchEntryLinks(connection, directory, firstNewTable, links);
    // The first failing link ends this entry, but the walk goes on, and the failure is answered
    // only at the end. Links added until then stay.
    for (size_t i = 0; i < links.size() && !result; ++i)
      result = addDirectoryLink(connection, links[i], DBLookupType(lookup.type), firstNewTable);
    failure.Note(result);
    if (auto e = DBDirNextEntry(directory, found)) return e;
  }
  return failure.Raise();
}

// What the table's dictionary says of its file, with the whole path.
static ErrorCode fetchFromDictionary(const DBConnectionRecord& connection, const DBTableRecord& table,
                                     DictionaryFile& file) {
  // The table must have a dictionary, since the optional is read without a test.
  const std::string path = findStoredFile(*table.dictionaryFile, connection.reportFolder);
  const FileLogOn logOn = DBGetTableFileLogOn(table);
  DBLogOnInfo dictionary;
  const ErrorCode opened = DBOpenDatabasePath(path, {.logOn = logOn}, dictionary);
  // The kind is tested and not just the code, so a path that opens as something else is refused
  // too. The code goes along as the detail.
  if (dictionary.kind != DBOpenedKind::Dictionary)
    return QMSetError(error::databaseFileNotFound, DBFailAndShow(error::dictionaryNotOpened, path, opened));

  const CWaitCursor waiting;
  // The physical name comes first, because the table's own name may be a proposed form that the
  // dictionary does not know.
  const std::string& name = table.physicalName.empty() ? table.name : table.physicalName;
  const DictionaryLogOn dictionaryLogOn = {path, table.connectText, logOn.user, logOn.password};
  if (auto e = dictionary.dictionaryDriver->FetchDictFileInfo(dictionary.handle, name, dictionaryLogOn, file))
    return e;
  // Completed from the path where the dictionary was found now, which may differ from the stored
  // one.
  file.path = DBPathOfDictionaryFile(path, file);
  return 0;
}

ErrorCode DBLocateTableIfNeeded(DBConnectionRecord& connection, DBTableRecord& table) {
  if (!table.GetFullPath().empty()) return 0;
  if (!table.dictionaryFile) return QMSetError(error::notSupported);
  DictionaryFile file;
  if (auto e = fetchFromDictionary(connection, table, file)) return e;

  // The changes are made on a copy, which then replaces the record in one step.
  DBTableRecord located = table;
  located.SetFullPath(file.path);
  located.kind = file.table.kind;
  located.subType = file.table.subType;
  // Without this the dictionary's fields would be appended after the old ones.
  located.fields.clear();
  DBTableAppendFields(located, file.table);
  located.indexes = file.indexes.indexes;
  // The indexes now all come from the dictionary, so none of them counts as generated.
  located.generatedIndexCount = 0;
  DBReplaceTableRecord(connection, table, std::move(located));
  return 0;
}

std::string DBFindTableFile(const DBConnectionRecord& connection, const DBTableRecord& table) {
  const std::string path = DBResolveTablePath(table, connection.reportFolder);
  // The dictionary is opened only when the file is missing and the dictionary itself is there.
  // Testing for it first avoids the message that fetchFromDictionary may show when it cannot open
  // one.
  if (!table.dictionaryFile || fileExists(path) || DBReadsOnlyGivenFile(table) ||
      !fileExists(findStoredFile(*table.dictionaryFile, connection.reportFolder)))
    return path;
  DictionaryFile file;
  // No error means that the dictionary gave a path. It is returned without a test whether that
  // file exists.
  if (!fetchFromDictionary(connection, table, file)) return file.path;
  QMClearError();  // Who opens the table finds no file.
  return path;
}

ErrorCode DBLocateTableByName(DBConnectionRecord& connection, std::string_view name) {
  DBTableRecord* table = DBFindTableRecord(connection, name);
  return table ? DBLocateTableIfNeeded(connection, *table) : QMSetError(error::databaseFileNotFound);
}

}  // namespace vr
