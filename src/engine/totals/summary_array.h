// The summaries of one group. They are live while values arrive, and finished once they are results.
#pragma once
#include "engine/totals/summary_info.h"

namespace vr {

class DSRecordStore;

// The array owns nothing: its slots lie in the arena, which is the same in every call, and the list outlives
// it. A summary field that it does not have answers error::notSupported.
class DSSummaryArray {
 public:
  DSSummaryArray() = default;
  // Owners of very many arrays that are alike keep only the slots, while these are live.
  DSSummaryArray(const DSSummaryInfoList& infos, SummarySlot* slots) : infos_(&infos), slots_(slots) {}
  DSSummaryArray(const DSSummaryArray&) = delete;
  void Init(const DSSummaryInfoList&, DSTotallerArena&);
  // The copy shares nothing with the original but the list.
  void CopyFrom(const DSSummaryArray&, DSTotallerArena&);
  void CopyResults(const DSSummaryArray&, DSTotallerArena&);  // The copy is finished, also of live summaries.
  void TakeFrom(DSSummaryArray&);                             // Both arrays must lie in the same arena.
  void Clear() {
    slots_ = nullptr;
    finished_ = false;
  }

  const DSSummaryInfoList* GetInfos() const { return infos_; }
  SummarySlot* GetSlots() const { return slots_; }
  uint16_t GetSize() const { return slots_ ? infos_->size() : 0; }
  bool IsFinished() const { return finished_; }
  RDSummaryFieldDefinitionBase* GetSummaryField(uint16_t index) const;
  ErrorCode FindIndex(const RDFieldDefinition& summaryField, uint16_t& index) const;

  // ---- While it is live. Values are those of the description's value and second field; null adds nothing.
  ErrorCode AddValue(uint16_t index, const void* value, const void* second, DSTotallerArena&);
  // Ask the record for the values. `firstOfGroup` is for summaries with DSSummaryInfo::firstRecordOnly.
  ErrorCode AddRecord(uint16_t index, DSRecordStore&, bool firstOfGroup, DSTotallerArena&);
  ErrorCode AddRecordForField(const RDFieldDefinition&, DSRecordStore&, bool firstOfGroup, DSTotallerArena&);
  ErrorCode AddRecordForIndexes(DSRecordStore&, std::span<const uint16_t>, bool firstOfGroup,
                                DSTotallerArena&);
  void Merge(const DSSummaryArray& sameList, DSTotallerArena&);
  void Merge(const DSSummaryArray& sameList, std::span<const uint16_t> indexes, DSTotallerArena&);
  // The other array is of a deeper level with a list of its own: each summary takes in its source there (see
  // DSSummaryInfo::SetSource).
  void MergeFromSubtotal(const DSSummaryArray& deeper, std::span<const uint16_t> indexes, DSTotallerArena&);
  ErrorCode ResetSummary(const RDFieldDefinition&, DSTotallerArena&);
  void Finish(DSTotallerArena&);

  // ---- Finished results
  ErrorCode ComputePercentage(const RDFieldDefinition& percentage, const void* total);
  void SetResult(uint16_t index, const void* bytes, DSTotallerArena&);  // The array is finished from then on.
  ErrorCode GetResultBytes(const RDFieldDefinition&, const void*& bytes) const;
  const void* GetResultBytesAt(uint16_t index) const;  // null for no result; a count is never null
  bool IsZeroResult(uint16_t index) const { return GetResult(index).state == SummarySlot::Zero; }

  // ---- At any time
  SummarySlot GetResult(uint16_t index) const;
  Ref<DSDataValue> GetValueAt(uint16_t index) const;  // Answers a copy, or null if there is no result.
  ErrorCode GetValue(const RDFieldDefinition&, Ref<DSDataValue>&) const;
  int Compare(const DSSummaryArray& sameList, const RDFieldDefinition&) const;

 private:
  DSSummary& liveSummary(uint16_t index, DSTotallerArena&);
  void mergeSlot(uint16_t index, const SummarySlot&, DSTotallerArena&);

  const DSSummaryInfoList* infos_ = nullptr;
  SummarySlot* slots_ = nullptr;
  bool finished_ = false;
};

// Summaries outside a totaller, with all that they need: running totals, or the totals that a drill-down is
// given. A copy has the same values, live or finished, and goes its own way.
class OwnedSummaries {
 public:
  explicit OwnedSummaries(const DSSummaryInfoList& infos) : infos_(&infos) { array.Init(infos, arena); }
  explicit OwnedSummaries(const DSSummaryArray& from) : infos_(from.GetInfos()) {
    array.CopyFrom(from, arena);
  }
  OwnedSummaries(const OwnedSummaries& other) : OwnedSummaries(other.array) {}

  DSTotallerArena arena{128};
  DSSummaryArray array;

 private:
  Ref<const DSSummaryInfoList> infos_;
};

}  // namespace vr
