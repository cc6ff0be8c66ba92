// The directory of a report's saved data, in the stream "DataSourceManager".
//
//   1 { count of ranges, [the selection for which the records were read, unless it is the report's,
//       [the groups that a server has formed, unless they are the outermost of the report,
//       [the totals that it has delivered, unless they are the report's]]] }
//   3 { count of data sources, first level, last level }   its analysis   its data sources   4   (each range)
//   2
//
// An archived report has its directory within its archive: a count, then for each data source the id of its
// stream "DataSource0", "DataSource1" and so on; from version 1281 on the word 1280 and the ids of all its
// streams.
#include "framework/objects/archive.h"
#include "report/definition/change.h"
#include "report/definition/formatted_report.h"
#include "report/definition/report_alert.h"
#include "report/definition/report_definition.h"
#include "report/document/document_streams.h"
#include "report/document/held_document.h"
#include "report/document/report_tree.h"
#include "report/needs/olap.h"
#include "report/saved/stream_registry.h"
#include "report/sources/data_source_base.h"
#include "report/sources/data_source_manager.h"
#include "report/sources/grouping_levels.h"
#include "report/sources/source_records.h"
#include "report/sources/source_work.h"

namespace vr {
namespace {

constexpr std::string_view kDirectoryStream = "DataSourceManager";
constexpr uint16_t kRangeEnd = 4;
constexpr uint16_t kEntryVersion = 1280, kFirstArchiveWithEntries = 1281;

struct Head {
  uint16_t ranges = 0;
  std::optional<std::string> selection, groups;
  std::optional<std::vector<std::string>> totals;
};
template <std::optional<std::string> Head::*text>
ErrorCode transferText(FieldSink& sink, Head& head) {
  if (!sink.IsStoring()) (head.*text).emplace();
  return head.*text ? sink.Text(*(head.*text)) : ErrorCode();
}
ErrorCode transferTotals(FieldSink& sink, Head& head) {
  if (!sink.IsStoring()) head.totals.emplace();
  if (!head.totals) return 0;
  return TransferList(sink, *head.totals, As::Word, [&](std::string& total) { return sink.Text(total); });
}
constexpr Step<Head> kHeadSteps[] = {
    field<&Head::ranges>(As::Word),
    call<transferText<&Head::selection>>({.group = 1}),
    call<transferText<&Head::groups>>({.group = 2}),
    call<transferTotals>({.group = 3}),
};
constexpr RecordForm<Head> kHeadForm{1, kSourceRecordVersion, 4, kHeadSteps};

struct RangeHead : LevelRange {
  uint16_t sources = 0;
};
constexpr Step<RangeHead> kRangeSteps[] = {
    field<&RangeHead::sources>(As::Word),
    field<&RangeHead::first>(As::Word, {.group = 1}),
    field<&RangeHead::last>(As::Word, {.group = 1}),
};
constexpr RecordForm<RangeHead> kRangeForm{3, kSourceRecordVersion, 4, kRangeSteps};

using ArchivedEntry = SavedDataSourceEntry;
constexpr std::pair<uint32_t ArchivedEntry::*, std::string_view> kEntryStreams[] = {
    {&ArchivedEntry::totaller, "TotallerStream"},
    {&ArchivedEntry::savedRecords, "SavedRecordsStream"},
    {&ArchivedEntry::formulaRecords, "FormulaRecordsStream"},
    {&ArchivedEntry::index, "IndexStream"},
    {&ArchivedEntry::memoValues, "MemoValuesStream"},
};

std::string streamNameOf(const ArchivedEntry& entry) {
  return "DataSource" + std::to_string(entry.position);
}

ErrorCode readEntries(QMArchive& archive, uint16_t archiveVersion, std::vector<ArchivedEntry>& entries) {
  const bool withAllStreams = archiveVersion >= kFirstArchiveWithEntries;
  FieldSink sink(archive);
  return TransferList(sink, entries, As::Word, [&](ArchivedEntry& entry) -> ErrorCode {
    entry.position = uint16_t(entries.size());
    if (withAllStreams)
      if (auto e = archive.ReadVersion({kEntryVersion})) return e;
    if (auto e = archive.ReadDWord(entry.dataSource); e || !withAllStreams) return e;
    for (auto [id, name] : kEntryStreams)
      if (auto e = archive.ReadDWord(entry.*id)) return e;
    return 0;
  });
}

ErrorCode writeList(QMTSLVStream& stream, DSDataSourceNodeList& list) {
  const std::vector<DSDataSourceBase*>& sources = list.GetDataSources();
  if (sources.size() > UINT16_MAX) return QMSetError(error::notSupported);
  RDFormattedReport* report;
  if (!list.GetAnalysis())
    if (auto e = list.GetFormattedReport(report)) return e;
  RangeHead head{list.GetGroupRange(), uint16_t(sources.size())};
  if (auto e = writeRecord(stream, head, kRangeForm)) return e;
  if (auto e = list.GetAnalysis()->SaveTSLV(stream)) return e;
  for (DSDataSourceBase* source : sources)
    if (auto e = source->SaveTSLV(stream)) return e;
  return writeMark(stream, kRangeEnd);
}

}  // namespace

bool DSDataSourceManager::HasSavedData() const {
  return !entries_.empty() &&
         std::ranges::all_of(entries_, [](const Entry& entry) { return entry.source->HasSavedData(); });
}

// ---- Discarding

void DSDataSourceManager::requireDatabaseCheck() {
  databaseChecked_ = false;
  definitionCheckPending_ = true;
}

void DSDataSourceManager::DiscardSavedData(bool withSubreports) {
  const HeldDocument held(document_);
  former_ = nullptr;
  readWith_.clear();
  if (!document_.IsSubreport()) requireDatabaseCheck();
  deleteWhere(
      [](DSDataSourceBase& source) { return !source.GetUseCount() || SourceWork::IsInterrupted(source); });
  // The latest first, as some may go meanwhile.
  for (size_t i = entries_.size(); (i = std::min(i, entries_.size())) > 0;)
    entries_[--i].source->DiscardSavedData();
  // The messages of raised alerts may come from data sources that have gone.
  const RDReportDefinition* report = document_.GetReportDefinition();
  if (report)
    for (const Ref<RDReportAlert>& alert : report->GetReportAlerts()) alert->ClearAlertMessage();
  // Their cubes may be open since the grids were designed.
  if (olapGrids_ || (report && !report->GetOlapGrids().empty())) GetOlapGridStore().Reset();
  ReportNotice notice(document_);
  document_.UpdateAllViews(nullptr, ChangeSavedDataDiscarded, &notice);
  if (held.HasLostContents()) return;
  document_.ResetFormatters(false);
  for (int32_t i = 0; withSubreports && i < document_.GetSubreportCount(); ++i)
    document_.GetSubreport(i)->GetDataSourceManager()->DiscardSavedData(/*withSubreports=*/false);
  for (const Ref<DSDataSourceNodeList>& list : lists_) list->Clear();
  InvalidateNodeLists();
}

void DSDataSourceManager::DropAll() {
  former_ = nullptr;
  if (!document_.IsSubreport()) requireDatabaseCheck();
  document_.ResetFormatters(false);
  deleteWhere([](DSDataSourceBase&) { return true; });
  if (olapGrids_) olapGrids_->Reset();
  lists_.clear();
  ranges_.clear();
  for (int32_t i = 0; i < document_.GetSubreportCount(); ++i)
    document_.GetSubreport(i)->GetDataSourceManager()->DropAll();
  InvalidateNodeLists();
}

// ---- Loading

ErrorCode DSDataSourceManager::Load(uint32_t streamId, SaveFormat format, bool& found) {
  DocumentStream stream(document_, kSourceRecordVersion, format);
  if (!stream.Open(streamId, kDirectoryStream)) {
    found = false;
    DropAll();
    return 0;
  }
  const ErrorCode failure = guarded([&] { return ReadTSLV(stream); });
  stream.CloseAndDrop();
  if (!failure) found = true;
  return failure;
}

ErrorCode DSDataSourceManager::ReadTSLV(QMTSLVStream& stream) {
  Head head;
  if (auto e = readRecord(stream, head, kHeadForm, kDirectoryEnd)) return e;
  ApplyLevelRanges({});
  const std::string now = selectionText();
  const bool isSelectedOtherwise = head.selection && *head.selection != now;
  for (; head.ranges > 0; --head.ranges)
    if (auto e = readList(stream, isSelectedOtherwise)) return e;
  rangesStale_ = true;
  wanted_ = {head.selection.value_or(now), head.groups.value_or(groupsText()),
             head.totals.value_or(totalsInUse()), ranges_};
  // Records that were read without a selection lack no column of one.
  grouping_ = {wanted_.selection, wanted_.groups, wanted_.totals,
               isSelectedOtherwise ? wanted_.selection.empty() : canUseSavedData()};
  if (HoldsServerGroups()) {
    GroupLevelUsage usage(definition());
    const auto isServed = [&] {
      return ComputeLevelRanges(usage, LevelPass::Queries).front() == ranges_.front();
    };
    const bool isServedAsNow = isServed();
    usage.ordersOthers = false;
    hasOlderOthers_ = !isServedAsNow && isServed();
  }
  return readMark(stream, kDirectoryEnd, kDirectoryEnd);
}

ErrorCode DSDataSourceManager::readList(QMTSLVStream& stream, bool isSelectedOtherwise) {
  RangeHead head{{0, detailLevel()}};
  if (auto e = readRecord(stream, head, kRangeForm, kDirectoryEnd)) return e;
  if (head.first > head.last || head.last > detailLevel() ||
      (!ranges_.empty() && head.last <= ranges_.back().last))
    return QMSetError(error::notSupported);
  ranges_.push_back(head);

  const Ref<DSDataSourceNodeList> list = listOfRange(head);
  RDFormattedReport* report;
  if (auto e = list->GetFormattedReport(report)) return e;
  if (auto e = list->GetAnalysis()->CompareWithReport(stream)) return e;
  if (isSelectedOtherwise) list->GetAnalysis()->ForgetSelection();
  for (; head.sources > 0; --head.sources)
    if (auto e = readSource(stream, *list)) return e;
  // Of a server's groups, yet another selection may have chosen some.
  if (isSelectedOtherwise && head.last < detailLevel())
    for (DSDataSourceBase* source : list->GetDataSources()) source->MarkForRefresh();
  return readMark(stream, kRangeEnd, kDirectoryEnd);
}

ErrorCode DSDataSourceManager::readSource(QMTSLVStream& stream, DSDataSourceNodeList& list) {
  SourceHeader header;
  if (auto e = readRecord(stream, header, kSourceHeaderForm, kDirectoryEnd)) return e;
  const auto kind = SourceKind(header.kind);
  // Whoever reads the next record passes over those of an unknown kind.
  if (kind != SourceKind::Main && kind != SourceKind::DrillDown) return 0;

  std::unique_ptr<DSDataSourceBase> source;
  if (auto e = kEngineDataSources.createForLoading(kind, *list.GetExistingFormattedReport(), source))
    return e;
  source->SetAnalysis(list.GetAnalysis());
  source->SetStorage(document_.rootStorage.get());
  if (auto e = source->LoadTSLV(stream, header.hasAlerts)) return e;
  if (source->GetParameters().GetReport() != &document_) return QMSetError(error::notSupported);
  return RegisterDataSource(std::move(source));
}

// ---- Archived reports

void DSDataSourceManager::deleteDataSourceStreams(const SavedDataSourceEntry& entry) {
  if (entry.dataSource) document_.DropLoadedStream(entry.dataSource, streamNameOf(entry));
  for (auto [id, name] : kEntryStreams)
    if (entry.*id) document_.DropLoadedStream(entry.*id, name);
  // Some designers named an index by the entry's position. Another entry's costs nothing: all go together.
  if (entry.position) document_.DropLoadedStream(entry.position, "IndexStream");
}

ErrorCode DSDataSourceManager::loadDataSource(const SavedDataSourceEntry& entry, DSDataSourceNodeList& list) {
  std::unique_ptr<DSDataSourceBase> source;
  bool exists;
  if (auto e = readArchivedStream(
          document_, entry.dataSource, streamNameOf(entry), exists, [&](QMArchive& archive) {
            return kEngineDataSources.readArchived(archive, *list.GetExistingFormattedReport(),
                                                   *list.GetAnalysis(), source);
          }))
    return e;
  if (!exists) return QMSetError(error::memoryFull);
  return source ? RegisterDataSource(std::move(source)) : 0;
}

ErrorCode DSDataSourceManager::ReadDataSources(QMArchive& archive, bool& found, uint16_t archiveVersion) {
  found = false;
  Ref<DSDataSourceNodeList> list;
  std::vector<SavedDataSourceEntry> entries;
  if (auto e = readEntries(archive, archiveVersion, entries)) return e;
  ErrorCode failure = resetLevelRanges(list);
  for (const SavedDataSourceEntry& entry : entries) {
    if (!failure) failure = loadDataSource(entry, *list);
    if (failure) deleteDataSourceStreams(entry);
  }
  found = !failure;
  if (failure) document_.AbandonSavedData();
  return 0;
}

ErrorCode DSDataSourceManager::SkipDataSources(QMArchive& archive, uint16_t archiveVersion) {
  std::vector<SavedDataSourceEntry> entries;
  if (auto e = readEntries(archive, archiveVersion, entries)) return e;
  for (const SavedDataSourceEntry& entry : entries) deleteDataSourceStreams(entry);
  return 0;
}

ErrorCode DSDataSourceManager::AttachLegacySavedData(std::unique_ptr<QMObject> reader) {
  Ref<DSDataSourceNodeList> list;
  if (auto e = resetLevelRanges(list)) return e;
  list->GetAnalysis()->legacySavedData = std::move(reader);
  return 0;
}

// ---- Saving

// The directory counts data sources in 16 bits.
ErrorCode DSDataSourceManager::CheckStorable() const {
  const auto tooMany = [](const std::vector<DSDataSourceBase*>& sources) {
    return sources.size() > UINT16_MAX;
  };
  for (const Ref<DSDataSourceNodeList>& list : lists_)
    if (tooMany(list->GetDataSources())) return QMSetError(error::notSupported);
  for (const Entry& entry : entries_)
    if (tooMany(entry.source->GetChildren())) return QMSetError(error::notSupported);
  return 0;
}

ErrorCode DSDataSourceManager::TakeFormerRecords(bool& any) {
  bool areFormerGroups = false;  // A server has formed them. They are saved as they are.
  // With a fault in the report, no run has compared them with it.
  if (rangesStale_ && HoldsServerGroups()) former_ = setGroupsAside();
  if (HasOnlyFormerSources()) {
    bringBack(std::move(former_));
    areFormerGroups = HoldsServerGroups();
    lackSelected_ |= areFormerGroups;  // Nobody selects among them anew.
    // The report may have got groups since, and all records serve those too.
    if (!areFormerGroups) ApplyLevelRanges({{0, detailLevel()}});
    // Or another selection, which is to choose among them.
    for (const Ref<DSDataSourceNodeList>& list : lists_) {
      bool isSelectedOtherwise = false;
      if (!areFormerGroups && list->GetAnalysisResult(isSelectedOtherwise, /*direct=*/false)) QMClearError();
      if (!isSelectedOtherwise) continue;
      for (DSDataSourceBase* source : list->GetDataSources()) source->MarkForRefresh();
    }
  }
  any = areFormerGroups;
  for (const Ref<DSDataSourceNodeList>& list : Lists(lists_)) {
    // Without records, an analysis that needs the database would only fail.
    if (std::ranges::none_of(list->GetDataSources(), &DSDataSourceBase::HasSavedData)) continue;
    // After a failure the list is still outdated.
    if (!areFormerGroups && list->IsOutdated() && list->Analyse({})) QMClearError();
    const bool isCurrent = areFormerGroups || !list->IsOutdated();
    const bool lackSome =
        std::ranges::any_of(list->GetDataSources(), &DSDataSourceBase::HasOnlyFormerRecords);
    if (isCurrent && !lackSome) continue;
    any = true;
    lackSelected_ |= lackSome;
    list->Invalidate();
    // Groups of a server have no other columns than those that the report wants.
    if (auto e = list->Analyse({.keepRecords = isCurrent || list->GetGroupRange().last == detailLevel()}))
      return e;
    list->Invalidate();  // The next run looks again whether the records serve.
  }
  return 0;
}

ErrorCode DSDataSourceManager::PrepareSavedRecords() {
  return forEachSource(&DSDataSourceBase::PrepareSavedRecords);
}

ErrorCode DSDataSourceManager::Save(uint32_t streamId, SaveFormat format) {
  DocumentStream stream(document_, kSourceRecordVersion, format);
  if (!stream.Create(streamId, kDirectoryStream)) return QMSetError(error::memoryFull);
  const ErrorCode failure = stream.Finish(guarded([&] { return SaveTSLV(stream); }));
  const QMErrorInfoPtr cause = QMMakeCurrentError(failure);  // before closing sets another one
  const ErrorCode notClosed = CloseSharedStreams();
  return failure ? QMSetCurrentError(cause) : notClosed;
}

ErrorCode DSDataSourceManager::SaveTSLV(QMTSLVStream& stream) {
  Lists stored = lists_;
  std::erase_if(stored, [](auto& list) { return list->GetDataSources().empty(); });
  Head head{uint16_t(stored.size()), {}};
  if (!stored.empty()) head.selection = selectionToStore();
  const bool lackTotals = !std::ranges::includes(grouping_.totals, totalsInUse());
  if (!stored.empty() && HoldsServerGroups() && (lackTotals || grouping_.groups != groupsText())) {
    if (!head.selection) head.selection = grouping_.selection;  // The groups stand behind it in the record.
    head.groups = grouping_.groups;
    if (lackTotals) head.totals = grouping_.totals;
  }
  if (auto e = writeRecord(stream, head, kHeadForm)) return e;
  for (const Ref<DSDataSourceNodeList>& list : stored)
    if (auto e = writeList(stream, *list)) return e;
  return writeMark(stream, kDirectoryEnd);
}

ErrorCode DSDataSourceManager::CloseSharedStreams() {
  Lists all = lists_;
  for (const auto* former : {&former_, &refreshed_, &formerBeforeRefresh_})
    if (*former) all.insert(all.end(), (*former)->lists.begin(), (*former)->lists.end());
  for (const Ref<DSDataSourceNodeList>& list : all)
    if (RDFormattedReport* report = list->GetExistingFormattedReport())
      if (auto e = report->GetStreamTable()->CloseAll()) return e;
  return 0;
}

ErrorCode DSDataSourceManager::ForgetSavedDataStreams() {
  return forEachSource(&DSDataSourceBase::ForgetSavedDataStreams);
}

void DSDataSourceManager::AttachStorage(IStorage* storage) {
  for (const Entry& entry : entries_) entry.source->SetStorage(storage);
  for (const auto* former : {&former_, &refreshed_, &formerBeforeRefresh_})
    if (*former)
      for (auto& [source, parameters] : (*former)->sources) source->SetStorage(storage);
}

void DSDataSourceManager::ClearCachedRecordValues() {
  for (const Entry& entry : entries_) entry.source->ClearCachedRecordValues();
}

}  // namespace vr
