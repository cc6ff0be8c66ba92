#include "database/access/tables/choose_tables.h"

#include <algorithm>

#include "database/access/database_dialogs.h"
#include "database/access/file_location.h"
#include "database/access/opened_tables.h"
#include "database/access/registry/driver_registry.h"
#include "database/access/registry/opened_list.h"
#include "database/access/remembered_parameters.h"
#include "database/access/tables/table_places.h"
#include "database/definition/stored_document.h"
#include "database/dictionary/catalog.h"
#include "database/sources/table_source.h"
#include "framework/base/path.h"
#include "framework/options/options_store.h"
#include "platform/window/wait_cursor.h"
#include "text_ids.h"

namespace vr {
namespace {

// A report reads either tables of its own or those of a dictionary, and saves no others.
ErrorCode checkTableMayBeAdded(const DBOpenedDatabase& database, std::string_view alias) {
  if (database.read) return QMSetError(error::databaseAlreadyRead);
  if (DBIsBasedOnDocument(database)) return QMSetError(error::notSupported);
  if (!alias.empty() && DBFindTableRecord(database.Connection(), alias))
    return QMSetError(error::aliasExists, 0, std::string(alias));
  return 0;
}

ErrorCode addUnderAlias(DBConnectionRecord& connection, DBTableRecord table, const std::string& alias,
                        DBTableRecord*& made) {
  if (!alias.empty()) table.name = alias;
  return DBMakeTableRecord(connection, std::move(table),
                           alias.empty() ? DBTableNaming::Choose : DBTableNaming::Keep, made);
}

// A value for a name that the procedure lacks was meant for a parameter that would now be null.
ErrorCode requireMeantNames(const DBParamList& params, const DBParamList* given) {
  if (!given) return 0;
  const auto isMissingIn = [](const DBParamList& list) {
    return [&list](const DBParamDesc& param) {
      return !param.extra && !std::ranges::count(list, param.name, &DBParamDesc::name);
    };
  };
  const auto open = std::ranges::find_if(params, isMissingIn(*given));
  if (open == params.end() || std::ranges::none_of(*given, isMissingIn(params))) return 0;
  return QMSetError(ErrorCode(textId::parameterWithoutValue), 0, open->name);
}

// The values of a procedure that is not added count for no other.
ErrorCode addServerTable(DBConnectionRecord& connection, DBTableRecord table,
                         const DBServerTableRequest& request) {
  const std::string procedure = table.physicalName;
  DBTableRecord* made = nullptr;
  ErrorCode result = addUnderAlias(connection, std::move(table), request.alias, made);
  if (!result && !made->parameters) return 0;
  if (!result) result = requireMeantNames(*made->parameters, request.parameterValues);
  if (!result) result = ShareParamValues(connection, *made, request.parameterValues);
  if (!result) return 0;
  const QMErrorInfoPtr failure = QMMakeCurrentError(result);
  if (made) static_cast<void>(connection.Remove(*made));
  RestoreStoredProcParams(connection, procedure);
  return QMSetCurrentError(failure);
}

ErrorCode addOpenedTables(DBOpenedDatabase& database, const DBLogOnInfo& opened, const std::string& alias,
                          const std::string& tableName = {}) {
  DBConnectionRecord& connection = database.Connection();
  connection.changeKind = DBChangeKind::FilledFromDirectory;
  if (opened.kind == DBOpenedKind::DataFile) {
    DBOpenedTableInfo info;
    if (auto e = DBFetchDataFileInfo(opened, info)) return e;
    DBTableRecord* made = nullptr;
    return addUnderAlias(connection, DBTableRecordFrom(opened, info), alias, made);
  }
  const size_t firstNewTable = connection.Tables().size();
  if (auto e = DBAddChosenTables(connection, opened, tableName)) return e;
  return DBAddDirectoryLinks(connection, opened, firstNewTable);
}

ErrorCode addDirectoryEntry(DBOpenedDatabase& database, const DBLogOnInfo& directory,
                            const DBFileTableRequest& request) {
  DirectoryFile file;
  bool found = false;
  if (auto e = DBDirSeekEntry(directory, request.tableName, file, found)) return e;
  if (!found) return QMSetError(error::databaseFileNotFound);
  DBLogOnInfo entry;
  if (auto e = DBFetchDirEntryInfo(directory, entry)) return e;
  const size_t firstNewTable = database.Connection().Tables().size();
  if (auto e = addOpenedTables(database, entry, request.alias)) return e;
  return DBAddDirectoryLinks(database.Connection(), directory, firstNewTable);
}

ErrorCode openQuery(DictDocument& document, const std::string& path) {
  DictQueryDocument* query = document.AsQuery();
  const ErrorCode result = query ? query->Run(/*readRows=*/false) : 0;
  return result ? QMSetError(error::unknownDatabaseType, result, path) : result;
}

// The view that is called like the one in use; else the catalog's own document, which may be null.
DictDocument* documentLike(DictDocument* present, DictCatalog& catalog) {
  DictDocument* own = catalog.GetDocument();
  const auto* view = dynamic_cast<const DictView*>(present);
  if (!own || own->AsQuery() || !view) return own;
  DictView* same = static_cast<DictStoredCatalog&>(catalog).FindViewByName(view->GetName());
  return same ? &same->AsDocument() : own;
}

bool haveSameName(const DictDocument* view, const DictDocument* other) {
  const auto *named = dynamic_cast<const DictView*>(view), *otherNamed = dynamic_cast<const DictView*>(other);
  return named && otherNamed && named->GetName() == otherNamed->GetName();
}

ErrorCode askForDocument(DBDatabaseChoice& choice) {
  std::string path = folderOf(GetDatabaseOptions().defaultDictionary) + choice.defaultName;
  if (auto e = GetDatabaseDialogs().ChooseDictionary(choice.owner, path)) return e;
  choice.path = std::move(path);
  return 0;
}

}  // namespace

ErrorCode DBChooseTableForAlias(DBOpenedDatabase& database, const DBFileTableRequest& request) {
  if (auto e = checkTableMayBeAdded(database, request.alias)) return e;
  const DBOptionsScope scope(database.options);
  DBLogOnInfo opened;
  if (request.path.empty())
    if (auto e = DBOpenChosenDatabase(nullptr, request.options, opened)) return e;
  const CWaitCursor waiting;
  if (!request.path.empty()) {
    const std::string path = findStoredFile(request.path, database.Connection().reportFolder);
    if (auto e = DBOpenDatabasePath(path, request.options, opened)) return e;
  }

  if (opened.kind == DBOpenedKind::DictionaryDocument || opened.kind == DBOpenedKind::QueryFile) {
    const ErrorCode result = DBAttachDocumentFile(database, opened.path, {}, {.asks = request.path.empty()});
    return result == error::fileNotOpened ? QMSetError(error::databaseFileNotFound, result) : result;
  }
  if (opened.kind == DBOpenedKind::Directory && !request.tableName.empty())
    return addDirectoryEntry(database, opened, request);
  return addOpenedTables(database, opened, request.alias, request.tableName);
}

ErrorCode DBChooseTableEx(DBOpenedDatabase& database, const DBServerTableRequest& request) {
  if (auto e = checkTableMayBeAdded(database, request.alias)) return e;
  const std::shared_ptr<DBSession> session = DBRegistry().LookupSession(request.session);
  if (!session || session->threadId != currentThreadId()) return QMSetError(error::serverNotOpened);
  const DBOptionsScope scope(database.options);
  const CWaitCursor waiting;

  DBTablePrivateData privateData = request.privateData;
  DBLogOnInfo opened;
  if (auto e = DBOpenServerByName(session, {request.location, {}, request.kind, &privateData}, opened)) {
    if (e == error::serverNotOpened) DBDropLostSession(session->handle);
    return e;
  }
  DBConnectionRecord& connection = database.Connection();
  connection.changeKind = DBChangeKind::FilledFromDirectory;
  DBOpenedTableInfo info;
  if (auto e = DBOpenServerTable(connection, opened, info, {.callerValues = request.parameterValues}))
    return e;

  DBTableRecord table = DBTableRecordFrom(opened, info);
  table.logOn->password = request.password;
  DBSetTablePrivateData(table, opened.privateData);
  return addServerTable(connection, std::move(table), request);
}

ErrorCode DBFillFromDirectory(DBOpenedDatabase& database, const DBLogOnInfo& opened) {
  if (auto e = checkTableMayBeAdded(database, {})) return e;
  const DBOptionsScope scope(database.options);
  return addOpenedTables(database, opened, {});
}

ErrorCode DBAttachDocumentFile(DBOpenedDatabase& database, const std::string& path, const std::string& entry,
                               DBViewChoice choice) {
  if (database.read) return QMSetError(error::databaseAlreadyRead);
  if (!database.Connection().Tables().empty()) return QMSetError(error::notSupported);
  std::shared_ptr<DictCatalog> catalog;
  if (auto e = DictCatalog::OpenFile(path, entry, catalog)) {
    // The text of that code speaks of reports.
    if (QMMakeCurrentError(e)->HasCode(error::invalidTlvRecord))
      e = QMSetError(error::dictionaryNotOpened, 0, path);
    return QMSetError(error::fileNotOpened, e, path);
  }
  DictDocument* document = documentLike(database.document, *catalog);
  if (!document) return QMSetError(error::notSupported);
  if (choice.asks) {
    document = database.document;
    if (auto e = GetDatabaseDialogs().ChooseView(choice.owner, *catalog, document)) return e;
    if (choice.keepsPresent && haveSameName(document, database.document)) return 0;
  }
  if (auto e = openQuery(*document, path)) return e;
  if (auto e = database.SetDocument(document)) return e;
  database.catalog = std::move(catalog);
  database.location = path;
  database.secondaryLocation = entry;
  return 0;
}

ErrorCode DBRunDatabaseChoice(DBOpenedDatabase& database, DBDatabaseChoice& choice) {
  if (choice.kind == DBChoiceKind::DictionaryName) return askForDocument(choice);
  if (choice.kind == DBChoiceKind::Explorer) {
    if (auto e = GetDatabaseDialogs().ExploreForReport(database)) return e;
    return DBDefCountSessionTables(database) ? ErrorCode{} : QMSetError(error::userCancelled);
  }
  const bool isNamed = !choice.path.empty();
  if (!isNamed)
    if (auto e = askForDocument(choice)) return e;
  const DBViewChoice view{.asks = choice.entry.empty(), .owner = choice.owner};
  if (auto e = DBAttachDocumentFile(database, choice.path, choice.entry, view)) return e;
  if (!choice.entry.empty()) return 0;
  // The next file dialog of the same kind begins in this folder. That for query files begins where exports
  // go.
  if (isNamed && database.document->AsQuery())
    SetExportDirectory(choice.path);
  else
    SetReportDirectory(choice.path);
  return 0;
}

std::optional<std::string> DBFirstTableName(const DBOpenedDatabase& database) {
  if (database.document) {
    const std::vector<DBTableSource*> sources = database.document->CollectTables();
    return sources.empty() ? std::nullopt : std::optional(sources.front()->GetTableName());
  }
  const auto& tables = database.Connection().Tables();
  return tables.empty() ? std::nullopt : std::optional(tables.front()->name);
}

}  // namespace vr
