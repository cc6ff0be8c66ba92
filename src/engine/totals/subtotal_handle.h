// How others read the totals of one group, or of the report, wherever these are kept. A handle must end
// before its totaller.
#pragma once
#include "engine/totals/summary_array.h"
#include "framework/base/pool.h"
#include "values/record_position.h"

namespace vr {

class DSCrossTabGrid;
class DSCrossTabTotallerInfo;
class DSDrillDownParameters;
class DSGroupSubtotalInfo;
class DSSubtotalHandle;
class DSSubtotalInfo;
class DSSubtotaller;
class DSTotallerBase;
class OwnedGroupKey;
struct GroupKey;

using SubtotalHandle = std::unique_ptr<DSSubtotalHandle>;  // Null if there is no such group.

enum class MergeKind : uint16_t {
  None,  // the group has a value, though it may join several that had the same
  // The group has no value: it holds what a top or bottom N left over, or all records of a merged level.
  Others,
};

struct RecordRange {  // A range of reading positions.
  uint32_t start = 0, count = 0;
  bool operator==(const RecordRange&) const = default;
};

class DSSubtotalHandle {
 public:
  DSSubtotalHandle(const DSSubtotalHandle&) = delete;
  virtual ~DSSubtotalHandle() = default;

  GroupPath path;
  // For a handle that a drill-down gives away: the sorted index at which its own records begin.
  uint32_t positionOffset = 0;  // only heeded by GetFirstSortedIndex

  uint16_t GetLevel() const;
  virtual MergeKind GetMergeKind() const = 0;
  // Where it stands if its level arranges groups as a hierarchy: 0 at the top, and how many groups lie right
  // below it there. Both are 0 otherwise.
  virtual uint16_t GetHierarchyDepth() const = 0;
  virtual uint32_t GetHierarchyChildCount() const = 0;
  // Whether its name changes with the order of its records.
  virtual bool IsNamedByFirstRecord() const { return false; }

  // ---- The name, which is empty for the report
  virtual ErrorCode GetGroupName(std::string&) const;
  // Gives the value even where a formula names the group.
  ErrorCode GetFormattedGroupValue(std::string&) const;
  // The value of the condition field in the record that began the group, for as long as the handle. Null for
  // named groups and for others.
  ErrorCode GetGroupValue(const void*&) const;
  // By what the totaller orders and finds it, for as long as the handle. The report and others have none.
  ErrorCode GetKey(GroupKey&) const;

  // ---- The records
  // Unless `absolute`, positionOffset is subtracted; nothing here asks for that.
  uint32_t GetFirstSortedIndex(bool absolute = true) const;
  virtual uint32_t GetRecordCount() const = 0;
  uint32_t GetFirstReadingPosition() const { return GetRange(0).start; }
  virtual uint32_t GetRangeCount() const = 0;
  virtual RecordRange GetRange(uint32_t index) const = 0;  // Includes groups that were cut off.

  // ---- The summaries. Values are copies; none for no result.
  // The summaries are good as long as the handle.
  virtual ErrorCode GetSummaries(const DSSummaryArray*&) const = 0;
  ErrorCode CopySummaries(std::unique_ptr<OwnedSummaries>&) const;
  ErrorCode GetSummaryValue(uint16_t index, Ref<DSDataValue>&) const;
  ErrorCode GetSummaryValue(const RDFieldDefinition& summaryField, Ref<DSDataValue>&) const;
  // Stores the finished summaries as the values of their fields. Nothing here calls it.
  ErrorCode StoreResults(DSRecordStore&) const;
  // The values of a cross-tab in the areas of its level. None while records of the group may still come, and
  // after a cancel.
  virtual ErrorCode GetCrossTab(const DSCrossTabTotallerInfo&, Ref<DSCrossTabGrid>&) const = 0;

  // ---- Other groups. The result may take the place of this very handle.
  bool HasChildren() const { return GetChildCount() > 0; }
  virtual uint32_t GetChildCount() const = 0;
  ErrorCode GetChild(uint32_t index, SubtotalHandle&) const;
  ErrorCode GetChildForSortedIndex(uint32_t sortedIndex, SubtotalHandle&) const;
  // With `trim`, white space at the end of the groups' names does not count.
  ErrorCode FindChildByName(std::string_view, SubtotalHandle&, bool trim) const;
  ErrorCode GetNextSibling(SubtotalHandle&) const;
  ErrorCode GetPreviousSibling(SubtotalHandle&) const;
  // After the very last it answers that there is no such group.
  ErrorCode GetNextInLevel(SubtotalHandle&) const;
  ErrorCode GetPreviousInLevel(SubtotalHandle&) const;
  ErrorCode GetParent(SubtotalHandle&) const;

  ErrorCode MakeDrillDownParameters(std::unique_ptr<DSDrillDownParameters>&) const;

 protected:
  DSSubtotalHandle(DSTotallerBase& totaller, const DSSubtotalInfo& info, const GroupPath& path)
      : path(path), totaller_(totaller), info_(info) {}
  GroupPath pathOf(uint16_t level, uint32_t position) const;  // of a child or a sibling
  const DSGroupSubtotalInfo& groupInfo() const;

  virtual uint32_t firstSortedIndex() const = 0;
  virtual ErrorCode getKey(GroupKey&) const = 0;  // Only asked of groups; others have none.
  virtual SubtotalHandle child(uint32_t index) const = 0;
  virtual std::optional<uint32_t> childHolding(uint32_t sortedIndex) const = 0;
  virtual SubtotalHandle sibling(int step) const = 0;
  virtual SubtotalHandle parent() const = 0;

  DSTotallerBase& totaller_;
  const DSSubtotalInfo& info_;

 private:
  std::optional<double> orderKey(const GroupKey&) const;
};

// Reads a subtotal in memory.
class TreeSubtotalHandle final : public DSSubtotalHandle, public Pooled<TreeSubtotalHandle> {
 public:
  TreeSubtotalHandle(DSTotallerBase&, const DSSubtotaller&, const GroupPath&);

  MergeKind GetMergeKind() const override;
  uint16_t GetHierarchyDepth() const override;
  uint32_t GetHierarchyChildCount() const override;
  bool IsNamedByFirstRecord() const override;
  uint32_t GetRecordCount() const override;
  uint32_t GetRangeCount() const override;
  RecordRange GetRange(uint32_t index) const override;
  ErrorCode GetSummaries(const DSSummaryArray*&) const override;
  ErrorCode GetCrossTab(const DSCrossTabTotallerInfo&, Ref<DSCrossTabGrid>&) const override;
  uint32_t GetChildCount() const override;

 private:
  uint32_t firstSortedIndex() const override;
  ErrorCode getKey(GroupKey&) const override;
  SubtotalHandle child(uint32_t index) const override;
  std::optional<uint32_t> childHolding(uint32_t sortedIndex) const override;
  SubtotalHandle sibling(int step) const override;
  SubtotalHandle parent() const override;

  const DSSubtotaller& subtotal_;
  mutable std::shared_ptr<const OwnedGroupKey> readKey_;  // of its first record
};

}  // namespace vr
