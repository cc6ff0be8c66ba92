/*
 * Builds a tree of subtotals from the records of a report, and then tells which groups and which
 * reading position belong to a sorted index. Records enter through AddRecord; FinishTotals ends
 * that phase, numbers the groups, moves them where summaries sort them, and computes percentages.
 * Afterwards PositionRecord and findGroup walk from report_ down the child nodes. The base class
 * adds what needs no tree: it reads records, remembers group keys, and follows paths by handles.
 * The static functions make a totaller, or swap it for a spilled one, and run Init before handing
 * it out.
 */
#include "engine/totals/totaller.h"

#include "engine/totals/cross_tab_totaller.h"
#include "engine/totals/spill/spilled_totaller.h"
#include "engine/totals/subgroup_node.h"
#include "framework/base/progress_listener.h"
#include "report/sources/data_source_base.h"

namespace vr {
namespace {

// The group of the next level that holds a record.
const DSGroupSubtotaller* groupWithin(const DSSubtotaller& subtotal, uint32_t sortedIndex) {
  // Null on the deepest level, which has no child node, and where no group holds the index.
  const DSSubgroupNode* node = subtotal.GetChildNode();
  const std::optional<uint32_t> position =
      node ? node->FindPosition(sortedIndex, IndexKind::Sorted) : std::nullopt;
  return position ? node->GetGroups()[*position] : nullptr;
}

}  // namespace

// ---- Any totaller

DSTotallerBase::DSTotallerBase(DSTotallerInfo& info, DSDataSourceBase& source, ErrorCode notFound)
    : info_(&info), source_(source), notFound_(notFound), lastKeys_(info.GetGroupCount()) {}

DSTotallerBase::~DSTotallerBase() {
  SetListener(nullptr);
}

// Pairs the calls: a listener that got OnBegin gets OnEnd when another one or null takes its
// place, or when the totaller goes. Setting the same one again does nothing.
void DSTotallerBase::SetListener(DSReadProgressListener* listener) {
  if (listener == listener_) return;
  if (listener_) listener_->OnEnd(0);
  listener_ = listener;
  if (listener_) listener_->OnBegin();
}

bool DSTotallerBase::IsCancelled() const {
  return source_.CheckCancel(false) || source_.IsStopRequested();
}

// One buffer serves all calls, so a caller must take what it needs before the next read, and must
// not keep the pointer beyond ClearRecordBuffer.
ErrorCode DSTotallerBase::ReadRecord(uint32_t readingPosition, DSRecordStore*& buffer) {
  if (!buffer_) buffer_ = makeRef<DSRecordStore>(&source_);
  buffer = buffer_.get();
  buffer->Reset();
  buffer->storedPosition = readingPosition;
  return source_.ReadStoredRecord(readingPosition, *buffer);
}

ErrorCode DSTotallerBase::ReadGroupKey(uint16_t level, const GroupKeyFields& fields, uint32_t readingPosition,
                                       std::shared_ptr<const OwnedGroupKey>& key) {
  // Levels count from 1 here, as the report itself has no key. The last key of each level is
  // remembered, and holds for the same position as long as the record count is the same.
  LastKey& last = lastKeys_[level - 1u];
  const uint32_t recordCount = GetRecordCount();
  if (!last.key || last.position != readingPosition || last.recordCount != recordCount) {
    DSRecordStore* record;
    GroupKeyFields::Values values;
    if (auto e = ReadRecord(readingPosition, record)) return e;
    if (auto e = fields.Read(*record, values)) return e;
    // Stored only once both reads have succeeded, so a failure leaves the older key intact. The
    // key is shared, so callers can hold it after another has taken its place here.
    last = {readingPosition, recordCount, std::make_shared<OwnedGroupKey>(values.key)};
  }
  key = last.key;
  return 0;
}

void DSTotallerBase::ClearRecordBuffer() {
  othersMarks_.reset();
  // The entries are blanked, not removed, as ReadGroupKey indexes them by level.
  std::ranges::fill(lastKeys_, LastKey());
  buffer_ = nullptr;
}

// Finds the subtotal at the end of the path, and climbs through the parents to the report. A path
// of 2 entries thus fills places 2, 1 and 0. An empty path gives empty totals and no error; a
// failure on the way up leaves the levels copied so far.
ErrorCode DSTotallerBase::GetPathSummaries(const GroupPath& path, SuppliedTotals& totals) {
  totals = {};
  SubtotalHandle subtotal;
  if (auto e = path.count ? FindSubtotal(path, subtotal) : ErrorCode{}; e || !subtotal) return e;
  totals.summaries.resize(path.count + 1u);
  totals.mergeKinds.resize(path.count + 1u);
  while (subtotal) {
    std::unique_ptr<OwnedSummaries> summaries;
    if (auto e = subtotal->CopySummaries(summaries)) return e;
    totals.summaries[subtotal->GetLevel()] = std::move(summaries);
    totals.mergeKinds[subtotal->GetLevel()] = subtotal->GetMergeKind();
    if (auto e = subtotal->GetParent(subtotal)) return e;
  }
  return 0;
}

// ---- Records

bool DSTotallerBase::beginPositioning(uint32_t sortedIndex, DSRecordStore& record) const {
  record.endOfData = sortedIndex >= GetRecordCount();
  if (record.endOfData) return false;
  // markEnds relies on these being cleared: it records a level only when it is the first to set
  // them.
  record.startsGroup = record.endsGroup = false;
  record.skipLevel = DSRecordStore::kNoLevel;
  return true;
}

// Levels must come from the outermost inwards, since the first that matches wins. A record that
// opens a group of level 2 and one of level 3 gets start level 2. In a group of one record, both
// ends are marked.
void DSTotallerBase::markEnds(DSRecordStore& record, uint16_t level, uint32_t place, uint32_t groupSize) {
  if (place == 0 && !std::exchange(record.startsGroup, true)) record.SetStartLevel(level);
  if (place == groupSize - 1 && !std::exchange(record.endsGroup, true)) record.SetEndLevel(level);
}

// Lists the levels where an others group can occur: those with a top or bottom N that does not
// discard the rest, and those that keep no summaries, whose merge kinds may be supplied. A level
// whose order formula cannot be described is left out.
std::vector<DSTotallerBase::OthersMark> DSTotallerBase::findOthersMarks() const {
  std::vector<OthersMark> marks;
  for (uint16_t level = 1; level <= info_->GetGroupCount(); ++level) {
    const DSGroupSubtotalInfo& group = info_->GetGroupInfo(level);
    const RDGroupOptions& options = group.GetOptions();
    const bool mayHaveOthers =
        !group.KeepsSummaries() || (options.GetTopOrBottomN() && !options.DiscardsOtherGroups());
    ValueDescription place;
    if (mayHaveOthers && group.GetOrderFormula() && !source_.DescribeValue(*group.GetOrderFormula(), place))
      marks.push_back({level, place});
  }
  return marks;
}

ErrorCode DSTotallerBase::MarkOthers(uint32_t sortedIndex, DSRecordStore& record) {
  // Looked up once and kept until ClearRecordBuffer, as this runs for single records.
  if (!othersMarks_) othersMarks_ = findOthersMarks();
  for (const OthersMark& mark : *othersMarks_) {
    SubtotalHandle group;
    if (auto e = GetSubtotalForRecord(mark.level, sortedIndex, group)) return e;
    // Asked for again, since a mark keeps just the level and the place of the value. Within an
    // others group, the formula shows the key of the others instead of the record's own value.
    RDFieldDefinition* formula = info_->GetGroupInfo(mark.level).GetOrderFormula();
    if (group && group->GetMergeKind() == MergeKind::Others && formula)
      record.SetFieldText(*formula, mark.orderFormula, &DSGroupSubtotalInfo::kTopNOthersKey);
  }
  return 0;
}

// ---- Groups

ErrorCode DSTotallerBase::GetSubtotalForRecord(uint16_t level, uint32_t index, SubtotalHandle& handle,
                                               IndexKind kind) {
  handle = nullptr;
  // Without records, this succeeds with a null handle, so callers must test the handle as well as
  // the error.
  if (!GetRecordCount()) return 0;
  if (level > info_->GetGroupCount()) return NotFound(error::invalidGroupPosition);
  handle = findGroup(level, index, kind);
  return handle ? ErrorCode() : NotFound(error::recordOutOfRange);
}

// An empty path leads to the report itself. Without records the handle is null and there is no
// error. The entry's number is checked before it is read, as a path has room for kMostLevels
// entries.
ErrorCode DSTotallerBase::FindSubtotal(const GroupPath& path, SubtotalHandle& handle) {
  SubtotalHandle found = GetRecordCount() ? findGroup(0, 0, IndexKind::Sorted) : nullptr;
  ErrorCode failure;
  for (uint16_t i = 0; found && !failure && i < path.count; ++i)
    failure = i < GroupPath::kMostLevels ? found->GetChild(path.entry[i], found)
                                         : NotFound(error::invalidGroupPosition);
  handle = failure ? nullptr : std::move(found);
  return failure;
}

bool DSTotallerBase::GetGroupTextForRecord(uint16_t level, uint32_t sortedIndex, GroupPath& path,
                                           std::string* name) {
  const SubtotalHandle group =
      level <= info_->GetGroupCount() ? findGroup(level, sortedIndex, IndexKind::Sorted) : nullptr;
  // The path is set even if the name then cannot be read and the result is false. No name is asked
  // for if the caller passes null, or for level 0.
  path = group ? group->path : GroupPath();
  return group && (!name || !level || !group->GetGroupName(*name));
}

bool DSTotallerBase::HasNextGroup(uint32_t sortedIndex, uint16_t level) {
  const bool known = level && level <= info_->GetGroupCount();
  SubtotalHandle group = known ? findGroup(level, sortedIndex, IndexKind::Sorted) : nullptr;
  // GetNextSibling puts the sibling into the same handle, so the last test is of the sibling, not
  // of the group that was found.
  return group && !group->GetNextSibling(group) && group;
}

uint32_t DSTotallerBase::GetSubtotalCount() const {
  uint32_t count = 0;
  for (uint16_t level = 0; level <= GroupPath::kMostLevels; ++level) count += GetGroupCount(level);
  return count;
}

// ---- The life

ErrorCode DSTotaller::Create(Slot& slot, DSTotallerInfo& info, bool spill, DSDataSourceBase& source,
                             SuppliedTotals supplied) {
  slot = nullptr;
  // Must come before CanSpill is asked below. Even where spilling is possible, totals with
  // percentages stay in the tree.
  info.SetSpill(spill);
  return guarded([&]() -> ErrorCode {
    Slot made;
    if (info.CanSpill() && !info.HasPercentages())
      made =
          std::make_unique<DSSpilledTotaller>(info, source, source.GetSharedStorages(), std::move(supplied));
    else
      made = std::make_unique<DSTotaller>(info, source, std::move(supplied));
    // Until Init has succeeded the totaller is held locally, so that a failure leaves the slot
    // empty.
    if (auto e = made->Init()) return e;
    slot = std::move(made);
    return 0;
  });
}

// A failure empties the slot, and the totaller that was in it is gone. Success without a copy
// means that the present one can stay.
ErrorCode DSTotaller::ReplaceTotaller(Slot& slot, TempStorageCache* files, DSReadProgressListener* listener) {
  Slot copy;
  const ErrorCode failure = slot->CreateSpilledCopy(copy, files, listener);
  if (failure || copy) slot = std::move(copy);
  return failure;
}

ErrorCode DSTotaller::SaveToStream(QMFileBase& file, uint32_t& start, uint32_t& length, Slot& slot,
                                   TempStorageCache* files, DSReadProgressListener* listener) {
  ErrorCode failure = ReplaceTotaller(slot, files, listener);
  // The cast relies on ReplaceTotaller, after which the slot must hold a spilled totaller. If
  // either step fails, the caller is left with an empty slot.
  if (!failure) failure = static_cast<DSSpilledTotaller&>(*slot).SaveToStream(file, start, length, listener);
  if (failure) slot = nullptr;
  return withCause(error::totalsStreamFailed, failure);
}

ErrorCode DSTotaller::CreateSpilled(QMFileBase& file, uint32_t start, uint32_t length, bool olderFormat,
                                    Slot& slot, DSTotallerInfo& info, DSDataSourceBase& source,
                                    TempStorageCache* files, DSReadProgressListener* listener) {
  slot = nullptr;
  const ErrorCode failure = guarded([&]() -> ErrorCode {
    auto made = std::make_unique<DSSpilledTotaller>(info, source, files);
    if (auto e = made->Init()) return e;
    if (auto e = made->LoadFromStream(file, start, length, olderFormat, listener)) return e;
    slot = std::move(made);
    return 0;
  });
  return withCause(error::totalsNotLoaded, failure);
}

ErrorCode DSTotaller::CreateSpilledCopy(Slot& copy, TempStorageCache* files,
                                        DSReadProgressListener* listener) {
  copy = nullptr;
  const ErrorCode failure = guarded([&]() -> ErrorCode {
    // Before FinishTotals has succeeded, groups may still lack their final places, numbers and
    // percentages.
    if (!finished_) return QMSetError(error::notSupported);
    auto made = std::make_unique<DSSpilledTotaller>(shareInfo(), GetDataSource(), files);
    if (auto e = made->Init()) return e;
    if (auto e = made->CopyFrom(*this, listener)) return e;
    copy = std::move(made);
    return 0;
  });
  return withCause(error::totalsNotSpilled, failure);
}

DSTotaller::DSTotaller(DSTotallerInfo& info, DSDataSourceBase& source, SuppliedTotals supplied)
    : DSTotallerBase(info, source, error::subtotalNotFound), supplied_(std::move(supplied)) {}

DSTotaller::~DSTotaller() = default;

ErrorCode DSTotaller::Init() {
  const ErrorCode failure = guarded([&] {
    levels_.clear();
    for (uint16_t level = 0; level <= GetInfo().GetGroupCount(); ++level) planLevel(level);
    // The links need a loop of their own, since the next level must exist before one can point to
    // it. The last level gets none.
    for (size_t level = 1; level < levels_.size(); ++level) levels_[level - 1].next = &levels_[level];
    report_ = levels_[0].arena.Make<DSReportSubtotaller>(levels_[0]);
  });
  return withCause(error::subtotalInitFailed, failure);
}

void DSTotaller::planLevel(uint16_t number) {
  DSDataSourceBase* source = &GetDataSource();
  const DSSubtotalInfo& info = GetInfo().GetSubtotalInfo(number);
  // When spilling, a level has an arena of its own, and otherwise shares the totaller's. It must
  // be made before the level, which refers to it. Levels are planned in ascending order, so that
  // the number is also the index in levels_.
  if (spilled_) levelArenas_.push_back(std::make_unique<DSTotallerArena>(kFirstBlock));
  TotallerLevel& level =
      levels_.emplace_back(TotallerLevel{*this, spilled_ ? *levelArenas_.back() : GetArena(), info});
  level.handsOver = spilled_ != nullptr;
  level.endsOnClose = info.EndsGroupsOnClose();
  if (!info.GetCrossTabs().empty()) level.crossTabs = std::make_shared<CrossTabTotallers>(*this, info);
  for (uint16_t index : info.GetRecordFed()) level.feeders.emplace_back(info.GetSummaries(), index, source);
  // A level that keeps no summaries takes supplied ones, if there are any. The supplied lists may
  // be shorter than the number of levels, hence the tests of size. The pointer leads into
  // supplied_, which must therefore stay as it is while the levels are used.
  if (!info.KeepsSummaries()) {
    if (number < supplied_.summaries.size() && supplied_.summaries[number])
      level.supplied = &supplied_.summaries[number]->array;
    level.merged = number < supplied_.mergeKinds.size() && supplied_.mergeKinds[number] != MergeKind::None;
  }
  if (!number) return;

  const DSGroupSubtotalInfo& group = GetInfo().GetGroupInfo(number);
  const RDGroupOptions& options = group.GetOptions();
  level.group = &group;
  // For groups in original order there are two ways: a plain totaller takes the group number from
  // the place set at the end, and any other keeps the order of arrival. The latter excludes
  // arrivesInOrder.
  level.keepsArrival = group.IsOriginalOrder() && !IsPlainTotaller();
  level.arrivesInOrder = group.GroupsArriveInOrder() && !level.keepsArrival;
  level.keyFields = {group, source};
  level.arrangesHierarchy = group.ArrangesHierarchy();
  if (level.arrangesHierarchy) {
    level.instanceId = {options.GetInstanceIdField(), source};
    level.parentId = {options.GetParentIdField(), source};
  }
  if (group.IsOriginalOrder() && IsPlainTotaller()) level.numberPlace = source->GetGroupNumberPlace(number);
}

// ---- The first pass

ErrorCode DSTotaller::AddRecord(DSRecordStore& record) {
  // False from the moment that FinishTotals starts, even if it then fails.
  if (!takesRecords_) return QMSetError(error::notSupported);
  return guarded([&] { return report_->AddRecord(record); });
}

void DSTotaller::CountGroup(uint16_t level) {
  if (level < groupCounts_.size()) ++groupCounts_[level];
}

// Calling it again after a success does nothing, and after a failure gives an error, as the tree
// may be half arranged. The listener is attached for this pass alone, and is taken off in either
// case.
ErrorCode DSTotaller::FinishTotals(DSReadProgressListener* listener) {
  if (finished_) return 0;
  if (!std::exchange(takesRecords_, false)) return QMSetError(error::notSupported);  // It failed before.
  SetListener(listener);
  const ErrorCode failure = guarded([&] { finishTree(); });
  finished_ = !failure;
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
  // The order matters: outer levels roll up while the groups are complete, then groups are sorted
  // and cut, and the hierarchy is arranged from those that remain.
  if (groupsMove) {
    report_->RollUpAll();
    report_->SortAndCut();
    report_->ArrangeHierarchy();
    // Cutting and moving have changed which groups there are and where they stand, so the first
    // numbers and counts no longer hold, and both start again from zero.
    groupCounts_ = {};
    report_->NumberAgain(counter = 0);
    for (const TotallerLevel& level : levels_)
      if (level.crossTabs) level.crossTabs->ForgetUnfinished();  // the cross-tabs of groups that were cut off
  }
  std::vector<const DSSummaryArray*> byLevel;
  // Comes last, because percentages are derived from other summaries, which must be final by now.
  if (GetInfo().HasPercentages()) report_->ComputePercentages(byLevel);
}

void DSTotaller::OnEnded(const DSSubtotaller& subtotal) {
  // Does nothing unless the totals are being spilled. The handle gets an empty path, so the
  // receiver cannot learn the group's position from it.
  if (spilled_) QMThrowError(spilled_->AddSubtotal(TreeSubtotalHandle(*this, subtotal, {})));
}

// Takes the last group of each node on the way down as the open one. Null if a level above the
// wanted one has no group yet.
const DSSubtotaller* DSTotaller::GetOpenSubtotal(uint16_t level) const {
  const DSSubtotaller* subtotal = report_;
  while (subtotal && subtotal->GetLevel() < level) {
    const DSSubgroupNode* node = subtotal->GetChildNode();
    subtotal = node && !node->GetGroups().empty() ? node->GetGroups().back() : nullptr;
  }
  return subtotal;
}

// ---- Records

uint32_t DSTotaller::GetRecordCount() const {
  return report_ ? report_->GetRecordCount() : 0;
}

ErrorCode DSTotaller::PositionRecord(uint32_t sortedIndex, uint32_t& readingPosition, DSRecordStore& record) {
  // Past the last record this succeeds as well: endOfData is set, and readingPosition stays as it
  // was.
  if (!beginPositioning(sortedIndex, record)) return 0;
  const DSSubtotaller* subtotal = report_;
  for (uint16_t level = 0;; ++level) {
    // The place is counted from the group's first record: in a group of 5 that starts at 40, index
    // 40 has place 0 and starts it, and 44 has place 4 and ends it.
    markEnds(record, level, sortedIndex - subtotal->GetFirstSortedIndex(), subtotal->GetRecordCount());
    if (!subtotal->GetChildNode()) break;
    const DSGroupSubtotaller* group = groupWithin(*subtotal, sortedIndex);
    if (!group) return NotFound(error::recordOutOfRange);
    // What a top N leaves over has no value either, but is shown.
    if (group->GetMergeKind() == MergeKind::None &&
        group->level().group->IsDiscarded(group->GetKey().first.data()))
      record.skipLevel = std::min(record.skipLevel, group->GetLevel());
    subtotal = group;
  }
  // The loop has ended at the deepest subtotal, which knows where its records are read. If it has
  // no position to give, the record cannot be reached this way.
  const std::optional<uint32_t> position = subtotal->ReadingPositionOf(sortedIndex);
  if (!position) return QMSetError(error::notSupported);
  readingPosition = record.storedPosition = *position;
  return 0;
}

// ---- Groups

SubtotalHandle DSTotaller::findGroup(uint16_t level, uint32_t index, IndexKind kind) {
  // Also covers the time before Init, when there is no report yet.
  if (!report_ || !report_->Holds(index, kind)) return nullptr;
  GroupPath path;
  const DSSubtotaller* subtotal = report_;
  while (subtotal->GetLevel() < level) {
    // Callers must have checked that the level exists, since the child node is used without a
    // test. The index has the same kind on all levels, and the path notes the position taken on
    // each.
    const DSSubgroupNode& node = *subtotal->GetChildNode();
    const std::optional<uint32_t> position = node.FindPosition(index, kind);
    if (!position) return nullptr;
    subtotal = node.GetGroups()[*position];
    path.enter(subtotal->GetLevel(), *position);
  }
  return std::make_unique<TreeSubtotalHandle>(*this, *subtotal, path);
}

uint32_t DSTotaller::GetGroupCount(uint16_t level) const {
  // Levels beyond the counted ones give 0, so GetSubtotalCount can ask up to the highest possible
  // level.
  return level < groupCounts_.size() ? groupCounts_[level] : 0;
}

}  // namespace vr
