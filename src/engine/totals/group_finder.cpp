/*
 * Keeps the groups of one node sorted while they arrive in any order, in a row of short sorted
 * runs. Search gives the place that Put then takes, so no other Put may come between, since it can
 * shift or split runs.
 */
#include "engine/totals/group_finder.h"

namespace vr {
namespace {

// A run that reaches 256 groups is split into two of 128, so an insertion shifts at most 255
// pointers in its run.
constexpr uint32_t kLongestRun = 256;

}  // namespace

void GroupFinder::Remember(const GroupKey& key, DSGroupSubtotaller& group) {
  seen_.append(arena_, {ArenaValue(arena_, key.first), ArenaValue(arena_, key.second), &group});
  last_ = seen_.size() - 1;
  index_.add(arena_, hashOf(key), last_);
}

GroupFinder::Place GroupFinder::Search(const GroupKey& key) const {
  if (runs_.empty()) return {};
  auto before = [&](const DSGroupSubtotaller* group) {
    return group->Compare(key) < 0;
  };
  // The last run is left out here, so a key beyond all groups still gets a run, at whose end it
  // belongs.
  const Run* run =
      std::partition_point(runs_.begin(), runs_.end() - 1, [&](const Run& r) { return before(r.back()); });
  DSGroupSubtotaller** at = std::partition_point(run->begin(), run->end(), before);
  const bool found = at != run->end() && (*at)->Compare(key) == 0;
  return {uint32_t(run - runs_.begin()), uint32_t(at - run->begin()), found ? *at : nullptr};
}

void GroupFinder::Put(const Place& place, DSGroupSubtotaller& group) {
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

void GroupFinder::MoveGroupsTo(ArenaArray<DSGroupSubtotaller*>& groups) {
  for (Run& run : runs_) {
    for (DSGroupSubtotaller* group : run) groups.append(arena_, group);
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

}  // namespace vr
