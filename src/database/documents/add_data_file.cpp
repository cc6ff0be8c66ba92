// Makes table sources of a database file that the user names or picks.
#include <algorithm>

#include "database/access/database_dialogs.h"
#include "database/access/opened_tables.h"
#include "database/access/registry/driver_registry.h"
#include "database/access/registry/log_on.h"
#include "database/documents/source_list.h"
#include "database/sources/file_source.h"
#include "database/sources/server_source.h"
#include "framework/app/message.h"
#include "framework/options/options_store.h"
#include "platform/window/wait_cursor.h"

namespace vr {
namespace {

// Ends with a path, or with what the user has opened in the data explorer. When sessions are open, the
// explorer comes first, and otherwise the choice of a file. The user can change between the two.
ErrorCode askForDataFile(std::string& path, DBLogOnInfo& opened) {
  for (bool wantsExplorer = DBHasOpenSessions();;) {
    if (wantsExplorer) {
      bool done = false;
      const ErrorCode result = GetDatabaseDialogs().ExploreDatabases(nullptr, opened, done);
      if (done) return result;
    }
    wantsExplorer = false;
    if (auto e = GetDatabaseDialogs().ChooseDatabase(nullptr, DBDatabaseFileFilters(), path, wantsExplorer))
      return e;
    if (!wantsExplorer) return 0;
  }
}

// Offers the path to the drivers of one family after the other. A driver that fails is passed over like one
// that does not recognise the path, but error::tableNotOpened means that no other is to be tried.
ErrorCode offerToEachFamily(const std::string& path, DBLogOnInfo& opened) {
  for (const auto offer : {DBOpenDirectoryPath, DBOpenDictionaryPath, DBOpenDataFilePath}) {
    const ErrorCode result = offer(path, {}, opened);
    if (opened.kind != DBOpenedKind::Nothing || result == error::tableNotOpened) return result;
  }
  return 0;
}

DBLocationPair locationPairOf(const DBLogOnInfo& opened) {
  return {opened.fileLogOn.user, opened.fileLogOn.password};
}

class SourceAdder {
 public:
  SourceAdder(DBTableSourceList& list, DBAddedSources& added) : list_(list), added_(added) {}

  ErrorCode add(const DBLogOnInfo& opened) {
    switch (opened.kind) {
      case DBOpenedKind::Directory: return addDirectory(opened);
      case DBOpenedKind::Dictionary: return addDictionary(opened);
      case DBOpenedKind::DataFile:
        return addFile(std::make_unique<DBFileTableSource>(list_, settingsOf(opened)), opened);
      case DBOpenedKind::ServerTable:
        // The table's description tells whether it is a stored procedure.
        return addDescribed(
            std::make_unique<DBServerTableSource>(list_, opened.path, TableKind::Recurring, *opened.session),
            opened);
      default: return QMSetError(error::unknownDatabaseType, 0, opened.path);
    }
  }

 private:
  static DBFileSourceSettings settingsOf(const DBLogOnInfo& file) {
    return {file.path, file.fileDriver, locationPairOf(file)};
  }

  void append(std::unique_ptr<DBTableSource> table) {
    added_.tables.push_back(table.get());
    list_.Add(std::move(table));
  }

  ErrorCode addDescribed(std::unique_ptr<DBTableSource> table, const DBLogOnInfo& opened) {
    if (auto e = table->LoadFromOpenFile(opened.handle)) return e;
    append(std::move(table));
    return 0;
  }

  ErrorCode addFile(std::unique_ptr<DBTableSource> table, const DBLogOnInfo& file) {
    const ErrorCode result = addDescribed(std::move(table), file);
    if (result) QMShowErrorCode(result, file.path);
    return result;
  }

  // ---- A dictionary file describes its tables, so none of them is opened.

  ErrorCode addDictionary(const DBLogOnInfo& dictionary) {
    std::vector<DictionaryFile> files;
    if (auto e = dictionary.dictionaryDriver->FetchDictionaryInfo(dictionary.handle, files)) return e;
    if (files.empty()) return QMSetError(error::unknownDatabaseType, 0, dictionary.path);
    for (const DictionaryFile& file : files) {
      DBFileSourceSettings settings = {DBPathOfDictionaryFile(dictionary.path, file), nullptr,
                                       locationPairOf(dictionary)};
      if (auto e = DBRegistry().GetDriver(file.driverName.empty() ? files[0].driverName : file.driverName,
                                          settings.driver))
        return QMSetError(error::dictionaryIntegrityError, e);
      auto table =
          std::make_unique<DBDictionaryTableSource>(list_, settings, file.table.name, dictionary.path);
      if (auto e = table->SetFromDriverInfo(file.table, file.indexes)) return e;
      append(std::move(table));
    }
    return 0;
  }

  // ---- A directory

  ErrorCode addDirectory(const DBLogOnInfo& directory) {
    bool found = false;
    if (auto e = DBDirFirstEntry(directory, found)) return e;
    if (!found) return QMSetError(error::unknownDatabaseType, 0, directory.path);
    while (found) {
      if (auto e = addEntry(directory)) return e;
      if (auto e = DBDirNextEntry(directory, found)) return e;
    }
    const bool hasTwoTables = std::ranges::count(entries_, nullptr) + 1 < std::ssize(entries_);
    return hasTwoTables ? addLinks(directory) : ErrorCode{};
  }

  ErrorCode addEntry(const DBLogOnInfo& directory) {
    DBLogOnInfo entry;
    if (auto e = DBFetchDirEntryInfo(directory, entry)) return e;
    entries_.push_back(nullptr);
    if (entry.kind == DBOpenedKind::Dictionary) return addDictionary(entry);
    auto table = std::make_unique<DBDirectoryTableSource>(
        list_, settingsOf(entry), entry.location.databaseFile->path, entry.location.connectText);
    if (!addFile(std::move(table), entry)) entries_.back() = added_.tables.back();
    return 0;
  }

  ErrorCode addLinks(const DBLogOnInfo& directory) {
    PhysDirDriver& driver = *directory.directoryDriver;
    DefaultLookupType lookup;
    if (auto e = driver.DefaultFileLinkLookupType(lookup)) return e;
    if (lookup.type > uint16_t(DBLookupType::Series)) return QMSetError(error::notSupported);

    std::map<const DBTableSource*, TableDescription> descriptions;
    const auto describe = [&](const DBTableSource& table) {
      return DirectoryTable{table.GetFullPath(), &(descriptions[&table] = table.BuildDataFileInfo())};
    };
    std::vector<DirectoryTable> tables;
    for (const DBTableSource* table : entries_)
      if (table) tables.push_back(describe(*table));

    bool found = false;
    if (auto e = DBDirFirstEntry(directory, found)) return e;
    for (size_t entry = 0; found && entry < entries_.size(); ++entry) {
      if (const DBTableSource* table = entries_[entry]) {
        const TableIndexes indexes = table->BuildIndexInfo();
        std::vector<DirectoryLink> links;
        if (auto e = driver.FetchDirectoryEntryFileLinks(directory.handle, tables, describe(*table), &indexes,
                                                         links))
          return e;
        for (const DirectoryLink& link : links) addLink(link, DBLookupType(lookup.type));
      }
      if (auto e = DBDirNextEntry(directory, found)) return e;
    }
    return 0;
  }

  // Another directory may have given the list a table of the same name, so the new ones come first.
  DBTableSource* findLinkedTable(const std::string& file) const {
    for (DBTableSource* table : entries_)
      if (table && table->GetFullPath() == file) return table;
    return list_.FindTable(file, DBTableSourceList::By::FileName);
  }

  // A link to what is not there is dropped. The entries at both ends of a link may name it, so it is added
  // once.
  void addLink(const DirectoryLink& given, DBLookupType lookupType) {
    DBFileLinkRecord link = {.fromTable = findLinkedTable(given.fromFile),
                             .toTable = findLinkedTable(given.toFile),
                             .toIndex = given.toIndex,
                             .lookupType = lookupType,
                             .partialMatch = given.partialMatch};
    if (!link.fromTable || !link.toTable || given.fromFields.empty() ||
        given.toIndex >= link.toTable->GetIndexCount())
      return;
    for (const std::string& name : given.fromFields) {
      const std::optional<uint16_t> position = link.fromTable->FindFieldPosition(name);
      if (!position) return;
      link.fromFieldNumbers.push_back(*position);
    }
    if (!std::ranges::count(added_.links, link)) added_.links.push_back(std::move(link));
  }

  DBTableSourceList& list_;
  DBAddedSources& added_;
  std::vector<DBTableSource*> entries_;  // The table of each entry of a directory; null where there is none.
};

}  // namespace

ErrorCode DBTableSourceList::DBPromptAndOpenDataFile(const DBDataFileRequest& request,
                                                     DBAddedSources& added) {
  std::string path = request.path.value_or("");
  DBLogOnInfo opened;
  if (!request.path)
    if (auto e = askForDataFile(path, opened)) return e;

  const CWaitCursor waiting;
  if (request.path && request.session != kNoSession) {
    const std::shared_ptr<DBSession> session = DBRegistry().LookupSession(request.session);
    if (!session) return QMSetError(error::serverNotOpened);
    if (auto e = DBOpenServerByName(session, {path}, opened)) return e;
  } else if (opened.kind == DBOpenedKind::Nothing) {
    SetReportDirectory(path);
    if (auto e = offerToEachFamily(path, opened)) return e;
  }
  const ErrorCode result = SourceAdder(*this, added).add(opened);
  if (result == error::unknownDatabaseType && request.showNotRecognized) QMShowErrorCode(result, opened.path);
  return result;
}

}  // namespace vr
