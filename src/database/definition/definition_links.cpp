// The links of a definition.
#include <algorithm>

#include "database/access/tables/table_places.h"
#include "database/definition/link.h"
#include "database/definition/link_info.h"
#include "database/definition/work.h"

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

}  // namespace

uint16_t DBDatabaseDefinition::GetLinkCount() const {
  return uint16_t(database_->Connection().links.size());
}

ErrorCode DBDatabaseDefinition::GetLinkInfo(uint16_t place, DBLinkInfo& info) const {
  info = {};
  const DBConnectionRecord& connection = database_->Connection();
  if (place >= connection.links.size()) return QMSetError(error::notSupported);
  const DBLinkRecord& link = connection.links[place];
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
  DBTableRecord *from = nullptr, *to = nullptr;
  if (auto e = DBDefTableAt(*database_, info.fromTable, from)) return e;
  if (auto e = DBDefTableAt(*database_, info.toTable, to)) return e;
  DBConnectionRecord& connection = database_->Connection();
  DBTableItem &fromItem = connection.ItemOf(*from), &toItem = connection.ItemOf(*to);

  DBTableLink link(*database_);
  link.fromTable = &fromItem;
  link.toTable = &toItem;
  link.joinType = info.joinType;
  link.lookupType = info.lookupType;
  link.partialMatch = info.partialMatch;
  link.indexNumber = info.index;
  if (from == to || !hasKnownTypes(info) || !takeLinkFields(fromItem, info.fromFields, link.fromFields) ||
      !takeLinkFields(toItem, info.toFields, link.toFields) || !link.Apply())
    return QMSetError(error::fieldsNotLinked, 0, to->name);

  while (DBLinkFind(connection.links, *from, *to) != &connection.links.back())
    DBDefRemoveLinkBetween(*database_, *from, *to);
  return 0;
}

ErrorCode DBDatabaseDefinition::RemoveLink(uint16_t fromTable, uint16_t toTable) {
  DBTableRecord *from = nullptr, *to = nullptr;
  if (auto e = DBDefTableAt(*database_, fromTable, from)) return e;
  if (auto e = DBDefTableAt(*database_, toTable, to)) return e;
  DBDefRemoveLinkBetween(*database_, *from, *to);
  return 0;
}

}  // namespace vr
