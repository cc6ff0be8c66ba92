/*
 * Answers questions about one stored subtotal by passing its index to its level, and finds its
 * relatives through ranges of sorted indexes. The first sorted index leads to the outer subtotal
 * that holds it, and the range of that one gives the siblings. Keys and summaries are read when
 * first wanted.
 */
#include "engine/totals/spill/spilled_subtotal_handle.h"

#include "engine/totals/subtotaller.h"
#include "report/objects/group_naming.h"

namespace vr {

DSSpilledSubtotalHandle::DSSpilledSubtotalHandle(DSSpilledTotaller& totaller, uint16_t level, uint32_t index,
                                                 const GroupPath& path)
    : DSSubtotalHandle(totaller, totaller.GetLevel(level).info, path),
      spilled_(totaller),
      level_(totaller.GetLevel(level)),
      index_(index) {}

uint16_t DSSpilledSubtotalHandle::GetHierarchyDepth() const {
  return level_.GetHierarchy(index_).depth;
}

uint32_t DSSpilledSubtotalHandle::GetHierarchyChildCount() const {
  const SpilledHierarchy hierarchy = level_.GetHierarchy(index_);
  // The count is kept in two 16-bit halves, the low one first: {5, 1} gives 5 + 65536 = 65541.
  return hierarchy.childCount[0] | uint32_t(hierarchy.childCount[1]) << 16;
}

// ---- The name and its summaries

ErrorCode DSSpilledSubtotalHandle::GetGroupName(std::string& name) const {
  name.clear();
  if (GetLevel() && HasLastingNames(groupInfo().GetOptions()))
    if (auto e = level_.GetName(index_, name)) return e;
  // An empty name means that none is stored here, so the base class has to work it out.
  return name.empty() ? DSSubtotalHandle::GetGroupName(name) : ErrorCode();
}

ErrorCode DSSpilledSubtotalHandle::getKey(GroupKey& key) const {
  // A merged subtotal is given an empty key, without any reading.
  if (!key_ && GetMergeKind() == MergeKind::None)
    if (auto e = level_.ReadKey(index_, key_)) return e;
  key = key_ ? key_->Get() : GroupKey();
  return 0;
}

ErrorCode DSSpilledSubtotalHandle::GetSummaries(const DSSummaryArray*& summaries) const {
  // Open subtotals must be caught first: for them the level answers null, which would be
  // dereferenced below.
  if (const DSSubtotaller* open = level_.GetOpen(index_)) {
    summaries = &open->GetSummaries();
    return 0;
  }
  if (!summaries_)
    if (auto e = level_.GetSummaries(index_, summaries_)) return e;
  summaries = &summaries_->array;
  return 0;
}

// ---- Other groups

uint32_t DSSpilledSubtotalHandle::GetChildCount() const {
  return spilled_.GetChildren(GetLevel(), index_).count;
}

SubtotalHandle DSSpilledSubtotalHandle::child(uint32_t index) const {
  const uint32_t first = spilled_.GetChildren(GetLevel(), index_).first;
  return std::make_unique<DSSpilledSubtotalHandle>(spilled_, GetLevel() + 1, first + index,
                                                   pathOf(GetLevel() + 1, index));
}

std::optional<uint32_t> DSSpilledSubtotalHandle::childHolding(uint32_t sortedIndex) const {
  const SpilledLevel::Siblings children = spilled_.GetChildren(GetLevel(), index_);
  if (!children.count) return {};
  // Indexes count through the whole level. With children from 7 on, a find of 9 is child 2.
  return *spilled_.GetLevel(GetLevel() + 1).Find(sortedIndex) - children.first;
}

SubtotalHandle DSSpilledSubtotalHandle::sibling(int step) const {
  if (!GetLevel()) return nullptr;
  const uint16_t outer = GetLevel() - 1;
  const SpilledLevel::Siblings siblings =
      spilled_.GetChildren(outer, *spilled_.GetLevel(outer).Find(firstSortedIndex()));
  const uint32_t index = index_ + uint32_t(step);
  // This also refuses a step back from the first: with siblings 4 to 6, index 3 gives 3 - 4, which
  // wraps to a huge number, not below the count of 3.
  if (!siblings.contains(index)) return nullptr;
  return std::make_unique<DSSpilledSubtotalHandle>(spilled_, GetLevel(), index,
                                                   pathOf(GetLevel(), index - siblings.first));
}

SubtotalHandle DSSpilledSubtotalHandle::parent() const {
  const uint16_t outer = GetLevel() - 1;
  return std::make_unique<DSSpilledSubtotalHandle>(
      spilled_, outer, *spilled_.GetLevel(outer).Find(firstSortedIndex()), path.first(outer));
}

}  // namespace vr
