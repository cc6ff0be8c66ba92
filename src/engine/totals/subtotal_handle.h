// How others read the totals of one group, or of the report. A handle must end before its totaller.
#pragma once
#include "engine/totals/summary_array.h"
#include "framework/base/pool.h"
#include "values/record_position.h"

namespace vr {

class DSDrillDownParameters;
class DSSubtotalHandle;
class DSSubtotaller;
class DSTotallerBase;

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

class DSSubtotalHandle : public Pooled<DSSubtotalHandle> {
 public:
  DSSubtotalHandle(DSTotallerBase& totaller, const DSSubtotaller& subtotal, const GroupPath& path)
      : path(path), totaller_(totaller), subtotal_(subtotal) {}
  virtual ~DSSubtotalHandle() = default;

  GroupPath path;
  uint32_t positionOffset = 0;

  virtual uint16_t GetLevel() const;
  virtual MergeKind GetMergeKind() const;
  virtual uint16_t GetHierarchyDepth() const;
  virtual uint32_t GetHierarchyChildCount() const;

  // ---- Its name, which is empty for the report
  virtual ErrorCode GetGroupName(std::string&) const;
  // Gives the value even where a formula names the group.
  ErrorCode GetFormattedGroupValue(std::string&) const;
  // The value of the condition field in the record that began the group. Null for named groups and for
  // others.
  const void* GetGroupValue() const;

  // ---- Its records
  // Unless `absolute`, positionOffset is subtracted.
  virtual uint32_t GetFirstSortedIndex(bool absolute = true) const;
  virtual uint32_t GetRecordCount() const;
  virtual uint32_t GetFirstReadingPosition() const;
  virtual uint32_t GetRangeCount() const;
  virtual RecordRange GetRange(uint32_t index) const;

  // ---- Its summaries. Values are copies; none for no result.
  virtual const DSSummaryArray& GetSummaries() const;
  std::unique_ptr<OwnedSummaries> CopySummaries() const;
  ErrorCode GetSummaryValue(uint16_t index, Ref<DSDataValue>&) const;
  ErrorCode GetSummaryValue(const RDFieldDefinition& summaryField, Ref<DSDataValue>&) const;
  // Stores the finished summaries as the values of their fields.
  ErrorCode StoreResults(DSRecordStore&) const;

  // ---- Other groups. The result may take the place of this very handle.
  bool HasChildren() const { return GetChildCount() > 0; }
  virtual uint32_t GetChildCount() const;
  virtual ErrorCode GetChild(uint32_t index, SubtotalHandle&) const;
  virtual ErrorCode GetChildForSortedIndex(uint32_t sortedIndex, SubtotalHandle&) const;
  ErrorCode FindChildByName(std::string_view, SubtotalHandle&, bool trim) const;
  virtual ErrorCode GetNextSibling(SubtotalHandle&) const;
  virtual ErrorCode GetPreviousSibling(SubtotalHandle&) const;
  // After the very last it answers error::subtotalNotFound.
  virtual ErrorCode GetNextInLevel(SubtotalHandle&) const;
  virtual ErrorCode GetPreviousInLevel(SubtotalHandle&) const;
  virtual ErrorCode GetParent(SubtotalHandle&) const;

  virtual ErrorCode MakeDrillDownParameters(std::unique_ptr<DSDrillDownParameters>&) const;

 private:
  SubtotalHandle handleOf(const DSSubtotaller&, uint32_t position) const;  // a child or a sibling
  SubtotalHandle sibling(int step) const;

  DSTotallerBase& totaller_;
  const DSSubtotaller& subtotal_;
};

}  // namespace vr
