/*
 * Fills the explorer's folders of database files and documents, and opens the files in them. Files
 * come from scanning a folder or from the user's choice, and both ways go through addFileNode,
 * which decides whether a file is opened by itself or as a server. OpenServerOrFile later follows
 * that decision by the node's source type. Opening a file lists its tables, adds it to the history
 * and closes it again, while a document is only added and recorded when it is chosen.
 */
#include "designer/database/explorer/files.h"

#include <filesystem>

#include "database/access/file_filters.h"
#include "database/access/file_location.h"
#include "database/access/opened_tables.h"
#include "designer/database/choosers/dictionaries.h"
#include "designer/database/choosers/query_file.h"
#include "designer/database/explorer/bridge.h"
#include "designer/database/explorer/kept_sources.h"
#include "designer/database/explorer/servers.h"
#include "designer/database/file_chooser.h"
#include "framework/app/message.h"
#include "framework/base/path.h"
#include "framework/choosers/preview_file_dialog.h"
#include "framework/options/options_store.h"
#include "platform/system/file.h"
#include "platform/window/wait_cursor.h"

namespace vr {
namespace {

// ---- Database files

bool isSqliteFile(const std::string& path) {
  // The length is given so that the closing zero counts: 15 characters and the zero make 16 bytes.
  // Without it the view would end before the zero.
  constexpr std::string_view kBeginning("SQLite format 3\0", 16);
  std::error_code unreadable;
  if (!std::filesystem::is_regular_file(path, unreadable)) return false;  // Opening a pipe might wait.
  char bytes[kBeginning.size()];
  try {
    // A file of fewer than 16 bytes fails the first test, so bytes that were not filled are not
    // compared.
    return CFile(path, CFile::shareDenyNone).Read(bytes, sizeof bytes) == sizeof bytes &&
           std::string_view(bytes, sizeof bytes) == kBeginning;
  } catch (const CFileException&) {
    return false;
  }
}

// Drivers of servers read SQLite files and definitions of cubes, as servers that are named by their paths.
ExplorerNode& addFileNode(ExplorerNode& folder, const std::string& path) {
  ExplorerNode& node =
      folder.AddChild(std::make_unique<ExplorerNode>(ExplorerNodeKind::Server, fileNameOf(path)));
  // The extension is tested before the contents, so a cube's definition is not opened here.
  if (hasFileExtension(path, "cube")) {
    SetCubes(node, path);
    return node;
  }
  if (isSqliteFile(path)) {
    SetDataSource(node, path);
    return node;
  }
  // Any other file keeps its path as a property and gets the source type by which OpenServerOrFile
  // chooses OpenFileNode.
  node.SetProperty(ExplorerProperty::Directory, path);
  node.SetSourceType(ExplorerSourceType::File);
  return node;
}

std::vector<DBFileFilter> databaseFilters() {
  // The dialog and the scan of the folder both take their patterns from here, so they agree on
  // what a database file is.
  return DBFiltersForDatabases({{resourceText(textId::sqliteFiles), resourceText(textId::sqlitePatterns)},
                                {resourceText(textId::olapCube), "*.cube"}});
}

// A SQLite file may have any name, but whoever has a pattern of his own wants no others.
bool isDatabaseInDisguise(const std::string& path) {
  // The user's pattern is asked about first, which saves opening the file when it rules out the
  // rest.
  return !DBHasOwnFilePattern() && isSqliteFile(path);
}

ErrorCode browseForFiles(ExplorerNode& folder, const DataExplorerTask& task) {
  QMPreviewFileDialog dialog(/*open=*/true, {}, {}, OFN_ALLOWMULTISELECT | OFN_HIDEREADONLY,
                             fileDialogFilters(databaseFilters()), task.owner);
  dialog.initialFolder = GetReportDirectory();
  if (dialog.DoModal() != IDOK) return QMSetError(error::userCancelled);
  SetReportDirectory(dialog.GetPathName());

  const std::vector<std::string> paths = dialog.GetPathNames();
  for (const std::string& path : paths) addFileNode(folder, path);
  // Several files are only added. A single one is also opened at once, and its result becomes the
  // result of the whole action.
  if (paths.size() != 1) return 0;
  ExplorerNode& only = folder.GetChild(folder.GetChildCount() - 1);
  const ErrorCode result = OpenServerOrFile(only, task, ExplorerAction::Open);
  // An error code of 0 is success, so the node is expanded only when it could be opened.
  only.expanded = !result;
  return result;
}

std::string folderToScan() {
  // The data directory of the options comes first, then the report directory, and the current
  // directory when both are empty. The result ends with a slash, as in "/data" to "/data/",
  // because the caller appends file names directly.
  for (std::string folder : {GetDatabaseOptions().DataDirectory, GetReportDirectory()})
    if (!folder.empty()) return folder.ends_with('/') ? folder : folder + "/";
  return QMFullPath(".") + "/";
}

// ---- What is in a file

ErrorCode listDirectory(const DBLogOnInfo& directory, std::vector<SQLTableName>& tables) {
  bool found = false;
  for (ErrorCode e = DBDirFirstEntry(directory, found);; e = DBDirNextEntry(directory, found)) {
    // After the last entry e is 0 and found is false, so the same return serves the normal end and
    // an error.
    if (e || !found) return e;
    DirectoryFile file;
    if (auto failure = directory.directoryDriver->FetchDirectoryEntryFileInfo(directory.handle, file))
      return failure;
    // An entry without a table name is listed under its file's name.
    tables.push_back({file.tableName.empty() ? fileNameOf(file.path) : file.tableName});
  }
}

ErrorCode listFileTables(const DBLogOnInfo& file, std::vector<SQLTableName>& tables) {
  // The kind that the opening found decides where the names come from: the entries of a directory,
  // the tables that a dictionary describes, or the one table of a data file.
  switch (file.kind) {
    case DBOpenedKind::Directory: return listDirectory(file, tables);
    case DBOpenedKind::Dictionary: {
      std::vector<DictionaryFile> described;
      if (auto e = DBFetchDictionaryNames(file, described)) return e;
      for (const DictionaryFile& table : described)
        tables.push_back({DBProposeTableName(table.table.name, {}, table.path)});
      return 0;
    }
    case DBOpenedKind::DataFile:
      tables.push_back({DBProposeTableName(file.tableName, {}, file.path)});
      return 0;
    default: return QMSetError(error::unknownDatabaseType, 0, file.path);
  }
}

std::string driverNameOf(const DBLogOnInfo& file) {
  // The first driver that is set gives the name, in the order directory, dictionary, file. Without
  // any the name is empty.
  if (file.directoryDriver) return file.directoryDriver->GetDriverName();
  if (file.dictionaryDriver) return file.dictionaryDriver->GetDriverName();
  return file.fileDriver ? file.fileDriver->GetDriverName() : std::string();
}

// ---- Dictionaries and queries

void addAction(ExplorerNode& folder, ExplorerNodeKind kind, uint32_t text, ExplorerRole role = {}) {
  std::string name = resourceText(text);
  // An action that is already there is not added again, so the folder can be filled more than
  // once.
  if (!folder.FindChildByName(name)) folder.AddChild(std::make_unique<ExplorerNode>(kind, name, role));
}

}  // namespace

ErrorCode FillDatabaseFiles(ExplorerNode& folder, const DataExplorerTask& task, ExplorerAction action) {
  if (action == ExplorerAction::NewConnection) return browseForFiles(folder, task);
  // The first filter has the patterns of all kinds.
  const std::string scanned = folderToScan(), patterns = databaseFilters().front().pattern;
  for (const std::string& name : filesIn(scanned, "*")) {
    // An entry without a status, or one that is a folder, is passed over. The name is matched
    // before the contents are looked at, so only files with other names are opened to look for
    // SQLite.
    const std::optional<FileStatus> status = fileStatus(scanned + name);
    if (status && !status->isFolder &&
        (matchesAnyPattern(name, patterns) || isDatabaseInDisguise(scanned + name)))
      addFileNode(folder, scanned + name);
  }
  folder.AddNewConnectionChild(textId::findDatabaseFile);
  return 0;
}

ErrorCode OpenFileNode(ExplorerNode& node, const DataExplorerTask&, ExplorerAction) {
  // Only the node's own path counts here; without one there is nothing to open.
  const std::string* const path = node.GetOwnProperty(ExplorerProperty::Directory);
  if (!path) return QMSetError(error::notSupported);
  const CWaitCursor waiting;
  DBLogOnInfo file;
  if (auto e = DBOpenDatabasePath(*path, {}, file)) return e;
  std::vector<SQLTableName> tables;
  if (auto e = listFileTables(file, tables)) return e;
  // The driver's name has to be set before the history is written: AddToHistory stores the node's
  // properties, and refuses a source whose driver name contains the OLAP text.
  node.SetProperty(ExplorerProperty::DriverName, driverNameOf(file));
  AddToHistory(node);
  AddTableNodes(node, ExplorerSourceType::File, std::move(tables));
  return DBCloseOpened(file);
}

ErrorCode OpenServerOrFile(ExplorerNode& node, const DataExplorerTask& task, ExplorerAction action) {
  const bool isFile = node.GetSourceType() == ExplorerSourceType::File;
  // Both functions have the same signature, so the choice is made between them and the arguments
  // are written once.
  return (isFile ? OpenFileNode : OpenServerNode)(node, task, action);
}

uint32_t DocumentsFolderText() {
  return IsBridgeInstalled() ? textId::dictionaryFilesFolder : textId::dictionaryAndQueryFolder;
}

ErrorCode FillDocuments(ExplorerNode& folder, const DataExplorerTask&, ExplorerAction) {
  // Asked once and kept, since each call creates the component anew.
  const bool hasBridge = IsBridgeInstalled();
  addAction(folder, ExplorerNodeKind::FindDatabaseFile,
            hasBridge ? textId::openDictionaryFile : textId::findDictionaryFile);
  addAction(folder, ExplorerNodeKind::FindQueryFile, textId::findQueryFile);
  if (hasBridge) addAction(folder, ExplorerNodeKind::BridgeSource, textId::odbcFolder, ExplorerRole::Odbc);
  return 0;
}

ErrorCode FindDocument(ExplorerNode& finder, const DataExplorerTask& task, ExplorerAction) {
  std::string path;
  // The finder's kind chooses the dialog, and both ways leave the chosen file in path. When the
  // choice fails or is cancelled, no child is added.
  if (finder.GetKind() == ExplorerNodeKind::FindQueryFile) {
    const std::optional<std::string> query = ChooseQueryFile(task.owner);
    if (!query) return QMSetError(error::userCancelled);
    path = *query;
  } else if (auto e = ChooseDictionaryNewLocation(task.owner, path)) {
    return e;
  }
  ExplorerNode& document =
      finder.AddChild(std::make_unique<ExplorerNode>(ExplorerNodeKind::DatabaseFile, fileNameOf(path)));
  // Both properties have to be there before AddToHistory. A source without properties cannot be
  // read again, and the type Document makes it come back as a database file instead of a server.
  document.SetProperty(ExplorerProperty::Directory, path);
  document.SetSourceType(ExplorerSourceType::Document);
  finder.AddNewConnectionChild(textId::findAnotherFile);
  AddToHistory(document);
  return 0;
}

}  // namespace vr
