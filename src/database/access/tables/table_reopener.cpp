#include "database/access/tables/table_reopener.h"

#include <algorithm>
#include <utility>

#include "database/access/database_dialogs.h"
#include "database/access/open_error.h"
#include "database/access/opened_tables.h"
#include "database/access/read/read_plan.h"
#include "database/access/registry/connection_text.h"
#include "database/access/registry/driver_registry.h"
#include "database/access/registry/opened_list.h"
#include "database/access/server_files.h"
#include "database/access/table_driver.h"
#include "database/access/table_locations.h"
#include "database/access/tables/index_files.h"
#include "database/access/tables/table_places.h"
#include "database/access/tables/verify.h"
#include "framework/app/message.h"
#include "framework/base/path.h"
#include "framework/options/options_store.h"
#include "platform/window/application.h"
#include "platform/window/message_box.h"
#include "text_ids.h"

namespace vr {
namespace {

void takeDescription(DBTableRecord& table, const TableDescription& description, const TableIndexes& indexes) {
  if (!description.name.empty()) table.physicalName = description.name;
  table.kind = description.kind;
  table.subType = description.subType;
  table.fields.clear();
  DBTableAppendFields(table, description);
  table.indexes = indexes.indexes;
  table.generatedIndexCount = 0;
}

// The dictionary and directory drivers of a file driver are named after it: "XQBJET.DLL" has "XQCTJET.DLL".
// Where that one is not installed, the table came through another, and all are tried.
DBOpenOptions companionDriverOptions(const DBTableRecord& table, const std::string& prefix) {
  const std::string name = prefix + table.driverName.substr(std::min<size_t>(3, table.driverName.size()));
  return {DBGetTableFileLogOn(table), DBKnownDriverIsAvailable(name) ? name : ""};
}

const std::string& nameInDictionary(const DBTableRecord& table) {
  return table.physicalName.empty() ? table.name : table.physicalName;
}

const std::string& nameInDirectory(const DBTableRecord& table) {
  return table.databaseFile->tableName.empty() ? table.fileName : table.databaseFile->tableName;
}

// Whatever goes wrong with a directory, the table is not found in it. Only what the user or the driver has
// said stays as it is.
ErrorCode asDirectoryFailure(ErrorCode result) {
  if (!result || result == error::userCancelled || result == error::databaseDllError) return result;
  return result == error::databaseFileNotFound ? result : QMSetError(error::databaseFileNotFound, result);
}

// Whether a field is a memo now, or a string, and was not. Its texts may be the cause, or that it has no
// values.
bool hasOtherTexts(const DBTableRecord& stored, const TableDescription& now) {
  return std::ranges::any_of(now.fields, [&](const FieldDescription& field) {
    const auto before = DBFindField(stored, field.name);
    if (!before) return false;
    const FieldType type = stored.fields[*before].type;
    return (type == FieldType::String && IsMemoType(field.type)) ||
           (type != FieldType::String && field.type == FieldType::String);
  });
}

}  // namespace

ErrorCode DBTableReopener::Describe(DBTableRecord& stored, DBTableRecord& current) {
  status_ = stored.dictionaryFile ? table_status::kDictionaryNotOpened : table_status::kFileNotOpened;
  if (stored.isServerTable) {
    const ErrorCode result = describeServerTable(stored, current);
    status_ = result == error::serverNotOpened ? table_status::kServerNotOpened
                                               : table_status::kServerTableNotOpened;
    return result;
  }
  if (stored.dictionaryFile) return describeDictionaryTable(stored, current);
  if (stored.databaseFile) return describeDirectoryTable(stored, current);
  return describeFileTable(stored, current);
}

ErrorCode DBTableReopener::askForPlace(std::string& path, const std::string& missing) const {
  if (asking_ == DBReopenAsking::Never || !hasDisplay()) return DBFailTableNotFound(missing);
  QMMessageBoxIds(textId::verifyDatabase, textId::databaseFileNeeded, MB_OK | MB_ICONEXCLAMATION);
  const std::string name = fileNameOf(path);
  path = GetReportDirectory();
  if (!path.empty() && !path.ends_with('/')) path += '/';
  path += name;
  if (auto e = DBAskForOtherFile(nullptr, path)) return e;
  SetReportDirectory(path);
  return 0;
}

// ---- Servers

ErrorCode DBTableReopener::openServerTable(DBTableRecord& stored, DBLogOnInfo& opened) {
  const bool mayPrompt = connection_.prepareDone;
  connection_.prepareDone = mayPrompt && asking_ != DBReopenAsking::Never;
  std::shared_ptr<DBSession> session;
  const ErrorCode loggedOn = DBReadyTableSession(connection_, stored, session);
  connection_.prepareDone = mayPrompt;
  if (loggedOn) return loggedOn;

  DBTablePrivateData privateData = stored.privateData;
  const ErrorCode result = DBOpenServerByName(
      session, {stored.GetFullPath(), stored.physicalName, stored.kind, &privateData}, opened);
  if (result == error::serverNotOpened)
    DBDropLostSession(session->handle);
  else if (result)
    DBShowOpenError(result, stored.GetFullPath(), stored.name);
  return result;
}

ErrorCode DBTableReopener::describeServerTable(DBTableRecord& stored, DBTableRecord& current) {
  DBLogOnInfo opened;
  const bool hadSession = stored.session != kNoSession;
  ErrorCode result = openServerTable(stored, opened);
  // A session may have been lost since its last use.
  if (result == error::serverNotOpened && hadSession && stored.session == kNoSession)
    result = openServerTable(stored, opened);
  if (result) return result;

  // Where the report's memory of the values is not to change, another takes them from the table. With values
  // of the caller's, even none, the user is not asked.
  const bool onlyCompares = asking_ == DBReopenAsking::Never;
  const DBParamList values = onlyCompares ? stored.parameters.value_or(DBParamList()) : DBParamList();
  DBConnectionRecord unkept;
  DBOpenedTableInfo info;
  if (auto e = DBOpenServerTable(onlyCompares ? unkept : connection_, opened, info,
                                 {.callerValues = asking_ == DBReopenAsking::ForAll ? nullptr : &values}))
    return e;
  // The report would lose such a field, though it may only have other values just now. A driver that is told
  // of the field can leave it as it is.
  if (stored.kind != TableKind::StoredProcedure && hasOtherTexts(stored, info.table)) {
    const TableDescription known = DBMakeDataFileInfo(stored);
    if (auto e = opened.session->driver->SQLFetchDataFileInfo(opened.handle, info.table, nullptr, &known))
      return e;
  }

  current = stored;
  takeDescription(current, info.table, info.indexes);
  current.parameters = info.parameters;
  current.description = info.comment.text;
  current.driverFlag = info.comment.flag;
  if (!opened.privateData.bytes.empty()) DBSetTablePrivateData(current, opened.privateData);
  return 0;
}

// ---- Files

ErrorCode DBTableReopener::describeFileTable(const DBTableRecord& stored, DBTableRecord& current) {
  current = stored;
  const std::string path = DBResolveTablePath(stored, connection_.reportFolder);
  if (auto e = describeDataFile(path, current)) return e;
  DBAddAttachedIndexes(stored, path, current);
  return 0;
}

ErrorCode DBTableReopener::describeDataFile(const std::string& path, DBTableRecord& current) {
  std::shared_ptr<PhysDbDriver> driver;
  if (auto e = DBGetTableFileDriver(current, driver)) return e;
  DBOpenedTableInfo info;
  if (auto e = DBOpenTableByLocation(driver, path, DBGetTableFileLogOn(current), info)) return e;
  takeDescription(current, info.table, info.indexes);
  return 0;
}

// ---- Dictionaries

// The dictionary's files that the report reads, asked for one by one. Those that fail are left out.
std::vector<DictionaryFile> DBTableReopener::describeReportsFiles(const DBLogOnInfo& dictionary) const {
  std::vector<DictionaryFile> files;
  for (const auto& table : connection_.Tables()) {
    if (!table->dictionaryFile ||
        findStoredFile(*table->dictionaryFile, connection_.reportFolder) != dictionary.path)
      continue;
    const FileLogOn logOn = DBGetTableFileLogOn(*table);
    DictionaryFile file;
    if (!dictionary.dictionaryDriver->FetchDictFileInfo(
            dictionary.handle, nameInDictionary(*table),
            {dictionary.path, table->connectText, logOn.user, logOn.password}, file))
      files.push_back(std::move(file));
  }
  return files;
}

ErrorCode DBTableReopener::readDictionary(DBTableRecord& table, const std::vector<DictionaryFile>*& files) {
  std::string path = findStoredFile(*table.dictionaryFile, connection_.reportFolder);
  bool moved = false;
  while (!dictionaries_.contains(path)) {
    DBLogOnInfo dictionary;
    const ErrorCode result = DBOpenDictionaryPath(path, companionDriverOptions(table, "XQCT"), dictionary);
    if (dictionary.kind == DBOpenedKind::Dictionary) {
      std::vector<DictionaryFile> described;
      if (auto e = DBFetchDictionaryInfo(dictionary, described)) {
        // A file that the report doesn't need may be gone.
        const QMErrorInfoPtr failure = QMMakeCurrentError(e);
        described = describeReportsFiles(dictionary);
        // Of the others only names and paths are known. A table may still have its own file.
        if (std::vector<DictionaryFile> named; !DBFetchDictionaryNames(dictionary, named))
          described.insert(described.end(), named.begin(), named.end());
        if (described.empty()) return QMSetCurrentError(failure);
        QMClearError();
      }
      dictionaries_[path] = std::move(described);
      break;
    }
    if (result == error::userCancelled) return result;
    if (auto e = askForPlace(path, path)) return e;
    moved = true;
  }
  if (moved) DBReplaceFileLocation(connection_, *table.dictionaryFile, path);
  files = &dictionaries_[path];
  return 0;
}

ErrorCode DBTableReopener::describeDictionaryTable(DBTableRecord& stored, DBTableRecord& current) {
  const std::vector<DictionaryFile>* files = nullptr;
  if (auto e = readDictionary(stored, files)) return e;
  const auto find = [&](DBNameMatch match) {
    return std::ranges::find_if(*files, [&](const DictionaryFile& one) {
      if (one.table.name.empty()) return DBCompareNames(fileNameOf(one.path), stored.fileName, match);
      return DBCompareNames(one.table.name, nameInDictionary(stored), match);
    });
  };
  auto file = find(DBNameMatch::Exact);
  if (file == files->end()) file = find(DBNameMatch::Loose);
  if (file == files->end()) {
    DBShowOpenError(error::databaseFileNotFound, *stored.dictionaryFile, stored.name);
    return QMSetError(error::databaseFileNotFound);
  }
  const std::string path = DBResolveTablePath(stored, connection_.reportFolder);
  const std::string listedPath =
      DBPathOfDictionaryFile(findStoredFile(*stored.dictionaryFile, connection_.reportFolder), *file);
  // Either of them may have been led to another file since. The report reads its own while that is there.
  if ((fileExists(path) || DBReadsOnlyGivenFile(stored)) && !QMComparePaths(path, listedPath)) {
    if (auto e = describeFileTable(stored, current)) return e;
    current.physicalName = stored.physicalName;  // The dictionary knows the table by it.
    return 0;
  }
  current = stored;
  if (!fileExists(path)) current.SetFullPath(listedPath);
  if (file->table.fields.empty()) return describeDataFile(listedPath, current);
  takeDescription(current, file->table, file->indexes);
  return 0;
}

// ---- Directories

ErrorCode DBTableReopener::findDirectoryEntry(DBTableRecord& table, DirectoryFile& file) {
  std::string path = findStoredFile(table.databaseFile->path, connection_.reportFolder);
  bool moved = false, lacksTable = false;
  for (;; moved = true) {
    DBLogOnInfo& directory = directories_[path];
    if (directory.kind != DBOpenedKind::Directory) {
      const ErrorCode result = DBOpenDirectoryPath(path, companionDriverOptions(table, "XQIR"), directory);
      if (result == error::userCancelled) return result;
    }
    const bool hasDirectory = directory.kind == DBOpenedKind::Directory;
    if (hasDirectory) {
      bool found = false;
      if (auto e = DBDirSeekEntry(directory, nameInDirectory(table), file, found)) return e;
      if (found) break;
      lacksTable = lacksTable || !moved;
      DBShowOpenError(error::databaseFileNotFound, path, table.name);
    }
    if (auto e = askForPlace(path, hasDirectory ? nameInDirectory(table) : path)) return e;
  }
  // Other tables of the same file move too when the file has gone, and stay when it only lacks this table.
  if (moved)
    DBSetTableDatabaseFile(connection_, table, {.path = path}, {},
                           lacksTable ? DBPropagate::No : DBPropagate::ToTablesWithSameFile);
  return 0;
}

ErrorCode DBTableReopener::describeDirectoryTable(DBTableRecord& stored, DBTableRecord& current) {
  DirectoryFile file;
  if (auto e = asDirectoryFailure(findDirectoryEntry(stored, file))) return e;
  current = stored;
  if (!file.tableName.empty()) current.databaseFile->tableName = file.tableName;
  // A password is not stored, and so its absence is no change.
  if (!file.connectText.empty() &&
      DBWithoutPassword(file.connectText) != DBWithoutPassword(stored.connectText))
    current.connectText = file.connectText;
  if (DBIsJetDriver(stored.driverName))
    current.fileName = file.path;
  else if (!sameStoredPath(DBResolveTablePath(stored, connection_.reportFolder), file.path))
    current.SetFullPath(file.path);
  return describeDataFile(file.path, current);
}

}  // namespace vr
