// The groups of one node while they arrive in any order.
#pragma once
#include "engine/totals/bytes_index.h"
#include "engine/totals/group_key.h"

namespace vr {

// Comparing values is slow, and different bytes may mean one group, as the days of a month do. So each key is
// placed among the sorted groups only once, and known by its bytes afterwards.
template <class Group>  // It has Compare: see DSGroupSubtotaller.
class GroupFinder {
 public:
  explicit GroupFinder(DSTotallerArena& arena) : arena_(arena) {}

  Group* FindByBytes(const GroupKey& key) const {
    const std::optional<uint32_t> found = index_.find(hashOf(key), [&](uint32_t i) {
      return sameBytes(seen_[i].first.bytes(), key.first) && sameBytes(seen_[i].second.bytes(), key.second);
    });
    return found ? seen_[*found].group : nullptr;
  }
  // Finds the group for a key. If there is none, `create` makes one.
  template <class Create>
  ErrorCode FindOrCreate(const GroupKey& key, Group*& group, Create&& create) {
    if ((group = FindByBytes(key))) return 0;
    const Place place = Search(key);
    group = place.group;
    if (!group) {
      if (auto e = create(group)) return e;
      Put(place, *group);
    }
    Remember(key, *group);
    return 0;
  }
  // Whoever knows the group of a new key by other means may tell it here.
  void Remember(const GroupKey& key, Group& group) {
    seen_.append(arena_, {ArenaValue(arena_, key.first), ArenaValue(arena_, key.second), &group});
    index_.add(arena_, hashOf(key), seen_.size() - 1);
  }

  struct Place {
    uint32_t run = 0, index = 0;
    Group* group = nullptr;  // If null, a group with the key belongs before this place.
  };
  Place Search(const GroupKey& key) const {
    if (runs_.empty()) return {};
    auto before = [&](const Group* group) {
      return group->Compare(key) < 0;
    };
    const Run* run =
        std::partition_point(runs_.begin(), runs_.end() - 1, [&](const Run& r) { return before(r.back()); });
    Group** at = std::partition_point(run->begin(), run->end(), before);
    const bool found = at != run->end() && (*at)->Compare(key) == 0;
    return {uint32_t(run - runs_.begin()), uint32_t(at - run->begin()), found ? *at : nullptr};
  }
  // Inserts a new group, or replaces the one at that place.
  void Put(const Place& place, Group& group) {
    if (runs_.empty()) runs_.append(arena_, {});
    Run& run = runs_[place.run];
    if (place.group) {
      run[place.index] = &group;
      return;
    }
    run.insert(arena_, place.index, &group);
    if (run.size() < kLongestRun) return;
    Run upper;
    upper.resize(arena_, kLongestRun / 2);
    std::copy(run.begin() + kLongestRun / 2, run.end(), upper.begin());
    run.truncate(kLongestRun / 2);
    runs_.insert(arena_, place.run + 1, upper);
  }

  // Moves the groups in their order; the finder is empty afterwards.
  void MoveGroupsTo(ArenaArray<Group*>& groups) {
    for (Run& run : runs_) {
      for (Group* group : run) groups.append(arena_, group);
      run.release(arena_);
    }
    for (Seen& key : seen_) {
      key.first.release(arena_);
      key.second.release(arena_);
    }
    runs_.release(arena_);
    seen_.release(arena_);
    index_.release(arena_);
  }

 private:
  static constexpr uint32_t kLongestRun = 256;
  struct Seen {
    ArenaValue first, second;
    Group* group;
  };
  using Run = ArenaArray<Group*>;

  static uint32_t hashOf(const GroupKey& key) {
    return hashOfBytes(key.first, key.second.empty() ? 0 : hashOfBytes(key.second));
  }

  DSTotallerArena& arena_;
  ArenaArray<Seen> seen_;
  BytesIndex index_;
  ArenaArray<Run> runs_;  // sorted, and short, so that a new group moves few others
};

}  // namespace vr
