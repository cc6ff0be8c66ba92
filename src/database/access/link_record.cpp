/*
 * Resolves the to-side of links through the indexes of the to-table, and searches or edits lists
 * of links. ServingIndexes decides which indexes count, ToFields turns them into field numbers,
 * and DBLinkFindFieldUse builds on that. Tables are compared by address, so a copy of a record
 * matches no link.
 */
#include "database/access/link_record.h"

#include <algorithm>

#include "database/access/table_record.h"

namespace vr {

std::vector<uint16_t> DBLinkRecord::ServingIndexes() const {
  if (!indexes.empty() || !hasIndex) return indexes;
  return {index};
}

std::vector<uint16_t> DBLinkRecord::ToFields() const {
  std::vector<uint16_t> fields;
  for (uint16_t number : ServingIndexes()) {
    // Stops instead of skipping: later keys would otherwise move up and pair with the wrong
    // from-fields.
    if (number >= to->indexes.size()) break;
    const std::vector<uint16_t>& keys = to->indexes[number].keyFields;
    fields.insert(fields.end(), keys.begin(), keys.end());
  }
  // Two indexes of two keys each and three from-fields give three fields. The minimum keeps resize
  // from padding a shorter list with zeros.
  fields.resize(std::min(fields.size(), fromFields.size()));
  return fields;
}

uint32_t DBLinkRecord::FromLength() const {
  uint32_t length = 0;
  // Throws when the from-table has no field of that number.
  for (uint16_t field : fromFields) length += from->fields.at(field).length;
  return length;
}

bool DBLinkRecord::SetIndexChoice(uint16_t number) {
  const bool changed = !hasIndex || index != number;
  hasIndex = true;
  index = number;
  return changed;
}

bool DBLinkRecord::ClearIndexChoice() {
  const bool changed = hasIndex || DBTablesOnSameServer(*from, *to);
  hasIndex = false;
  index = 0;
  indexes.clear();
  return changed;
}

// Takes names greedily, without going back on a match. For names A, B, C and indexes 0 (C) and 1
// (A, B), the first pass takes 1, the second takes 0, and a third finds nothing; `indexes` is then
// 1, 0 and `index` is 1.
void DBLinkRecord::FindIndexes(std::span<const std::string> names) {
  auto coversNextNames = [&](const std::vector<uint16_t>& keys) {
    auto nameOf = [&](uint16_t field) {
      return to->fields.at(field).name;
    };
    // An index without keys would match forever and keep the loop running. The size test must come
    // before names.first, which may not ask for more than there is.
    return !keys.empty() && keys.size() <= names.size() &&
           std::ranges::equal(keys, names.first(keys.size()), {}, nameOf);
  };
  indexes.clear();
  for (bool matched = true; matched;) {
    matched = false;
    for (size_t number = 0; number < to->indexes.size(); ++number) {
      const std::vector<uint16_t>& keys = to->indexes[number].keyFields;
      if (!coversNextNames(keys)) continue;
      indexes.push_back(uint16_t(number));
      names = names.subspan(keys.size());
      matched = true;
    }
  }
  hasIndex = !indexes.empty();
  index = hasIndex ? indexes.front() : 0;
}

DBLinkRecord* DBLinkFind(DBLinkList& links, const DBTableRecord& from, const DBTableRecord& to,
                         const DBLinkRecord* skip) {
  // The pointer leads into the vector, so adding or removing links may invalidate it.
  for (DBLinkRecord& link : links)
    if (&link != skip && link.from == &from && link.to == &to) return &link;
  return nullptr;
}

void DBLinkRemoveForTable(DBLinkList& links, const DBTableRecord& table) {
  std::erase_if(links, [&](const DBLinkRecord& link) { return link.from == &table || link.to == &table; });
}

void DBLinkSetJoinType(DBLinkList& links, const DBTableRecord& from, const DBTableRecord& to,
                       SQLJoinType type) {
  for (DBLinkRecord& link : links)
    if (link.from == &from && link.to == &to) link.joinType = type;
}

bool DBLinkFindFieldUse(const DBLinkList& links, const DBTableRecord& table, uint16_t field) {
  return std::ranges::any_of(links, [&](const DBLinkRecord& link) {
    // On the to-side a field counts only if a serving index reaches it and a from-field is its
    // partner.
    return (link.from == &table && std::ranges::count(link.fromFields, field)) ||
           (link.to == &table && std::ranges::count(link.ToFields(), field));
  });
}

}  // namespace vr
