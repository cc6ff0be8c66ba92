// What the files that hold type tables need beside type.h. A table reads like this:
//
//   constexpr char kTexts[] = "\0IShape\0Name\0Move\0by";
//   constexpr Member kMembers[] = {{textAt(kTexts, "Name"), 0, 0, 0, 1, MemberGet}, ...};
//   constexpr auto kIndex = indexOf(kMembers, kTexts);
//   const Type IShape::type{.iid = IShape::iid, ..., .members = kMembers, .index = kIndex.slots};
//
// The tables are constant data: nothing runs when the library starts.
#pragma once
#include <bit>
#include <cstddef>
#include <string_view>

#include "platform/com/type.h"
#include "platform/system/names.h"

namespace vr {

// Two hash tables of a type's members, by id and by name without case. A slot holds 1 + the member's index;
// members of one id or name (a property's get and put) follow one another in slot order; 0 ends the search.
// tools/vric/vric.py makes the same tables.
constexpr uint32_t memberSlots(size_t members) {  // in each of the two tables
  return uint32_t(std::bit_ceil(2 * members + 1));
}
constexpr uint32_t idHash(int32_t id) {
  return uint32_t(id) * 0x9E3779B1 >> 12;
}
constexpr uint32_t nameHash(const char* text) {
  uint32_t hash = 0;
  for (; *text; ++text) hash = (hash ^ uint8_t(lowerLetter(*text))) * 0x01000193;
  return hash ^ hash >> 15;
}
constexpr void fillMemberIndex(const Member* members, size_t count, const char* texts, uint16_t* slots) {
  uint32_t size = memberSlots(count);
  for (size_t i = 0; i < count; ++i) {
    uint32_t at = idHash(members[i].id) & (size - 1);
    while (slots[at]) at = (at + 1) & (size - 1);
    slots[at] = uint16_t(i + 1);
    at = nameHash(texts + members[i].name) & (size - 1);
    while (slots[size + at]) at = (at + 1) & (size - 1);
    slots[size + at] = uint16_t(i + 1);
  }
}
template <size_t Count>
struct MemberIndex {
  uint16_t slots[2 * memberSlots(Count)]{};
};
template <size_t Count>
constexpr MemberIndex<Count> indexOf(const Member (&members)[Count], const char* texts) {
  MemberIndex<Count> index;
  fillMemberIndex(members, Count, texts, index.slots);
  return index;
}

// Where a whole name begins in a text block; for tables that are written by hand.
template <size_t Size>
consteval uint32_t textAt(const char (&texts)[Size], std::string_view name) {
  std::string_view all(texts, Size);
  for (size_t at = 0; at < Size; at = all.find('\0', at) + 1)
    if (all.substr(at, all.find('\0', at) - at) == name) return uint32_t(at);
  throw "the text block lacks this name";
}

}  // namespace vr
