// Making use of saved records again, after the report has changed or they were read from a file:
//
//   evaluateAndSelect   all of them as they were read: formulas, selection, alerts, totals that need them all
//   indexSavedRecords   orders each page
//   totalThroughView    the selected ones in their final order, as far as somebody wants them
//
// The saved records are "unsorted" (IsUnsorted) when the order in which they were read is their final one.
#include "engine/analysis/report_analysis.h"
#include "engine/datasources/data_source.h"
#include "engine/datasources/record_taking.h"
#include "engine/datasources/saved_feed.h"
#include "platform/system/thread.h"

namespace vr {
namespace {

// The formula records of one page. They are evaluated as the records were read, and kept as they lie.
class FormulaPage {
 public:
  FormulaPage(SRSavedRecords& set, size_t width, bool replaces)
      : set_(set), width_(width), replaces_(replaces) {}

  ErrorCode Put(PageSlot at, const DSRecordStore& record) {
    if (at.page != page_)
      if (auto e = Flush()) return e;
    page_ = at.page;
    bytes_.resize(set_.GetPageRecordCount(page_) * width_);
    std::ranges::copy(record.formulas, bytes_.begin() + ptrdiff_t(at.slot * width_));
    return 0;
  }
  ErrorCode Flush() {
    if (bytes_.empty()) return 0;
    const ErrorCode failure = replaces_ ? set_.RewriteFormulaRecords(page_, bytes_) : append();
    bytes_.clear();
    return failure;
  }

 private:
  ErrorCode append() {
    DSRecordStore record;
    for (size_t offset = 0; offset < bytes_.size(); offset += width_) {
      record.formulas.assign(&bytes_[offset], &bytes_[offset] + width_);
      if (auto e = set_.AppendFormulaRecord(record)) return e;
    }
    return 0;
  }

  SRSavedRecords& set_;
  const size_t width_;
  const bool replaces_;  // those that are there
  uint16_t page_ = 0;
  RecordBytes bytes_;
};

}  // namespace

ErrorCode DSDataSource::walkSavedRecords(const Goal& goal) {
  const DataSourceWatch alive(this);
  auto goesOn = [&] {
    return alive && !cancelled_ && !stopAfterChange_;
  };
  if (auto e = view_.Prepare()) return e;
  const bool totalsAnew = !state_.totalsComplete && !state_.added;
  if (!state_.formulasComplete || !state_.viewComplete || (!state_.totalsComplete && state_.allFirst) ||
      (totalsAnew && raisesBeforeTotals()))
    if (auto e = evaluateAndSelect(goal)) return QMSetError(error::savedRecordsPassFailed, e);
  if (goesOn() && !state_.indexComplete)
    if (auto e = indexSavedRecords(goal)) return QMSetError(error::savedRecordsNotIndexed, e);
  if (goesOn() && !state_.totalsComplete)
    if (auto e = totalThroughView(goal)) return QMSetError(error::savedRecordsPassFailed, e);
  // Groups that have ended since a cancel lack their cross-tabs. The next run totals the records again.
  const bool mayLackCrossTabs = alive && cancelled_ && !state_.totalsComplete && state_.added;
  if (mayLackCrossTabs && !GetFormattedReport().GetDefinition().GetCrossTabs().empty()) discardTotals();
  return 0;
}

// An alert tells of the first record that was read, also where the records are totalled in another order.
bool DSDataSource::raisesBeforeTotals() const {
  return !saved_->IsUnsorted() && !planTaking({.alerts = true}).alerts.empty();
}

ErrorCode DSDataSource::evaluateAndSelect(const Goal& goal) {
  const bool evaluates = !state_.formulasComplete, selects = !state_.viewComplete,
             totals = !state_.totalsComplete && state_.allFirst;
  // If totalThroughView is still to come, in the order in which the records were read, it raises the alerts.
  const bool raises = (totals || state_.totalsComplete || !saved_->IsUnsorted()) &&
                      !planTaking({.alerts = true}).alerts.empty();
  if (evaluates) {
    if (auto e = resetFormulas()) return e;
    if (auto e = saved_->ResetFormulaRecords(layout_.whileReadingLength)) return e;
  }
  if (selects)
    if (auto e = view_.CreateFilter()) return e;
  if (totals) {
    if (auto e = createTotaller(saved_->IsUnsorted())) return e;
    if (numbersGroups()) state_.indexComplete = false;
  }
  if (selects || totals || raises || layout_.whileReadingLength) {
    bool whole = false;
    if (auto e = walkAsRead({.formulas = evaluates,
                             .selection = selects,
                             .groupOrders = selects,
                             .totals = totals,
                             .alerts = raises},
                            goal, whole);
        e || !whole)
      return e;  // The next walk begins anew.
  }
  if (evaluates) {
    if (auto e = saved_->FinishFormulaRecords()) return e;
    if (auto e = reader_->EvaluateVariables(finalVariables_, FLValueSetKind::All)) return e;
  }
  state_.formulasComplete = state_.viewComplete = true;
  return totals ? finishTotals(goal.listener) : 0;
}

ErrorCode DSDataSource::walkAsRead(const RecordWork& work, const Goal& goal, bool& whole) {
  const RecordTaking ofSelected = planTaking(work);
  RecordTaking ofOthers = planTaking({.formulas = work.formulas});
  ofOthers.formulasOfSelected.clear();
  const int parts = SRSavedRecords::Record | (work.formulas ? 0 : SRSavedRecords::Formulas) |
                    (layout_.memoColumns ? SRSavedRecords::Memos : 0);
  const DataSourceWatch alive(this);
  ReadingPace pace;
  ReadingOrder order(*saved_);
  const bool numbers = work.totals && numbersGroups();  // Totalling writes these numbers beside the formulas.
  FormulaPage formulas(*saved_, layout_.whileReadingLength, !work.formulas);
  state_.passed = 0;
  std::optional<ReadingOrder::Place> place;
  for (;;) {
    if (auto e = order.Next(place)) return e;
    if (!place) break;
    current_->ClearValues();
    if (auto e = saved_->ReadRecordAt(place->at, *current_, parts)) return e;
    if (work.formulas) current_->formulas.assign(layout_.whileReadingLength, {});
    const bool isSelected = work.selection
                                ? !ofSelected.ofReport || ofSelected.ofReport->IsIncluded(place->at)
                                : view_.IsIncluded(place->number);
    bool passes = false;
    if (auto e = takeRecord(isSelected ? ofSelected : ofOthers, passes)) return e;
    passes &= isSelected;
    if (work.selection && passes)
      if (auto e = view_.Include(place->number)) return e;
    if (work.formulas || numbers)
      if (auto e = formulas.Put(place->at, *current_)) return e;
    state_.passed += passes;
    if (!pace.IsDue()) continue;
    tellProgress(goal.listener);
    if (CheckCancel(false) || !alive || stopAfterChange_) return 0;
  }
  whole = true;
  return formulas.Flush();
}

ErrorCode DSDataSource::indexSavedRecords(const Goal& goal) {
  if (auto e = view_.BuildPages()) return e;
  const DataSourceWatch alive(this);
  const uint16_t pages = saved_->IsUnsorted() ? 0 : saved_->GetPageCount();
  for (uint16_t page = 0; page < pages; ++page) {
    if (auto e = view_.SortPage(page)) return e;
    if (goal.listener && IsProgressDue()) {
      goal.listener->OnProgress(page, pages);
      NoteProgress();
    }
    if (CheckCancel(false) || !alive || stopAfterChange_) return 0;
  }
  state_.indexComplete = true;
  return 0;
}

ErrorCode DSDataSource::totalThroughView(const Goal& goal) {
  if (!totaller_ || !state_.added) {
    if (auto e = createTotaller(true)) return e;
    state_.added = state_.passed = 0;
  }
  const RecordTaking taking = planTaking({.totals = true, .alerts = saved_->IsUnsorted()});
  const DataSourceWatch alive(this);
  ReadingPace pace;
  const uint32_t total = view_.GetRecordCount();
  while (state_.added < total) {
    if (goal.enough && state_.added > *goal.enough) return 0;
    bool passes = true;
    current_->ClearValues();
    if (auto e = view_.GetRecord(state_.added, *current_)) return e;
    if (auto e = takeRecord(taking, passes)) return e;
    state_.passed = ++state_.added;
    if (!pace.IsDue()) continue;
    tellProgress(goal.listener);
    if (CheckCancel(false) || !alive || stopAfterChange_) return 0;
    if (goal.cancel && goal.cancel->Lock(0)) return 0;
  }
  return finishTotals(goal.listener);
}

}  // namespace vr
