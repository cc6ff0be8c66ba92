// How a reader moves, and what it knows of where it stands.
#include "report/sources/record_reader.h"

#include "report/definition/formatted_report.h"
#include "report/document/report_document.h"
#include "report/saved/record_store.h"
#include "report/sources/data_source_base.h"

namespace vr {
namespace {

constexpr uint32_t kNoRecord = RecordMarks::kNoRecord;

RecordMarks marksOf(const DSRecordStore& record) {
  return {record.number, record.startsGroup, record.GetStartLevel(), record.endsGroup, record.GetEndLevel()};
}

void restoreMarks(DSRecordStore& record, const RecordMarks& marks) {
  record.startsGroup = marks.startsGroup;
  record.endsGroup = marks.endsGroup;
  record.SetStartLevel(marks.startLevel);
  record.SetEndLevel(marks.endLevel);
}

SkipLevel outermost(SkipLevel a, SkipLevel b) {
  return a && b ? std::min(a, b) : a ? a : b;
}

}  // namespace

DSRecordReader::DSRecordReader(DSDataSourceBase& source) : DSRecordReader(source, nullptr) {}

DSRecordReader::DSRecordReader(DSDataSourceBase& source, DSRecordStore* current, DSRecordStore* previous,
                               DSRecordStore* next, bool holdsUse)
    : report_(source.GetFormattedReport().GetDefinition()),
      source_(holdsUse ? std::make_unique<DataSourceUse>(&source)
                       : std::make_unique<DataSourceWatch>(&source)),
      previous_(previous),
      current_(current),
      next_(next) {}

DSRecordReader::DSRecordReader(RDReportDefinition& report) : report_(report) {}

DSRecordReader::~DSRecordReader() = default;

DSDataSourceBase* DSRecordReader::GetDataSource() const {
  return source_ ? source_->get() : nullptr;
}

// ---- Moving

Ref<DSRecordStore> DSRecordReader::newRecord() const {
  return makeRef<DSRecordStore>(GetDataSource(), /*takeUse=*/true);
}

ErrorCode DSRecordReader::read(DSRecordStore& record, uint32_t number, DSReadProgressListener* listener,
                               bool filter) {
  DSDataSourceBase* source = GetDataSource();
  return source ? source->ReadRecord(number, record, {listener, filter}) : QMSetError(error::notSupported);
}

ErrorCode DSRecordReader::Open(const RecordPosition& position, const FLVariableValueSet* variables,
                               DSReadProgressListener* listener, SkipLevel skip, bool keepVariables) {
  const ErrorCode failure = guarded([&]() -> ErrorCode {
    if (auto e = readPosition(position, listener, skip)) return e;
    return keepVariables ? 0 : RestoreVariables(variables);
  });
  return withCause(error::reportStartNotRead, failure);
}

ErrorCode DSRecordReader::readPosition(const RecordPosition& position, DSReadProgressListener* listener,
                                       SkipLevel skip) {
  previous_ = current_ = next_ = nullptr;
  recordCounter_ = position.recordCounter;
  groupCounter_ = position.groupCounter;
  auto readAgain = [&](Ref<DSRecordStore>& record, const RecordMarks& marks) -> ErrorCode {
    record = newRecord();
    if (auto e = read(*record, marks.number, listener, false)) return e;
    restoreMarks(*record, marks);
    return 0;
  };

  const auto& [previous, current, next] = position.records;
  if (previous.number != kNoRecord) {
    if (auto e = readAgain(previous_, previous)) return e;
    (void)SetRecordNumber(recordCounter_, previous_.get());
    (void)SetGroupNumber(groupCounter_ + (current.startsGroup ? 0 : 1), previous_.get());
  }
  const bool freshStart = current.number == kNoRecord;
  if (auto e = freshStart ? read(*(current_ = newRecord()), 0, listener, true) : readAgain(current_, current))
    return e;
  if (!current_->endOfData) {
    if (auto e = next.number != kNoRecord ? readAgain(next_, next)
                                          : readAhead(newRecord(), listener, freshStart ? skip : SkipLevel()))
      return e;
    if (next_->skipped) recordCounter_ = current_->number;
  }
  return storeCounters();
}

ErrorCode DSRecordReader::ReadNext(DSReadProgressListener* listener, SkipLevel skip) {
  const bool nextAsksForSkip = next_ && next_->skipLevel != DSRecordStore::kNoLevel;
  return advance(nullptr, listener, outermost(skip, nextAsksForSkip ? next_->skipLevel : SkipLevel()));
}

ErrorCode DSRecordReader::ReadNextForPage(DSReadProgressListener* listener, SkipLevel skip) {
  return advance(std::move(previous_), listener, skip);
}

ErrorCode DSRecordReader::advance(Ref<DSRecordStore> spare, DSReadProgressListener* listener,
                                  SkipLevel skip) {
  previous_ = std::move(current_);
  current_ = std::move(next_);
  ++recordCounter_;
  if (IsEndOfData()) return 0;

  // After a jump even the inner groups that do not start here are other ones.
  if (previous_ && previous_->number + 1 == current_->number) current_->LoadFrom(*previous_);
  if (current_->startsGroup) ++groupCounter_;
  if (skip) recordCounter_ = current_->number;  // Records that were jumped over count too.

  const ErrorCode failure = guarded([&]() -> ErrorCode {
    if (spare && !spare->IsShared())
      spare->Reset();
    else
      spare = newRecord();
    if (auto e = readAhead(std::move(spare), listener, skip)) return e;
    (void)storeCounters();
    return MatchSharedValues();
  });
  return withCause(error::nextRecordNotRead, failure);
}

ErrorCode DSRecordReader::readAhead(Ref<DSRecordStore> record, DSReadProgressListener* listener,
                                    SkipLevel skip) {
  const bool beginsSkippedGroup = skip && current_->startsGroup && current_->GetStartLevel() <= *skip &&
                                  !(current_->endsGroup && current_->GetEndLevel() <= *skip);
  const uint32_t last =
      std::max(current_->number, beginsSkippedGroup ? GetLastRecordOfGroup(current_->number, *skip) : 0);
  const bool jumps = last > current_->number;

  next_ = std::move(record);
  // A jump leads to the group's last record that the group selection admits. If that refuses all behind the
  // current one, the next record is the first behind the group.
  DSDataSourceBase* source = jumps ? GetDataSource() : nullptr;
  const DSDataSourceBase::RecordRequest backwards{
      .listener = listener, .filter = true, .forward = false, .limit = current_->number + 1};
  if (source)
    if (auto e = source->ReadRecord(last, *next_, backwards)) return e;
  if (!source || next_->endOfData)
    if (auto e = read(*next_, last + 1, listener, true)) return e;
  next_->skipped = jumps;
  settleGroupEnd();
  // What the current record ends must start again, also where the jump left out the record that starts it.
  if (jumps && !next_->endOfData && current_->endsGroup) {
    const uint16_t level = current_->GetEndLevel();
    next_->SetStartLevel(next_->startsGroup ? std::min(level, next_->GetStartLevel()) : level);
    next_->startsGroup = true;
  }
  return 0;
}

// The source marks the last record of each group, but a filter may have passed over that one.
void DSRecordReader::settleGroupEnd() {
  uint16_t level = next_->GetStartLevel();
  if (next_->endOfData)  // Then all groups end, in a drill-down those whose headers it shows.
    level = report_.GetShowAllHeadersOnDrillDown() || !GetDataSource() ? 0 : GetDataSource()->GetBaseLevel();
  else if (!next_->startsGroup || (current_->endsGroup && current_->GetEndLevel() <= level))
    return;
  current_->endsGroup = true;
  current_->SetEndLevel(level);
}

ErrorCode DSRecordReader::storeCounters() {
  (void)SetGroupNumber(groupCounter_ + 1);
  if (next_ && !next_->endOfData) {
    (void)SetRecordNumber(recordCounter_ + 2, next_.get());
    (void)SetGroupNumber(groupCounter_ + (next_->startsGroup ? 2 : 1), next_.get());
  }
  return SetRecordNumber(recordCounter_ + 1);
}

void DSRecordReader::GetPositionInfo(RecordPosition& position) const {
  for (RecordSlot slot : {RecordSlot::Previous, RecordSlot::Current, RecordSlot::Next})
    if (const DSRecordStore* record = GetRecord(slot)) position[slot] = marksOf(*record);
  if (!current_) return;
  position.recordCounter = recordCounter_;
  position.groupCounter = groupCounter_;
}

// ---- The current record

DSRecordStore* DSRecordReader::GetRecord(RecordSlot slot) const {
  return (slot == RecordSlot::Current ? current_ : slot == RecordSlot::Previous ? previous_ : next_).get();
}

bool DSRecordReader::IsFirstRecord() const {
  return !previous_;
}
bool DSRecordReader::IsLastRecord() const {
  return !next_ || next_->endOfData;
}
bool DSRecordReader::IsEndOfData() const {
  return !current_ || current_->endOfData;
}
bool DSRecordReader::HasNoRecords() const {
  return IsEndOfData() && (GetRecordNumber() == 0 || (!previous_ && !next_));
}

uint32_t DSRecordReader::GetRecordNumber() const {
  return current_ ? current_->number : kNoRecord;
}
uint32_t DSRecordReader::GetStoreValue() const {
  return current_ ? current_->storedPosition : 0;
}
bool DSRecordReader::StartsGroup() const {
  return current_ && current_->startsGroup;
}
uint16_t DSRecordReader::GetStartLevel() const {
  return current_ ? current_->GetStartLevel() : 0;
}
bool DSRecordReader::EndsGroup() const {
  return current_ && current_->endsGroup;
}
uint16_t DSRecordReader::GetEndLevel() const {
  return current_ ? current_->GetEndLevel() : 0;
}

void DSRecordReader::MarkCurrentEndsAndStarts() {
  if (current_) current_->startsGroup = current_->endsGroup = true;
}

SkipLevel DSRecordReader::GetSkipLevel() const {
  return current_ && current_->skipLevel != DSRecordStore::kNoLevel ? current_->skipLevel : SkipLevel();
}

// ---- Groups

std::optional<GroupPlace> DSRecordReader::findGroup(uint32_t record, uint16_t level) const {
  DSDataSourceBase* source = GetDataSource();
  GroupPlace place;
  if (!source || source->LocateGroupOfRecord(level, record, place) || !place.recordCount) return {};
  return place;
}

uint32_t DSRecordReader::GetFirstRecordOfGroup(uint32_t record, uint16_t level) const {
  const auto group = findGroup(record, level);
  return group ? group->firstRecord : record;
}

uint32_t DSRecordReader::GetLastRecordOfGroup(uint32_t record, uint16_t level) const {
  const auto group = findGroup(record, level);
  return group ? group->firstRecord + group->recordCount - 1 : record;
}

uint16_t DSRecordReader::GetGroupValue(uint16_t level) const {
  const auto group = IsEndOfData() ? std::nullopt : findGroup(current_->number, level);
  return group ? group->hierarchyDepth : 0;
}

ErrorCode DSRecordReader::FindRecordForValues(uint16_t level, uint32_t child, std::optional<size_t> series,
                                              std::unique_ptr<DSDrillDownParameters>& drillDown,
                                              GroupPath* path) {
  drillDown = nullptr;
  DSDataSourceBase* source = GetDataSource();
  return source ? source->FindRecordForValues(level, GetRecordNumber(), child, series, drillDown, path) : 0;
}

ErrorCode DSRecordReader::NoteGroupStart(uint16_t level) {
  auto start = makeRef<GroupStart>();
  start->level = level;
  GetPositionInfo(start->position);
  start->position[RecordSlot::Next] = {};  // Pages may pass over records that others want.
  if (runningTotals_) start->runningTotals = runningTotals_->Clone();
  if (auto e = EvaluateVariables(start->variables, FLValueSetKind::Printing)) return e;
  start->around = groupStarts;
  while (start->around && start->around->level >= level) start->around = start->around->around;
  groupStarts = std::move(start);
  return 0;
}

const GroupStart* DSRecordReader::FindGroupStart(uint16_t level, uint32_t firstRecord) const {
  const GroupStart* start = groupStarts.get();
  while (start && start->level > level) start = start->around.get();
  const bool isIts =
      start && start->level == level && start->position[RecordSlot::Current].number == firstRecord;
  return isIts ? start : nullptr;
}

// ---- Of its data source

FLVariableValueSet* DSRecordReader::GetVariableValues() {
  DSDataSourceBase* source = GetDataSource();
  return source ? source->GetVariableValues() : nullptr;
}

FLVariableValueSet* DSRecordReader::GetMainReportVariableValues() {
  if (!report_.GetParentDefinition()) return nullptr;
  for (DSDataSourceBase* source = GetDataSource(); source; source = source->GetParentSource())
    if (!source->GetDocument()->IsSubreport()) return source->GetVariableValues();
  return nullptr;
}

void* DSRecordReader::GetUserFunctionState() {
  DSDataSourceBase* source = GetDataSource();
  return source ? source->GetSelf() : nullptr;
}

ErrorCode DSRecordReader::SetVariableValues(const FLVariableValueSet* values) {
  DSDataSourceBase* source = GetDataSource();
  return source ? source->SetVariableValues(values) : 0;
}

ErrorCode DSRecordReader::RestoreVariables(const FLVariableValueSet* values) {
  DSDataSourceBase* source = GetDataSource();
  return source ? source->RestoreVariables(*this, values) : 0;
}

ErrorCode DSRecordReader::EvaluateVariables(Ref<FLVariableValueSet>& newSet, FLValueSetKind kind) {
  DSDataSourceBase* source = GetDataSource();
  return source ? source->EvaluateVariables(*this, newSet, kind) : QMSetError(error::notSupported);
}

uint32_t DSRecordReader::MapRecordNumber(uint32_t number) const {
  DSDataSourceBase* source = GetDataSource();
  return source ? source->MapRecordNumber(number) : number;
}

// A reader that has lost its data source has nothing more to give.
bool DSRecordReader::CheckCancel(bool force) {
  return source_ && (!*source_ || (*source_)->CheckCancel(force));
}

bool DSRecordReader::IsStopRequested() const {
  DSDataSourceBase* source = GetDataSource();
  return source && source->IsStopRequested();
}

bool DSRecordReader::AddChildSource(DSDataSourceBase& child) {
  DSDataSourceBase* source = GetDataSource();
  const size_t before = source ? source->GetChildren().size() : 0;
  return source && source->AddChild(child) == before;
}

}  // namespace vr
