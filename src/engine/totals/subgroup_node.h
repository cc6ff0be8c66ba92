// The groups of one level within one subtotal, in their order.
#pragma once
#include "engine/totals/group_finder.h"
#include "engine/totals/subtotaller.h"

namespace vr {

class DSSubgroupNode {
 public:
  using Groups = ArenaArray<DSGroupSubtotaller*>;
  DSSubgroupNode(const TotallerLevel& level, DSSubtotaller& owner)
      : level_(level), owner_(owner), finder_(level.arena) {}

  const TotallerLevel& level() const { return level_; }
  DSSubtotaller& GetOwner() const { return owner_; }
  // Unless groups arrive in order, they are here only after Settle.
  const Groups& GetGroups() const { return groups_; }
  // The position of the group that holds the record.
  std::optional<uint32_t> FindPosition(uint32_t index, IndexKind) const;

  ErrorCode AddRecord(DSRecordStore&);
  const Groups& Settle();  // Call it when no more groups arrive.

  // ---- Once the totals are known (group_order.cpp); only its own groups
  uint32_t SortAndCut();         // answers how many records were cut off
  void Absorb(DSSubgroupNode&);  // The other node's groups join those with the same values.
  void ArrangeHierarchy();

 private:
  ErrorCode addToMergedLevel(DSRecordStore&);
  ErrorCode addInOrder(const GroupKey&, DSRecordStore&);
  ErrorCode addByValue(const GroupKey&, DSRecordStore&);
  bool continuesLastGroup(const GroupKey&) const;
  void forgetEndedGroup();
  DSGroupSubtotaller* createGroup(const GroupKey&);
  ErrorCode addTo(DSGroupSubtotaller&, DSRecordStore&);
  ErrorCode placeInHierarchy(DSGroupSubtotaller&, DSRecordStore&);
  std::vector<uint32_t> rankBySummaries() const;

  const TotallerLevel& level_;
  DSSubtotaller& owner_;
  Groups groups_;
  GroupFinder<DSGroupSubtotaller> finder_;
  ArenaValue lastBoolean_;               // The value in the previous record, for a level in original order.
  mutable uint32_t searchPosition_ = 0;  // the group that was found last
  bool inReadingOrder_ = true;           // No group has moved yet.
};

}  // namespace vr
