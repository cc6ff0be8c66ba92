/*
 * Finds out whether the indexes of a link's to-table can serve the link, and stores it if so.
 * findLinkWay chooses the rule, by whether both tables are on one server and whether the link
 * names an index, and answers with a LinkWay. Validate turns that into an answer and messages,
 * Apply into reordered pairs and a stored link. Each works it out afresh, so Apply needs no
 * Validate before it. DBDefBuildTableLinks goes the opposite way, from the connection's records to
 * link objects.
 */
#include "database/definition/link.h"

#include <algorithm>
#include <numeric>

#include "framework/app/message.h"
#include "platform/window/message_box.h"
#include "text_ids.h"

namespace vr {
namespace {

using ItemIndexes = std::vector<DBTableItemIndex>;

// How a link reaches its to-fields, or why it cannot.
struct LinkWay {
  // An empty LinkWay is thus a refusal without a text, which is what an incomplete link gets.
  bool valid = false;
  bool fromProcedure = false;
  uint32_t objection = 0;          // It is the id of a text; some refusals have none.
  std::optional<uint16_t> chosen;  // Within one server no index is chosen.
  std::vector<uint16_t> indexes;   // Their keys, one after the other, begin with the to-fields.
  std::vector<size_t> pairOrder;   // The link's pairs stand in this order in those keys.
};

std::vector<size_t> givenPairOrder(const DBFieldItems& fields) {
  std::vector<size_t> order(fields.size());
  std::iota(order.begin(), order.end(), 0);
  return order;
}

// Neither the order of the keys nor further keys matter here; leadKeysOf is the stricter test.
bool holdsAllOf(const DBTableItemIndex& index, const DBFieldItems& fields) {
  return std::ranges::all_of(fields,
                             [&](const auto* field) { return index.FindKeyField(*field).has_value(); });
}

bool eachIsIndexed(const ItemIndexes& indexes, const DBFieldItems& fields) {
  return std::ranges::all_of(fields, [&](DBFieldItemBase* field) {
    return std::ranges::any_of(indexes, [&](const auto& index) { return holdsAllOf(index, {field}); });
  });
}

// Takes a copy, because sorting the link's own list would tear its pairs apart. Items are compared
// by address: {a, b, a} gives 2.
size_t countDifferent(DBFieldItems fields) {
  std::ranges::sort(fields);
  return std::unique(fields.begin(), fields.end()) - fields.begin();
}

// Whether the fields are the first keys of the index, in any order.
bool leadKeysOf(const DBTableItemIndex& index, const DBFieldItems& fields) {
  // With the keys (Country, City, Name), the fields {City, Country} count 2 and stand at 1 and 0,
  // so they lead. {City, Name} does not, as Name stands at 2. A field that the index lacks is
  // given the count itself, and so fails.
  const size_t count = countDifferent(fields);
  return std::ranges::all_of(
      fields, [&](const auto* field) { return index.FindKeyField(*field).value_or(count) < count; });
}

// One index for each field, whose only key it is. That of the last field may have further keys.
std::optional<std::vector<uint16_t>> indexForEach(const ItemIndexes& indexes, const DBFieldItems& fields) {
  std::vector<uint16_t> numbers;
  for (DBFieldItemBase* field : fields) {
    // The whole list of keys has to equal the one field. For a and b, the indexes (a) and (b, c)
    // will do, but (a, c) and (b) will not: c would come between the two in the joined keys.
    auto found = std::ranges::find(indexes, DBFieldItems{field}, &DBTableItemIndex::keyFields);
    if (found == indexes.end() && numbers.size() + 1 == fields.size())
      found = std::ranges::find_if(indexes, [&](const auto& index) { return leadKeysOf(index, {field}); });
    if (found == indexes.end()) return {};
    numbers.push_back(uint16_t(found - indexes.begin()));
  }
  return numbers;
}

LinkWay wayThroughEachField(const ItemIndexes& indexes, const DBFieldItems& fields) {
  const auto numbers = indexForEach(indexes, fields);
  if (!numbers) return {.objection = textId::noIndexBeginsWithLink};
  // With more than kMostLinkIndexes indexes the way is refused without an objection, so no message
  // is shown for it.
  return {
      .valid = numbers->size() <= kMostLinkIndexes, .indexes = *numbers, .pairOrder = givenPairOrder(fields)};
}

LinkWay wayThroughIndex(const ItemIndexes& indexes, uint16_t number, const DBFieldItems& fields) {
  if (number >= indexes.size() || !leadKeysOf(indexes[number], fields))
    return {.objection = textId::linkNotFirstIndexFields};
  // A key has each field once, so it cannot meet two from-fields with the same to-field.
  LinkWay way = {.valid = true, .indexes = {number}, .pairOrder = givenPairOrder(fields)};
  // To-fields {a, a} with the index (a) at 0 go through the indexes {0, 0}, one for each pair.
  // Without such a repetition the pairs are sorted by their place in the key: with the keys
  // (Country, City), the to-fields {City, Country} get the order {1, 0}.
  if (countDifferent(fields) < fields.size())
    way = wayThroughEachField(indexes, fields);
  else
    std::ranges::sort(way.pairOrder, {},
                      [&](size_t pair) { return indexes[number].FindKeyField(*fields[pair]); });
  // Is set also when the way through each field was refused, so `valid` has to be looked at first.
  way.chosen = number;
  return way;
}

LinkWay wayThroughFirstIndex(const ItemIndexes& indexes, const DBFieldItems& fields) {
  // The tests go from loose to strict, so that the objection names the nearest cause. For a link
  // to {b, c}, the indexes (b) and (c) fail because none holds both, and (a, b, c) fails because
  // it does not begin with them.
  if (!eachIsIndexed(indexes, fields)) return {.objection = textId::linkFieldNotIndexed};
  if (std::ranges::none_of(indexes, [&](const auto& index) { return holdsAllOf(index, fields); }))
    return {.objection = textId::noIndexHoldsLink};
  const auto found =
      std::ranges::find_if(indexes, [&](const auto& index) { return leadKeysOf(index, fields); });
  if (found == indexes.end()) return {.objection = textId::noIndexBeginsWithLink};
  return wayThroughIndex(indexes, uint16_t(found - indexes.begin()), fields);
}

// A driver that does not report an index for each column still serves links to its composite ones.
LinkWay wayWithinServer(const ItemIndexes& indexes, const DBFieldItems& fields) {
  if (!eachIsIndexed(indexes, fields)) return {.objection = textId::linkFieldNotIndexed};
  LinkWay way = wayThroughEachField(indexes, fields);
  // Only an objection leads to this second attempt. A refusal for too many indexes has none, and
  // stands.
  if (way.objection) way = wayThroughFirstIndex(indexes, fields);
  way.chosen.reset();
  return way;
}

// The number of a field of the table's record.
std::optional<uint16_t> recordFieldOf(const DBTableItemBase& table, const DBFieldItemBase* field) {
  // A null field, or an item of another kind, fails the cast and has no number.
  const auto* item = dynamic_cast<const DBFieldItem*>(field);
  if (!item || &item->GetTable() != table.GetTableRecord()) return {};
  return item->GetNumber();
}

bool isCompleteLink(const DBTableLink& link) {
  if (!link.fromTable || !link.toTable || link.toFields.empty()) return false;
  if (link.fromFields.size() != link.toFields.size()) return false;
  // The tests that follow dereference the fields, so nulls have to be refused here.
  if (std::ranges::count(link.fromFields, nullptr) || std::ranges::count(link.toFields, nullptr))
    return false;
  return !link.fromTable->GetTableRecord() || std::ranges::all_of(link.fromFields, [&](const auto* field) {
    return recordFieldOf(*link.fromTable, field).has_value();
  });
}

LinkWay findLinkWay(const DBTableLink& link, bool needsRecords) {
  if (!isCompleteLink(link)) return {};
  // A link of a database is stored as a record, which needs the records of both tables.
  // linkRecordOf relies on this when it takes the field numbers without a check.
  if (needsRecords && !(link.fromTable->GetTableRecord() && link.toTable->GetTableRecord())) return {};
  const ItemIndexes indexes = link.toTable->BuildIndexList();
  if (link.fromTable->IsOnSameServer(*link.toTable) && link.fromTable->HasJoinOptions()) {
    if (link.fromTable->IsStoredProcedure()) return {.fromProcedure = true};
    return wayWithinServer(indexes, link.toFields);
  }
  // An index that the link names has to fit. No other is tried in its place.
  if (link.indexNumber) return wayThroughIndex(indexes, *link.indexNumber, link.toFields);
  return wayThroughFirstIndex(indexes, link.toFields);
}

void showLinkObjection(const LinkWay& way) {
  if (way.fromProcedure)
    QMShowErrorCode(error::sqlProcedureLink);
  else if (way.objection)
    QMMessageBoxIds(textId::invalidLink, way.objection, MB_OK | MB_ICONEXCLAMATION);
}

void showLinkWarnings(const DBFieldItems& from, const DBFieldItems& to) {
  // These are warnings only, and the link stays valid. It has been found complete by now, so both
  // lists have the same length and hold no nulls.
  if (!std::ranges::equal(from, to, {}, &DBFieldItemBase::GetValueType, &DBFieldItemBase::GetValueType))
    QMMessageBoxIds(textId::fileLinkWarning, textId::linkTypesDiffer, MB_OK | MB_ICONEXCLAMATION);
  // Keys of several fields are not compared by their lengths.
  if (from.size() == 1 && from[0]->GetLength() != to[0]->GetLength())
    QMMessageBoxIds(textId::fileLinkWarning, textId::linkLengthsMayDiffer, MB_OK | MB_ICONEXCLAMATION);
}

DBFieldItems inPairOrder(const DBFieldItems& fields, const LinkWay& way) {
  DBFieldItems ordered;
  for (const size_t pair : way.pairOrder) ordered.push_back(fields[pair]);
  return ordered;
}

DBLinkRecord linkRecordOf(const DBTableLink& link, const LinkWay& way) {
  DBLinkRecord record = {.from = link.fromTable->GetTableRecord(),
                         .to = link.toTable->GetTableRecord(),
                         .joinType = link.joinType,
                         .lookupType = link.lookupType,
                         .partialMatch = link.partialMatch};
  for (const DBFieldItemBase* field : link.fromFields)
    record.fromFields.push_back(*recordFieldOf(*link.fromTable, field));
  // Within one server no index is chosen. The list serves such a link, and its first index only stands in the
  // record.
  record.SetIndexChoice(way.chosen.value_or(way.indexes.front()));
  // The list is stored only where the choice alone does not tell it: within one server, or when
  // the record would name other indexes by itself.
  if (!way.chosen || way.indexes != record.ServingIndexes()) record.indexes = way.indexes;
  return record;
}

}  // namespace

DBTableLink::~DBTableLink() {
  ReleaseTables();
}

void DBTableLink::AcquireTables() {
  // Only a table whose LogOnForUse answers true is noted, so ReleaseTables releases just what was
  // acquired here.
  for (DBTableItemBase* table : {fromTable, toTable})
    if (table && table->LogOnForUse()) acquired_.push_back(table);
}

void DBTableLink::ReleaseTables() {
  for (DBTableItemBase* table : acquired_) table->ReleaseUse();
  // After this a second release, such as the destructor's, does nothing.
  acquired_.clear();
}

bool DBTableLink::Validate(Messages messages) {
  const LinkWay way = findLinkWay(*this, database_ != nullptr);
  // The link keeps the index even when messages are hidden. A later call then holds to it instead
  // of looking for the first one that fits.
  if (way.valid && way.chosen) indexNumber = way.chosen;
  if (messages == Messages::Hide) return way.valid;
  if (way.valid)
    showLinkWarnings(fromFields, toFields);
  else
    showLinkObjection(way);
  return way.valid;
}

bool DBTableLink::Apply() {
  const LinkWay way = findLinkWay(*this, database_ != nullptr);
  if (!way.valid) return false;
  if (way.chosen) indexNumber = way.chosen;
  // Both lists follow the same order, so each from-field stays with its to-field. With the order
  // {1, 0}, {x, y} becomes {y, x}. A refused link has returned before this, unchanged.
  fromFields = inPairOrder(fromFields, way);
  toFields = inPairOrder(toFields, way);
  // An owner takes the link together with its indexes. Without one the link goes to the database's
  // connection, so one of the two must be there.
  if (owner_)
    owner_->AddTableLink(*this, way.indexes);
  else
    database_->Connection().links.push_back(linkRecordOf(*this, way));
  return true;
}

ErrorCode DBDefBuildTableLinks(DBOpenedDatabase& database, std::vector<std::unique_ptr<DBTableLink>>& links) {
  DBConnectionRecord& connection = database.Connection();
  for (const DBLinkRecord& record : connection.links) {
    DBTableItem &from = connection.ItemOf(*record.from), &to = connection.ItemOf(*record.to);
    // The links are added to what the list already holds, in the order of the connection's
    // records.
    DBTableLink& link = *links.emplace_back(std::make_unique<DBTableLink>(database));
    link.fromTable = &from;
    link.toTable = &to;
    for (const uint16_t field : record.fromFields) link.fromFields.push_back(from.GetField(field));
    for (const uint16_t field : record.ToFields()) link.toFields.push_back(to.GetField(field));
    link.joinType = record.joinType;
    link.lookupType = record.lookupType;
    link.partialMatch = record.partialMatch;
    // Without an index in the record the number stays empty, and findLinkWay looks for one itself.
    if (record.hasIndex) link.indexNumber = record.index;
  }
  return 0;
}

}  // namespace vr
