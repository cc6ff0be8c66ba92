// The records of the links. A link's words are
//
//    0  whether an index is chosen      6  ten numbers of indexes      28  the join type
//    2  that index                     26  how many of them count      30  1 for a partial match
//    4  the lookup type
//
// Before there was a word for the join type, the third word held either.
#include <algorithm>

#include "database/definition/link.h"
#include "database/definition/stored_groups.h"

namespace vr::stored {
namespace {

// A link as the stream has it: by names.
struct NamedLink {
  std::string from, to;
  std::vector<std::string> fromFields;
  bool hasIndex = false;
  uint16_t index = 0, lookupType = 0, indexCount = 0, joinType = 0, partialMatch = 0;
  std::array<uint16_t, kMostLinkIndexes> indexes{};
};

void transferLink(Stream& stream, NamedLink& link) {
  stream.Text(kLinkedTable, link.from);
  stream.Count(kLinkFieldCount, link.fromFields);
  for (std::string& field : link.fromFields) stream.Text(kLinkField, field);
  stream.Text(kLinkedTable, link.to);
  const size_t length = stream.Values(kLinkWords, {link.hasIndex, link.index, link.lookupType, link.indexes,
                                                   link.indexCount, link.joinType, link.partialMatch});
  const bool isCutShort = stream.letter >= kIndexListSince && length < kLinkWordsWithIndexes;
  if (length < kLinkWordsWithJoin && !isCutShort) link.joinType = link.lookupType;
}

NamedLink namedLinkOf(const DBLinkRecord& record) {
  NamedLink link = {.from = record.from->name,
                    .to = record.to->name,
                    .hasIndex = record.hasIndex,
                    .index = record.index,
                    .lookupType = uint16_t(record.lookupType),
                    .indexCount = uint16_t(record.indexes.size()),
                    .joinType = uint16_t(record.joinType),
                    .partialMatch = record.partialMatch};
  for (const uint16_t field : record.fromFields)
    link.fromFields.push_back(record.from->fields.at(field).name);
  std::ranges::copy(record.indexes, link.indexes.begin());
  return link;
}

DBTableRecord* findLinkedTable(const DBConnectionRecord& connection, std::string_view name, char letter) {
  if (letter >= kLinksByAliasSince) return DBFindTableRecord(connection, name);
  // Older links name a table by its location as it was stored then. Where that was a whole path, it has been
  // split since.
  for (const auto& table : connection.Tables())
    if (DBCompareNames(table->GetFullPath(), name, DBNameMatch::Loose)) return table.get();
  for (const auto& table : connection.Tables())
    if (DBCompareNames(table->location, name, DBNameMatch::Loose)) return table.get();
  return nullptr;
}

// Between tables of one server, the chosen index of an old link becomes its list.
void convertOldServerLink(DBLinkRecord& link) {
  if (!link.hasIndex || !DBTablesOnSameServer(*link.from, *link.to)) return;
  link = {.from = link.from, .fromFields = link.fromFields, .to = link.to, .indexes = {link.index}};
}

std::optional<DBLinkRecord> resolveLink(const DBConnectionRecord& connection, const NamedLink& link,
                                        char letter) {
  DBLinkRecord record = {.from = findLinkedTable(connection, link.from, letter),
                         .to = findLinkedTable(connection, link.to, letter),
                         .hasIndex = link.hasIndex,
                         .index = link.index,
                         .joinType = std::max(SQLJoinType(link.joinType), SQLJoinType::Equal),
                         .partialMatch = link.partialMatch == 1};
  if (!record.from || !record.to || link.indexCount > kMostLinkIndexes) return {};
  if (DBLookupType(link.lookupType) <= DBLookupType::Series)
    record.lookupType = DBLookupType(link.lookupType);
  record.indexes.assign(link.indexes.begin(), link.indexes.begin() + link.indexCount);
  for (const std::string& name : link.fromFields) {
    const std::optional<uint16_t> field = DBFindField(*record.from, name);
    if (!field) return {};
    record.fromFields.push_back(*field);
  }
  if (letter < kIndexListSince) convertOldServerLink(record);
  return record;
}

}  // namespace

void writeLinks(Stream& stream, const DBLinkList& links) {
  uint16_t count = stream.CountOf(links.size());
  stream.Values(kLinkCount, {count});
  for (const DBLinkRecord& record : links) {
    if (record.indexes.size() > kMostLinkIndexes) return stream.Fail(QMSetError(error::notSupported));
    NamedLink link = namedLinkOf(record);
    transferLink(stream, link);
  }
}

void readLinks(Stream& stream, DBConnectionRecord& connection) {
  uint16_t count = 0;
  stream.Values(kLinkCount, {count});
  if (stream.letter < kLinksSince) return;
  for (; count; --count) {
    NamedLink link;
    transferLink(stream, link);
    if (stream.Failed()) return;
    std::optional<DBLinkRecord> record = resolveLink(connection, link, stream.letter);
    if (!record) return stream.Fail(QMSetError(error::dictionaryIntegrityError));
    connection.links.push_back(std::move(*record));
  }
}

}  // namespace vr::stored
