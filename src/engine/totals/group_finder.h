// The groups of one node while they arrive in any order.
#pragma once
#include "engine/totals/bytes_index.h"
#include "engine/totals/subtotaller.h"

namespace vr {

// Comparing values is slow, and different bytes may mean one group, as the days of a month do. So each key is
// placed among the sorted groups only once, and known by its bytes afterwards.
class GroupFinder {
 public:
  explicit GroupFinder(DSTotallerArena& arena) : arena_(arena) {}

  DSGroupSubtotaller* FindByBytes(const GroupKey& key) {
    auto matches = [&](uint32_t i) {
      return seen_[i].first.bytes() == key.first && seen_[i].second.bytes() == key.second;
    };
    if (seen_.empty()) return nullptr;
    if (!matches(last_)) {
      const std::optional<uint32_t> found = index_.find(hashOf(key), matches);
      if (!found) return nullptr;
      last_ = *found;
    }
    return seen_[last_].group;
  }
  void Remember(const GroupKey&, DSGroupSubtotaller&);

  struct Place {
    uint32_t run = 0, index = 0;
    DSGroupSubtotaller* group = nullptr;  // If null, a group with the key belongs before this place.
  };
  Place Search(const GroupKey&) const;
  void Put(const Place&, DSGroupSubtotaller&);  // Inserts a new group, or replaces the one at that place.

  // Moves them in their order; the finder is empty afterwards.
  void MoveGroupsTo(ArenaArray<DSGroupSubtotaller*>&);

 private:
  struct Seen {
    ArenaValue first, second;
    DSGroupSubtotaller* group;
  };
  using Run = ArenaArray<DSGroupSubtotaller*>;
  static uint32_t hashOf(const GroupKey& key) {
    return hashOfBytes(key.first, key.second.empty() ? 0 : hashOfBytes(key.second));
  }

  DSTotallerArena& arena_;
  ArenaArray<Seen> seen_;
  BytesIndex index_;
  uint32_t last_ = 0;
  ArenaArray<Run> runs_;  // sorted, and short, so that a new group moves few others
};

}  // namespace vr
