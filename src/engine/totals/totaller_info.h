// What a totaller totals, level by level: 0 is the report, 1 to n are its groups from the outermost.
#pragma once
#include "engine/totals/summary_info.h"
#include "report/objects/group_options.h"

namespace vr {

class DSCrossTabTotallerInfo;
class DSTotallerInfo;
class RDAreaPair;
class RDDetailValueGridDefinition;
class RDFormattedReport;

class DSSubtotalInfo {
 public:
  DSSubtotalInfo(const DSSubtotalInfo&) = delete;
  ~DSSubtotalInfo();

  uint16_t GetLevel() const { return level_; }
  const DSTotallerInfo& GetTotallerInfo() const { return totaller_; }
  const DSSummaryInfoList& GetSummaries() const { return *summaries_; }
  bool KeepsSummaries() const;  // If false, they are supplied from outside.
  bool EndsGroupsOnClose() const;

  // The next four lists are indexes into the summaries.
  const std::vector<uint16_t>& GetRecordFed() const { return recordFed_; }
  const std::vector<uint16_t>& GetMergedFrom(uint16_t level) const { return mergedFrom_[level]; }
  const std::vector<uint16_t>& GetPercentages() const { return percentages_; }
  const std::vector<uint16_t>& GetHierarchical() const { return hierarchical_; }
  // The outermost level whose summaries are merged from those of this one; without any, its own.
  uint16_t GetConsumerLevel() const { return consumerLevel_; }

  // The cross-tabs in the sections of its level.
  const std::vector<std::unique_ptr<DSCrossTabTotallerInfo>>& GetCrossTabs() const { return crossTabs_; }

 protected:
  DSSubtotalInfo(const DSTotallerInfo&, uint16_t level);

 private:
  friend class DSTotallerInfo;
  ErrorCode describeCrossTab(RDReportObject&);  // in the sections of its level

  const DSTotallerInfo& totaller_;
  uint16_t level_, consumerLevel_;
  Ref<DSSummaryInfoList> summaries_ = makeRef<DSSummaryInfoList>();
  std::vector<uint16_t> recordFed_, percentages_, hierarchical_;
  std::vector<std::vector<uint16_t>> mergedFrom_;
  std::vector<std::unique_ptr<DSCrossTabTotallerInfo>> crossTabs_;
};

class DSReportSubtotalInfo : public DSSubtotalInfo {
 public:
  explicit DSReportSubtotalInfo(const DSTotallerInfo& totaller) : DSSubtotalInfo(totaller, 0) {}
};

// A data source sorts its records as the totaller orders the groups: level by level, by the group field with
// GetOrder, then, where that is kOwnGroupKey, by the second field with GetSecondOrder. For a level in
// original order it sorts by the group's number, which the totaller writes into each record.
class DSGroupSubtotalInfo : public DSSubtotalInfo {
 public:
  // Values of the formula that orders specified groups, in hundredths. Named groups lie below them.
  static constexpr double kTopNOthersKey = -100, kOthersKey = 0, kDiscardedKey = 100, kOwnGroupKey = 200;
  struct SortKey {
    uint16_t summary;  // its index
    bool descending;
  };

  DSGroupSubtotalInfo(const DSTotallerInfo&, uint16_t level, const RDGroupOptions&);

  const RDGroupOptions& GetOptions() const { return options_; }  // a copy
  RDFieldDefinition* GetGroupField() const;   // In specified order this is the ordering formula.
  RDFieldDefinition* GetSecondField() const;  // The condition field, if others keep their own groups.
  RDFieldDefinition* GetOrderFormula() const { return orderFormula_.get(); }
  RDFormulaFieldDefinition* GetNameFormula() const;  // Null unless it names the groups.
  const ValueOrder& GetOrder() const { return order_; }
  const ValueOrder& GetSecondOrder() const { return secondOrder_; }
  // Others that are discarded still have their group, while there are records of theirs. What it asks is true
  // for such, despite its name.
  bool HasDiscardedGroup() const { return options_.IsSpecifiedOrderWithOthersKept(); }
  // Also where the value is null, since the condition of a named group has read a null.
  bool IsDiscarded(const void* groupFieldValue) const;
  bool IsOriginalOrder() const { return options_.GetSortDirection() == vrOriginalOrder; }
  bool GroupsArriveInOrder() const;
  bool IsHierarchical() const { return options_.hierarchical; }
  bool ArrangesHierarchy() const;  // True if it has two different fields for instance and parent.
  const std::vector<SortKey>& GetSortKeys() const { return sortKeys_; }

 private:
  friend class DSTotallerInfo;
  RDGroupOptions options_;
  // The options let go of these when the report gives them up.
  FieldReference orderFormula_;
  FormulaReference nameFormula_;
  ValueOrder order_, secondOrder_;
  std::vector<SortKey> sortKeys_;
};

class DSTotallerInfo : public RefCounted {
 public:
  // preTotalled: each record is the total of an innermost group. rollUp: summaries may be merged from those
  // of deeper levels. The summaries of levels before the first totalled one are supplied.
  static ErrorCode Create(Ref<DSTotallerInfo>&, const RDFormattedReport&, bool preTotalled = false,
                          bool rollUp = true, uint16_t firstTotalledLevel = 0);
  // For the conditions and the summaries of a chart or a map (detail_totaller_info.cpp).
  static ErrorCode CreateForDetails(Ref<DSTotallerInfo>&, const RDDetailValueGridDefinition&);

  uint16_t GetGroupCount() const { return uint16_t(groups_.size()); }
  // For the head of the group tree: all levels of the report, also those whose groups are not read here.
  uint16_t GetWriteLevelCount() const { return std::max<uint16_t>(levelCount_, GetGroupCount() + 1); }
  uint16_t GetFirstTotalledLevel() const { return firstTotalledLevel_; }
  const DSSubtotalInfo& GetSubtotalInfo(uint16_t level) const;
  const DSGroupSubtotalInfo& GetGroupInfo(uint16_t level) const { return *groups_[level - 1]; }
  StringCompare GetStringCompare() const { return text_; }
  // Null for one that has no groups or no summaries.
  const DSCrossTabTotallerInfo* FindCrossTabTotallerInfo(const RDReportObject& crossTab) const;

  // With spilling, records arrive in the order of their groups: the values A, B, A make three groups.
  void SetSpill(bool spill) { spill_ = spill; }
  bool GetSpill() const { return spill_; }
  bool EndsGroupsOnClose() const { return spill_ && !HasSummarySort(); }
  bool HasSummarySort() const { return summarySort_; }  // True if groups move once their totals are known.
  bool HasPercentages() const;
  bool CanSpill() const;  // True if a group never changes once another has begun.

 private:
  DSTotallerInfo(StringCompare text, uint16_t firstTotalledLevel)
      : text_(text), firstTotalledLevel_(firstTotalledLevel) {}
  DSSubtotalInfo& subtotalInfo(uint16_t level);
  ErrorCode build(const RDFormattedReport&, bool preTotalled, bool rollUp);
  void build(const RDDetailValueGridDefinition&);
  ErrorCode chooseFeed(DSSummaryInfo&, uint16_t level, const RDFormattedReport&, bool preTotalled,
                       bool rollUp);
  void listSummaries(DSSubtotalInfo&);
  ErrorCode describeGrids(DSSubtotalInfo&, const RDAreaPair*);
  void takeSummarySorts(const RDFormattedReport&);

  StringCompare text_;
  uint16_t firstTotalledLevel_, levelCount_ = 1;
  bool spill_ = false, summarySort_ = false;
  DSReportSubtotalInfo report_{*this};
  std::vector<std::unique_ptr<DSGroupSubtotalInfo>> groups_;
};

}  // namespace vr
