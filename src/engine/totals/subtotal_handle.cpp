#include "engine/totals/subtotal_handle.h"

#include "engine/totals/subgroup_node.h"
#include "report/sources/parameters.h"

namespace vr {
namespace {

const DSGroupSubtotaller* asGroup(const DSSubtotaller& subtotal) {
  return subtotal.GetLevel() ? static_cast<const DSGroupSubtotaller*>(&subtotal) : nullptr;
}

const HierarchyRecord& hierarchyOf(const DSSubtotaller& subtotal) {
  static const HierarchyRecord kNone{};
  const DSGroupSubtotaller* group = asGroup(subtotal);
  return group && group->hierarchy ? *group->hierarchy : kNone;
}

ErrorCode nameOf(const DSSubtotaller& subtotal, bool withFormula, std::string& name) {
  name.clear();
  const DSGroupSubtotaller* group = asGroup(subtotal);
  return group ? group->GetGroupName(name, withFormula) : ErrorCode{};
}

}  // namespace

uint16_t DSSubtotalHandle::GetLevel() const {
  return subtotal_.GetLevel();
}
MergeKind DSSubtotalHandle::GetMergeKind() const {
  return subtotal_.GetMergeKind();
}
uint16_t DSSubtotalHandle::GetHierarchyDepth() const {
  return hierarchyOf(subtotal_).depth;
}
uint32_t DSSubtotalHandle::GetHierarchyChildCount() const {
  return hierarchyOf(subtotal_).childCount;
}

// ---- Its name

ErrorCode DSSubtotalHandle::GetGroupName(std::string& name) const {
  return nameOf(subtotal_, true, name);
}
ErrorCode DSSubtotalHandle::GetFormattedGroupValue(std::string& text) const {
  return nameOf(subtotal_, false, text);
}
const void* DSSubtotalHandle::GetGroupValue() const {
  const DSGroupSubtotaller* group = asGroup(subtotal_);
  return group ? group->GetConditionValue() : nullptr;
}

// ---- Its records

uint32_t DSSubtotalHandle::GetFirstSortedIndex(bool absolute) const {
  return subtotal_.GetFirstSortedIndex() - (absolute ? 0 : positionOffset);
}
uint32_t DSSubtotalHandle::GetRecordCount() const {
  return subtotal_.GetRecordCount();
}
uint32_t DSSubtotalHandle::GetFirstReadingPosition() const {
  return subtotal_.GetFirstReadingPosition();
}
uint32_t DSSubtotalHandle::GetRangeCount() const {
  return uint32_t(subtotal_.GetRanges().size());
}
RecordRange DSSubtotalHandle::GetRange(uint32_t index) const {
  return index < GetRangeCount() ? subtotal_.GetRanges()[index] : RecordRange{};
}

// ---- Its summaries

const DSSummaryArray& DSSubtotalHandle::GetSummaries() const {
  return subtotal_.GetSummaries();
}

std::unique_ptr<OwnedSummaries> DSSubtotalHandle::CopySummaries() const {
  return std::make_unique<OwnedSummaries>(GetSummaries());
}

ErrorCode DSSubtotalHandle::GetSummaryValue(uint16_t index, Ref<DSDataValue>& value) const {
  value = GetSummaries().GetValueAt(index);
  return 0;
}

ErrorCode DSSubtotalHandle::GetSummaryValue(const RDFieldDefinition& field, Ref<DSDataValue>& value) const {
  return GetSummaries().GetValue(field, value);
}

ErrorCode DSSubtotalHandle::StoreResults(DSRecordStore& record) const {
  const DSSummaryArray& summaries = GetSummaries();
  for (uint16_t i = 0; summaries.IsFinished() && i < summaries.GetSize(); ++i)
    if (RDFieldDefinition* field = summaries.GetSummaryField(i))
      if (auto e = record.SetFieldText(*field, summaries.GetResultBytesAt(i))) return e;
  return 0;
}

// ---- Other groups

SubtotalHandle DSSubtotalHandle::handleOf(const DSSubtotaller& group, uint32_t position) const {
  GroupPath itsPath = path;
  itsPath.enter(group.GetLevel(), position);
  return std::make_unique<DSSubtotalHandle>(totaller_, group, itsPath);
}

uint32_t DSSubtotalHandle::GetChildCount() const {
  const DSSubgroupNode* node = subtotal_.GetChildNode();
  return node ? node->GetGroups().size() : 0;
}

ErrorCode DSSubtotalHandle::GetChild(uint32_t index, SubtotalHandle& child) const {
  const bool exists = index < GetChildCount();
  child = exists ? handleOf(*subtotal_.GetChildNode()->GetGroups()[index], index) : nullptr;
  return exists ? ErrorCode{} : noSubtotal(error::invalidGroupPosition);
}

ErrorCode DSSubtotalHandle::GetChildForSortedIndex(uint32_t sortedIndex, SubtotalHandle& child) const {
  if (!subtotal_.Holds(sortedIndex, IndexKind::Sorted)) {
    child = nullptr;
    return noSubtotal(error::recordOutOfRange);
  }
  const DSSubgroupNode* node = subtotal_.GetChildNode();
  const std::optional<uint32_t> position =
      node ? node->FindPosition(sortedIndex, IndexKind::Sorted) : std::nullopt;
  if (position) return GetChild(*position, child);
  child = nullptr;
  return 0;
}

ErrorCode DSSubtotalHandle::FindChildByName(std::string_view sought, SubtotalHandle& found, bool trim) const {
  SubtotalHandle child;
  std::string name;
  ErrorCode failure;
  for (uint32_t i = 0; !failure && i < GetChildCount(); ++i) {
    failure = GetChild(i, child);
    if (!failure) failure = child->GetGroupName(name);
    if (trim) name.erase(name.find_last_not_of(" \t\r\n\v\f") + 1);
    if (!failure && name == sought) {
      found = std::move(child);
      return 0;
    }
  }
  found = nullptr;
  return failure;
}

SubtotalHandle DSSubtotalHandle::sibling(int step) const {
  const DSSubgroupNode* node = subtotal_.GetParentNode();
  const std::optional<uint32_t> own =
      node ? node->FindPosition(subtotal_.GetFirstSortedIndex(), IndexKind::Sorted) : std::nullopt;
  if (!own) return nullptr;
  const uint32_t position = *own + uint32_t(step);
  return position < node->GetGroups().size() ? handleOf(*node->GetGroups()[position], position) : nullptr;
}

ErrorCode DSSubtotalHandle::GetNextSibling(SubtotalHandle& next) const {
  next = sibling(1);
  return 0;
}

ErrorCode DSSubtotalHandle::GetPreviousSibling(SubtotalHandle& previous) const {
  previous = sibling(-1);
  return 0;
}

ErrorCode DSSubtotalHandle::GetNextInLevel(SubtotalHandle& next) const {
  if (!GetLevel()) {
    next = nullptr;
    return 0;
  }
  return totaller_.GetSubtotalForRecord(GetLevel(), GetFirstSortedIndex() + GetRecordCount(), next);
}

ErrorCode DSSubtotalHandle::GetPreviousInLevel(SubtotalHandle& previous) const {
  if (!GetFirstSortedIndex()) {
    previous = nullptr;
    return 0;
  }
  return totaller_.GetSubtotalForRecord(GetLevel(), GetFirstSortedIndex() - 1, previous);
}

ErrorCode DSSubtotalHandle::GetParent(SubtotalHandle& parent) const {
  const DSSubtotaller* outer = subtotal_.GetParent();
  parent =
      outer ? std::make_unique<DSSubtotalHandle>(totaller_, *outer, path.first(outer->GetLevel())) : nullptr;
  return 0;
}

ErrorCode DSSubtotalHandle::MakeDrillDownParameters(std::unique_ptr<DSDrillDownParameters>& made) const {
  made = std::make_unique<DSDrillDownParameters>();
  made->groupLevel = GetLevel();
  made->firstRecord = int32_t(GetFirstSortedIndex());
  made->recordCount = int32_t(GetRecordCount());
  made->severalValues = int16_t(GetMergeKind());
  made->groupPath = path;
  if (const DSGroupSubtotaller* group = asGroup(subtotal_)) {
    const DSGroupSubtotalInfo& info = *group->level().group;
    made->SetCondition(info.GetGroupField(), group->GetKey().first.data());
    made->SetSecond(info.GetSecondField(), group->GetKey().second.data());
  }
  return 0;
}

}  // namespace vr
