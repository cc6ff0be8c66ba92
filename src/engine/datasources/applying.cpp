// What a run does with the changes of the report: it keeps of the records what is still true, so that the
// next reading does only the work that is missing.
//
//   other columns or tables            read the database again
//   another selection                  select again among the saved records, unless these may lack some
//   other formulas of reading time     evaluate them again
//   other groups, sorts or summaries   sort or total again
#include "engine/analysis/reading_order.h"
#include "engine/analysis/reading_selection.h"
#include "engine/analysis/report_analysis.h"
#include "engine/datasources/former_records.h"
#include "engine/datasources/record_taking.h"
#include "engine/datasources/server_order.h"
#include "engine/older/record_reader.h"
#include "formula/variables/value_set.h"
#include "report/definition/change.h"
#include "report/definition/formatted_report.h"
#include "report/document/report_document.h"
#include "report/hints.h"
#include "report/needs/charts.h"
#include "report/sources/data_source_manager.h"
#include "report/sources/source_work.h"

namespace vr {
namespace {

constexpr Changes kChangesOfColumns{Change::ReadFields, Change::BeforeReadingFields, Change::Tables};
constexpr Changes kChangesOfSelected{Change::Filter, Change::KeptOthersGroups, Change::KeptOthersGone};

}  // namespace

ErrorCode DSDataSource::ApplyAnalysis(DSReportAnalysis& analysis, const AnalysisRequest& request) {
  const DataSourceHold held(this);  // Pages that go with the totals may be its last users.
  // All who use a data source let go of it when it is set aside, also this reader.
  if (!reader_->GetDataSource()) reader_ = readerOver(*current_);
  dropDamagedData();
  Changes changes = analysis.GetChangesSince(appliedRun_);
  // Variables lose their values all together. Only the formulas can set them again.
  if (state_.hasVariables && finalVariables_ && finalVariables_->HasNoValues())
    changes.Add(Change::WhileReadingFormulas);
  if (request.savedDataAreStale || state_.isSelectionStale) changes.Add(Change::Filter);
  // Records are totalled and sorted anew by the order of texts here, also where the report has not changed,
  // or another data source has been read since. Half in their former order, they would get into other groups.
  const bool comparesAnew =
      !state_.totalsComplete || changes.Has(Change::SortKeys) || changes.HasAnyOf(kChangesOfTotals);
  if (comparesAnew && std::exchange(state_.hasOtherTextOrder, false)) changes.Add(analysis.FollowTextOrder());
  const bool isFirst = !appliedRun_;
  takeOlderData(analysis);
  SetAnalysis(&analysis);
  appliedRun_ = analysis.GetRunNumber();
  cancelled_ = stopRequested_ = stopAfterChange_ = false;
  if (changes.HasAnyChange())
    for (ServerOrder* order : {serverOrder_.get(), former_ ? former_->serverOrder.get() : nullptr})
      if (order) order->isAccepted = false;
  SRSavedRecords* records = copied_ ? copied_.get() : saved_.get();
  const bool needsOriginalOrder =
      !request.keepRecords && HasUsableRecords() && records && lackOrder(*records, serverOrder_.get());
  if (auto e = startJob()) return e;
  // A formula may fail for the parameter values of some data sources only. They fail when they are shown, or
  // where the values of all are to be stored.
  const bool mustSucceed = request.wanted ? request.wanted == this : request.direct;
  const auto refreshSpecialFields = [&]() -> ErrorCode {
    ErrorCode failure = RefreshSpecialFields();
    if (!failure && changes.Has(Change::BeforeReadingFormulas) && state_.holdsRecords &&
        state_.formulasComplete)
      failure = evaluateBeforeReadingAlone();
    if (!failure || mustSucceed) return failure;
    QMClearError();
    return 0;
  };
  if (!isFirst && !changes.HasAnyChange() && !request.direct && !needsOriginalOrder && !copied_) {
    if (!state_.isPlanned) planReading();
    if (request.wanted == this) tellAlerts();
    return refreshSpecialFields();
  }

  ReleaseCaches();
  if (request.direct) DropCutRecords();  // They would be copied as if they were complete.
  // Unfinished totals cannot go on: the other records may come in another order now.
  if (state_.holdsRecords && !state_.totalsComplete) discardTotals();
  layout_ = analysis.GetLayout();
  giveUpCopying();
  if (request.loadSavedData)
    if (auto e = LoadSavedRecords(nullptr)) return e;

  dropUselessRecords(changes, request, needsOriginalOrder);
  if (readOlderRecords()) QMClearError();  // It fails again when the report is shown, and is told then.
  if (state_.holdsRecords)
    keepRecords(request.keepRecords ? Changes::All() : changes, request.direct);
  else
    takeFormerRecords(request);
  state_.isSelectionStale = request.keepRecords;  // A run looks again whether they have all that it selects.
  planReading();
  return refreshSpecialFields();
}

// Records that only lack columns, others that are selected now, or their order, are set aside until others
// have been read.
void DSDataSource::dropUselessRecords(Changes changes, const AnalysisRequest& request,
                                      bool needsOriginalOrder) {
  const bool lackMembers = !request.keepRecords && lacksMembers(members_);
  // Whoever shares records must not evaluate their formulas: it gets them again from their owner.
  const bool sharesOthers = sharesRecords() && evaluatesFor(changes);
  const bool lackColumns = changes.HasAnyOf(kChangesOfColumns) && columns_ != reportAnalysis().GetColumns();
  // Where the selection counts records, the formulas count those too that it leaves out.
  const auto lackSelected = [&] {
    const bool countsAgain =
        (evaluatesFor(changes) || changes.HasAnyOf(kChangesOfOthers)) &&
        (SelectionSetsVariables(GetFormattedReport()) || (countsInVariables() && selectsByVariables()));
    return !request.keepRecords && (changes.Has(Change::Filter) || countsAgain) && lacksSelected(selection_);
  };
  if (state_.holdsRecords && !lackMembers && !sharesOthers && !lackColumns && !needsOriginalOrder &&
      !lackSelected())
    return;
  setRecordsAside();
  discardRecords();
}

void DSDataSource::keepRecords(Changes changes, bool direct) {
  using enum Change;
  const SortFieldList& sortKeys = reportAnalysis().GetSortKeys();
  const bool evaluates = evaluatesFor(changes);
  // What selections set for other formulas, they set again: of all records, since none was left out.
  if (evaluates && !selection_ && !sharesRecords() && SelectionSetsVariables(GetFormattedReport()))
    changes.Add(Filter);
  // Totalling raises alerts. The records of one are those that its condition selects.
  if (changes.Has(Alerts) && !HasAlerts()) discardTotals();
  if (changes.HasAnyOf(kChangesOfSelected) || (changes.Has(Alerts) && HasAlerts())) {
    const RecordTaking selection = planTaking({.selection = true, .groupOrders = true});
    view_.DropFilterAndOrder();
    state_.viewComplete =
        selection.selections.empty() && !selection.ofReport && selection.groupOrders.empty();
    state_.passed = GetRecordCount();
    discardTotals();
  }
  // What formulas count in variables, they count of the selected records. The others have no values of them.
  // A selection that counts begins with the variables of a new reading, and pages have none of a former one.
  const bool selectsOthers = changes.HasAnyOf(kChangesOfSelected) && !sharesRecords();
  const bool countsOthers = selectsOthers && (countsInVariables() || selectsByVariables());
  if (evaluates || countsOthers) {
    evaluateAgain();
    saved_->SetSortFields(sortKeys, /*propagate=*/false);  // The formulas may lie elsewhere then.
  } else if (selectsOthers && state_.hasVariables && resetFormulas()) {
    QMClearError();  // The next reading meets the same fault.
    evaluateAgain();
  }
  if (changes.HasGroupingChange()) discardTotals();
  if (changes.Has(SortKeys) || (countsOthers && sortsByVariables())) {
    if (numbersGroups()) discardTotals();  // which give the numbers
    view_.DropSortOrder();
    saved_->SetSortFields(sortKeys, /*propagate=*/false);
    saved_->SetUnsorted(false);  // Their final order is no longer that in which they were read.
    state_.indexComplete = state_.keepsOrder = false;
  }
  // Charts may show what pages evaluate, of the records that pages show. Those of a file may be there without
  // any totals with which they would go.
  if (changes.HasGroupingChange() || changes.HasAnyOf(kChangesOfSelected) ||
      changes.HasAnyOf(
          {GroupSelection, SortKeys, RunningTotals, WhileReadingFormulas, WhilePrintingFormulas}))
    GetDocument()->GetDataSourceManager()->GetGridManager().Refresh(*this);
  if (direct) beginCopying();
}

// The first data source gets the records that an older report was saved with.
void DSDataSource::takeOlderData(DSReportAnalysis& analysis) {
  auto* records = dynamic_cast<SROldFormatRecordReader*>(analysis.legacySavedData.get());
  if (!records || HasAlerts()) return;
  static_cast<void>(analysis.legacySavedData.release());
  older_.reset(records);
}

bool DSDataSource::evaluatesFor(Changes changes) const {
  return changes.Has(Change::WhileReadingFormulas) || (changes.Has(Change::Groups) && numbersGroups());
}

// Totalling writes the numbers of groups beside the formulas.
void DSDataSource::evaluateAgain() {
  state_.formulasComplete = false;
  clearAlerts();
  if (numbersGroups()) discardTotals();
}

// The older save format (`direct`) has the saved records without the view, which knows the selection and the
// order. For it the next reading copies the selected records in their order, unless the saved ones are so
// already.
void DSDataSource::beginCopying() {
  const bool needTheView =
      view_.GetFilter() || view_.HasPageOrders() || !state_.viewComplete || !state_.indexComplete;
  if (!needTheView) return;
  copyFilter_ = nullptr;
  copiesSelected_ = state_.viewComplete;
  if (copiesSelected_ && view_.TakeFilter(copyFilter_)) {
    QMClearError();  // The copying meets the same damage.
    copiesSelected_ = false;
  }
  copiedVariables_ = state_.formulasComplete ? finalVariables_ : nullptr;
  copied_ = std::exchange(saved_, nullptr);
  discardRecords();
}

void DSDataSource::giveUpCopying() {
  if (!copied_) return;
  discardRecords();
  saved_ = std::exchange(copied_, nullptr);
  state_.holdsRecords = true;
  state_.viewComplete = copiesSelected_ && !view_.UseFilter(std::move(copyFilter_));
  state_.indexComplete = false;
  state_.passed = view_.GetRecordCount();
  if (!copiedVariables_) return;
  state_.formulasComplete = true;
  finalVariables_ = std::exchange(copiedVariables_, nullptr);
  state_.hasVariables = !finalVariables_->HasNoValues();
}

// ---- Planning

// The numbers of groups in original order lie among the formulas. They are given whenever all records are
// totalled as they were read, and hold for those that are selected then.
bool DSDataSource::numbersGroups() const {
  return std::ranges::any_of(reportAnalysis().GetSortKeys(), [](const SortField& key) { return !key.field; });
}

bool DSDataSource::comeInFinalOrder() const {
  return state_.keepsOrder || reportAnalysis().GetSortKeys().empty();
}

// Whether records that keep their order have it from the server, and not from the database.
bool DSDataSource::comeSorted() const {
  return state_.keepsOrder && !reportAnalysis().GetSortKeys().empty() && !numbersGroups();
}

// Groups in original order need that of the database, and so do formulas that count while records are read,
// and records that the report's own order leaves equal. Those that the server has sorted have lost it. Only
// such groups are worth a failure where the database is out of reach. All others take the records as they lie
// then, and always those of a file.
bool DSDataSource::lackOrder(SRSavedRecords& records, ServerOrder* order) {
  if (!records.IsSortedByServer()) return false;
  if (numbersGroups()) return true;
  if (!order || order->isAccepted) return false;
  return NeedsOrderOfDatabase(GetFormattedReport()) ||
         (reportAnalysis().CoversDetails() &&
          ShowsServerOrder(*order, records, *this, reportAnalysis().GetSortKeys()));
}

void DSDataSource::planReading() {
  findPlainFormulas();
  state_.allFirst = reportAnalysis().NeedsRecordOrder() ||
                    (!comeInFinalOrder() && (!state_.holdsRecords || numbersGroups()));
  state_.isPlanned = true;
}

// Finds the print-time formulas that keep no state (IsEmpty).
void DSDataSource::findPlainFormulas() {
  plainFormulas_.clear();
  for (const auto& item : reportAnalysis().GetFormulas(EvaluationLevel::WhilePrinting)) {
    const RDFormulaFieldDefinition* formula = item->GetField();
    ValueDescription value;
    if (formula && formula->IsEvaluatedWhilePrintingRecords() && formula->IsEmpty() &&
        !reportAnalysis().DescribeValue(*formula, value))
      plainFormulas_.push_back(value.index);
  }
}

// A drill-down that reads its own records knows only these. The totals of the groups around them are those of
// the data source above, which has been read.
ErrorCode DSDataSource::findTotalsAbove(SuppliedTotals& totals) const {
  DSDataSourceBase* above =
      GetDepth() && GetParentSource() ? GetParentSource()->GetEffectiveSource()->GetSelf() : nullptr;
  DSTotallerBase* totaller = above ? above->GetTotaller() : nullptr;
  return totaller
             ? totaller->GetPathSummaries(above->MakePathRelative(GetParameters().GetGroupPath()), totals)
             : ErrorCode();
}

// Where the records arrive in their final order, each group leaves memory as it ends (`spill`).
ErrorCode DSDataSource::createTotaller(bool recordsArriveInOrder) {
  SuppliedTotals above;
  if (auto e = findTotalsAbove(above)) return QMSetError(error::totalsNotCreated, e);
  Ref<DSTotallerInfo> info;
  if (auto e = reportAnalysis().GetTotallerInfo(info, recordsArriveInOrder))
    return QMSetError(error::totalsNotCreated, e);
  const ErrorCode failure =
      DSTotaller::Create(totaller_, *info, recordsArriveInOrder, *this, std::move(above));
  return withCause(error::totalsNotCreated, failure);
}

// ---- Discarding

// Whoever is told that records are gone lets go of the data source, perhaps as its last user.
void DSDataSource::discardRecords() {
  const SourceWork work(*this);
  if (state_.holdsRecords) NotifyDependents(HintStale);  // Others may show them.
  pagesAreOutdated |= state_.isCutShort;
  feed_ = nullptr;
  view_.Reset();
  if (!copied_) {
    columns_ = nullptr;
    selection_ = {};
    members_ = nullptr;
    serverOrder_ = nullptr;
    dataDateTime_ = {};
  }
  if (sharesRecords()) saved_ = nullptr;
  // It empties the set before anything can fail, and the next reading resets it with its own shape.
  if (saved_) static_cast<void>(saved_->ResetSavedRecords({}));
  finalVariables_ = nullptr;
  discardTotals();
  state_ = {.allFirst = state_.allFirst, .limit = state_.limit};
}

void DSDataSource::DropCutRecords() {
  if (former_ && former_->isCutShort) former_ = nullptr;
  if (!state_.isCutShort) return;
  discardRecords();
  planReading();
}

void DSDataSource::discardTotals() {
  const SourceWork work(*this);
  const bool hadTotals = totaller_ || state_.totalsComplete;
  totaller_ = nullptr;
  file_.totals.release();
  state_.totalsComplete = state_.finished = false;
  state_.added = 0;
  clearAlerts();
  ReportNotice notice(*GetDocument());
  if (!hadTotals) return;
  NotifyDependents(HintStale);
  GetDocument()->UpdateAllViews(nullptr, ChangeTotalsDiscarded, &notice);
}

void DSDataSource::DiscardSavedData() {
  const SourceWork work(*this);
  former_ = nullptr;
  copied_ = nullptr;
  older_ = nullptr;
  discardRecords();
  appliedRun_.reset();
}

}  // namespace vr
