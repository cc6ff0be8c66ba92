// The links of a definition.
#include <algorithm>

#include "database/access/tables/table_places.h"
#include "database/definition/link.h"
#include "database/definition/link_info.h"
#include "database/definition/work.h"
#include "database/dictionary/document.h"
#include "database/documents/document_fields.h"
#include "database/documents/field_manager.h"
#include "database/sources/table_source.h"

namespace vr {
namespace {

// Every place is taken before the check, so on false `fields` can hold nulls and must not be used.
// No places at all counts as success.
bool takeLinkFields(DBTableItem& table, std::span<const uint16_t> places, DBFieldItems& fields) {
  for (const uint16_t place : places) fields.push_back(table.GetField(place));
  return std::ranges::count(fields, nullptr) == 0;
}

// The types are compared as numbers, so this relies on the order of the enumerators: a new one
// outside these bounds would be refused by both ways of adding a link.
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
//
// The tables that a view shows have fields of any physical tables, and its links join those of its catalog's
// own document, which stand for a physical table each.

bool showTheSame(const DictField& field, const DictField& other) {
  // If either field has a physical field, both must have the same one, so a formula never matches
  // a database field even under the same name. Names decide only when neither has one.
  if (field.GetPhysicalField() || other.GetPhysicalField())
    return field.GetPhysicalField() == other.GetPhysicalField();
  return field.GetReferenceName() == other.GetReferenceName();
}

// The first match wins. The casts are to references and throw for an item that isn't a DictField,
// so both sides have to come from a document.
std::optional<uint16_t> findPlaceOfSame(const DBFieldItems& fields, const DBFieldItemBase& wanted) {
  const auto found = std::ranges::find_if(fields, [&](const DBFieldItemBase* field) {
    return showTheSame(dynamic_cast<const DictField&>(*field), dynamic_cast<const DictField&>(wanted));
  });
  if (found == fields.end()) return {};
  return uint16_t(found - fields.begin());
}

// One side of a link as a table of the document shows it.
struct ShownSide {
  uint16_t table;
  std::vector<std::optional<uint16_t>> fields;  // The places of those that it shows.
  bool showsAll = false;
};

// The owner is compared by address. With a null source nothing matches, and a table can then count
// as a side only by showing all of the joined fields.
bool showsFieldOf(const DBFieldItems& shown, const DBTableSource* source) {
  return std::ranges::any_of(shown, [&](const DBFieldItemBase* item) {
    const DBTableField* physical = dynamic_cast<const DictField&>(*item).GetPhysicalField();
    return physical && &physical->GetOwner() == source;
  });
}

// The tables that show all of the fields come first, then those that show others of the same physical table.
std::vector<ShownSide> findShownSides(const DictDocument& document, const DBTableSource* source,
                                      const DBFieldItems& joined) {
  std::vector<ShownSide> sides;
  for (uint16_t place = 0; place < document.GetTableCount(); ++place) {
    const DBFieldItems shown = document.GetTable(place).GetFieldList();
    // A link without fields must not make every table a full match, so showsAll starts false for
    // it. Only showsFieldOf can then let a table in.
    ShownSide side = {.table = place, .showsAll = !joined.empty()};
    for (const DBFieldItemBase* field : joined) {
      // Each joined field gets an entry, empty where the table doesn't show it. The entries thus
      // stay in step with the link's fields, which the pairing in describeShownLink depends on.
      side.fields.push_back(findPlaceOfSame(shown, *field));
      side.showsAll &= side.fields.back().has_value();
    }
    if (side.showsAll || showsFieldOf(shown, source)) sides.push_back(std::move(side));
  }
  // A stable partition keeps the document's order within each group. If tables 0 and 2 show some
  // of the fields and 1 and 3 show all, the order becomes 1, 3, 0, 2.
  std::stable_partition(sides.begin(), sides.end(), std::mem_fn(&ShownSide::showsAll));
  return sides;
}

// Nothing when the document does not show two tables that it joins.
std::optional<DBLinkInfo> describeShownLink(const DictDocument& document, const DictLink& stored,
                                            const DBTableLink& link) {
  const auto toSides = findShownSides(document, stored.GetToPhysicalTable(), link.toFields);
  for (const ShownSide& from : findShownSides(document, stored.GetFromPhysicalTable(), link.fromFields))
    for (const ShownSide& to : toSides) {
      // One shown table can hold fields of both physical tables. A link from it to itself is
      // passed over, and the next candidate is tried.
      if (from.table == to.table) continue;
      DBLinkInfo info = {.fromTable = from.table,
                         .toTable = to.table,
                         .joinType = link.joinType,
                         .lookupType = link.lookupType,
                         .partialMatch = link.partialMatch,
                         .index = link.indexNumber};
      // Where the joined table itself lacks a key's field, it is not known which belong together.
      const size_t pairs = from.fields.size() == to.fields.size() ? to.fields.size() : 0;
      for (size_t pair = 0; pair < pairs; ++pair) {
        // A pair is dropped whole when either side is missing, so the two lists stay equally long.
        // With places {2, none} on one side and {0, 1} on the other, only 2 and 0 are joined.
        if (!from.fields[pair] || !to.fields[pair]) continue;
        info.fromFields.push_back(*from.fields[pair]);
        info.toFields.push_back(*to.fields[pair]);
      }
      // The first pair of different tables is the answer. As full matches come first in both
      // lists, partial ones are used only when no full pair fits.
      return info;
    }
  return {};
}

// A shown link's place in the list can differ from its position in the document, because links
// that can't be shown are skipped. If the second of three is skipped, places 0 and 1 are positions
// 0 and 2. Removal needs the position.
struct ShownLink {
  size_t position;  // among the document's
  DBLinkInfo info;
};

// The built links are matched to the document's by index, so both must be in the same order. An
// error from building ends the listing before anything is added.
ErrorCode listShownLinks(DBOpenedDatabase& database, std::vector<ShownLink>& shown) {
  std::vector<std::unique_ptr<DBTableLink>> links;
  if (auto e = DBDefBuildQueryLinks(database, links)) return e;
  for (size_t position = 0; position < links.size(); ++position)
    if (auto info =
            describeShownLink(*database.document, database.document->GetLink(position), *links[position]))
      shown.push_back({position, *std::move(info)});
  return 0;
}

// The table that a link of these fields joins, and its own fields for them. Formulas have a table of their
// own. Answers null when there is none.
DictTable* findJoinedSide(const DictDocument& document, DictTable& shown, std::span<const uint16_t> places,
                          DBFieldItems& joined) {
  const DictFieldManager& manager = document.GetFieldManager();
  const DBFieldItems all = shown.GetFieldList();
  // A shown table that has a physical table stands for itself. Otherwise the first field whose
  // physical table the manager can find decides, and later fields don't change that.
  DictTable* table = shown.GetPhysicalTable() ? &shown : nullptr;
  for (const uint16_t place : places) {
    // All places are checked in this loop, so the second one can index `all` without asking again.
    if (place >= all.size()) return nullptr;
    const DBTableField* physical = dynamic_cast<const DictField&>(*all[place]).GetPhysicalField();
    if (physical && !table) table = manager.FindTableByPhysicalId(physical->GetOwner().GetID());
  }
  if (!table) table = &manager.GetFormulaTable();
  for (const uint16_t place : places) {
    // Formulas are looked up in the formula table even when the link's other fields belong to a
    // physical one. A field that isn't found there gives null and leaves `joined` partly filled.
    const bool isFormula = dynamic_cast<const DictField&>(*all[place]).IsFormulaField();
    const DBFieldItems own = (isFormula ? manager.GetFormulaTable() : *table).GetFieldList();
    const auto found = findPlaceOfSame(own, *all[place]);
    if (!found) return nullptr;
    joined.push_back(own[*found]);
  }
  return table;
}

// Only the first `among` links are looked at.
void removeDocumentLinks(DictDocument& document, const DictTable& from, const DictTable& to, size_t among) {
  // Going backwards keeps the positions still to be visited valid after a removal. Links from
  // `among` on are not touched, which is how the one just added survives.
  for (size_t position = among; position-- > 0;) {
    const DictLink& link = document.GetLink(position);
    if (link.GetFromTable() == &from && link.GetToTable() == &to) document.RemoveLink(position);
  }
}

ErrorCode addDocumentLink(DictDocument& document, const DBLinkInfo& info) {
  DictTable &from = document.GetTable(info.fromTable), &to = document.GetTable(info.toTable);
  // The count is taken before Apply adds the link, so it marks where the older links end.
  const size_t countBefore = document.GetLinkCount();
  DBTableLink link(document);
  DictTable* joinedFrom = findJoinedSide(document, from, info.fromFields, link.fromFields);
  DictTable* joinedTo = findJoinedSide(document, to, info.toFields, link.toFields);
  link.fromTable = joinedFrom;
  link.toTable = joinedTo;
  link.AcquireTables();
  takeLinkSettings(info, link);
  // Apply stands last so that it runs only when the other tests pass. The joined tables are
  // compared too, because two different shown tables can rest on the same table of the document.
  if (&from == &to || joinedFrom == joinedTo || !hasKnownTypes(info) || !link.Apply())
    return QMSetError(error::fieldsNotLinked, 0, to.GetName());
  // Older links between the two tables go only once the new one is in place. A refused link
  // therefore leaves the existing ones as they were.
  removeDocumentLinks(document, *joinedFrom, *joinedTo, countBefore);
  return 0;
}

}  // namespace

uint16_t DBDatabaseDefinition::GetLinkCount() const {
  if (!UsesDictionary()) return uint16_t(database_->Connection().links.size());
  std::vector<ShownLink> links;
  // What is wrong with them is told when one is asked for.
  return uint16_t(listShownLinks(*database_, links) ? database_->document->GetLinkCount() : links.size());
}

// A place counts the links as GetLinkCount does: for a dictionary those that can be shown,
// otherwise the connection's own. The info is cleared first, so a failed call leaves no details of
// an earlier link.
ErrorCode DBDatabaseDefinition::GetLinkInfo(uint16_t place, DBLinkInfo& info) const {
  info = {};
  if (UsesDictionary()) {
    std::vector<ShownLink> links;
    if (auto e = listShownLinks(*database_, links)) return e;
    if (place >= links.size()) return QMSetError(error::notSupported);
    info = std::move(links[place].info);
    return 0;
  }
  if (place >= GetLinkCount()) return QMSetError(error::notSupported);
  const DBLinkRecord& link = database_->Connection().links[place];
  // The record points to its tables. The session indexes written here are the numbers that AddLink
  // and RemoveLink accept.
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
    // The larger of the two numbers is enough to check both. It has to be done before
    // addDocumentLink, which fetches the tables by number straight away.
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
  // The conditions also do the work: the field lists are filled on the way, and Apply is reached
  // only if both are complete. Any failure ends with the same error, naming the target table.
  if (from == to || !hasKnownTypes(info) || !takeLinkFields(fromItem, info.fromFields, link.fromFields) ||
      !takeLinkFields(toItem, info.toFields, link.toFields) || !link.Apply())
    return QMSetError(error::fieldsNotLinked, 0, to->name);

  // The new link is the last. Those that were there before it go.
  while (DBLinkFind(connection.links, *from, *to) != &connection.links.back())
    DBDefRemoveLinkBetween(*database_, *from, *to);
  return 0;
}

// Having no such link is not an error for a dictionary: nothing is removed and 0 is returned.
// Direction counts, so a link from 1 to 2 is not found when asked for as 2 to 1.
ErrorCode DBDatabaseDefinition::RemoveLink(uint16_t fromTable, uint16_t toTable) {
  if (UsesDictionary()) {
    if (std::max(fromTable, toTable) >= GetTableCount()) return QMSetError(error::notSupported);
    if (auto e = requireNoRead()) return e;
    std::vector<ShownLink> links;
    if (auto e = listShownLinks(*database_, links)) return e;
    std::erase_if(links, [&](const ShownLink& link) {
      return link.info.fromTable != fromTable || link.info.toTable != toTable;
    });
    // A shown table can have the fields of several, and so several links to another: none goes by mistake.
    if (links.size() > 1) return QMSetError(error::notSupported);
    if (!links.empty()) database_->document->RemoveLink(links[0].position);
    return 0;
  }
  DBTableRecord *from = nullptr, *to = nullptr;
  if (auto e = DBDefTableAt(*database_, fromTable, from)) return e;
  if (auto e = DBDefTableAt(*database_, toTable, to)) return e;
  DBDefRemoveLinkBetween(*database_, *from, *to);
  return 0;
}

// For a dictionary the link is removed by position, so this also works where RemoveLink refuses
// because two tables share several links. Otherwise the place is turned into its pair of tables.
// Later links move up afterwards, so places found earlier have to be looked up again.
ErrorCode DBRemoveLinkAt(DBDatabaseDefinition& definition, uint16_t place) {
  if (!definition.UsesDictionary()) {
    DBLinkInfo link;
    if (auto e = definition.GetLinkInfo(place, link)) return e;
    return definition.RemoveLink(link.fromTable, link.toTable);
  }
  std::vector<ShownLink> links;
  // This is asked before the links are listed, so a definition that is being read is refused
  // whatever the place.
  if (definition.IsReading() || definition.HasSubsetRead()) return QMSetError(error::databaseAlreadyRead);
  if (auto e = listShownLinks(definition.GetOpenedDatabase(), links)) return e;
  if (place >= links.size()) return QMSetError(error::notSupported);
  definition.GetOpenedDatabase().document->RemoveLink(links[place].position);
  return 0;
}

}  // namespace vr
