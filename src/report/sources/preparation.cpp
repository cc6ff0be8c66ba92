// What the data source manager checks before records are read, and whether saved data still fit.
#include "database/access/connection_record.h"
#include "database/definition/database_definition.h"
#include "database/drivers/sql_api.h"
#include "framework/base/progress_listener.h"
#include "report/definition/change.h"
#include "report/definition/report_definition.h"
#include "report/definition/run_checks.h"
#include "report/definition/verification.h"
#include "report/document/report_tree.h"
#include "report/saved/read_progress.h"
#include "report/sources/data_source_base.h"
#include "report/sources/data_source_manager.h"

namespace vr {
namespace {

ErrorCode unlessCancelled(ErrorCode code) {
  return QMIsUserCancelled(code) ? ErrorCode() : code;
}

}  // namespace

void DSDataSourceManager::InvalidateNodeLists() {
  rangesStale_ = true;
  for (const Ref<DSDataSourceNodeList>& list : lists_) list->Invalidate();
}

// What is read completely stays; the next run finds out what it is still good for. Only single groups with
// records of their own go when the groups or their order change: they are found by their places, which may be
// others' now. Another order of the records alone costs them nothing.
void DSDataSourceManager::OnDocumentChange(int32_t code) {
  const auto wasRanked = [](const Entry& entry) {
    return !entry.source->GetFormattedReport().GetGroupSortFields().empty();
  };
  if (code == ChangeGroups || (code == ChangeSortFields && (!definition().GetGroupSortFields().IsEmpty() ||
                                                            std::ranges::any_of(entries_, wasRanked))))
    deleteWhere([](const DSDataSourceBase& source) {
      return source.GetDepth() && source.GetSourceKind() == SourceKind::Main;
    });
  for (const Entry& entry : entries_)
    if (!entry.source->IsReadingComplete()) entry.source->OnDocumentChange(code);
}

// ---- Saved data

bool DSDataSourceManager::canUseSavedData() const {
  return std::ranges::all_of(
      lists_, [](auto& list) { return !list->GetAnalysis() || list->GetAnalysis()->CanUseSavedData(); });
}

// Tells whether another selection has to choose among the records of this report. Those of other reports are
// marked too.
ErrorCode DSDataSourceManager::checkSavedData(bool& stale, bool direct) {
  stale = false;
  bool isAnyStale = false;
  const auto check = [&](DSDataSourceManager& manager) -> ErrorCode {
    bool any = false;
    for (const Ref<DSDataSourceNodeList>& list : Lists(manager.lists_)) {
      bool needsRefresh;
      if (auto e = list->GetAnalysisResult(needsRefresh, direct)) return e;
      if (!needsRefresh) continue;
      any |= std::ranges::any_of(list->GetDataSources(), &DSDataSourceBase::HasUsableRecords);
      // A data source that has shown its first pages would go on with the former selection.
      for (DSDataSourceBase* source : list->GetDataSources()) source->MarkForRefresh();
      list->Invalidate();
    }
    if (any && !manager.canUseSavedData()) manager.DiscardSavedData(/*withSubreports=*/false);
    if (!any || manager.entries_.empty()) return 0;
    isAnyStale = true;
    stale |= &manager == this;
    for (const Entry& entry : manager.entries_) entry.source->MarkForRefresh();
    if (!manager.lists_.empty()) manager.lists_.front()->Invalidate();
    return 0;
  };
  if (auto e = forEachManager(document_, check); e || !isAnyStale) return e;
  document_.GetMainReport().UpdateAllViews(nullptr, ChangeAlerts);
  return 0;
}

ErrorCode DSDataSourceManager::AnalyseAll(bool direct, bool force) {
  if (!document_.GetReportDefinition()) return QMSetError(error::notSupported);
  if (auto e = CheckBeforeRun(definition())) return e;
  if (!document_.AreSubreportLinksCurrent()) {
    if (auto e = document_.RefreshSubreportLinks()) return e;
    if (auto e = MergeParameters(nullptr)) return e;
  }
  rangesStale_ |= force;
  bool stale;
  if (auto e = RebuildLevelRanges()) return e;
  forEachManager(document_, std::mem_fn(&DSDataSourceManager::followSelection));
  if (auto e = checkSavedData(stale, direct)) return e;
  for (const Ref<DSDataSourceNodeList>& list : Lists(lists_))
    if (auto e = list->Analyse({.savedDataAreStale = stale, .direct = direct})) return e;
  DropUnusedSources();
  return 0;
}

bool DSDataSourceManager::IsOutdated() const {
  return rangesStale_ || !document_.AreSubreportLinksCurrent() ||
         std::ranges::any_of(lists_, [](auto& list) { return list->IsOutdated(); });
}

ErrorCode DSDataSourceManager::analyseOutdated() {
  for (const Ref<DSDataSourceNodeList>& list : Lists(lists_))
    if (list->IsOutdated())
      if (auto e = list->Analyse({})) return e;
  return 0;
}

ErrorCode DSDataSourceManager::ReadWithProgress(DSDataSourceBase& source, bool isNew) {
  const DataSourceHold held(&source);
  const auto listener = std::make_shared<StatusProgressListener>(document_.IsSubreport());
  listener->OnBegin();
  const auto read = [&]() -> ErrorCode {
    // After a failure, a data source reads again only after an analysis. But that would forget a cancel that
    // has come just now.
    const bool needsAnalysis = !source.HasUsableRecords() || source.HasFailed();
    if (isNew || source.HasOnlyFormerRecords() || (needsAnalysis && !source.IsCancelled())) {
      Ref<DSDataSourceNodeList> list;
      if (auto e = listOfDepth(source.GetDepth(), list)) return e;
      if (auto e = list->Analyse({.wanted = &source}, &source)) return e;
    }
    if (!held) return 0;
    source.SetStopRequested(false);
    const WholeReading wholeOrNothing(source);
    return source.ReadAllRecords(listener.get());
  };
  const ErrorCode failure = read();
  listener->OnEnd(failure);
  if (failure) return failure;
  if (!held) return QMSetError(error::notSupported);
  // A change of the report may have ended it too.
  const bool isWhole = source.IsReadingComplete() && !source.IsCancelled() && !source.IsStopRequested();
  return isWhole ? ErrorCode() : QMSetError(error::userCancelled);
}

ErrorCode DSDataSourceManager::ReadRecordsFor(DSReportParameters& set, bool& complete, bool& usable,
                                              bool read, bool olderFormat) {
  const DSDataSourceParameters* parameters = set.Find(document_);
  DSDataSourceBase* source = parameters ? FindDataSourceForSubreport(*parameters) : nullptr;
  if (!parameters || (!read && (!source || !source->HasSavedData() || !source->IsComplete()))) {
    complete = false;
    return 0;
  }
  // An option may have changed since it was made, without which the server forms no groups.
  const DataSourceWatch known(source);
  if (!source || !source->IsComplete())
    if (auto e = GetReadableDataSource(*parameters, source)) return e;
  if (!source->IsComplete())
    if (auto e = ReadWithProgress(*source, known.get() != source)) return e;
  if (!usable && !read) return 0;
  const DataSourceHold held(source);
  return source->BuildObjectInstances(set, usable, read, olderFormat);
}

// ---- One data source

ErrorCode DSDataSourceManager::completeParameters(DSReportParameters& set, bool prompt) {
  if (set.AreValuesComplete(prompt) && set.Find(document_)) return 0;
  if (auto e = unlessCancelled(set.Fill(prompt))) return e;
  return MergeParameters(&set);
}

ErrorCode DSDataSourceManager::verifyDatabaseAgain() {
  const DSDataSourceAnalysis* analysis = lists_.empty() ? nullptr : lists_.front()->GetAnalysis();
  if (databaseChecked_ || (analysis && analysis->legacySavedData)) return 0;
  bool needed = false;
  if (!NeedsDatabaseVerification(definition(), needed) || !needed) return 0;
  forEachReport(document_, [](RDReportDocument& report) {
    if (RDReportDefinition* own = report.GetReportDefinition())
      own->GetDatabaseDefinition().SetState(DBChangeKind::ValuesKept);
  });
  const ErrorCode e =
      unlessCancelled(VerifyDatabase(definition(), {.silently = true, .withoutAsking = true}));
  // A successful one has discarded the saved data, and so asked for the next verification. Hence this stands
  // last.
  databaseChecked_ = !e;
  return e;
}

// The server may not answer a query for groups for the data source's parameter values.
ErrorCode DSDataSourceManager::checkServerGrouping(DSDataSourceBase& source, bool direct) {
  Ref<DSDataSourceNodeList> list;
  if (auto e = listOfDepth(source.GetDepth(), list)) return e;
  if (source.HasUsableRecords() || list->GetGroupRange().last == detailLevel()) return 0;
  RDFormattedReport* report;
  if (auto e = list->GetFormattedReport(report, direct)) return e;
  bool can = true;
  if (auto e = list->GetAnalysis()->CanRead(source, can)) {
    if (!source.HasSavedData()) return e;
    QMClearError();  // The groups that it had before may serve again.
    return 0;
  }
  if (can) return 0;

  // All records are read instead: for all runs if the server can never group, else until the report changes.
  DBDatabaseDefinition& database = definition().GetDatabaseDefinition();
  if (auto e = database.ServerCan(SQLCapability::Groups, can)) return e;
  serverGroupingUnavailable_ = !can;
  if (!can && database.MustWithdrawGroupingOnServer()) definition().SetPerformGroupingOnServer(false);
  ApplyLevelRanges({{0, detailLevel()}});
  rangesStale_ = false;
  return 0;
}

ErrorCode DSDataSourceManager::GetReadableDataSource(const DSDataSourceParameters& parameters,
                                                     DSDataSourceBase*& source, bool direct) {
  if (auto e = GetDataSource(parameters, source, direct)) return e;
  if (auto e = checkServerGrouping(*source, direct)) return e;
  return GetDataSource(parameters, source, direct);  // The first one has gone with its query.
}

// `how.refresh` is what the other functions call `direct` (AnalysisRequest).
ErrorCode DSDataSourceManager::PrepareDataSources(DSDataSourceBase*& source, const Preparation& how) {
  if (!source) return 0;
  // Nearly every step may delete it. Then an equal one takes its place.
  DataSourceHold held(source);
  std::optional<DSDataSourceParameters> parameters;
  auto findAgain = [&]() -> ErrorCode {
    if (held) return 0;
    // The data source above it may have other records now: all, where the server had grouped them.
    if (DSDrillDownParameters* group = parameters->GetDrillDownParameters()) group->firstRecord = -1;
    if (auto e = GetDataSource(*parameters, source, how.refresh)) return e;
    held.Set(source);
    return 0;
  };
  auto thenFindAgain = [&](ErrorCode failure) {
    return failure ? failure : findAgain();
  };

  const ErrorCode failure = guarded([&]() -> ErrorCode {
    if (auto e = CheckBeforeRun(definition())) return e;
    if (how.parameters)
      if (auto e = completeParameters(*how.parameters, how.prompt)) return e;
    if (!held) return QMSetError(error::notSupported);
    parameters.emplace(held->GetParameters());
    if (how.refresh) InvalidateNodeLists();
    if (auto e = forEachManager(document_, std::mem_fn(&DSDataSourceManager::RebuildLevelRanges))) return e;
    forEachManager(document_, std::mem_fn(&DSDataSourceManager::followSelection));
    if (auto e = verifyDatabaseAgain()) return e;  // Records that have come back need none.
    // The check asks and tells the user itself. The run goes on, whatever it answers.
    if (std::exchange(definitionCheckPending_, false)) static_cast<void>(CheckOnOpen(definition()));
    if (auto e = findAgain()) return e;

    bool stale;
    if (auto e = thenFindAgain(checkSavedData(stale, how.refresh))) return e;
    if (auto e = thenFindAgain(held->PromptForParameters())) return e;
    // Only the analysis finds out that groups which are there lack something. Then there is a query after
    // all, which the server may not answer.
    for (bool isQueryNew = true; isQueryNew;) {
      if (auto e = thenFindAgain(checkServerGrouping(*held, how.refresh))) return e;
      const bool hadRecords = held->HasUsableRecords();
      Ref<DSDataSourceNodeList> list;
      if (auto e = listOfDepth(held->GetDepth(), list)) return e;
      if (auto e = thenFindAgain(list->Analyse({.loadSavedData = how.loadSavedData,
                                                .savedDataAreStale = stale,
                                                .direct = how.refresh,
                                                .wanted = held.get()})))
        return e;
      isQueryNew = hadRecords && !held->HasUsableRecords() && list->GetGroupRange().last != detailLevel();
    }
    // Subreports keep the data sources of earlier pages. They learn of the report's changes before pages use
    // them.
    if (auto e = forEachManager(document_, std::mem_fn(&DSDataSourceManager::analyseOutdated))) return e;
    DropUnusedSources();
    return findAgain();
  });
  source = held.get();
  return failure;
}

}  // namespace vr
