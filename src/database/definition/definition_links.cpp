// The links of a definition.
#include <algorithm>

#include "database/access/tables/table_places.h"
#include "database/definition/link.h"
#include "database/definition/link_info.h"
#include "database/definition/work.h"
#include "database/dictionary/document.h"
#include "database/documents/document_fields.h"

namespace vr {
namespace {

bool takeLinkFields(DBTableItem& table, std::span<const uint16_t> places, DBFieldItems& fields) {
  for (const uint16_t place : places) fields.push_back(table.GetField(place));
  return std::ranges::count(fields, nullptr) == 0;
}

bool hasKnownTypes(const DBLinkInfo& link) {
  return link.joinType >= SQLJoinType::Equal && link.joinType <= SQLJoinType::NotEqual &&
         link.lookupType <= DBLookupType::Series;
}

void takeLinkSettings(const DBLinkInfo& info, DBTableLink& link) {
  link.joinType = info.joinType;
  link.lookupType = info.lookupType;
  link.partialMatch = info.partialMatch;
  link.indexNumber = info.index;
}

// ---- The links that a document keeps

std::optional<uint16_t> placeOfShownTable(const DictDocument& document, const DBTableItemBase* table) {
  for (uint16_t place = 0; place < document.GetTableCount(); ++place)
    if (&document.GetTable(place) == table) return place;
  return {};
}

bool placeShownFields(DBTableItemBase& table, const DBFieldItems& fields, std::vector<uint16_t>& places) {
  const DBFieldItems all = table.GetFieldList();
  for (const DBFieldItemBase* field : fields) {
    const auto found = std::ranges::find(all, field);
    if (found == all.end()) return false;
    places.push_back(uint16_t(found - all.begin()));
  }
  return true;
}

bool takeShownFields(DictTable& table, std::span<const uint16_t> places, DBFieldItems& fields) {
  const DBFieldItems all = table.GetFieldList();
  for (const uint16_t place : places) fields.push_back(place < all.size() ? all[place] : nullptr);
  return std::ranges::count(fields, nullptr) == 0;
}

ErrorCode describeDocumentLink(DBOpenedDatabase& database, uint16_t place, DBLinkInfo& info) {
  std::vector<std::unique_ptr<DBTableLink>> links;
  if (auto e = DBDefBuildQueryLinks(database, links)) return e;
  const DBTableLink& link = *links[place];
  const auto from = placeOfShownTable(*database.document, link.fromTable);
  const auto to = placeOfShownTable(*database.document, link.toTable);
  if (!from || !to) return QMSetError(error::dictionaryIntegrityError);
  info = {.fromTable = *from,
          .toTable = *to,
          .joinType = link.joinType,
          .lookupType = link.lookupType,
          .partialMatch = link.partialMatch,
          .index = link.indexNumber};
  const bool placed = placeShownFields(*link.fromTable, link.fromFields, info.fromFields) &&
                      placeShownFields(*link.toTable, link.toFields, info.toFields);
  return placed ? 0 : QMSetError(error::dictionaryIntegrityError);
}

// Only the first `among` links are looked at.
void removeDocumentLinks(DictDocument& document, const DictTable& from, const DictTable& to, size_t among) {
  for (size_t position = among; position-- > 0;) {
    const DictLink& link = document.GetLink(position);
    if (link.GetFromTable() == &from && link.GetToTable() == &to) document.RemoveLink(position);
  }
}

ErrorCode addDocumentLink(DictDocument& document, const DBLinkInfo& info) {
  DictTable &from = document.GetTable(info.fromTable), &to = document.GetTable(info.toTable);
  const size_t countBefore = document.GetLinkCount();
  DBTableLink link(document);
  link.fromTable = &from;
  link.toTable = &to;
  link.AcquireTables();
  takeLinkSettings(info, link);
  if (&from == &to || !hasKnownTypes(info) || !takeShownFields(from, info.fromFields, link.fromFields) ||
      !takeShownFields(to, info.toFields, link.toFields) || !link.Apply())
    return QMSetError(error::fieldsNotLinked, 0, to.GetName());
  removeDocumentLinks(document, from, to, countBefore);
  return 0;
}

}  // namespace

uint16_t DBDatabaseDefinition::GetLinkCount() const {
  return uint16_t(UsesDictionary() ? database_->document->GetLinkCount()
                                   : database_->Connection().links.size());
}

ErrorCode DBDatabaseDefinition::GetLinkInfo(uint16_t place, DBLinkInfo& info) const {
  info = {};
  if (place >= GetLinkCount()) return QMSetError(error::notSupported);
  if (UsesDictionary()) return describeDocumentLink(*database_, place, info);
  const DBLinkRecord& link = database_->Connection().links[place];
  info = {.fromTable = uint16_t(*DBDefGetSessionIndex(*database_, *link.from)),
          .toTable = uint16_t(*DBDefGetSessionIndex(*database_, *link.to)),
          .fromFields = link.fromFields,
          .toFields = link.ToFields(),
          .joinType = link.joinType,
          .lookupType = link.lookupType,
          .partialMatch = link.partialMatch};
  if (link.hasIndex) info.index = link.index;
  return 0;
}

ErrorCode DBDatabaseDefinition::AddLink(const DBLinkInfo& info) {
  if (UsesDictionary()) {
    if (std::max(info.fromTable, info.toTable) >= GetTableCount()) return QMSetError(error::notSupported);
    if (auto e = requireNoRead()) return e;
    return addDocumentLink(*database_->document, info);
  }
  DBTableRecord *from = nullptr, *to = nullptr;
  if (auto e = DBDefTableAt(*database_, info.fromTable, from)) return e;
  if (auto e = DBDefTableAt(*database_, info.toTable, to)) return e;
  DBConnectionRecord& connection = database_->Connection();
  DBTableItem &fromItem = connection.ItemOf(*from), &toItem = connection.ItemOf(*to);

  DBTableLink link(*database_);
  link.fromTable = &fromItem;
  link.toTable = &toItem;
  takeLinkSettings(info, link);
  if (from == to || !hasKnownTypes(info) || !takeLinkFields(fromItem, info.fromFields, link.fromFields) ||
      !takeLinkFields(toItem, info.toFields, link.toFields) || !link.Apply())
    return QMSetError(error::fieldsNotLinked, 0, to->name);

  while (DBLinkFind(connection.links, *from, *to) != &connection.links.back())
    DBDefRemoveLinkBetween(*database_, *from, *to);
  return 0;
}

ErrorCode DBDatabaseDefinition::RemoveLink(uint16_t fromTable, uint16_t toTable) {
  if (UsesDictionary()) {
    if (std::max(fromTable, toTable) >= GetTableCount()) return QMSetError(error::notSupported);
    if (auto e = requireNoRead()) return e;
    DictDocument& document = *database_->document;
    removeDocumentLinks(document, document.GetTable(fromTable), document.GetTable(toTable), GetLinkCount());
    return 0;
  }
  DBTableRecord *from = nullptr, *to = nullptr;
  if (auto e = DBDefTableAt(*database_, fromTable, from)) return e;
  if (auto e = DBDefTableAt(*database_, toTable, to)) return e;
  DBDefRemoveLinkBetween(*database_, *from, *to);
  return 0;
}

}  // namespace vr
