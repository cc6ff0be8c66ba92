/*
 * Turns a request for a record of one group into a request to the data source below all stacked
 * drill-downs, and turns the answer back. Numbers are shifted by the group's first record, which
 * range takes from the parameters. A stale flag, set by a negative first record, by HintStale or
 * by loading, makes ReadRecord and QueryGroupByPath look the group up before they go on. That
 * lookup writes the new place into the parameters, and into equal ones of the document's parameter
 * sets. The other group queries use the range as it stands.
 */
#include "engine/datasources/drill_down.h"

#include "engine/totals/subtotal_handle.h"
#include "report/definition/formatted_report.h"
#include "report/document/report_document.h"
#include "report/hints.h"
#include "report/saved/record_store.h"
#include "report/sources/data_source_manager.h"
#include "report/sources/source_records.h"

namespace vr {
namespace {

constexpr uint16_t kStateTag = 52, kStateEnd = 53;

}  // namespace

DSDrillDownDataSource::DSDrillDownDataSource(DSDataSourceBase& parent,
                                             const DSDataSourceParameters& parameters)
    : DSDataSourceBase(parent.GetFormattedReport(), parameters) {
  SetAttachedSource(&parent);
  const DSDrillDownParameters* group = GetParameters().GetDrillDownParameters();
  // A negative first record, such as -1, means that the place is not known yet; the first
  // ReadRecord then looks for it.
  groupIsStale_ = group && group->firstRecord < 0;
}

DSDrillDownDataSource::DSDrillDownDataSource(RDFormattedReport& report)
    : DSDataSourceBase(report, DSDataSourceParameters(report.GetDefinition().GetDocument())) {}

ErrorCode DSDrillDownDataSource::Create(DSDataSourceBase* parent, const DSDataSourceParameters& parameters,
                                        std::unique_ptr<DSDataSourceBase>& made) {
  if (!parent) return QMSetError(error::notSupported);
  made = std::make_unique<DSDrillDownDataSource>(*parent, parameters);
  return 0;
}

// The attached source may be a drill-down too, whose numbers count from its own group. Going down
// to the first source of another kind keeps two offsets from being added.
DSDataSourceBase* DSDrillDownDataSource::records() const {
  DSDataSourceBase* source = GetAttachedSource();
  while (source && source->GetSourceKind() == SourceKind::DrillDown) source = source->GetAttachedSource();
  return source;
}

void DSDrillDownDataSource::OnDependencyChanged(QMObject* source, int32_t hint, intptr_t value) {
  if (hint == HintStale && source == GetAttachedSource()) {
    // Only the flag is set here: the search waits until somebody wants a record.
    groupIsStale_ = true;
    NotifyDependents(HintStale);
  }
  DSDataSourceBase::OnDependencyChanged(source, hint, value);
}

// The value goes to the source that has the records, which IsCancelled asks, and then to the base
// class. The next three setters work likewise.
void DSDrillDownDataSource::SetCancelled(bool cancelled, CancelScope scope) {
  ask(&DSDataSourceBase::SetCancelled, cancelled, scope);
  DSDataSourceBase::SetCancelled(cancelled, scope);
}

void DSDrillDownDataSource::SetStopRequested(bool stop) {
  ask(&DSDataSourceBase::SetStopRequested, stop);
  DSDataSourceBase::SetStopRequested(stop);
}

void DSDrillDownDataSource::SetCancelEndsReading(bool ends) {
  ask(&DSDataSourceBase::SetCancelEndsReading, ends);
  DSDataSourceBase::SetCancelEndsReading(ends);
}

void DSDrillDownDataSource::SetAskBeforeStop(bool asks) {
  ask(&DSDataSourceBase::SetAskBeforeStop, asks);
  DSDataSourceBase::SetAskBeforeStop(asks);
}

// ---- Where the group lies

DSDrillDownDataSource::Range DSDrillDownDataSource::range() const {
  const DSDrillDownParameters* group = GetParameters().GetDrillDownParameters();
  // The sign is tested before the cast, as -1 would become record 4294967295.
  if (!group || group->firstRecord < 0 || group->recordCount <= 0) return {};
  return {uint32_t(group->firstRecord), uint32_t(group->recordCount)};
}

ErrorCode DSDrillDownDataSource::findGroup(DSReadProgressListener* listener) {
  DSDataSourceBase* source = records();
  if (!source || (!groupIsStale_ && IsDrillDownSource())) return 0;  // The parameters say where it lies.
  // The search comes after a complete reading. If that fails, a stale flag stays set, and the next
  // request tries again.
  if (!source->IsReadingComplete())
    if (auto e = source->ReadAllRecords(listener)) return e;
  return RefreshGroupRange();
}

ErrorCode DSDrillDownDataSource::RefreshGroupRange() {
  groupIsStale_ = false;
  DSDataSourceBase* source = records();
  DSDataSourceParameters& parameters = GetParameters();
  const GroupPath path = parameters.GetGroupPath();
  const DSDrillDownParameters* known = parameters.GetDrillDownParameters();
  // Without its whole path, the group cannot be looked up: it keeps the records that the parameters name.
  if (!source || (known && known->groupLevel != path.count)) return 0;
  SubtotalHandle group;
  const ErrorCode failure = source->GetGroupByPath(path, group);
  // A group that is not found is no failure here: it ends up with no records.
  if (failure && failure != error::subtotalNotFound && failure != error::storedSubtotalNotFound)
    return failure;
  if (!known) {
    DrillDown made;
    if (auto e = group ? group->MakeDrillDownParameters(made) : ErrorCode()) return e;
    if (made) parameters.SetDrillDownParameters(std::move(made));
    return 0;
  }

  // A group that is gone gets 0 and 0, for which range answers that there are no records.
  auto moveTo = [&](DSDataSourceParameters& shown) {
    shown.GetDrillDownParameters()->firstRecord = group ? int32_t(group->GetFirstSortedIndex()) : 0;
    shown.GetDrillDownParameters()->recordCount = group ? int32_t(group->GetRecordCount()) : 0;
  };
  // Views of the group have parameters of their own.
  for (const DSReportParameters* set : GetDocument()->GetParameterSets())
    if (DSDataSourceParameters* shown = set->Find(*GetDocument()); shown && shown->IsEqual(&parameters))
      moveTo(*shown);
  // These come last: the loop finds the other views by their equality with them, which a new place
  // could end.
  moveTo(parameters);
  return 0;
}

// ---- Records

ErrorCode DSDrillDownDataSource::ReadRecord(uint32_t number, DSRecordStore& record,
                                            const RecordRequest& request) {
  const DataSourceHold held(this);  // The record may have the only use of it.
  if (auto e = findGroup(request.listener)) return e;
  const Range group = range();
  // Tested after findGroup, which may have moved the range. Of 50 records, numbers 0 to 49 go on,
  // and 50 is the end of data.
  if (number >= group.count || !records()) {
    record.AttachDataSource(this, /*takeUse=*/true);
    record.SetEndOfData(number);
    return 0;
  }

  RecordRequest ofAll = request;
  const uint32_t last = group.first + group.count - 1;
  // The source knows nothing of the group's bounds, so it gets a limit in its own numbers. For a
  // group of 50 records from 100 on, a caller's limit of 10 becomes 110, and one of 80 becomes
  // 180, cut to 149.
  ofAll.limit = request.forward ? last : group.first;
  if (request.limit) ofAll.limit = std::clamp(*request.limit + group.first, group.first, last);
  const ErrorCode failure = records()->ReadRecord(group.first + number, record, ofAll);
  // Compared before the shift below, while both numbers still count in the source.
  const bool isLast = record.number >= last;
  // Done before a failure is returned, so that the record is attached to this data source either
  // way.
  record.AttachDataSource(this, /*takeUse=*/true);
  if (failure) return failure;
  if (record.endOfData) {
    // The end lies just behind the group's last number, whatever number the source gave it.
    record.number = group.count;
    return 0;
  }

  record.number -= group.first;
  // Level 0 lets the headers begin with the report's own; else they begin with the group's.
  const uint16_t level = GetFormattedReport().GetDefinition().GetShowAllHeadersOnDrillDown()
                             ? 0
                             : GetParameters().GetDrillDownParameters()->groupLevel;
  if (number == 0) {
    record.startsGroup = true;
    record.SetStartLevel(level);
  }
  if (isLast) {
    record.endsGroup = true;
    record.SetEndLevel(level);
  }
  return 0;
}

// ---- Groups

ErrorCode DSDrillDownDataSource::GetGroupOfRecord(uint16_t level, uint32_t record, SubtotalHandle& group) {
  group = nullptr;
  const ErrorCode failure = ask(&DSDataSourceBase::GetGroupOfRecord, level, MapRecordNumber(record), group);
  if (group) group->positionOffset = range().first;
  return failure;
}

ErrorCode DSDrillDownDataSource::GetGroupByPath(const GroupPath& path, SubtotalHandle& group) {
  group = nullptr;
  // Where this is no drill-down, the handle stays empty without a failure, so callers must test
  // it.
  const ErrorCode failure =
      IsDrillDownSource() ? ask(&DSDataSourceBase::GetGroupByPath, path, group) : ErrorCode();
  if (group) group->positionOffset = range().first;
  return failure;
}

ErrorCode DSDrillDownDataSource::LocateGroupOfRecord(uint16_t level, uint32_t record, GroupPlace& place) {
  if (auto e = ask(&DSDataSourceBase::LocateGroupOfRecord, level, MapRecordNumber(record), place)) return e;
  // The source may name a larger group, so its place is cut to this one and then shifted. If this
  // group has records 100 to 149, a place of 80 to 119 becomes 20 records from 0 on. Where the two
  // do not overlap, the comparison keeps the unsigned difference from wrapping.
  const Range own = range();
  const uint32_t first = std::max(place.firstRecord, own.first),
                 end = std::min(place.firstRecord + place.recordCount, own.first + own.count);
  place.firstRecord = first - own.first;
  place.recordCount = end > first ? end - first : 0;
  return 0;
}

ErrorCode DSDrillDownDataSource::QueryGroupByPath(const GroupPath& path, GroupPlace& place) {
  if (auto e = findGroup(nullptr)) return e;
  return ask(&DSDataSourceBase::QueryGroupByPath, path, place);
}

// ---- The file

ErrorCode DSDrillDownDataSource::transferState(FieldSink sink) {
  // Saving and loading share this routine, so that the order of the fields cannot differ between
  // them.
  sink.stopTag = kDirectoryEnd;
  if (auto e = sink.Begin(kStateTag, kSourceRecordVersion, 4)) return e;
  if (auto e = sink.IsStoring() ? SaveLinks(*sink.Records()) : LoadLinks(*sink.Records())) return e;
  auto transferEntry = [&](uint32_t& entry) {
    return TransferValue(sink, entry, As::DWord);
  };
  if (auto e = TransferList(sink, storedList_, As::Word, transferEntry)) return e;
  return sink.End();
}

ErrorCode DSDrillDownDataSource::SaveTSLV(QMTSLVStream& stream) {
  if (auto e = SaveKind(stream)) return e;
  if (auto e = transferState(FieldSink(stream, true))) return e;
  if (auto e = GetParametersToStore().SaveTSLV(stream)) return e;
  // The parent is stored by its parameters, as LoadTSLV finds it again by these. It is the
  // attached source, which may be a drill-down itself.
  if (auto e = GetEffectiveSource()->GetParametersToStore().SaveTSLV(stream)) return e;
  return writeMark(stream, kStateEnd);
}

// The kind that SaveTSLV writes first is not read here: the stream must already stand behind it.
ErrorCode DSDrillDownDataSource::LoadTSLV(QMTSLVStream& stream, bool) {
  std::unique_ptr<DSDataSourceParameters> own, ofParent;
  if (auto e = transferState(FieldSink(stream, false))) return e;
  if (auto e = DSDataSourceParameters::CreateFromTSLV(stream, own)) return e;
  if (auto e = DSDataSourceParameters::CreateFromTSLV(stream, ofParent)) return e;
  SetParameters(*own);
  SetAttachedSource(GetDataSourceManager()->FindDataSourceForSubreport(*ofParent));
  groupIsStale_ = true;  // The records decide where it lies, not the file.
  return readMark(stream, kStateEnd, kDirectoryEnd);
}

}  // namespace vr
