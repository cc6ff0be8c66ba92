#include "database/access/tables/index_files.h"

#include <algorithm>
#include <set>

#include "database/access/database_dialogs.h"
#include "database/access/file_location.h"
#include "database/access/opened_tables.h"
#include "database/access/table_driver.h"
#include "database/dictionary/document.h"
#include "database/documents/field_ref.h"
#include "database/sources/table_source.h"
#include "framework/app/message.h"
#include "framework/base/path.h"
#include "framework/options/options_store.h"
#include "platform/window/message_box.h"
#include "text_ids.h"

namespace vr {
namespace {

ErrorCode askForIndexFile(CWnd* owner, uint32_t title, const std::string& userPattern, std::string& path) {
  const std::vector<DBFileFilter> filters = {{resourceText(textId::userDefaultFiles), userPattern},
                                             {resourceText(textId::dbaseIndexes), "*.ndx;*.mdx"},
                                             {resourceText(textId::clipperIndexes), "*.ntx"},
                                             {resourceText(textId::allFiles), "*.*"}};
  return GetDatabaseDialogs().ChooseIndexFile(owner, resourceText(title), filters, path);
}

ErrorCode askForIndexBeside(CWnd* owner, const std::string& dataPath, std::string& indexPath) {
  for (;;) {
    indexPath = folderOf(dataPath) + QMSplitPath(dataPath).name + ".";
    if (auto e =
            askForIndexFile(owner, textId::attachNewIndex, GetDatabaseOptions().IndexSelector, indexPath))
      return e;
    SetReportDirectory(indexPath);
    if (sameStoredPath(folderOf(indexPath), folderOf(dataPath))) return 0;
    QMShowErrorCode(error::indexInOtherDirectory, dataPath);
  }
}

// Gives the key fields their places in the table, whose fields the file may have in another order by now.
bool renumberKeys(DBIndexRecord& index, const TableDescription& file, const DBTableRecord& table) {
  for (uint16_t& key : index.keyFields) {
    const std::optional<uint16_t> field = DBFindField(table, file.fields.at(key).name);
    if (!field) return false;
    key = *field;
  }
  return true;
}

// Puts the indexes that the table does not have yet behind its own.
ErrorCode mergeIndexFile(DBTableRecord& table, const std::string& dataPath, const std::string& indexPath,
                         bool& recognized) {
  recognized = false;
  std::shared_ptr<PhysDbDriver> driver;
  if (auto e = DBGetTableFileDriver(table, driver)) return e;
  OpenedDataFile file;
  if (auto e = driver->OpenDataAndIndexFileIfRecognized(dataPath, indexPath, file)) return e;
  if (!file.recognized) return 0;
  DBLogOnInfo opened;
  static_cast<DBOpenedItem&>(opened) = {
      .kind = DBOpenedKind::DataFile, .path = dataPath, .fileDriver = driver, .handle = file.handle};
  DBOpenedTableInfo info;
  if (auto e = DBFetchDataFileInfo(opened, info)) return e;

  for (DBIndexRecord index : info.indexes.indexes)
    if (renumberKeys(index, info.table, table) && !std::ranges::count(table.indexes, index))
      table.indexes.insert(table.indexes.end() - table.generatedIndexCount, std::move(index));
  recognized = true;
  return 0;
}

DBTableSource* findDocumentTable(const DBOpenedDatabase& database, std::string_view name) {
  if (!database.document) return nullptr;
  for (DBTableSource* source : database.document->CollectTables())
    if (source->GetTableName() == name) return source;
  return nullptr;
}

std::optional<DBIndexPosition> findIndexPosition(std::span<const DBIndexRecord> indexes, uint16_t field,
                                                 FieldType type, DBWithoutIndexes without) {
  if (indexes.empty() && without == DBWithoutIndexes::PlainFieldsAreKeys &&
      type != FieldType::PersistentMemo && type != FieldType::Blob)
    return DBIndexPosition();
  std::optional<DBIndexPosition> position;
  for (size_t number = 0; number < indexes.size(); ++number) {
    const std::vector<uint16_t>& keys = indexes[number].keyFields;
    const auto key = std::ranges::find(keys, field);
    if (key == keys.end()) continue;
    position = {uint16_t(number), uint16_t(key - keys.begin())};
    if (position->key == 0) break;
  }
  return position;
}

}  // namespace

ErrorCode DBFindTableHandle(const DBOpenedDatabase& database, std::string_view name, DBTableRecord*& table) {
  table = DBFindTableRecord(database.Connection(), name);
  return table ? ErrorCode{} : QMSetError(error::databaseFileNotFound);
}

ErrorCode DBAttachIndex(CWnd* owner, DBOpenedDatabase& database, DBTableRecord& table, bool& attached) {
  attached = false;
  if (table.isServerTable) return QMSetError(error::notSupported);
  if (database.read) return QMSetError(error::databaseAlreadyRead);
  const DBOptionsScope scope(database.options);
  const std::string dataPath = DBResolveTablePath(table, database.Connection().reportFolder);
  std::string indexPath;
  if (auto e = askForIndexBeside(owner, dataPath, indexPath)) return e;
  const size_t ownBefore = table.OwnIndexes().size();
  if (auto e = mergeIndexFile(table, dataPath, indexPath, attached)) return e;

  // The generated indexes have moved behind the new ones.
  auto follow = [&](uint16_t& number) {
    if (number >= ownBefore) number += uint16_t(table.OwnIndexes().size() - ownBefore);
  };
  for (DBLinkRecord& link : database.Connection().links) {
    if (link.to != &table) continue;
    if (link.hasIndex) follow(link.index);
    std::ranges::for_each(link.indexes, follow);
  }
  return 0;
}

ErrorCode DBAttachIndexWithMessage(CWnd* owner, DBOpenedDatabase& database, std::string_view name) {
  if (database.HasDocument()) return DBChooseIndexFile(owner, database, name);
  DBTableRecord* table = nullptr;
  if (auto e = DBFindTableHandle(database, name, table)) return e;
  bool attached = false;
  if (auto e = DBAttachIndex(owner, database, *table, attached)) return e;
  if (!attached) return QMSetError(error::userCancelled);
  QMMessageBoxFmt(owner, textId::attachDatabaseIndex, textId::indexAttached, MB_OK | MB_ICONEXCLAMATION);
  return 0;
}

void DBAddAttachedIndexes(const DBTableRecord& stored, const std::string& dataPath, DBTableRecord& current) {
  std::set<std::string> tried;
  for (const DBIndexRecord& index : stored.OwnIndexes()) {
    if (index.defaultFile || !tried.insert(index.fileName).second) continue;
    const std::string path = findStoredFile(fileNameOf(index.fileName), folderOf(dataPath));
    bool recognized = false;
    static_cast<void>(mergeIndexFile(current, dataPath, path, recognized));
  }
}

ErrorCode DBChooseIndexFile(CWnd* owner, DBOpenedDatabase& database, std::string_view name) {
  DBTableSource* source = findDocumentTable(database, name);
  if (!source) return 0;
  std::string path = source->GetLocation().GetFullPath();
  if (auto e = askForIndexFile(owner, textId::chooseNewLocation, "*.*", path))
    return e == error::userCancelled ? ErrorCode{} : e;
  return source->FetchIndexesFromDriver(path);
}

ErrorCode DBTableLacksIndexInfo(const DBOpenedDatabase& database, std::string_view name, bool& lacks) {
  if (database.HasDocument()) {
    lacks = DBDocTableLacksIndexInfo(database, name);
    return 0;
  }
  DBTableRecord* table = nullptr;
  if (auto e = DBFindTableHandle(database, name, table)) return e;
  bool knowsAll = false;
  lacks = DBTableCanFetchIndexInfo(*table, knowsAll) || !knowsAll;
  return 0;
}

bool DBDocTableLacksIndexInfo(const DBOpenedDatabase& database, std::string_view name) {
  DBTableSource* source = findDocumentTable(database, name);
  return source && !source->CanFetchIndexInfo();
}

std::optional<DBIndexPosition> DBDefFindFieldIndexPosition(const DBOpenedDatabase& database,
                                                           DBFieldHandle handle, DBWithoutIndexes without) {
  if (const DBQueryObjectRef* object = database.fields.ObjectOf(handle))
    return object->GetTarget() ? DBFindTablePosition(*object->GetTarget(), without) : std::nullopt;
  const std::optional<DBTableColumn> field = database.fields.Resolve(handle);
  if (!field) return {};
  return findIndexPosition(field->table->indexes, field->number, field->record().type, without);
}

std::optional<DBIndexPosition> DBFindTablePosition(const DictField& field, DBWithoutIndexes without) {
  const DBTableSource* source = field.GetSourceTable();
  const DBTableField* physical = field.GetPhysicalField();
  const std::optional<uint16_t> number = source && physical ? source->FindField(*physical) : std::nullopt;
  if (!number) return {};
  return findIndexPosition(source->BuildIndexInfo().indexes, *number, field.GetValueType(), without);
}

}  // namespace vr
