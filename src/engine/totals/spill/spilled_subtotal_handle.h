// Reads a subtotal in temporary storage.
#pragma once
#include "engine/totals/spill/spilled_totaller.h"

namespace vr {

// A light reference to a subtotal: its level and its index there. Making one reads nothing from
// storage. Counts and ranges are asked of the level each time, while the key and the summaries
// stay here once read.
class DSSpilledSubtotalHandle final : public DSSubtotalHandle, public Pooled<DSSpilledSubtotalHandle> {
 public:
  DSSpilledSubtotalHandle(DSSpilledTotaller&, uint16_t level, uint32_t index, const GroupPath&);

  ErrorCode GetGroupName(std::string&) const override;
  MergeKind GetMergeKind() const override { return level_.GetMergeKind(index_); }
  uint16_t GetHierarchyDepth() const override;
  uint32_t GetHierarchyChildCount() const override;
  bool IsNamedByFirstRecord() const override { return level_.IsNamedByFirstRecord(index_); }
  uint32_t GetRecordCount() const override { return level_.GetPlace(index_).count; }
  uint32_t GetRangeCount() const override { return level_.GetRangeCount(index_); }
  RecordRange GetRange(uint32_t index) const override { return level_.GetRange(index_, index); }
  ErrorCode GetSummaries(const DSSummaryArray*&) const override;
  // Grids are sought by the first sorted index of the subtotal, not by its index in the level.
  ErrorCode GetCrossTab(const DSCrossTabTotallerInfo& info, Ref<DSCrossTabGrid>& grid) const override {
    return spilled_.GetGrids().GetGrid(firstSortedIndex(), info, grid);
  }
  uint32_t GetChildCount() const override;

 private:
  uint32_t firstSortedIndex() const override { return level_.GetPlace(index_).start; }
  ErrorCode getKey(GroupKey&) const override;
  SubtotalHandle child(uint32_t index) const override;
  std::optional<uint32_t> childHolding(uint32_t sortedIndex) const override;
  SubtotalHandle sibling(int step) const override;
  SubtotalHandle parent() const override;

  DSSpilledTotaller& spilled_;
  // Owned by the totaller, whose Init replaces its levels: a handle must not be used after that.
  SpilledLevel& level_;
  uint32_t index_;
  // Filled by const getters. Sharing keeps stored summaries alive with the handle, even when the
  // level has gone on to others.
  mutable std::shared_ptr<const OwnedGroupKey> key_;
  mutable std::shared_ptr<const OwnedSummaries> summaries_;
};

}  // namespace vr
