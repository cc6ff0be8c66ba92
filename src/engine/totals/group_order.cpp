// Groups that move once their totals are known: ranked by summaries, cut to a top or bottom N, or arranged as
// a hierarchy.
#include <numeric>

#include "engine/totals/subgroup_node.h"

namespace vr {
namespace {

std::vector<uint32_t> positionsUpTo(size_t count) {
  std::vector<uint32_t> positions(count);
  std::iota(positions.begin(), positions.end(), 0u);
  return positions;
}

// Links groups, by their positions, to those whose instance ID is their parent ID.
class Hierarchy {
 public:
  // Marks a root: a group without a parent, or one cut loose from a cycle.
  static constexpr uint32_t kNone = ~0u;
  struct Member {
    uint32_t parent = kNone;
    std::vector<uint32_t> children;
    // The first is set once the member stands in the order, the second once breakCycleAbove has
    // walked over it.
    bool listed = false, passed = false;
  };
  std::vector<Member> members;
  std::vector<uint32_t> order;  // each root, followed by all that is below it

  Hierarchy(const DSSubgroupNode::Groups& groups, const TotallerLevel& level) : members(groups.size()) {
    // This is empty if the two IDs cannot be compared. Then no group has a parent, and the first
    // loop lists them all as roots. Otherwise the second loop picks up what no root leads to.
    const std::vector<uint32_t> byParentId = link(groups, level);
    for (uint32_t i = 0; i < members.size(); ++i)
      if (members[i].parent == kNone) list(i);
    for (uint32_t i : byParentId)
      if (!members[i].listed) list(breakCycleAbove(i));
  }

  // Lists all anew, so that those with the same parent have this order.
  void Rank(const std::vector<uint32_t>& ranked) {
    // The parents stay as link and breakCycleAbove left them; only the order among siblings and
    // among roots changes. The ranking has to hold each position once, or groups would be missing
    // from the order.
    order.clear();
    for (Member& member : members) member.children.clear();
    for (uint32_t i : ranked)
      if (members[i].parent != kNone) members[members[i].parent].children.push_back(i);
    for (uint32_t i : ranked)
      if (members[i].parent == kNone) list(i);
  }

 private:
  // All numeric types count as one, so a currency can be the parent ID of a plain number.
  static FieldType keptType(const RecordField& id) {
    return IsNumericType(id.GetType()) ? FieldType::Number : id.GetType();
  }

  std::vector<uint32_t> link(const DSSubgroupNode::Groups& groups, const TotallerLevel& level) {
    if (keptType(level.instanceId) != keptType(level.parentId)) return {};
    const auto compare =
        ValueOrder::Exact(keptType(level.parentId), level.info.GetTotallerInfo().GetStringCompare());
    auto less = [&](const void* a, const void* b) {
      return compare(a, b) < 0;
    };
    auto parentIdOf = [&](uint32_t i) -> const void* {
      return groups[i]->hierarchy->parentId.data();
    };
    std::vector<uint32_t> byParentId = positionsUpTo(groups.size());
    // Groups with equal parent IDs now stand together, so the children of an instance ID are one
    // stretch that a binary search finds.
    std::ranges::stable_sort(byParentId, less, parentIdOf);

    for (uint32_t parent : byParentId) {
      const void* id = groups[parent]->hierarchy->instanceId.data();
      // A null instance ID is nobody's parent, so groups with a null parent ID do not end up below
      // it.
      if (!id) continue;
      auto child = std::ranges::lower_bound(byParentId, id, less, parentIdOf);
      for (; child != byParentId.end() && !less(id, parentIdOf(*child)); ++child) {
        // A group is not its own child, and if several groups share an instance ID, the first one
        // in this order gets the children.
        if (*child == parent || members[*child].parent != kNone) continue;
        members[*child].parent = parent;
        members[parent].children.push_back(*child);
      }
    }
    return byParentId;
  }

  void list(uint32_t root) {
    // A stack of its own, instead of recursion, bears a hierarchy of any depth. Children go on it
    // backwards so that the first comes off first: if 0 has the children 1 and 2, and 1 has the
    // child 3, the order is 0, 1, 3, 2.
    for (std::vector<uint32_t> waiting{root}; !waiting.empty();) {
      Member& member = members[order.emplace_back(waiting.back())];
      member.listed = true;
      waiting.pop_back();
      waiting.insert(waiting.end(), member.children.rbegin(), member.children.rend());
    }
  }

  // Who has no root lies in a cycle, or hangs from one. Answers the member of the cycle that becomes a root.
  uint32_t breakCycleAbove(uint32_t i) {
    while (!std::exchange(members[i].passed, true)) i = members[i].parent;
    // The walk stopped at the first member it met twice, which lies in the cycle itself. If 0
    // hangs from 1, and 1 and 2 from each other, it passes 0, 1, 2 and stops at 1. Cut from 2,
    // that becomes the root above both others.
    std::erase(members[std::exchange(members[i].parent, kNone)].children, i);
    return i;
  }
};

// Then the totals by which groups are ranked are known only once the hierarchy is.
bool isRankedAcrossHierarchy(const TotallerLevel& level) {
  return level.info.KeepsSummaries() && std::ranges::any_of(level.group->GetSortKeys(), [&](auto& key) {
           return level.info.GetSummaries()[key.summary].IsHierarchical();
         });
}

}  // namespace

// Each result is worked out once: that of a live summary may take long.
std::vector<uint32_t> DSSubgroupNode::rankBySummaries() const {
  const std::vector<DSGroupSubtotalInfo::SortKey>& keys = level_.group->GetSortKeys();
  // The results stand group by group: with two keys, the second result of group 3 is at 3 * 2 + 1
  // = 7.
  std::vector<SummarySlot> results;
  for (const DSGroupSubtotaller* group : groups_)
    for (auto key : keys) results.push_back(group->GetSummaries().GetResult(key.summary));

  std::vector<uint32_t> ranked = positionsUpTo(groups_.size());
  std::ranges::stable_sort(ranked, [&](size_t a, size_t b) {
    for (size_t k = 0; k < keys.size(); ++k) {
      const DSSummaryInfo& summary = level_.info.GetSummaries()[keys[k].summary];
      if (const int order =
              summary.CompareResults(results[a * keys.size() + k], results[b * keys.size() + k]))
        return keys[k].descending ? order > 0 : order < 0;
    }
    // Groups that tie in all keys stand as their first records were read.
    return groups_[a]->GetFirstReadingPosition() < groups_[b]->GetFirstReadingPosition();
  });
  return ranked;
}

uint32_t DSSubgroupNode::SortAndCut() {
  Settle();
  if (level_.group->GetSortKeys().empty() || !level_.info.KeepsSummaries()) return 0;
  inReadingOrder_ = false;
  const RDGroupOptions& options = level_.group->GetOptions();
  const std::vector<uint32_t> ranked = rankBySummaries();
  // An N of 0 keeps all groups, as does one not below their number: of five groups, 3 keeps three,
  // but 0 or 8 keeps five.
  const size_t n = options.GetTopOrBottomN(), kept = n && n < ranked.size() ? n : ranked.size();

  // The copy is needed because groups_ is overwritten while the ranking still refers to old
  // positions. Each kept group leaves a null behind. With the ranking 2, 0, 1 and an N of 2,
  // groups 2 and 0 are kept and the rest is group 1.
  std::vector<DSGroupSubtotaller*> rest(groups_.begin(), groups_.end());
  groups_.truncate(kept);
  for (size_t i = 0; i < kept; ++i) groups_[i] = std::exchange(rest[ranked[i]], nullptr);
  std::erase(rest, nullptr);

  uint32_t removed = 0;
  // Only records of discarded groups count as removed. Those merged into the others group remain
  // in the totals, and that group stands last, whatever its own total.
  if (options.DiscardsOtherGroups()) {
    for (const DSGroupSubtotaller* group : rest) removed += group->GetRecordCount();
  } else if (!rest.empty()) {
    auto* others = level_.arena.Make<DSMergedGroupSubtotaller>(*this, MergeKind::Others);
    for (DSGroupSubtotaller* group : rest) others->Absorb(*group);
    groups_.append(level_.arena, others);
  }
  return removed;
}

void DSSubgroupNode::Absorb(DSSubgroupNode& other) {
  inReadingOrder_ = false;
  for (DSGroupSubtotaller* group : other.Settle()) {
    // Only groups still in this node's finder can be matched. Once MoveGroupsTo has emptied it, a
    // group with a known key would be put in as a new one.
    const auto place = finder_.Search(group->GetKey());
    if (!place.group) {
      group->SetParentNode(*this);
      finder_.Put(place, *group);
      continue;
    }
    auto* joined = place.group->IsMerged() ? static_cast<DSMergedGroupSubtotaller*>(place.group) : nullptr;
    if (!joined) {
      // The first match puts a merged group in the place of the one found, which it absorbs. Later
      // matches of this key find it there and join it.
      joined = level_.arena.Make<DSMergedGroupSubtotaller>(*this, MergeKind::None, place.group->GetKey());
      joined->hierarchy = place.group->hierarchy;
      joined->Absorb(*place.group);
      finder_.Put(place, *joined);
    }
    joined->Absorb(*group);
  }
  // The groups live on in this node or in its merged groups; only the array of pointers is given
  // back.
  other.groups_.release(level_.arena);
}

void DSSubgroupNode::ArrangeHierarchy() {
  if (!level_.group->ArrangesHierarchy()) return;
  inReadingOrder_ = false;
  // Hierarchy reads the IDs from these records without a check, so each group must have one by
  // then.
  for (DSGroupSubtotaller* group : groups_)
    if (!group->hierarchy) group->hierarchy = level_.arena.Make<HierarchyRecord>();
  Hierarchy tree(groups_, level_);
  // Backwards, each group comes after all that are below it.
  for (size_t i = tree.order.size(); i--;)
    for (uint32_t child : tree.members[tree.order[i]].children)
      groups_[tree.order[i]]->MergeHierarchyChild(*groups_[child]);
  if (isRankedAcrossHierarchy(level_)) {
    // The hierarchical totals are complete only after the merging above, so the ranking is made
    // anew. The others group goes behind the rest again, wherever its total would put it.
    std::vector<uint32_t> ranked = rankBySummaries();
    std::ranges::stable_partition(
        ranked, [&](uint32_t i) { return groups_[i]->GetMergeKind() != MergeKind::Others; });
    tree.Rank(ranked);
  }

  // Positions in the tree mean the old order, which the loop overwrites.
  const std::vector<DSGroupSubtotaller*> before(groups_.begin(), groups_.end());
  for (size_t i = 0; i < before.size(); ++i) {
    const Hierarchy::Member& member = tree.members[tree.order[i]];
    groups_[i] = before[tree.order[i]];
    HierarchyRecord& record = *groups_[i]->hierarchy;
    record.childCount = uint32_t(member.children.size());
    // A parent comes before its children in the order, so its depth is already known here. The
    // depth stops at the largest value of its type instead of wrapping round to 0.
    if (member.parent != Hierarchy::kNone)
      record.depth = uint16_t(std::min(before[member.parent]->hierarchy->depth + 1, UINT16_MAX));
  }
}

}  // namespace vr
