// Reading the records from their feed, as far as somebody wants them, and telling how far that is.
#include "database/definition/database_definition.h"
#include "engine/analysis/record_columns.h"
#include "engine/analysis/report_analysis.h"
#include "engine/analysis/server_work.h"
#include "engine/datasources/former_records.h"
#include "engine/datasources/query_feed.h"
#include "engine/datasources/record_taking.h"
#include "engine/datasources/saved_feed.h"
#include "engine/datasources/server_order.h"
#include "formula/variables/value_set.h"
#include "framework/base/progress_listener.h"
#include "platform/system/thread.h"
#include "platform/system/time.h"
#include "report/definition/formatted_report.h"
#include "report/definition/formula_interface.h"
#include "report/document/read_limits.h"
#include "report/document/report_document.h"
#include "report/sources/data_source_manager.h"
#include "report/sources/parameter_values.h"
#include "report/sources/source_work.h"

namespace vr {
namespace {

constexpr uint32_t kReadAhead = 100, kBatch = 999;                          // records
constexpr uint32_t kPumpWhileReading = 250, kPumpWhileSomebodyWaits = 500;  // milliseconds

// Pages that are shown before all is read begin with the `kept` variables, and so do the records that are
// read after them. So `kept` gets what reading has `reached` in the variables that no page uses.
void keepReadingVariables(const FLFormulaVariableManager& all, const FLVariableValueSet& reached,
                          FLVariableValueSet& kept) {
  for (int32_t i = 0; FLFormulaVariable* variable = all.GetAt(i); ++i)
    if (variable->IsUsedWhileReading() && !variable->IsUsedWhilePrinting())
      if (const FLRunValue* value = reached.FindValue(*variable)) kept.ValueOf(*variable) = *value;
}

}  // namespace

// Reading lets messages through, which may even drop the data source.
class DSDataSource::ReadingScope {
 public:
  ReadingScope(DSDataSource& source, uint32_t pumpInterval)
      : work_(source), source_(&source), pumpIntervalBefore_(source.SetPumpInterval(pumpInterval)) {
    ++source.readNesting_;
  }
  ~ReadingScope() {
    if (!source_) return;
    source_->SetPumpInterval(pumpIntervalBefore_);
    --static_cast<DSDataSource&>(*source_).readNesting_;
  }
  bool IsSourceGone() const { return !source_; }

 private:
  const SourceWork work_;
  const DataSourceHold source_;
  const uint32_t pumpIntervalBefore_;
};

// ---- What others ask for

ErrorCode DSDataSource::ReadAllRecords(DSReadProgressListener* listener) {
  return ReadAtMost({}, listener);
}

ErrorCode DSDataSource::ReadAtMost(std::optional<uint32_t> limit, DSReadProgressListener* listener) {
  if (readNesting_) return 0;
  static_cast<void>(loadTotals(listener));  // Totals that cannot be loaded are computed again.
  if (state_.IsComplete()) return 0;
  const ReadingScope reading(*this, kPumpWhileReading);
  state_.limit = limit;
  const bool cancelled = CheckCancel(true);
  if (reading.IsSourceGone()) return QMSetError(error::userCancelled);
  const ErrorCode failure = cancelled ? ErrorCode() : readRecords({listener});
  if (failure) return QMSetError(error::recordsNotRead, failure);
  if (reading.IsSourceGone()) return QMSetError(error::userCancelled);
  if (!listener || !state_.holdsRecords) return 0;
  listener->OnRecordTotal(state_.passed);
  listener->OnRecordCount(state_.passed);
  listener->OnRecordProgress(state_.passed, state_.passed);
  return 0;
}

ErrorCode DSDataSource::ReadMoreRecords(bool& done, CEvent* cancel) {
  done = cancelled_ || stopAfterChange_ || state_.IsReadingComplete();
  if (done || readNesting_) return 0;
  if (!GetAnalysis()) return QMSetError(error::notSupported);
  const ReadingScope reading(*this, kPumpWhileReading);
  if (auto e = readRecords({.enough = state_.GetTotalledCount() + kBatch, .cancel = cancel})) return e;
  done = reading.IsSourceGone() || state_.IsReadingComplete();
  return 0;
}

// Level 0 is complete with the last record.
bool DSDataSource::isGroupComplete(uint16_t level, uint32_t number) {
  if (state_.totalsComplete || (totaller_ && level > totaller_->GetInfo().GetGroupCount())) return true;
  SubtotalHandle group;
  return level && totaller_ && !totaller_->GetSubtotalForRecord(level, number, group) && group &&
         group->GetFirstSortedIndex() + group->GetRecordCount() < totaller_->GetRecordCount();
}

ErrorCode DSDataSource::readUntil(const std::function<bool()>& isThere, DSReadProgressListener* listener) {
  if (readNesting_ || !GetAnalysis()) return 0;
  static_cast<void>(loadTotals(listener));  // as above
  if (isThere()) return 0;
  const ReadingScope reading(*this, kPumpWhileSomebodyWaits);
  while (!cancelled_ && !stopAfterChange_ && !state_.IsReadingComplete()) {
    const ReadingState before = state_;
    const Goal some{listener, state_.GetTotalledCount() + kReadAhead}, all{listener};
    if (auto e = readRecords(state_.allFirst ? all : some)) return e;
    if (reading.IsSourceGone()) return QMSetError(error::userCancelled);
    if (isThere() || (before.fetched == state_.fetched && before.added == state_.added)) break;
  }
  return 0;
}

// ---- The steps of a reading

ErrorCode DSDataSource::readRecords(const Goal& goal) {
  const DataSourceWatch alive(this);
  const ErrorCode failure = guarded([&]() -> ErrorCode {
    if (auto e = LoadSavedRecords(goal.listener)) return e;
    if (older_) {  // They could not be read before.
      if (auto e = readOlderRecords()) return e;
      takeFormerRecords({});
      planReading();
    }
    if (stopAfterChange_) return 0;
    state_.finished = false;
    if (!state_.holdsRecords && HasAlerts() && !IsTopLevel())
      if (auto e = shareRecords()) return e;
    // The group whose records a drill-down reads itself is one of the data source above, which is read first.
    if (!state_.totalsComplete && GetParentSource() && !GetParentSource()->IsReadingComplete())
      if (auto e = GetDataSourceManager()->PositionDrillDownSource(*this)) return e;
    const bool reads = !state_.holdsRecords;  // Shared records come with the variables of their data source.
    if (reads)
      if (auto e = readFeedOrTakeFormer(goal)) return e;
    if (!alive) return QMSetError(error::userCancelled);
    if (reads && finalVariables_ && !state_.allFirst)
      keepReadingVariables(GetDocument()->GetFormulaInterface()->GetVariableManager(), *variables_,
                           *finalVariables_);
    if (state_.holdsRecords)
      if (auto e = walkSavedRecords(goal)) return e;
    // Alerts on groups need the groups' totals, and the order that tells their first records.
    if (!alive || !state_.IsReadingComplete()) return 0;
    const ErrorCode failure = raiseGroupAlerts();
    if (!failure || !alive) return failure;
    const QMErrorInfoPtr cause = QMMakeCurrentError(failure);
    discardTotals();  // The next run totals the records again, and tells it again.
    return QMSetCurrentError(cause);
  });
  if (!alive) return failure ? failure : QMSetError(error::userCancelled);
  if (failure) return failReading(QMSetError(error::dataNotRead, noteDamage(failure)));
  state_.finished = state_.IsReadingComplete();
  state_.hasVariables = finalVariables_ && !finalVariables_->HasNoValues();
  return 0;
}

// The records that raise alerts are picked from those of the whole report.
ErrorCode DSDataSource::shareRecords() {
  DSDataSourceBase* whole = GetEffectiveSource();
  if (whole == this) return 0;
  const DataSourceHold held(whole);
  if (!whole->IsReadingComplete()) {
    if (auto e = GetDataSourceManager()->PrepareDataSources(whole, {})) return e;
    if (auto e = whole->ReadAllRecords(nullptr)) return e;
  }
  if (!held) return QMSetError(error::notSupported);
  Attach(*whole);
  return 0;
}

ErrorCode DSDataSource::failReading(ErrorCode failure) {
  const QMErrorInfoPtr cause = QMMakeCurrentError(failure);
  if (!state_.holdsRecords) reportAnalysis().GetColumns()->hasFailed = true;
  feed_ = nullptr;
  if (!state_.totalsComplete) totaller_ = nullptr;
  state_.added = 0;
  state_.finished = stopAfterChange_ = true;
  return QMSetCurrentError(cause);
}

// ---- The feed

ErrorCode DSDataSource::CloseQuery() {
  if (dynamic_cast<QueryFeed*>(feed_.get())) feed_ = nullptr;
  return 0;
}

ErrorCode DSDataSource::openQuery() {
  // A report has one read at a time. A verification may have ended that of another data source, which must
  // not go on with this query.
  GetDataSourceManager()->ResetAllSources();
  DBDatabaseDefinition& database = GetFormattedReport().GetDefinition().GetDatabaseDefinition();
  bool otherValues = false;
  if (auto e = HandParametersToDatabase(*this, DatabaseParameters::All, otherValues)) return e;
  GetParameters().KeepDatabaseValues();
  const DataSourceWatch alive(this);
  const bool wasFree = !database.IsReading();
  if (auto e = PrepareServerWork(reportAnalysis(), *this, serverWork_)) {
    if (!alive || !wasFree || e != error::databaseAlreadyRead) return e;
    // While this one waited for the server, another data source has read.
    if (cancelled_ || stopAfterChange_) return QMSetError(error::userCancelled);
    serverWork_ = {};
    return openQuery();
  }
  std::unique_ptr<QueryFeed> feed;
  const ErrorCode failure = guarded([&]() -> ErrorCode {
    feed = std::make_unique<QueryFeed>(database, reportAnalysis());
    return 0;
  });
  if (failure) {
    database.EndRead();  // Nobody else would, and each further run would find the database busy.
    return failure;
  }
  const QueryFeed& query = *feed;
  GetDataSourceManager()->OnQueryOpened(*this);
  const size_t recordSize = database.GetRecordSize(), constantSize = database.GetFlatRecordSize();
  if (recordSize + sizeof(uint32_t) != layout_.recordLength ||
      std::max<size_t>(constantSize, 1) != layout_.constantLength ||
      !reportAnalysis().AgreesWithRead(database))
    if (auto e = feed->MoveColumns(reportAnalysis())) return e;
  feed_ = std::move(feed);
  state_.keepsOrder = serverWork_.sorts;
  state_.selectsHere = !serverWork_.selects;
  state_.leavesOut = serverWork_.narrows;
  selection_ = reportAnalysis().GetSelection(GetParameters());
  members_ = reportAnalysis().GetMembers();
  if (auto e = database.GetRecordsToRead(state_.expected)) return e;
  RecordBytes constants(constantSize);
  if (auto e = constants.empty() ? ErrorCode() : database.GetFlatRecord(constants)) return e;
  takeConstants(query.MovesColumns() ? std::span<const std::byte>() : constants);
  if (query.MovesColumns()) query.MoveConstants(constants, beforeReading_->record);
  return MemoColumns(database, reportAnalysis(), /*beforeReading=*/true).Read(*beforeReading_);
}

ErrorCode DSDataSource::openFeed() {
  if (!copied_) return openQuery();
  if (auto e = copied_->Load()) return e;  // They may still lie in their file.
  if (copied_->NeedsFormulaRecords()) copiedVariables_ = nullptr;
  feed_ =
      std::make_unique<SavedFeed>(copied_, copyFilter_.get(), /*withFormulas=*/copiedVariables_ != nullptr);
  state_.selectsHere = !copiesSelected_;
  return 0;
}

ErrorCode DSDataSource::beginReading() {
  const DateTime when = copied_ ? dataDateTime_ : dateTimeOf(localNow());
  const uint32_t fetchedBefore = state_.fetched;
  const DataSourceWatch alive(this);
  discardRecords();
  dataDateTime_ = when;
  serverWork_ = {};
  if (auto e = openFeed()) {
    if (alive) state_.fetched = fetchedBefore;  // The pages made of them stay until others can be read.
    return QMSetError(error::queryNotOpened, e);
  }
  pagesAreOutdated |= fetchedBefore > 0;
  planReading();

  // Saved records are "unsorted" when the order in which they were read is their final one.
  const bool inOrder = comeInFinalOrder();
  const SavedRecordsShape shape{layout_.recordLength, layout_.whileReadingLength, layout_.memoColumns, 0,
                                inOrder};
  if (!saved_)
    saved_ = CreateSavedRecords(shape, *this);
  else if (auto e = saved_->ResetSavedRecords(shape))
    return QMSetError(error::savedRecordsNotCreated, e);
  saved_->SetSortFields(reportAnalysis().GetSortKeys(), /*propagate=*/false);
  saved_->SetUnsorted(inOrder);
  saved_->SetSortedByServer(copied_ ? copied_->IsSortedByServer() : comeSorted());
  if (!copied_ && comeSorted())
    serverOrder_ = std::make_shared<ServerOrder>(ServerOrder{.keys = reportAnalysis().GetSortKeys()});

  if (auto e = resetFormulas()) return e;
  if (copied_ && copiedVariables_) {
    if (auto e = SetVariableValues(copiedVariables_.get())) return e;
    finalVariables_ = copiedVariables_;
  }
  return createTotaller(inOrder);
}

// Where only the order of the database is wanted, and the database is out of reach, the records that are
// there serve on. Once somebody has seen some of the new ones, that would repeat these, or leave out others.
ErrorCode DSDataSource::readFeedOrTakeFormer(const Goal& goal) {
  const bool begins = !feed_;
  const DataSourceWatch alive(this);
  const ErrorCode failure = readFeed(goal);
  if (!failure || !alive || !begins || cancelled_ || stopAfterChange_) return failure;
  const QMErrorInfoPtr cause = QMMakeCurrentError(failure);
  if (!takeFormerOrder()) return QMSetCurrentError(cause);
  QMClearError();
  return 0;
}

ErrorCode DSDataSource::readFeed(const Goal& goal) {
  if (!feed_)
    if (auto e = beginReading()) return e;
  const ReadLimitTracker* limits = GetDocument()->GetReadLimits();
  const uint32_t mostFetched = limits && limits->recordLimit ? limits->recordLimit : UINT32_MAX;
  const RecordTaking taking = planTaking({.formulas = !copied_ || !copiedVariables_,
                                          .selection = state_.selectsHere || HasAlerts(),
                                          .groupOrders = true,
                                          .totals = true,
                                          .alerts = true});
  const DataSourceWatch alive(this);
  const auto* const query = dynamic_cast<const QueryFeed*>(feed_.get());
  ReadingPace pace;

  bool ended = false;
  while (!ended && !stopAfterChange_ && !cancelled_) {
    if (goal.enough && state_.passed > *goal.enough) return feed_->KeepForLater();
    const bool isThere = !query || query->IsNextThere();
    if (isThere) {
      if (auto e = readNext(taking, mostFetched, ended)) return e;
      if (!pace.IsDue()) continue;
    }

    state_.fetched = std::max(state_.fetched, feed_->GetPosition());
    tellProgress(goal.listener);
    ended |= IsReadLimitReached(state_.fetched, {.atEnd = ended, .whileReading = true});
    if (ended) break;
    CheckCancel(!isThere);  // While no record comes, waiting messages are served at once.
    if (!alive) return 0;
    ended = stopRequested_;
    state_.isCutShort = ended && !stopsAtLimit_;
    if (!feed_ && !ended && !stopAfterChange_ && !cancelled_)
      return readFeed(goal);  // Another reading has taken the database.
    if (!ended && goal.cancel && goal.cancel->Lock(0)) return 0;
  }
  if (stopAfterChange_ || cancelled_) {
    discardRecords();
    return 0;
  }
  // A stop that has come since may have left groups without their cross-tabs, also where no record is
  // missing.
  state_.isCutShort |= stopRequested_ && !stopsAtLimit_;
  return completeReading(goal.listener);
}

ErrorCode DSDataSource::readNext(const RecordTaking& taking, uint32_t mostFetched, bool& ended) {
  ended = state_.passed >= state_.limit.value_or(UINT32_MAX);
  if (ended) return 0;
  bool got = false, passes = false;
  if (auto e = fetchRecord(got)) return QMSetError(error::recordNotFetched, e);
  ended =
      !got || (state_.fetched > mostFetched && IsReadLimitReached(state_.fetched, {.whileReading = true}));
  if (ended) return 0;
  if (auto e = takeRecord(taking, passes); e || !passes) return e;
  if (auto e = saved_->AppendRecord(*current_)) return e;
  ++state_.passed;
  return 0;
}

ErrorCode DSDataSource::fetchRecord(bool& got) {
  current_->ClearValues();
  current_->record.resize(layout_.recordLength);
  current_->formulas.resize(layout_.whileReadingLength);
  if (auto e = feed_->Next(*current_, got); e || !got) return e;
  ++state_.fetched;
  current_->SetSequenceNumber(state_.passed);
  return 0;
}

ErrorCode DSDataSource::completeReading(DSReadProgressListener* listener) {
  const bool fromDatabase = !feed_ || dynamic_cast<QueryFeed*>(feed_.get());  // whose query may be closed
  feed_ = nullptr;
  // A reading that was cut short does not replace the former records, which are complete.
  if (!state_.isCutShort) former_ = nullptr;
  columns_ = reportAnalysis().GetColumns();
  if (!copied_ && !state_.leavesOut) selection_ = {};
  if (!copied_ && !state_.discardsOthers) members_ = nullptr;
  state_.holdsRecords = state_.formulasComplete = state_.indexComplete = true;
  reportAnalysis().MakeAnalysisCurrent();
  if (auto e = saved_->FinishReading()) {
    discardRecords();
    return QMSetError(error::readingNotCompleted, e);
  }
  if (auto e = view_.BuildPages()) return e;
  if (state_.allFirst)
    if (auto e = reader_->EvaluateVariables(finalVariables_, FLValueSetKind::All)) return e;
  if (auto e = finishTotals(listener)) return e;
  if (fromDatabase && !state_.isCutShort) GetDataSourceManager()->OnRecordsRead();
  return 0;
}

ErrorCode DSDataSource::finishTotals(DSReadProgressListener* listener) {
  ErrorCode failure = totaller_->FinishTotals(listener);
  if (!failure) failure = DSTotaller::ReplaceTotaller(totaller_, GetSharedStorages(), listener);
  if (failure) {
    const QMErrorInfoPtr cause = QMMakeCurrentError(failure);
    discardTotals();
    return QMSetError(error::totalsFailed, QMSetCurrentError(cause));
  }
  if (cancelled_) {  // Cross-tabs are missing. The next run totals the records again.
    discardTotals();
    return 0;
  }
  state_.totalsComplete = true;
  return 0;
}

// ---- How far it is

void DSDataSource::tellProgress(DSReadProgressListener* listener) {
  if (!listener || !IsProgressDue()) return;
  // Few databases say how many records are to come. Without that, nobody knows which part has been read.
  const bool isTotalKnown = state_.expected > state_.fetched;
  listener->OnRecordTotal(std::max(state_.expected, state_.fetched));
  listener->OnRecordCount(state_.passed);
  if (isTotalKnown) listener->OnRecordProgress(state_.fetched, state_.expected);
  NoteProgress();
}

uint32_t DSDataSource::GetRecordCount() const {
  return std::max(saved_ ? saved_->GetRecordCount() : 0, state_.fetched);
}

bool DSDataSource::IsReadLimitReached(uint32_t count, ReadingPoint point) {
  ReadLimitTracker* limits = GetDocument()->GetReadLimits();
  if (!limits) return false;
  limits->UpdateElapsed();
  (point.whileReading ? limits->read : limits->printed) = {count, state_.passed};
  if (point.atEnd) return false;
  const bool reached = point.whileReading ? limits->IsLimitReached() : limits->IsTimeOver();
  limits->limitHit |= reached;
  return reached;
}

void DSDataSource::SetCancelled(bool cancelled, CancelScope scope) {
  if (cancelled) GetFormattedReport().GetDefinition().GetDatabaseDefinition().RequestCancel();
  DSDataSourceBase::SetCancelled(cancelled, scope);
}

}  // namespace vr
