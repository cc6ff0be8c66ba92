// All elements of a compound file, or of one transaction, in one table: however deep a file nests its
// storages, nothing here calls itself.
#pragma once
#include <map>
#include <string>
#include <vector>

#include "platform/storage/content.h"

namespace vr {

class Directory {
 public:
  using Id = uint32_t;  // stays the same in a copy of the table
  static constexpr Id kRoot = 0, kNone = UINT32_MAX;

  struct Entry {
    std::u16string name;
    std::shared_ptr<Content> content;  // null: a storage
    GUID clsid;
    uint32_t stateBits = 0;             // the application's own
    int64_t created = 0, modified = 0;  // 100 ns since 1601; streams have none
    Id parent = kNone;
  };

  Directory() : entries_(1) {}
  Entry& operator[](Id id) { return entries_[id]; }
  const Entry& operator[](Id id) const { return entries_[id]; }

  Id find(Id storage, std::u16string_view name) const;  // without case
  Id add(Id storage, Entry);                            // kNone when the name is taken
  bool rename(Id, std::u16string name);                 // false when the name is taken
  void remove(Id);                                      // with all that it holds
  std::vector<Id> elements(Id storage) const;           // in the order of the format
  // Replaces the storage by one of another table. It keeps its name.
  void replace(Id storage, const Directory& from, Id fromStorage);

 private:
  struct Key {  // a storage's elements follow each other: short names first, then by upper-case letters
    Id storage;
    std::u16string upper;
    bool operator<(const Key&) const;
  };
  static Key keyOf(Id storage, std::u16string_view name);

  std::vector<Entry> entries_;
  std::vector<Id> free_;
  std::map<Key, Id> order_;
};

bool isElementName(std::u16string_view);  // 1 to 31 units, without / \ : !

}  // namespace vr
