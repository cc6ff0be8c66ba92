/*
 * Ties names, stored descriptors and field handles to the live fields of the document behind an
 * open database. Look-ups go from the document's own qualified names to looser forms, and a
 * remembered description can stand in for a field that the document does not offer. Such a handle
 * has no target until DBCollectDocumentFields finds the field again, which it must do before a
 * read gets its list. Fields are looked at while their table is open, and the pointers are used
 * after it closes. The document's links are turned into working links here too.
 */
#include "database/documents/document_fields.h"

#include <algorithm>
#include <unordered_set>

#include "database/access/read/read_plan.h"
#include "database/access/stored_text.h"
#include "database/dictionary/document.h"
#include "database/documents/field_ref.h"
#include "database/drivers/info_lib_driver.h"
#include "database/sources/table_source.h"
#include "framework/base/text.h"
#include "platform/ole/byte_reader.h"

namespace vr {
namespace {

// A descriptor begins with the table id and the field id, four bytes each, so the name starts at
// byte 8 and the whole takes 8 + 128 = 136 bytes.
constexpr size_t kDescriptorNameAt = 8, kDescriptorNameBytes = 128;
constexpr char kNoDescriptorName[] = "0";

// Lines count from 1.
std::optional<std::string_view> nthLine(std::string_view text, size_t number) {
  // For number 3 two lines are cut off the front. A text with fewer lines gives no value, which
  // differs from a line that is there but empty.
  for (; number > 1; --number) {
    const size_t end = text.find('\n');
    if (end == text.npos) return {};
    text.remove_prefix(end + 1);
  }
  return text.substr(0, text.find('\n'));
}

// Adds the other fields of each table that already has a field in the list. Fields listed before
// are added again, so the caller has to remove duplicates.
void appendFieldsOfTheirTables(std::vector<DictField*>& fields) {
  std::unordered_set<DictTable*> met;
  for (const DictField* field : std::vector(fields)) {  // a copy, for the loop appends to the list
    DictTable* table = field->GetTable();
    // The table is noted as met before it is opened, so one that does not open is tried only once.
    if (!table || !met.insert(table).second || !table->Open()) continue;
    for (size_t i = 0; i < table->GetFieldCount(); ++i) fields.push_back(&table->GetField(i));
    table->Close();
  }
}

// The link must be open.
ErrorCode fillWorkingLink(const DictLink& link, DBTableLink& working) {
  DictTable* to = link.GetToTable();
  if (!link.GetFromTable() || !to || !to->Open()) return QMSetError(error::dictionaryIntegrityError);
  working.fromTable = link.GetFromTable();
  working.toTable = to;
  working.fromFields.assign(link.GetFromFieldArray().begin(), link.GetFromFieldArray().end());
  // The outer loop runs over the key, so the target fields come in key order, whatever their order
  // in the table. The table has to be open for this search.
  for (const DBTableField* key : link.GetToKeyFields())
    for (size_t i = 0; i < to->GetFieldCount(); ++i)
      if (to->GetField(i).GetPhysicalField() == key) {
        working.toFields.push_back(&to->GetField(i));
        break;
      }
  to->Close();
  working.joinType = link.GetJoinType();
  working.lookupType = link.GetLookupType();
  working.partialMatch = link.GetPartialMatch();
  // The working form can name one index only.
  if (const auto indexes = link.GetToIndexArray(); indexes.size() == 1)
    working.indexNumber = indexes[0]->GetOwner().FindIndex(*indexes[0]);
  return 0;
}

}  // namespace

// ---- Finding

DictField* DBFindShownField(DictDocument& document, const std::function<bool(const DictField&)>& holds) {
  // Tables are searched in document order and the first hit wins; one that does not open is passed
  // over. The test runs while the table is open, and the table is closed before the answer is
  // given, found or not.
  for (size_t t = 0; t < document.GetTableCount(); ++t) {
    DictTable& table = document.GetTable(t);
    if (!table.Open()) continue;
    DictField* found = nullptr;
    for (size_t f = 0; f < table.GetFieldCount() && !found; ++f)
      if (holds(table.GetField(f))) found = &table.GetField(f);
    table.Close();
    if (found) return found;
  }
  return nullptr;
}

DictField* DBFindDocumentField(const DBOpenedDatabase& database, std::string_view name) {
  if (!database.HasDocument()) return nullptr;
  DictDocument& document = *database.document;
  if (DictField* field = document.FindFieldByQualifiedName(name)) return field;
  // Only the first colon is replaced: "Orders:Total" is tried as "Orders.Total".
  if (const size_t colon = name.find(':'); colon != name.npos)
    if (DictField* field = document.FindFieldByQualifiedName(std::string(name).replace(colon, 1, ".")))
      return field;
  // For a query the result's columns decide here, and physical names are not tried.
  if (document.AsQuery()) return DBFindDocumentFieldByName(database, name);
  return DBFindShownField(document, [&](const DictField& field) {
    return field.GetPhysicalField() && field.GetPhysicalField()->GetQualifiedName() == name;
  });
}

DictField* DBFindDocumentFieldByName(const DBOpenedDatabase& database, std::string_view dottedName) {
  DictQueryDocument* query = database.HasDocument() ? database.document->AsQuery() : nullptr;
  const SavedDataDescription* result = query ? query->GetColumnDescriptions() : nullptr;
  const size_t dot = dottedName.find('.');
  if (!result || dot == dottedName.npos) return nullptr;
  // Column 0 belongs to the info library. The headings, which name the result's fields, begin with column 1.
  const std::string headings = query->GetColumnHeadings();
  for (size_t column = 1; column < result->fields.size(); ++column) {
    if (result->fields[column].name != dottedName.substr(dot + 1)) continue;
    const auto heading = nthLine(headings, column);
    return heading && !heading->empty() ? query->FindFieldByQualifiedName(*heading) : nullptr;
  }
  return nullptr;
}

// A live target is matched by what it shows as well as by name. Without one, only the remembered
// full name is left to go by.
DictField* DBFindReplacementField(DictDocument& document, const DBQueryObjectRef& reference) {
  if (const DictField* field = reference.GetTarget()) return document.FindMatchingField(*field);
  return document.FindFieldByQualifiedName(reference.Describe().fullName);
}

const DBInfoFieldRef* DBLookUpInfoFieldRef(const DBOpenedDatabase& database, std::string_view fullName) {
  const auto found = std::ranges::find(database.infoFieldRefs, fullName, &DBInfoFieldRef::fullName);
  return found == database.infoFieldRefs.end() ? nullptr : &*found;
}

// A live field goes before a remembered description of the same name.
DBFieldHandle DBAddDocumentField(DBOpenedDatabase& database, std::string_view name) {
  if (DictField* field = DBFindDocumentField(database, name)) return database.fields.Add(*field);
  const DBInfoFieldRef* remembered = DBLookUpInfoFieldRef(database, name);
  return remembered ? database.fields.Add(*remembered) : kNoFieldHandle;
}

// Tries the ids in the document, then the ids among the remembered fields, and last the name, so a
// field whose ids have changed can still be found.
ErrorCode DBDefResolveDocumentField(DBOpenedDatabase& database, std::string_view descriptor,
                                    DBFieldHandle& handle) {
  handle = kNoFieldHandle;
  ByteReader reader(descriptor);
  const auto tableId = reader.number<uint32_t>(), fieldId = reader.number<uint32_t>();
  // This must come before the name is cut out, since substr throws when it starts past the end.
  if (!reader.ok()) return QMSetError(error::notSupported);
  const std::string_view nameBytes = descriptor.substr(kDescriptorNameAt, kDescriptorNameBytes);
  const std::string name = fromStoredText(nameBytes.substr(0, nameBytes.find('\0')));

  const auto remembered = std::ranges::find_if(database.infoFieldRefs, [&](const DBInfoFieldRef& field) {
    return field.tableId == tableId && field.fieldId == fieldId;
  });
  if (DictField* field = database.document ? database.document->FindFieldById(fieldId, tableId) : nullptr)
    handle = database.fields.Add(*field);
  else if (remembered != database.infoFieldRefs.end())
    handle = database.fields.Add(*remembered);
  else
    handle = DBAddDocumentField(database, name);
  if (handle != kNoFieldHandle) return 0;
  return QMSetError(error::notSupported, QMSetError(error::dictionaryFieldNotFound, 0, name));
}

// A name that was cut might be that of another field, so one that is too long is left out.
std::string DBMakeDocumentFieldDescriptor(const DBInfoFieldRef& field) {
  std::string name = toStoredText(field.fullName);
  // At 128 bytes no room would be left for a closing zero, so 127 is the longest name that is
  // kept.
  if (name.empty() || name.size() >= kDescriptorNameBytes) name = kNoDescriptorName;
  // Fills up with zero bytes; the reader ends the name at the first of them.
  name.resize(kDescriptorNameBytes);
  std::string descriptor;
  appendNumber(descriptor, field.tableId);
  appendNumber(descriptor, field.fieldId);
  return descriptor + name;
}

// ---- What a handle stands for

DictField* DBDocumentFieldOf(const DBOpenedDatabase& database, DBFieldHandle handle) {
  const DBQueryObjectRef* reference = database.fields.ObjectOf(handle);
  return reference ? reference->GetTarget() : nullptr;
}

// Null when the handle has no live field, and also when the field shows no physical column.
DBTableField* DBPhysicalFieldOf(const DBOpenedDatabase& database, DBFieldHandle handle) {
  const DictField* field = DBDocumentFieldOf(database, handle);
  return field ? field->GetPhysicalField() : nullptr;
}

DBColumnInfo DBDescribeDocumentField(const DictField& field) {
  DBColumnInfo info = {.tableAlias = field.GetTable() ? field.GetTable()->GetName() : std::string(),
                       .name = field.GetName(),
                       .type = field.GetValueType(),
                       .length = field.GetLength(),
                       .description = field.GetDescription(),
                       .early = !field.IsWhileReadingRecords(),
                       .notSelectable = field.IsFormulaField()};
  if (const DBTableField* physical = field.GetPhysicalField()) {
    info.serverTable = physical->GetOwner().GetTableName();
    info.serverName = physical->GetName();
  }
  return info;
}

// Without a live field the remembered full name is split at its first point: "Orders.Total" gives
// alias "Orders" and name "Total". A name without a point leaves the alias empty.
DBColumnInfo DBDescribeDocumentField(const DBQueryObjectRef& reference) {
  if (const DictField* field = reference.GetTarget()) return DBDescribeDocumentField(*field);
  const DBInfoFieldRef remembered = reference.Describe();
  const size_t dot = remembered.fullName.find('.');
  return {.tableAlias = dot == std::string::npos ? std::string() : remembered.fullName.substr(0, dot),
          .name = remembered.fullName.substr(dot + 1),  // npos + 1 is 0
          .type = remembered.type,
          .length = remembered.length,
          .description = remembered.description};
}

std::vector<ValueBytes> DBDefGetQueryFieldValues(const DBOpenedDatabase& database, DBFieldHandle handle) {
  const DictField* field = DBDocumentFieldOf(database, handle);
  return field ? field->GetBrowseValues() : std::vector<ValueBytes>();
}

// Gathers the fields behind used handles first, then those that the server request names, then the
// rest of their tables if all are read. After an error the list is incomplete and may end with a
// null, so it must not be used.
ErrorCode DBCollectDocumentFields(const DBOpenedDatabase& database, std::vector<DictField*>& fields) {
  fields.clear();
  // A query that runs again makes its result fields anew.
  for (DBQueryObjectRef* reference : database.fields.UsedObjects()) {
    if (!reference->GetTarget())
      if (DictField* again = DBFindReplacementField(*database.document, *reference))
        reference->Recover(*again);
    if (!reference->GetTarget())
      return QMSetError(error::dictionaryFieldNotFound, 0, reference->Describe().fullName);
    fields.push_back(reference->GetTarget());
  }
  for (const SQLQueryField& wanted : database.serverRequest.wantedFields) {
    // A computed field has no counterpart to look for in the document, and looking for it would
    // end the collection with an error.
    if (DBIsComputedField(wanted)) continue;
    const std::string name = wanted.table + "." + wanted.field;
    if (!fields.emplace_back(DBFindDocumentField(database, name)))
      return QMSetError(error::dictionaryFieldNotFound, 0, name);
  }
  if (database.readsAllFields) appendFieldsOfTheirTables(fields);

  std::unordered_set<const DictField*> met;
  // The first occurrence stays, so the order holds: A, B, A, C becomes A, B, C.
  std::erase_if(fields, [&](const DictField* field) { return !met.insert(field).second; });
  return 0;
}

// ---- Links

ErrorCode DBDefBuildQueryLinks(DBOpenedDatabase& database, std::vector<std::unique_ptr<DBTableLink>>& links) {
  // Without a document there are no links, and that counts as success. After an error, links built
  // before it remain in the list.
  for (size_t i = 0; database.HasDocument() && i < database.document->GetLinkCount(); ++i) {
    DictLink& link = database.document->GetLink(i);
    if (!link.Open()) return QMSetError(error::dictionaryIntegrityError);
    auto working = std::make_unique<DBTableLink>(*database.document);
    const ErrorCode result = fillWorkingLink(link, *working);
    // Closed before the result is looked at, so that a failure does not leave the link open.
    link.Close();
    if (result) return result;
    links.push_back(std::move(working));
  }
  return 0;
}

// Removes the links from the document itself, not just from a working list; a catalog's view then
// marks its catalog as modified.
void DBDefClearQueryLinks(DBOpenedDatabase& database) {
  if (database.HasDocument()) database.document->RemoveAllLinks();
}

}  // namespace vr
