#include "engine/totals/totaller.h"

#include <numeric>

#include "engine/totals/subgroup_node.h"
#include "framework/base/progress_listener.h"
#include "report/sources/data_source_base.h"

namespace vr {
namespace {

// The group of the next level that holds a record.
const DSGroupSubtotaller* groupWithin(const DSSubtotaller& subtotal, uint32_t sortedIndex) {
  const DSSubgroupNode* node = subtotal.GetChildNode();
  const std::optional<uint32_t> position =
      node ? node->FindPosition(sortedIndex, IndexKind::Sorted) : std::nullopt;
  return position ? node->GetGroups()[*position] : nullptr;
}

bool isDiscarded(const DSGroupSubtotaller& group) {
  const DSGroupSubtotalInfo& info = *group.level().group;
  return info.GetOptions().IsSpecifiedOrderWithOthersKept() &&
         DSDataValue::ToDouble(info.GetOrder().type, group.GetKey().first.data()) ==
             DSGroupSubtotalInfo::kDiscardedKey;
}

}  // namespace

// ---- Any totaller

DSTotallerBase::DSTotallerBase(DSTotallerInfo& info, DSDataSourceBase& source)
    : info_(&info), source_(source) {}

DSTotallerBase::~DSTotallerBase() {
  SetListener(nullptr);
}

ErrorCode DSTotallerBase::Init() {
  buffer_ = makeRef<DSRecordStore>(&source_);
  return 0;
}

void DSTotallerBase::SetListener(DSReadProgressListener* listener) {
  if (listener == listener_) return;
  if (listener_) listener_->OnEnd(0);
  listener_ = listener;
  if (listener_) listener_->OnBegin();
}

bool DSTotallerBase::IsCancelled() const {
  return source_.CheckCancel(false) || source_.IsStopRequested();
}

ErrorCode DSTotallerBase::ReadRecord(uint32_t readingPosition, DSRecordStore*& buffer) {
  buffer = buffer_.get();
  buffer->Reset();
  buffer->storedPosition = readingPosition;
  return source_.ReadStoredRecord(readingPosition, *buffer);
}

void DSTotallerBase::ClearRecordBuffer() {
  if (buffer_) buffer_ = makeRef<DSRecordStore>(&source_);
}

ErrorCode DSTotallerBase::GetPathSummaries(const GroupPath& path, SuppliedTotals& totals) {
  totals = {};
  SubtotalHandle subtotal;
  if (auto e = path.count ? FindSubtotal(path, subtotal) : ErrorCode{}; e || !subtotal) return e;
  totals.summaries.resize(path.count + 1u);
  totals.mergeKinds.resize(path.count + 1u);
  while (subtotal) {
    totals.summaries[subtotal->GetLevel()] = subtotal->CopySummaries();
    totals.mergeKinds[subtotal->GetLevel()] = subtotal->GetMergeKind();
    if (auto e = subtotal->GetParent(subtotal)) return e;
  }
  return 0;
}

// ---- Its life

ErrorCode DSTotaller::Create(Slot& slot, DSTotallerInfo& info, bool spill, DSDataSourceBase& source,
                             SuppliedTotals supplied) {
  slot = nullptr;
  info.SetSpill(spill);
  return guarded([&]() -> ErrorCode {
    Slot made = std::make_unique<DSTotaller>(info, source, std::move(supplied));
    if (auto e = made->Init()) return e;
    if (auto e = spillIfAllowed(made)) return e;
    slot = std::move(made);
    return 0;
  });
}

ErrorCode DSTotaller::ReplaceTotaller(Slot& slot, TempStorageCache* files, DSReadProgressListener* listener) {
  Slot copy;
  const ErrorCode failure = slot->CreateSpilledCopy(copy, files, listener);
  if (failure || copy) slot = std::move(copy);
  return failure;
}

DSTotaller::DSTotaller(DSTotallerInfo& info, DSDataSourceBase& source, SuppliedTotals supplied)
    : DSTotallerBase(info, source), supplied_(std::move(supplied)) {}

DSTotaller::~DSTotaller() {
  if (sharesSecondArena_) secondArena_->ReleaseUse();
}

void DSTotaller::SetSecondArena(DSTotallerArena& arena) {
  arena.AddUse();
  if (std::exchange(sharesSecondArena_, true)) secondArena_->ReleaseUse();
  secondArena_ = Ref<DSTotallerArena>(&arena);
}

ErrorCode DSTotaller::Init() {
  if (auto e = DSTotallerBase::Init()) return e;
  const ErrorCode failure = guarded([&] {
    levels_.clear();
    for (uint16_t level = 0; level <= GetInfo().GetGroupCount(); ++level) planLevel(level);
    for (size_t level = 1; level < levels_.size(); ++level) levels_[level - 1].next = &levels_[level];
    report_ = GetArena().Make<DSReportSubtotaller>(levels_[0]);
  });
  return failure ? QMSetError(error::subtotalInitFailed, failure) : failure;
}

void DSTotaller::planLevel(uint16_t number) {
  DSDataSourceBase* source = &GetDataSource();
  const DSSubtotalInfo& info = GetInfo().GetSubtotalInfo(number);
  TotallerLevel& level = levels_.emplace_back(TotallerLevel{*this, GetArena(), info});
  level.endsOnClose = info.EndsGroupsOnClose();
  for (uint16_t index : info.GetRecordFed()) level.feeders.emplace_back(info.GetSummaries(), index, source);
  if (!info.KeepsSummaries()) {
    if (number < supplied_.summaries.size() && supplied_.summaries[number])
      level.supplied = &supplied_.summaries[number]->array;
    level.merged = number < supplied_.mergeKinds.size() && supplied_.mergeKinds[number] != MergeKind::None;
  }
  if (!number) return;

  const DSGroupSubtotalInfo& group = GetInfo().GetGroupInfo(number);
  const RDGroupOptions& options = group.GetOptions();
  level.group = &group;
  level.arrivesInOrder = group.GroupsArriveInOrder();
  level.groupField = {group.GetGroupField(), source};
  level.secondField = {group.GetSecondField(), source};
  if (group.ArrangesHierarchy()) {
    level.instanceId = {options.GetInstanceIdField(), source};
    level.parentId = {options.GetParentIdField(), source};
  }
  if (group.IsOriginalOrder() && IsPlainTotaller()) level.numberPlace = source->GetGroupNumberPlace(number);
  const bool hasOthers = level.merged || (options.GetTopOrBottomN() && !options.DiscardsOtherGroups());
  if (ValueDescription mark;
      hasOthers && group.GetOrderFormula() && !source->DescribeValue(*group.GetOrderFormula(), mark)) {
    level.othersMark = mark;
    hasOthersToMark_ = true;
  }
}

// ---- The first pass

ErrorCode DSTotaller::AddRecord(DSRecordStore& record) {
  if (finished_) return QMSetError(error::notSupported);
  return guarded([&] { return report_->AddRecord(record); });
}

void DSTotaller::CountGroup(uint16_t level) {
  if (level < groupCounts_.size()) ++groupCounts_[level];
}

ErrorCode DSTotaller::FinishTotals(DSReadProgressListener* listener) {
  if (std::exchange(finished_, true)) return 0;
  SetListener(listener);
  const ErrorCode failure = guarded([&] { finishTree(); });
  SetListener(nullptr);
  return failure;
}

// Where groups move, summaries stay live until they have: an others group and a hierarchy merge them. Outer
// levels take their share before that, so they include groups that are cut off, and count nothing twice.
void DSTotaller::finishTree() {
  const bool groupsMove = GetInfo().HasSummarySort();
  uint32_t counter = 0;
  if (levels_[0].endsOnClose)
    report_->EndOpenGroups();
  else
    report_->NumberFirst(counter, !groupsMove);
  if (groupsMove) {
    report_->RollUpAll();
    report_->SortAndCut();
    report_->ArrangeHierarchy();
    report_->NumberAgain(counter = 0);
  }
  std::vector<const DSSummaryArray*> byLevel;
  if (std::ranges::any_of(levels_, [](auto& level) { return !level.info.GetPercentages().empty(); }))
    report_->ComputePercentages(byLevel);
}

// ---- Records

uint32_t DSTotaller::GetRecordCount() const {
  return report_ ? report_->GetRecordCount() : 0;
}

ErrorCode DSTotaller::PositionRecord(uint32_t sortedIndex, uint32_t& readingPosition, DSRecordStore& record) {
  record.endOfData = sortedIndex >= GetRecordCount();
  if (record.endOfData) return 0;
  record.startsGroup = record.endsGroup = false;
  record.skipLevel = DSRecordStore::kNoLevel;

  const DSSubtotaller* subtotal = report_;
  for (uint16_t level = 0;; ++level) {
    const uint32_t offset = sortedIndex - subtotal->GetFirstSortedIndex();
    if (offset == 0 && !std::exchange(record.startsGroup, true)) record.SetStartLevel(level);
    if (offset == subtotal->GetRecordCount() - 1 && !std::exchange(record.endsGroup, true))
      record.SetEndLevel(level);
    if (!subtotal->GetChildNode()) break;
    const DSGroupSubtotaller* group = groupWithin(*subtotal, sortedIndex);
    if (!group) return noSubtotal(error::recordOutOfRange);
    if (isDiscarded(*group)) record.skipLevel = std::min(record.skipLevel, group->GetLevel());
    subtotal = group;
  }
  const std::optional<uint32_t> position = subtotal->ReadingPositionOf(sortedIndex);
  if (!position) return QMSetError(error::notSupported);
  readingPosition = record.storedPosition = *position;
  return 0;
}

ErrorCode DSTotaller::MarkOthers(uint32_t sortedIndex, DSRecordStore& record) {
  if (!hasOthersToMark_) return 0;
  for (auto* group = groupWithin(*report_, sortedIndex); group; group = groupWithin(*group, sortedIndex)) {
    const TotallerLevel& level = group->level();
    RDFieldDefinition* formula = level.group->GetOrderFormula();
    if (group->GetMergeKind() == MergeKind::Others && level.othersMark && formula)
      record.SetFieldText(*formula, *level.othersMark, &DSGroupSubtotalInfo::kTopNOthersKey);
  }
  return 0;
}

// ---- Groups

const DSSubtotaller* DSTotaller::findSubtotal(uint16_t level, uint32_t index, IndexKind kind,
                                              GroupPath& path) const {
  path = {};
  if (!report_ || !report_->Holds(index, kind) || level > GetInfo().GetGroupCount()) return nullptr;
  const DSSubtotaller* subtotal = report_;
  while (subtotal->GetLevel() < level) {
    const DSSubgroupNode& node = *subtotal->GetChildNode();
    const std::optional<uint32_t> position = node.FindPosition(index, kind);
    if (!position) return nullptr;
    subtotal = node.GetGroups()[*position];
    path.enter(subtotal->GetLevel(), *position);
  }
  return subtotal;
}

ErrorCode DSTotaller::GetSubtotalForRecord(uint16_t level, uint32_t index, SubtotalHandle& handle,
                                           IndexKind kind) {
  handle = nullptr;
  if (!GetRecordCount()) return 0;
  if (level > GetInfo().GetGroupCount()) return noSubtotal(error::invalidGroupPosition);
  GroupPath path;
  const DSSubtotaller* subtotal = findSubtotal(level, index, kind, path);
  if (!subtotal) return noSubtotal(error::recordOutOfRange);
  handle = std::make_unique<DSSubtotalHandle>(*this, *subtotal, path);
  return 0;
}

ErrorCode DSTotaller::FindSubtotal(const GroupPath& path, SubtotalHandle& handle) {
  if (!GetRecordCount()) {
    handle = nullptr;
    return 0;
  }
  const DSSubtotaller* subtotal = report_;
  for (uint16_t i = 0; i < path.count; ++i) {
    const DSSubgroupNode* node = subtotal->GetChildNode();
    if (!node || i >= GroupPath::kMostLevels || path.entry[i] >= node->GetGroups().size()) {
      handle = nullptr;
      return noSubtotal(error::invalidGroupPosition);
    }
    subtotal = node->GetGroups()[path.entry[i]];
  }
  handle = std::make_unique<DSSubtotalHandle>(*this, *subtotal, path);
  return 0;
}

bool DSTotaller::GetGroupTextForRecord(uint16_t level, uint32_t sortedIndex, GroupPath& path,
                                       std::string* name) {
  const DSSubtotaller* subtotal = findSubtotal(level, sortedIndex, IndexKind::Sorted, path);
  return subtotal && (!name || !level || !DSSubtotalHandle(*this, *subtotal, path).GetGroupName(*name));
}

bool DSTotaller::HasNextGroup(uint32_t sortedIndex, uint16_t level) {
  GroupPath path;
  const DSSubtotaller* group = level ? findSubtotal(level, sortedIndex, IndexKind::Sorted, path) : nullptr;
  return group && group != group->GetParentNode()->GetGroups().back();
}

uint32_t DSTotaller::GetSubtotalCount() const {
  return std::accumulate(groupCounts_.begin(), groupCounts_.end(), 0u);
}

uint32_t DSTotaller::GetGroupCount(uint16_t level) const {
  return level < groupCounts_.size() ? groupCounts_[level] : 0;
}

}  // namespace vr
