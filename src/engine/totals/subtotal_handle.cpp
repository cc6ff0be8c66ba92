/*
 * Answers questions about one group or the report through a few virtual calls that a derived
 * handle supplies: its key, its first sorted index, its ranges and its neighbours. Names and
 * drill-down parameters start from the key, summary values from GetSummaries, and moves along a
 * level from sorted indexes that the totaller looks up. Level 0 is the report, which has no key,
 * so the methods test the level before they ask for one. Calls report failure by their return
 * value, where 0 is success. A result handle may replace the one being called, so each move
 * finishes its work on members before it assigns the result.
 */
#include "engine/totals/subtotal_handle.h"

#include "engine/totals/group_key.h"
#include "engine/totals/group_name.h"
#include "engine/totals/totaller.h"
#include "report/fields/formula_field.h"
#include "report/sources/parameters.h"

namespace vr {

uint16_t DSSubtotalHandle::GetLevel() const {
  return info_.GetLevel();
}

// Valid only for a level above 0, since the cast is unchecked; callers test GetLevel() or
// otherwise know that they have a group.
const DSGroupSubtotalInfo& DSSubtotalHandle::groupInfo() const {
  return static_cast<const DSGroupSubtotalInfo&>(info_);
}

uint32_t DSSubtotalHandle::GetFirstSortedIndex(bool absolute) const {
  return firstSortedIndex() - (absolute ? 0 : positionOffset);
}

// ---- The name

// What the ordering formula says of the group, where that decides on its name.
std::optional<double> DSSubtotalHandle::orderKey(const GroupKey& key) const {
  // Others is tested first because such a group has no value that could be converted. In specified
  // order key.first holds the number that places the group, so callers take the value itself from
  // key.second whenever this returns something.
  if (GetMergeKind() == MergeKind::Others) return DSGroupSubtotalInfo::kTopNOthersKey;
  if (groupInfo().GetOptions().GetSortDirection() != vrSpecifiedOrder) return {};
  return DSDataValue::ToDouble(groupInfo().GetOrder().type, key.first.data());
}

ErrorCode DSSubtotalHandle::GetKey(GroupKey& key) const {
  key = {};
  return GetLevel() ? getKey(key) : 0;
}

ErrorCode DSSubtotalHandle::GetGroupValue(const void*& value) const {
  value = nullptr;
  GroupKey key;
  if (auto e = GetLevel() ? getKey(key) : ErrorCode()) return e;
  // An order key means that the first half of the key only places the group, so the second half is
  // given out. Without one, the first half is the value.
  if (GetLevel()) value = orderKey(key) ? key.second.data() : key.first.data();
  return 0;
}

ErrorCode DSSubtotalHandle::GetFormattedGroupValue(std::string& text) const {
  text.clear();
  GroupKey key;
  // For the report this returns success with the text still empty.
  if (auto e = GetLevel() ? getKey(key) : ErrorCode(); e || !GetLevel()) return e;
  const std::optional<double> order = orderKey(key);
  return MakeGroupNameText(groupInfo().GetOptions(), order, (order ? key.second : key.first).data(), text);
}

ErrorCode DSSubtotalHandle::GetGroupName(std::string& name) const {
  RDFormulaFieldDefinition* formula = GetLevel() ? groupInfo().GetNameFormula() : nullptr;
  // A formula speaks through the group's first record, which a group of kind Others cannot offer
  // as typical of all it holds. Such a group, the report and groups without a formula take the
  // formatted value instead.
  if (!formula || GetMergeKind() != MergeKind::None) return GetFormattedGroupValue(name);
  DSRecordStore* record;
  // The record is fetched by reading position, not by sorted index, as groups may have moved since
  // they were read. The fetch can fail, and then the name is not set.
  if (auto e = totaller_.ReadRecord(GetFirstReadingPosition(), record)) return e;
  RecordValue value;
  if (auto e = RecordField(formula, nullptr).Read(*record, value)) return e;
  return FormatGroupValue(formula->GetValueType(), value.bytes, {}, name);
}

// ---- The summaries

ErrorCode DSSubtotalHandle::CopySummaries(std::unique_ptr<OwnedSummaries>& copy) const {
  // If the summaries cannot be had, the caller's pointer stays as it was.
  const DSSummaryArray* summaries;
  if (auto e = GetSummaries(summaries)) return e;
  copy = std::make_unique<OwnedSummaries>(*summaries);
  return 0;
}

ErrorCode DSSubtotalHandle::GetSummaryValue(uint16_t index, Ref<DSDataValue>& value) const {
  const DSSummaryArray* summaries;
  if (auto e = GetSummaries(summaries)) return e;
  value = summaries->GetValueAt(index);
  return 0;
}

ErrorCode DSSubtotalHandle::GetSummaryValue(const RDFieldDefinition& field, Ref<DSDataValue>& value) const {
  const DSSummaryArray* summaries;
  if (auto e = GetSummaries(summaries)) return e;
  return summaries->GetValue(field, value);
}

ErrorCode DSSubtotalHandle::StoreResults(DSRecordStore& record) const {
  const DSSummaryArray* summaries;
  if (auto e = GetSummaries(summaries)) return e;
  // Unfinished summaries end the loop before its first step, so nothing is stored and the call
  // still succeeds. Entries without a field are passed over, and the first failure stops the rest.
  for (uint16_t i = 0; summaries->IsFinished() && i < summaries->GetSize(); ++i)
    if (RDFieldDefinition* field = summaries->GetSummaryField(i))
      if (auto e = record.SetFieldText(*field, summaries->GetResultBytesAt(i))) return e;
  return 0;
}

// ---- Other groups

GroupPath DSSubtotalHandle::pathOf(uint16_t level, uint32_t position) const {
  // Works on a copy, so this handle's own path stays as it is.
  GroupPath itsPath = path;
  itsPath.enter(level, position);
  return itsPath;
}

ErrorCode DSSubtotalHandle::GetChild(uint32_t index, SubtotalHandle& found) const {
  const bool exists = index < GetChildCount();
  // The failure is settled before `found` is assigned, because that assignment may destroy this
  // handle. After it, only locals are used.
  const ErrorCode failure = exists ? ErrorCode() : totaller_.NotFound(error::invalidGroupPosition);
  found = exists ? child(index) : nullptr;
  return failure;
}

ErrorCode DSSubtotalHandle::GetChildForSortedIndex(uint32_t sortedIndex, SubtotalHandle& found) const {
  // One unsigned comparison checks both ends. With a first index of 10 and 5 records, 14 gives 4
  // and passes, 15 gives 5 and fails, and 9 wraps round to 4294967295 and fails too.
  const bool within = sortedIndex - firstSortedIndex() < GetRecordCount();
  const ErrorCode failure = within ? ErrorCode() : totaller_.NotFound(error::recordOutOfRange);
  // A group at the innermost level has no child, so an index within it yields a null handle
  // without an error.
  const std::optional<uint32_t> position = within ? childHolding(sortedIndex) : std::nullopt;
  found = position ? child(*position) : nullptr;
  return failure;
}

ErrorCode DSSubtotalHandle::FindChildByName(std::string_view sought, SubtotalHandle& found, bool trim) const {
  SubtotalHandle candidate;
  std::string name;
  ErrorCode failure;
  // Candidates go into a local handle, so `found` is untouched, and this handle alive, until the
  // search is over. The first match in group order wins.
  for (uint32_t i = 0, count = GetChildCount(); !failure && i < count; ++i) {
    failure = GetChild(i, candidate);
    if (!failure) failure = candidate->GetGroupName(name);
    // For "ab  " the last other character is at 1, so the text is cut from 2. A name of nothing
    // but white space gives npos, and npos + 1 is 0, which empties it.
    if (trim) name.erase(name.find_last_not_of(" \t\r\n\v\f") + 1);
    if (!failure && name == sought) {
      found = std::move(candidate);
      return 0;
    }
  }
  // No match is not an error: the handle is null and the result is success.
  found = nullptr;
  return failure;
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
  // A group that begins at 10 with 5 records asks for the group that holds 15, which may belong to
  // another parent.
  return totaller_.GetSubtotalForRecord(GetLevel(), firstSortedIndex() + GetRecordCount(), next);
}

ErrorCode DSSubtotalHandle::GetPreviousInLevel(SubtotalHandle& previous) const {
  // Index 0 has nothing before it, and subtracting 1 would wrap round. The report begins there as
  // well, so it also ends here.
  if (!firstSortedIndex()) {
    previous = nullptr;
    return 0;
  }
  return totaller_.GetSubtotalForRecord(GetLevel(), firstSortedIndex() - 1, previous);
}

ErrorCode DSSubtotalHandle::GetParent(SubtotalHandle& outer) const {
  outer = GetLevel() ? parent() : nullptr;
  return 0;
}

ErrorCode DSSubtotalHandle::MakeDrillDownParameters(std::unique_ptr<DSDrillDownParameters>& made) const {
  made = nullptr;
  GroupKey key;
  // The key is fetched before anything is made, so on failure the caller gets null and an error
  // that wraps the cause.
  if (auto e = GetLevel() ? getKey(key) : ErrorCode()) return QMSetError(error::drillDownRecordNotRead, e);
  made = std::make_unique<DSDrillDownParameters>();
  made->groupLevel = GetLevel();
  made->firstRecord = int32_t(GetFirstSortedIndex());
  made->recordCount = int32_t(GetRecordCount());
  made->severalValues = int16_t(GetMergeKind());
  made->groupPath = path;
  // The report has no group field, and groupInfo() must not be called for it, so its parameters
  // carry no condition.
  if (!GetLevel()) return 0;
  made->SetCondition(groupInfo().GetGroupField(), key.first.data());
  made->SetSecond(groupInfo().GetSecondField(), key.second.data());
  return 0;
}

}  // namespace vr
