/*
 * Turns field names into handles of the database's field chain, and handles back into names,
 * descriptors and descriptions. A name is sought among the connection's tables first;
 * takeFoundField then gives the column a node, or falls back to the fields of documents. In the
 * other direction a handle is tried with ObjectOf first and with Resolve after that, because a
 * document's field has no table record to describe. The removal of a table depends on its order of
 * steps: nodes, listener, table, and last the values for its procedure.
 */
#include "database/access/read/field_services.h"

#include <algorithm>

#include "database/access/registry/driver_names.h"
#include "database/access/remembered_parameters.h"
#include "database/dictionary/document.h"
#include "database/documents/document_fields.h"
#include "database/documents/field_ref.h"
#include "database/sources/table_source.h"
#include "framework/app/message.h"

namespace vr {
namespace {

std::optional<DBTableColumn> findNamedField(const DBOpenedDatabase& database, std::string_view tableName,
                                            std::string_view fieldName) {
  DBTableRecord* table = DBFindTableRecord(database.Connection(), tableName);
  if (!table) return {};
  const std::optional<uint16_t> number = DBFindField(*table, fieldName);
  if (!number) return {};
  return DBTableColumn{table, *number};
}

// The names of table and field may hold the separator themselves, so each place of it is tried.
std::optional<DBTableColumn> findBySeparator(const DBOpenedDatabase& database, std::string_view name,
                                             char separator) {
  // With '.' the name "a.b.c" is tried as table "a" with field "b.c", then as table "a.b" with
  // field "c". The first pair that exists wins, so the shorter table name has precedence. A name
  // without the separator skips the loop and finds nothing.
  for (size_t at = name.find(separator); at != name.npos; at = name.find(separator, at + 1))
    if (const auto field = findNamedField(database, name.substr(0, at), name.substr(at + 1))) return field;
  return {};
}

// When no column of a table has the name, a field of the dictionary or query may have it.
ErrorCode takeFoundField(DBOpenedDatabase& database, std::optional<DBTableColumn> field,
                         std::string_view name, DBFieldHandle& handle) {
  handle = field ? database.fields.Add(*field) : kNoFieldHandle;
  // Documents are asked only when no column was found, so a column hides a document's field of the
  // same name.
  if (!field) handle = DBAddDocumentField(database, name);
  if (handle != kNoFieldHandle) return 0;
  if (DBShowsErrors()) QMShowErrorCode(error::dictionaryFieldNotFound, name);
  // The inner call runs first, as an argument, and takes the name that was not found; the caller
  // gets the outer answer, notSupported. This happens whether or not a message was shown.
  return QMSetError(error::notSupported, QMSetError(error::dictionaryFieldNotFound, 0, std::string(name)));
}

}  // namespace

ErrorCode DBDefFindField(DBOpenedDatabase& database, std::string_view table, std::string_view field,
                         DBFieldHandle& handle) {
  // The table lookup gets the two parts as they are, so a separator inside a name does no harm
  // here. They are joined with a dot for the search in documents and for the message.
  return takeFoundField(database, findNamedField(database, table, field),
                        std::string(table) + "." + std::string(field), handle);
}

std::optional<DBTableColumn> DBDefLookUpField(const DBOpenedDatabase& database, std::string_view name) {
  // Every dot is tried before any colon: "a:b.c" is first table "a:b" with field "c", and only if
  // that fails table "a" with field "b.c".
  const std::optional<DBTableColumn> field = findBySeparator(database, name, '.');
  return field ? field : findBySeparator(database, name, ':');
}

ErrorCode DBDefFindQualifiedField(DBOpenedDatabase& database, std::string_view name, DBFieldHandle& handle) {
  return takeFoundField(database, DBDefLookUpField(database, name), name, handle);
}

ErrorCode DBDefGetObjectKindAndDescriptor(const DBOpenedDatabase& database, DBFieldHandle handle,
                                          DBObjectKey& key) {
  if (const DBQueryObjectRef* reference = database.fields.ObjectOf(handle)) {
    key = {DBObjectKind::DocumentField, DBMakeDocumentFieldDescriptor(reference->Describe())};
    return 0;
  }
  // The kind is set before the name is known. If the handle stands for nothing, the descriptor
  // keeps its old content, so the key counts only when the answer is 0.
  key.kind = DBObjectKind::FieldByName;
  return DBDefGetFieldName(database, handle, key.descriptor);
}

ErrorCode DBDefResolveObject(DBOpenedDatabase& database, const DBObjectKey& key, DBFieldHandle& handle) {
  // Cleared first, so that a key of an unknown kind leaves no old handle behind.
  handle = kNoFieldHandle;
  switch (key.kind) {
    case DBObjectKind::FieldByName: return DBDefFindQualifiedField(database, key.descriptor, handle);
    case DBObjectKind::DocumentField: return DBDefResolveDocumentField(database, key.descriptor, handle);
  }
  // The kind may come from a stored number that is neither enumerator, and then the switch falls
  // through to here.
  return QMSetError(error::notSupported);
}

DBColumnInfo DBDescribeColumn(DBTableColumn field) {
  const DBFieldRecord& record = field.record();
  DBColumnInfo info = {.tableAlias = field.table->name,
                       .name = record.name,
                       .type = record.type,
                       .length = record.length,
                       .description = record.description,
                       .early = field.table->kind == TableKind::Flat};
  if (DBDriverFamilyOf(field.table->driverName) != DBDriverFamily::Olap) return info;
  // A cube's driver writes the generation's number into the first trailing word; a dimension has 0 there.
  const bool isGeneration = record.values.empty() && record.trailingWords[0] != 0;
  // Without values, a first trailing word of 3 gives CubeGeneration; a 0 there, or a field that
  // has values, gives Cube.
  info.olap = isGeneration ? DBColumnInfo::CubeGeneration : DBColumnInfo::Cube;
  info.olapProperty = record.leadingWords[0] != 0;
  return info;
}

ErrorCode DBDefDescribeField(const DBOpenedDatabase& database, DBFieldHandle handle, DBColumnInfo& info) {
  if (const DBQueryObjectRef* reference = database.fields.ObjectOf(handle)) {
    info = DBDescribeDocumentField(*reference);
    return 0;
  }
  const auto field = database.fields.Resolve(handle);
  // Resolve also answers nothing when the table has lost the field since the handle was given out.
  // The caller's info is untouched then.
  if (!field) return QMSetError(error::notSupported);
  info = DBDescribeColumn(*field);
  return 0;
}

ErrorCode DBDefGetFieldName(const DBOpenedDatabase& database, DBFieldHandle handle, std::string& name) {
  if (const DBQueryObjectRef* reference = database.fields.ObjectOf(handle)) {
    name = reference->Describe().fullName;
    return 0;
  }
  const auto field = database.fields.Resolve(handle);
  if (!field) return QMSetError(error::notSupported);
  name = DBQualifiedFieldName(*field->table, field->number);
  return 0;
}

bool DBDefAnyServerFieldUsed(const DBOpenedDatabase& database) {
  for (const DBQueryObjectRef* reference : database.fields.UsedObjects()) {
    // A reference may have no target, and a target may have no source table; both are passed over
    // here.
    const DBTableSource* table = reference->GetTarget() ? reference->GetTarget()->GetSourceTable() : nullptr;
    if (table && table->IsServerSource()) return true;
  }
  // UsedFields goes by uses, so a field that is merely held does not make the answer true.
  return std::ranges::any_of(database.fields.UsedFields(),
                             [](DBTableColumn field) { return field.table->isServerTable; });
}

void DBReportTableFieldsGone(DBOpenedDatabase& database, const DBTableRecord& table) {
  if (!database.listener) return;
  // The listener may release any handle, so each is resolved only when its turn comes.
  for (const DBFieldHandle handle : database.fields.Handles()) {
    // Handles() returned a list of its own, so the listener may remove nodes during the loop. A
    // handle that lost its node resolves to nothing and is skipped.
    const auto field = database.fields.Resolve(handle);
    if (!field || field->table != &table) continue;
    // The description is made while the table's record still exists; the null pointer in place of
    // a new one tells the listener that the column is gone.
    const DBColumnInfo before = DBDescribeColumn(*field);
    database.listener->OnColumnChanged(handle, &before, nullptr);
  }
}

ErrorCode DBDefRemoveTableWithFields(DBOpenedDatabase& database, DBTableRecord& table) {
  // Tested before any node is added, so a refusal changes nothing.
  if (database.read) return QMSetError(error::databaseAlreadyRead);
  // The report may have idle fields of any column, and hears only of those with a handle.
  for (size_t field = 0; field < table.fields.size(); ++field) database.fields.Add({&table, uint16_t(field)});
  DBReportTableFieldsGone(database, table);

  DBConnectionRecord& connection = database.Connection();
  // A copy, because the record may not be used once DBDefRemoveTable has succeeded. The table's
  // name is passed as a copy for the same reason.
  const std::string procedure = table.physicalName;
  if (auto e = DBDefRemoveTable(database, std::string(table.name))) return e;
  // Asked after the removal, so the table itself is no longer counted. Two tables on one procedure
  // share its values, which stay until the second table goes.
  const bool isStillCalled = std::ranges::any_of(
      connection.Tables(), [&](const auto& other) { return other->physicalName == procedure; });
  return isStillCalled ? ErrorCode{} : RemoveStoredProcParamSet(connection, procedure);
}

std::vector<std::string> DBDefLinkingTables(const DBOpenedDatabase& database) {
  const DBConnectionRecord& connection = database.Connection();
  std::vector<std::string> names;
  for (const auto& table : connection.Tables()) {
    // Both ends count: with the links A to B and B to C, only B has two and is named. A link from
    // a table to itself counts once.
    const auto links = std::ranges::count_if(connection.links, [&](const DBLinkRecord& link) {
      return link.from == table.get() || link.to == table.get();
    });
    if (links > 1) names.push_back(table->name);
  }
  return names;
}

bool DBDefLacksTable(const DBOpenedDatabase& database, const std::vector<std::string>& names) {
  // An empty list answers false.
  return std::ranges::any_of(
      names, [&](const std::string& name) { return !DBFindTableRecord(database.Connection(), name); });
}

}  // namespace vr
