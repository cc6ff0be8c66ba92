/*
 * Holds a tree of storages and streams as a flat table: entries_ is indexed by Id, order_ maps
 * parent and upper-case name to that Id, and free_ lists the slots to use again. add(), rename()
 * and remove() must change entries_ and order_ together, since an entry's key is computed anew
 * from its parent and name. Whole subtrees are handled with growing lists instead of recursion.
 */
#include "platform/storage/directory.h"

#include <unicode/uchar.h>

namespace vr {
namespace {

// Letters that got their capitals after the format was settled have none here, or other programs would look
// for a name on the wrong side of the tree.
constexpr uint8_t kUnicodeOfFormat = 5;

char16_t upperCase(char16_t c) {
  if (c < 0x80) return c >= 'a' && c <= 'z' ? char16_t(c - 32) : c;
  // Halves of a surrogate pair stay as they are, since each unit is mapped alone.
  if (U16_IS_SURROGATE(c)) return c;
  UChar32 upper = u_toupper(c);
  UVersionInfo since;
  u_charAge(upper, since);
  // U+0265 stays as it is, because its capital U+A78D came with Unicode 6.0.
  return upper > 0xFFFF || since[0] > kUnicodeOfFormat ? c : char16_t(upper);
}

}  // namespace

bool isElementName(std::u16string_view name) {
  return !name.empty() && name.size() <= 31 &&
         name.find_first_of(std::u16string_view(u"/\\:!\0", 5)) == name.npos;
}

bool Directory::Key::operator<(const Key& o) const {
  if (storage != o.storage) return storage < o.storage;
  // Length goes before letters, so "Z" comes before "AB".
  if (upper.size() != o.upper.size()) return upper.size() < o.upper.size();
  return upper < o.upper;
}

Directory::Key Directory::keyOf(Id storage, std::u16string_view name) {
  Key key{storage, std::u16string(name)};
  for (char16_t& c : key.upper) c = upperCase(c);
  return key;
}

Directory::Id Directory::find(Id storage, std::u16string_view name) const {
  auto found = order_.find(keyOf(storage, name));
  return found == order_.end() ? kNone : found->second;
}

Directory::Id Directory::add(Id storage, Entry entry) {
  if (free_.empty()) {
    free_.push_back(Id(entries_.size()));
    entries_.emplace_back();
  }
  Id id = free_.back();
  // If the name is taken, the slot stays in free_ for the next call.
  if (!order_.try_emplace(keyOf(storage, entry.name), id).second) return kNone;
  free_.pop_back();
  entry.parent = storage;
  entries_[id] = std::move(entry);
  return id;
}

bool Directory::rename(Id id, std::u16string name) {
  Entry& entry = entries_[id];
  Key key = keyOf(entry.parent, name);
  auto taken = order_.find(key);
  if (taken != order_.end() && taken->second != id) return false;  // its own name may change its case
  // Needs the old name, so entry.name changes last.
  order_.erase(keyOf(entry.parent, entry.name));
  order_.emplace(std::move(key), id);
  entry.name = std::move(name);
  return true;
}

std::vector<Directory::Id> Directory::elements(Id storage) const {
  std::vector<Id> result;
  // An empty name sorts before all others of the storage, so the walk begins at its first element.
  // The result is a copy, which lets callers change the table while they go through it.
  for (auto i = order_.lower_bound(Key{storage, {}}); i != order_.end() && i->first.storage == storage; ++i)
    result.push_back(i->second);
  return result;
}

void Directory::remove(Id id) {
  std::vector<Id> leaving{id};
  // The list grows while it is walked, hence the index. Streams have no elements and add nothing.
  for (size_t i = 0; i < leaving.size(); ++i) {
    for (Id element : elements(leaving[i])) leaving.push_back(element);
  }
  for (Id gone : leaving) {
    Entry& entry = entries_[gone];
    order_.erase(keyOf(entry.parent, entry.name));
    entry = {};
    // A later add() may give this Id to another element, so nobody may go on using the old one.
    free_.push_back(gone);
  }
}

void Directory::replace(Id storage, const Directory& from, Id fromStorage) {
  for (Id old : elements(storage)) remove(old);
  const Entry& source = from[fromStorage];
  Entry& target = entries_[storage];
  target.clsid = source.clsid;
  target.stateBits = source.stateBits;
  target.created = source.created;
  target.modified = source.modified;
  std::vector<std::pair<Id, Id>> storages{{fromStorage, storage}};
  for (size_t i = 0; i < storages.size(); ++i) {
    // Copied out of the list, because push_back below may move it. From here target is an Id; the
    // reference above could dangle once add() enlarges entries_.
    auto [source, target] = storages[i];
    for (Id element : from.elements(source)) {
      // The copied entry shares its Content with the other table, and add() sets the new parent.
      Id added = add(target, from[element]);
      if (!from[element].content) storages.push_back({element, added});
    }
  }
}

}  // namespace vr
