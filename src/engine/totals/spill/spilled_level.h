// The subtotals of one level in temporary storage. While records arrive, the last is still open in memory.
#pragma once
#include <algorithm>

#include "engine/totals/group_key.h"
#include "engine/totals/spill/stored_totals.h"
#include "engine/totals/subtotal_handle.h"
#include "framework/base/pool.h"

namespace vr {

class DSSpilledTotaller;

class SpilledLevel : public StoredLevel, public Pooled<SpilledLevel, 8192> {
 public:
  SpilledLevel(DSSpilledTotaller& owner, const DSSubtotalInfo& info, SpillFile& file)
      : StoredLevel(file), info(info), owner_(owner) {}
  const DSSubtotalInfo& info;

  ErrorCode Add(const DSSubtotalHandle&);  // the next one in the order of the report
  ErrorCode AddName(std::string_view);     // An empty one is that of the first record.
  void Trim();                             // No more subtotals follow.
  ErrorCode OnLoaded();                    // Refuses totals of other summaries.
  void FreeBuffers();
  void ForgetFieldPlaces();

  // ---- Subtotals by their index
  uint32_t GetCount() const;
  RecordRange GetPlace(uint32_t index) const;  // in sorted indexes
  MergeKind GetMergeKind(uint32_t index) const;
  uint32_t GetRangeCount(uint32_t index) const;
  RecordRange GetRange(uint32_t index, uint32_t range) const;
  std::optional<uint32_t> GetReadingPosition(uint32_t index, uint32_t sortedIndex) const;
  SpilledHierarchy GetHierarchy(uint32_t index) const;
  ErrorCode GetName(uint32_t index, std::string&);  // empty if none is stored
  bool IsNamedByFirstRecord(uint32_t index) const {
    return std::ranges::binary_search(spelledByRecord_, index);
  }
  ErrorCode ReadKey(uint32_t index, std::shared_ptr<const OwnedGroupKey>&);
  ErrorCode IsDiscarded(uint32_t index, bool&);  // See DSGroupSubtotalInfo.
  // Null if it is still open.
  ErrorCode GetSummaries(uint32_t index, std::shared_ptr<const OwnedSummaries>&);
  const DSSubtotaller* GetOpen(uint32_t index) const;  // null if it is not

  // ---- Finding
  struct Siblings {
    uint32_t first = 0, count = 0;
    bool contains(uint32_t index) const { return index - first < count; }
  };
  Siblings GetWithin(RecordRange place) const;  // The place is that of a subtotal in the level around it.
  std::optional<uint32_t> Find(uint32_t sortedIndex) const;
  std::optional<uint32_t> FindByReadingPosition(uint32_t position, Siblings) const;

 private:
  void noteOrder(const SpilledSubtotal&);
  ErrorCode readPacked(uint32_t index, std::string_view&);  // nothing if it has no summaries

  DSSpilledTotaller& owner_;
  std::vector<uint32_t> spelledByRecord_;  // ascending
  bool inReadingOrder_ = true;
  std::optional<GroupKeyFields> keyFields_;  // none until they are needed
  std::string packed_;
  mutable uint32_t searchPosition_ = 0;
  uint32_t lastRead_ = ~0u;  // whose summaries were read last
  std::shared_ptr<const OwnedSummaries> lastSummaries_;
  uint32_t lastJudged_ = ~0u;
  bool lastDiscarded_ = false;
};

}  // namespace vr
