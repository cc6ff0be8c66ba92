// The totals of the report or of one group. Subtotals form a tree in their totaller's arena: each that is not
// at the innermost level has a node with the groups of the next one.
#pragma once
#include "engine/totals/group_key.h"
#include "engine/totals/totaller.h"

namespace vr {

class CrossTabTotallers;
class DSCrossTabTotaller;
class DSSubgroupNode;

// What all subtotals of one level have in common, worked out once for a totaller.
struct TotallerLevel {
  DSTotaller& totaller;
  DSTotallerArena& arena;
  const DSSubtotalInfo& info;
  const DSGroupSubtotalInfo* group = nullptr;  // null for the report
  const TotallerLevel* next = nullptr;

  std::vector<SummaryFeeder> feeders = {};
  const DSSummaryArray* supplied = nullptr;  // results from outside: see SuppliedTotals
  bool merged = false;                       // all records go into one subtotal
  // arrivesInOrder: the records of each group come together. endsOnClose: a group's totals are finished as
  // soon as the next group begins.
  bool arrivesInOrder = false, endsOnClose = false;
  bool keepsArrival = false;  // Records come in any order, and groups stand as their first ones came.
  bool handsOver = false;     // its groups leave when they end, and the arena is theirs alone
  bool arrangesHierarchy = false;
  GroupKeyFields keyFields = {};
  RecordField instanceId = {}, parentId = {};
  std::optional<FieldPlace> numberPlace = {};              // for original order
  std::shared_ptr<CrossTabTotallers> crossTabs = nullptr;  // Null if none stands in the areas of the level.
};

class DSSubtotaller {
 public:
  static constexpr uint32_t kNoPosition = ~0u;
  DSSubtotaller(const DSSubtotaller&) = delete;

  const TotallerLevel& level() const { return level_; }
  uint16_t GetLevel() const { return level_.info.GetLevel(); }
  virtual DSSubgroupNode* GetParentNode() const { return nullptr; }
  DSSubtotaller* GetParent() const;
  DSSubgroupNode* GetChildNode() const { return node_; }
  const DSSummaryArray& GetSummaries() const { return summaries_; }
  virtual MergeKind GetMergeKind() const { return MergeKind::None; }
  // Whether it is a DSMergedGroupSubtotaller. Its merge kind is None if the groups that it joins had one
  // value.
  virtual bool IsMerged() const { return false; }
  // The cross-tabs in the order of their descriptions.
  std::span<const std::unique_ptr<DSCrossTabTotaller>> GetCrossTabs() const;

  // ---- The records
  uint32_t GetRecordCount() const { return recordCount_; }
  uint32_t GetFirstReadingPosition() const { return asRead_.start; }
  uint32_t GetFirstSortedIndex() const { return firstSortedIndex_; }
  // Includes the ranges of groups that were cut off.
  virtual std::span<const RecordRange> GetRanges() const { return {&asRead_, 1}; }
  bool Holds(uint32_t index, IndexKind) const;
  std::optional<uint32_t> ReadingPositionOf(uint32_t sortedIndex) const;  // at the innermost level

  // ---- The first pass
  void StartAt(uint32_t position) { asRead_.start = firstSortedIndex_ = position; }
  ErrorCode AddRecord(DSRecordStore&);
  void EndOpenGroups();  // Ends the last groups at every level, and itself.

  // ---- The steps of finishing; each goes through all groups below
  // Sets where each group's records begin. The counter is the number of records before it.
  void NumberFirst(uint32_t& counter, bool endGroups);
  void RollUpAll();
  uint32_t SortAndCut();  // answers how many records were cut off
  void ArrangeHierarchy();
  void NumberAgain(uint32_t& counter);  // once groups have moved; also ends them
  void ComputePercentages(std::vector<const DSSummaryArray*>& byLevel);

 protected:
  explicit DSSubtotaller(const TotallerLevel&);
  ~DSSubtotaller() = default;

  const TotallerLevel& level_;
  DSSubgroupNode* node_ = nullptr;
  DSSummaryArray summaries_;
  RecordRange asRead_{kNoPosition, 0};
  uint32_t firstSortedIndex_ = kNoPosition, recordCount_ = 0;
  uint32_t crossTabs_ = 0;  // its number among those of the level

 private:
  void takeSuppliedResults();
  void rollUp();
  void endGroup(bool withRollUp);
};

class DSReportSubtotaller final : public DSSubtotaller {
 public:
  explicit DSReportSubtotaller(const TotallerLevel& level) : DSSubtotaller(level) { StartAt(0); }
};

struct HierarchyRecord {
  ArenaValue instanceId, parentId;  // Numeric ids are kept as numbers.
  uint16_t depth = 0;
  uint32_t childCount = 0;
};

class DSGroupSubtotaller : public DSSubtotaller {
 public:
  DSGroupSubtotaller(DSSubgroupNode& parent, const GroupKey&);

  DSSubgroupNode* GetParentNode() const final { return parent_; }
  void SetParentNode(DSSubgroupNode& node) { parent_ = &node; }
  GroupKey GetKey() const { return {first_.bytes(), second_.bytes()}; }
  int Compare(const GroupKey&) const;  // Answers below 0 if the group comes before the key.
  // Texts that count as equal may differ in their letters, and groups that end where a boolean changes have
  // both its values. Then the first record in the report's order, which may change, gives the group its name.
  void NoteSpelling(const GroupKey&);
  bool HasSeveralSpellings() const { return hasSeveralSpellings_; }

  HierarchyRecord* hierarchy = nullptr;  // Null unless its level arranges a hierarchy.
  void MergeHierarchyChild(const DSGroupSubtotaller&);

 protected:
  void noteSpellingsOf(const DSGroupSubtotaller&);

 private:
  DSSubgroupNode* parent_;
  ArenaValue first_, second_;
  bool hasSeveralSpellings_ = false;
};

// Stands for several groups, or for all records of a merged level.
class DSMergedGroupSubtotaller final : public DSGroupSubtotaller {
 public:
  DSMergedGroupSubtotaller(DSSubgroupNode& parent, MergeKind kind, const GroupKey& key = {})
      : DSGroupSubtotaller(parent, key), kind_(kind) {}

  bool IsMerged() const override { return true; }
  MergeKind GetMergeKind() const override { return kind_; }
  std::span<const RecordRange> GetRanges() const override;
  void Absorb(DSGroupSubtotaller&);  // Also takes over the groups within it.

 private:
  void addRange(RecordRange);

  MergeKind kind_;
  ArenaArray<RecordRange> ranges_;  // ascending, no two touch; none for a merged level
};

}  // namespace vr
