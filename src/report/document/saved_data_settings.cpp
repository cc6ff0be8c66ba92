// Whether a report is saved with its data, and the check before a save that they are worth it.
#include <list>

#include "database/definition/database_definition.h"
#include "framework/app/message.h"
#include "framework/options/options_store.h"
#include "platform/window/application.h"
#include "platform/window/message_box.h"
#include "platform/window/message_watch.h"
#include "platform/window/wait_cursor.h"
#include "report/definition/change.h"
#include "report/definition/raised_messages.h"
#include "report/definition/report_definition.h"
#include "report/document/report_tree.h"
#include "report/document/report_use.h"
#include "report/fields/field_manager.h"
#include "report/needs/designer.h"
#include "report/saved/saved_records.h"
#include "report/sources/data_source_base.h"
#include "report/sources/data_source_manager.h"
#include "report/sources/parameters.h"
#include "text_ids.h"

namespace vr {
namespace {

int askWhetherToReadAll() {
  return QMMessageBoxIds(textId::saveDataWithReport, textId::askReadAllData,
                         MB_YESNOCANCEL | MB_ICONQUESTION);
}

// Whether pages show it. Others have the parameter values of earlier runs.
bool hasShownValues(const DSDataSourceBase& source) {
  RDReportDocument& report = *source.GetDocument();
  return std::ranges::any_of(report.GetMainReport().GetParameterSets(), [&](DSReportParameters* set) {
    const DSDataSourceParameters* own = set->Find(report);
    return own && report.GetDataSourceManager()->FindDataSource(*own) == &source;
  });
}

// The records of earlier parameter values are kept too, selected as the report says now. Those on which that
// fails are stored as they were read. Those that lack a column are not worth another query.
ErrorCode selectKeptRecords(DSDataSourceManager& sources) {
  for (int32_t i = 0; DSDataSourceBase* source = sources.GetDataSourceAt(i); ++i) {
    if (!source->HasSavedData() || source->IsComplete()) continue;
    const DataSourceHold hold(source);
    const bool isShown = hasShownValues(*source);
    const RaisedMessages ofShown(*source->GetDocument()->GetReportDefinition());
    const bool isCutShort = source->IsReadingComplete();  // by a cancel
    if (isCutShort || !source->HasUsableRecords())
      source->DiscardSavedData();
    else if (source->ReadAllRecords(nullptr))
      QMClearError();
    if (!isShown) ofShown.PutBack();
  }
  return 0;
}

}  // namespace

// ---- The two flags

void RDReportDocument::SetSaveDataWithReport(bool on, bool internal) {
  const bool summaries = GetDatabaseOptions().saveSummariesWithReport;
  forEachReport(internal ? *this : GetMainReport(), [&](RDReportDocument& report) {
    report.saveData_ = on;
    report.saveSummaries_ = on && (summaries || report.saveSummaries_);
    if (on) report.savedDataPromptDone_ = false;
  });
}

void RDReportDocument::SetSecondSavedDataFlag(bool on, bool internal) {
  forEachReport(internal ? *this : GetMainReport(),
                [&](RDReportDocument& report) { report.saveSummaries_ = on && report.saveData_; });
}

void RDReportDocument::ToggleSaveData() {
  SetModified(true);
  SetSaveDataWithReport(!saveData_);
}

bool RDReportDocument::OnCommand(uint16_t id) {
  if (id == kSaveDataCommand) ToggleSaveData();
  if (id == kOlapFlagCommand) SetOlapFlag(!GetOlapFlag());
  return id == kSaveDataCommand || id == kOlapFlagCommand;
}

RDReportDocument::CommandState RDReportDocument::GetCommandState(uint16_t id) const {
  return {.enabled = id == kSaveDataCommand, .checked = id == kSaveDataCommand && saveData_};
}

// ---- The data of the whole tree

bool RDReportDocument::HasSavedData(bool thisReportOnly) {
  if (thisReportOnly) return sources_ && sources_->HasSavedData();
  bool all = true;
  forEachReport(*this, [&](RDReportDocument& report) { all = all && report.HasSavedData(true); });
  return all;
}

ErrorCode RDReportDocument::AnalyseAllReports(ReportAnalysis how) {
  CWaitCursor waiting;
  return forEachManager(
      *this, [&](DSDataSourceManager& sources) { return sources.AnalyseAll(how.direct, how.force); });
}

void RDReportDocument::DropAllSourcesWithoutSavedData() {
  forEachManager(*this, [](DSDataSourceManager& sources) {
    sources.DropSourcesWithoutSavedData();
    sources.ReleaseChildSources();
  });
}

ErrorCode RDReportDocument::DiscardAllSavedData() {
  if (IsSubreport()) return GetMainReport().DiscardAllSavedData();
  if (IsSaving()) return QMSetError(error::fileInUse);
  return guarded([&] {
    UpdateAllViews(nullptr, ChangeDataDiscarding);
    UpdateSubdocumentViews(nullptr, ChangeDataDiscarding);
    if (sources_) sources_->DiscardSavedData(/*withSubreports=*/true);
    forEachReport(*this, [](RDReportDocument& report) {
      if (report.definition_) report.definition_->GetFieldManager().PurgeUnusedFields();
    });
    if (saveData_) SetModified(true, ModificationDate::Keep);
  });
}

// ---- Before a save

ReportView* RDReportDocument::firstView() const {
  return IsSubreport() || GetViews().IsEmpty() ? nullptr : dynamic_cast<ReportView*>(GetViews()[0]);
}

ErrorCode RDReportDocument::CheckSavedDataComplete(bool& complete, bool& usable, SavedDataCheck check) {
  complete = usable = !parameterSets_.empty();
  if (!complete) return 0;
  CWaitCursor waiting;
  const std::vector<Ref<DSReportParameters>> sets(parameterSets_.begin(), parameterSets_.end());
  for (const Ref<DSReportParameters>& set : sets) {
    DSDataSourceManager& sources = *set->GetReport()->GetDataSourceManager();
    // The report may use a parameter by now that its last run did not.
    if (!check.onlyLook && !set->AreValuesComplete(/*valueRequired=*/false)) {
      if (auto e = set->Fill(/*prompt=*/false)) return e;
      if (auto e = sources.MergeParameters(set.get())) return e;
    }
    if (auto e = sources.ReadRecordsFor(*set, complete, usable, check.read, check.olderFormat);
        e || !complete)
      return e;
  }
  if (!usable || check.onlyLook) return 0;
  if (auto e = forEachManager(*this, selectKeptRecords)) return e;
  DropAllSourcesWithoutSavedData();
  savedDataPromptDone_ = true;  // The next save need not look again.
  return 0;
}

ErrorCode RDReportDocument::readAllForSave(bool& complete, bool& usable, bool olderFormat) {
  if (ReportView* view = firstView(); view && !view->AcceptsReadingForSave(true))
    return QMSetError(error::savedDataRefused);
  // A change of the state ends the formatted pages, and with them their parameters.
  const std::vector<Ref<DSReportParameters>> sets(parameterSets_.begin(), parameterSets_.end());
  if (olderFormat) BroadcastRefreshState(false);
  ErrorCode failure =
      guarded([&] { return olderFormat ? AnalyseAllReports({.direct = true, .force = true}) : 0; });
  if (!failure)
    failure = guarded(
        [&] { return CheckSavedDataComplete(complete, usable, {.read = true, .olderFormat = olderFormat}); });
  if (olderFormat) BroadcastRefreshState(true);
  if (ReportView* view = firstView(); view && !view->AcceptsReadingForSave(false) && !failure)
    return QMSetError(error::savedDataRefused);
  return failure;
}

// Whether a query has yet to deliver its first record. Windows and hosts work meanwhile.
static bool isWaitingForQuery(RDReportDocument& main) {
  bool isWaiting = false;
  forEachReport(main, [&](RDReportDocument& report) {
    const RDReportDefinition* definition = report.GetReportDefinition();
    isWaiting |= definition && definition->GetDatabaseDefinition().IsWaitingForQuery();
  });
  return isWaiting;
}

// For the user who wanted all data in the file. What a driver says of itself was told at once. A save in the
// middle of a read cannot end that read, and gives up as if cancelled.
static void tellWhyNotRead(RDReportDocument& main, ErrorCode failure, const MessageWatch& toldByDriver) {
  std::string reason;
  static_cast<void>(QMMakeCurrentError(failure).GetDescribedMessage(reason));
  if (QMIsUserCancelled(failure)) {
    if (isWaitingForQuery(main))
      QMMessageBoxIds(textId::saveDataWithReport, error::databaseAlreadyRead.value,
                      MB_OK | MB_ICONEXCLAMATION);
  } else if (!toldByDriver.HasShown(reason)) {
    applicationMessageBox(reason, MB_ICONEXCLAMATION);
  }
}

// Whether some of its reports have only records that lack what they need now.
static bool hasFormerRecords(RDReportDocument& report) {
  bool has = false;
  forEachManager(report, [&](DSDataSourceManager& sources) {
    has |= sources.HasOnlyFormerSources();
    for (int32_t i = 0; DSDataSourceBase* source = sources.GetDataSourceAt(i); ++i)
      has |= source->HasOnlyFormerRecords();
  });
  return has;
}

// By somebody. A question that nobody could answer, as for a log-on, counts as cancelled too.
static bool isReadingCancelled(RDReportDocument& report) {
  bool is = false;
  forEachManager(report, [&](DSDataSourceManager& sources) {
    for (int32_t i = 0; const DSDataSourceBase* source = sources.GetDataSourceAt(i); ++i)
      is |= source->IsCancelled();
  });
  return is;
}

// Be it for other values of its parameters.
static bool hasRecords(const RDReportDocument& report) {
  const DSDataSourceManager& sources = *report.GetDataSourceManager();
  if (sources.HasOnlyFormerSources()) return true;
  for (int32_t i = 0; const DSDataSourceBase* source = sources.GetDataSourceAt(i); ++i)
    if (source->HasSavedData()) return true;
  return false;
}

// The older format cannot hold records that the report does not show as it is now. A program must not take a
// file without them for a whole one.
static ErrorCode whyNotStored(const RDReportDocument& report, ErrorCode failure) {
  const bool has = hasRecords(report) || report.GetDataSourceManager()->HasFormerSources();
  return has ? QMSetError(error::savedDataNotSaved, failure) : failure;
}

// The records of a subreport are no reason to lose all others: it reads them when it is shown. And those that
// the report had before a change, or for other values of its parameters, stay until it has others.
// For the older format they are in order already, and another analysis would bring back those left out.
static ErrorCode keepWhatWasRead(RDReportDocument& report, bool& good, bool olderFormat) {
  if (olderFormat) {
    forEachManager(report, std::mem_fn(&DSDataSourceManager::DropSourcesWithoutSavedData));
    good = hasRecords(report);
    return 0;
  }
  const auto take = [](DSDataSourceManager& sources) -> ErrorCode {
    bool areFormer = false;
    if (auto e = sources.TakeFormerRecords(areFormer)) return e;
    return areFormer ? ErrorCode() : selectKeptRecords(sources);
  };
  if (auto e = forEachManager(report, [&](DSDataSourceManager& sources) {
        return sources.HasOnlyFormerSources() ? ErrorCode() : take(sources);
      }))
    return e;
  forEachManager(report, std::mem_fn(&DSDataSourceManager::DropSourcesWithoutSavedData));
  // Former data sources have no users until the next run.
  if (auto e = forEachManager(report, [&](DSDataSourceManager& sources) {
        return sources.HasOnlyFormerSources() ? take(sources) : ErrorCode();
      }))
    return e;
  good = hasRecords(report);
  return 0;
}

// Whether all records that it has are selected, and have what its reports need now.
static bool isSettled(RDReportDocument& report) {
  bool is = true;
  forEachManager(report, [&](DSDataSourceManager& sources) {
    is &= !sources.IsOutdated();
    for (int32_t i = 0; DSDataSourceBase* source = sources.GetDataSourceAt(i); ++i)
      is &= !source->HasSavedData() || (source->HasUsableRecords() && source->IsReadingComplete());
  });
  return is;
}

// Records that an opened report was not shown with, as it got other values for its parameters, have no user.
// They serve until a save, but the file has only the new ones: it would grow with every value.
static void dropReplacedRecords(DSDataSourceManager& sources) {
  for (int32_t i = 0; DSDataSourceBase* source = sources.GetDataSourceAt(i); ++i) {
    if (source->GetDepth() || !source->GetUseCount() || !source->HasSavedData()) continue;
    const SRSavedRecords* records = source->GetSavedRecords(/*load=*/false);
    if (!records || records->IsInFile()) continue;
    std::list<DataSourceHold> shown;  // The report may have the former values again.
    for (int32_t n = 0; DSDataSourceBase* one = sources.GetDataSourceAt(n); ++n)
      if (hasShownValues(*one)) shown.emplace_back(one);
    return sources.DropSourcesWithoutUsers();
  }
}

// error::userCancelled, else whether the data can be saved. Where nobody is asked, what is missing is read: a
// report that is set to keep its data keeps all of them.
ErrorCode RDReportDocument::checkDataForSave(bool& good, bool olderFormat, bool mayAsk) {
  good = false;
  // A run that lets others act counts on its data source and the columns. So data are only saved as they are
  // then.
  if (!mayAsk && (isWaitingForQuery(*this) || ReportUse::RefusesReading(*this))) {
    if (olderFormat || !isSettled(*this)) return 0;
    bool complete, usable;
    const ErrorCode failure = CheckSavedDataComplete(complete, usable, {.onlyLook = true});
    good = !failure && complete && usable;
    return failure;
  }
  // The older format stores the records without the view, which has their selection and their order.
  if (auto e = AnalyseAllReports({.direct = olderFormat})) {
    if (!olderFormat) return keepWhatWasRead(*this, good, /*olderFormat=*/false);
    if (!mayAsk) return whyNotStored(*this, e);
    tellWhyNotRead(*this, e, MessageWatch());
    return e;
  }
  good = !sources_->GetDataSourceCount() && !sources_->HasFormerSources();
  if (good) return 0;
  if (auto e = forEachManager(*this, std::mem_fn(&DSDataSourceManager::CheckStorable))) return e;
  bool complete, usable;
  if (auto e = CheckSavedDataComplete(complete, usable, {})) return e;
  if (!complete || !usable || olderFormat) {
    const int answer = mayAsk ? askWhetherToReadAll() : IDYES;
    if (answer == IDCANCEL) return QMSetError(error::userCancelled);
    const MessageWatch watch;
    const ErrorCode failure = answer == IDYES ? readAllForSave(complete, usable, olderFormat) : 0;
    if (mayAsk && failure) tellWhyNotRead(*this, failure, watch);
    // objectInstancesFailed: the records are there, but not what a subreport or another object needs besides.
    const bool areInOrder =
        !olderFormat || (failure == error::objectInstancesFailed && !hasFormerRecords(*this));
    const bool isCancelled = (mayAsk && failure == error::userCancelled) ||
                             (QMIsUserCancelled(failure) && isReadingCancelled(*this));
    if (isCancelled && mayAsk) return QMSetError(error::userCancelled);
    const bool mayKeep = answer == IDYES && areInOrder && !isCancelled;
    const bool hasFailed = failure == error::objectInstancesFailed ||
                           (failure && !QMIsUserCancelled(failure) && hasRecords(*this));
    if (mayKeep && (hasFailed || hasFormerRecords(*this))) return keepWhatWasRead(*this, good, olderFormat);
    if (failure && olderFormat && !mayAsk) return whyNotStored(*this, failure);
    if (failure || answer != IDYES) return failure;
  }
  good = complete && usable;
  if (good) dropReplacedRecords(*sources_);
  return 0;
}

void RDReportDocument::PrepareSavedDataForSave(bool& cancel, bool olderFormat) {
  cancel = withoutDataOnce_ = false;
  savedDataPromptDone_ = true;
  if (!saveData_) return;
  bool good = false;
  const bool mayAsk = hasDisplay();
  preparingSave = true;
  const ErrorCode failure = guarded([&] { return checkDataForSave(good, olderFormat, mayAsk); });
  preparingSave = false;
  // What nobody can answer counts as cancelled too, and must not keep the report from being saved.
  cancel = mayAsk && failure == error::userCancelled;
  withoutDataOnce_ = !cancel && (failure || !good);
}

// For a host that saves. What has changed since the records were read must not be stored as what they were
// read for.
void RDReportDocument::checkDataForHost() {
  if (!saveData_) return;
  bool good = false;
  const bool promptDone = savedDataPromptDone_;
  const ErrorCode failure = guarded([&] { return checkDataForSave(good, false, /*mayAsk=*/false); });
  savedDataPromptDone_ = promptDone;
  withoutDataOnce_ = failure || !good;
}

}  // namespace vr
