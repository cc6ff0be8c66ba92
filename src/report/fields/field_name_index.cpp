/*
 * Counts the fields under each name and keeps a pointer to the first of them while that is
 * certain. A second namesake clears the pointer but not the entry, so a found entry with a null
 * pointer means that the list must be searched.
 */
#include "report/fields/field_name_index.h"

namespace vr {
namespace {

constexpr uint64_t kCaseBits = 0x2020202020202020, kBeyondAscii = 0x8080808080808080;

// Hashes a name eight bytes at a time, without the bit in which the cases of ASCII letters differ.
uint64_t hashOf(std::string_view text, uint64_t& allBits) {
  uint64_t hash = text.size();
  auto mix = [&](uint64_t word) {
    allBits |= word;
    hash = (hash ^ (word | kCaseBits)) * 0x9E3779B97F4A7C15;
    hash ^= hash >> 32;
  };
  if (text.size() < sizeof hash) {
    uint64_t word = 0;
    for (char c : text) word = word << 8 | uint8_t(c);
    mix(word);
    return hash;
  }
  // With 11 bytes this is 3: the loop mixes bytes 0 to 7, the last step bytes 3 to 10. With 8
  // bytes the loop does nothing.
  const size_t last = text.size() - sizeof hash;
  for (size_t at = 0; at < last; at += sizeof hash) mix(valueAs<uint64_t>(text.data() + at));
  mix(valueAs<uint64_t>(text.data() + last));  // These eight may overlap the ones before.
  return hash;
}

}  // namespace

size_t FieldNameIndex::Hash::operator()(std::string_view name) const {
  uint64_t allBits = 0;
  const uint64_t hash = hashOf(name, allBits);
  // The case bit folds only ASCII letters, so other names are hashed by their key: names that are
  // equal must hash alike.
  return allBits & kBeyondAscii ? hashOf(fieldNameKey(name), allBits) : hash;
}

FieldNameIndex::Entry& FieldNameIndex::Add(std::string name, RDFieldDefinition& field) {
  Entry& entry = *entries_.try_emplace(std::move(name)).first;
  entry.second.first = entry.second.count++ ? nullptr : &field;
  return entry;
}

void FieldNameIndex::Remove(Entry& entry) {
  entry.second.first = nullptr;
  // The last removal ends the entry, so the caller's reference dies with it.
  if (--entry.second.count == 0) entries_.erase(entries_.find(entry.first));
}

const FieldNameIndex::Namesakes* FieldNameIndex::Find(std::string_view name) const {
  const auto found = entries_.find(name);
  return found == entries_.end() ? nullptr : &found->second;
}

void FieldNameIndex::ForgetOrder() {
  for (auto& [name, namesakes] : entries_)
    if (namesakes.count > 1) namesakes.first = nullptr;
}

}  // namespace vr
