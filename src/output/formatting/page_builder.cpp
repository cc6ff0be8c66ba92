/*
 * Chooses which pages are formatted and how often; FormatPage does the work on a single page.
 * FormatUpToPage lets FormatPages run to the end if the report needs its page count, then
 * reachPage goes from state to state, with sizes only, and formats the wanted page for output.
 * When the count may move page ends, settlePages goes through the pages again. The public calls
 * compute the printable area first, which also clears the cancel flags that the loops test.
 */
#include "output/formatting/page_builder.h"

#include "report/bands/areas.h"
#include "report/definition/report_definition.h"
#include "report/document/report_document.h"
#include "report/sources/record_reader.h"

namespace vr {
namespace {

int64_t margin(int32_t twips) {
  return twips == PageMargins::kNotSet ? 0 : twips;
}

// So far below the greatest number, sums of a few lengths stay in range.
int32_t room(int64_t twips) {
  // Margins wider than the paper give 0, not a negative size. Paper 12000 wide with margins of
  // 1000 on both sides leaves 10000.
  return int32_t(std::clamp<int64_t>(twips, 0, INT32_MAX / 4));
}

}  // namespace

PFPageBuilder::PFPageBuilder(PFReportFormatter& formatter, const PageMargins& margins,
                             QMDrawContext& measuring)
    : formatter_(formatter),
      source_(formatter.GetDataSource()),
      pass_(formatter, formatter.GetObjectLists(), measuring),
      report_(*formatter.GetDocument().GetReportDefinition()),
      pagePair_(report_.GetPageAreaPair()),
      margins_(margins) {}

PFPageBuilder::PFPageBuilder(PFReportFormatter& formatter, PFFormatterObjectLists& lists,
                             QMDrawContext& measuring)
    : formatter_(formatter),
      source_(formatter.GetDataSource()),
      pass_(formatter, lists, measuring),
      report_(*formatter.GetDocument().GetReportDefinition()),
      pagePair_(nullptr) {}

PFPageBuilder::~PFPageBuilder() = default;

void PFPageBuilder::ComputePrintableArea(Size paper) {
  // Worked out before the body, whose height is what remains above the footer.
  footerHeight_ = pagePair_ && !hidesPageAreas() ? pagePair_->GetFooterArea().GetFullHeight() : 0;
  body_ = {room(paper.cx - margin(margins_.left) - margin(margins_.right)),
           room(paper.cy - margin(margins_.top) - margin(margins_.bottom) - footerHeight_)};
  cancelled_ = finishingAfterCancel_ = false;
}

bool PFPageBuilder::isCancelled() {
  // A cancel that was seen stays until a caller clears the flag. While the reached page is being
  // finished the source is not asked, or the same cancel would stop that page too.
  if (!cancelled_ && !finishingAfterCancel_)
    cancelled_ = source_->CheckCancel(/*force=*/false) || source_->IsCancelled();
  return cancelled_;
}

ErrorCode PFPageBuilder::beginRun(const PFPageState& state) {
  // The restart is taken only at page 1; for a later page the test ends before TakeRestart, which
  // leaves the restart pending.
  if (state.GetPageNumber() != 1 || !formatter_.TakeRestart()) return 0;
  return source_->RefreshSpecialFields();
}

void PFPageBuilder::finishSource(const PFPageState& state) {
  if (state.lastPage) source_->ReleaseChildren(/*ofEarlierRunsOnly=*/true);
}

ErrorCode PFPageBuilder::FormatNextPage(PFPageState& state) {
  if (auto e = beginRun(state)) return e;
  if (auto e = FormatPage(state, FormatMode::SizeOnly)) return e;
  finishSource(state);
  if (pageObserver && !cancelled_) pageObserver->OnPageFormatted(state.GetPageNumber(), state.lastPage);
  return 0;
}

ErrorCode PFPageBuilder::FormatPageForOutput(PFPageState& state, Size paper) {
  source_->SetCancelled(false, CancelScope::OnlyThis);
  ComputePrintableArea(paper);
  if (auto e = FormatNextPage(state)) return QMSetError(error::outputPageNotFormatted, e);
  return 0;
}

ErrorCode PFPageBuilder::FormatAllPages(Size paper, bool& statesChanged, uint32_t maxPages,
                                        const StopTest& shouldStop) {
  source_->CheckCancel(/*force=*/true);  // waiting messages, such as a cancel, come first
  ComputePrintableArea(paper);
  return FormatPages(statesChanged, maxPages, shouldStop);
}

ErrorCode PFPageBuilder::FormatPages(bool& statesChanged, uint32_t maxPages, const StopTest& shouldStop) {
  statesChanged = false;
  if (!formatter_.NeedsTotalPageCount()) return 0;
  bool toldReady = false;
  for (uint32_t done = 0; !formatter_.IsLastPageKnown(); ++done) {
    statesChanged = true;
    // With maxPages 3, pages are formatted at done 0, 1 and 2, and the loop ends at 3. The test of
    // done lets one page through before shouldStop is asked; with maxPages 0 it is not asked at
    // all.
    if (maxPages && (done >= maxPages || (done && shouldStop && shouldStop()))) break;
    if (isCancelled()) break;
    if (progressObserver && !toldReady && (toldReady = source_->IsComplete()))
      progressObserver->OnRecordsReady();
    if (auto e = FormatNextPage(formatter_.GetLastPageState()))
      return QMSetError(error::pagesNotFormatted, e);
  }
  if (auto e = cancelled_ ? ErrorCode() : settlePages()) return QMSetError(error::pagesNotFormatted, e);
  // The flag is cleared as it is read, so the cancel is reported once and does not stop the next
  // call.
  return std::exchange(cancelled_, false) ? QMSetError(error::userCancelled) : 0;
}

// A text with the count of pages takes more or less room than without it, and so may end its page elsewhere.
// Then all pages are formatted for their sizes again, until the count stays.
ErrorCode PFPageBuilder::settlePages() {
  if (!formatter_.AreStatesProvisional()) return 0;
  constexpr int kMostRounds = 3;  // In rare reports each count leads to the other.
  settling_ = true;
  ErrorCode failure;
  for (int round = 0; round < kMostRounds && !failure && !cancelled_; ++round) {
    // The first round runs without Compact; a further one runs only if Compact answers true.
    if (round && !formatter_.Compact()) break;
    for (Ref<PFPageState> state(&formatter_.FindPageState(1));;) {
      failure = FormatPage(*state, FormatMode::SizeOnly);
      if (failure || isCancelled()) {
        // Were it still marked as last, reachPage would not go beyond this page, although its
        // followers are dropped here.
        state->lastPage = false;
        formatter_.DiscardStatesFrom(state->GetPageNumber() + 1);  // They follow from the other count.
        break;
      }
      finishSource(*state);
      if (pageObserver) pageObserver->OnPageFormatted(state->GetPageNumber(), state->lastPage);
      if (state->lastPage) break;
      state = Ref(&formatter_.FindPageState(state->GetPageNumber() + 1));
    }
  }
  settling_ = false;
  // Also reached when the rounds are used up, so the states are settled even if the count still
  // moves. After a failure or a cancel they stay provisional.
  if (!failure && !cancelled_) formatter_.SettleStates();
  return failure;
}

ErrorCode PFPageBuilder::FormatUpToPage(uint32_t& page, Size paper) {
  ComputePrintableArea(paper);
  page = std::max(page, 1u);
  bool statesChanged = false;
  // A cancel during the count is not passed on: the reached page is still wanted. A progressive
  // builder skips the count.
  if (const ErrorCode e = progressive ? 0 : FormatPages(statesChanged, 0, {}); e && e != error::userCancelled)
    return QMSetError(error::pageRangeNotFormatted, e);
  if (formatter_.GetCachedPage(page)) return 0;
  // The failure is held back until the observer has heard that formatting ended.
  const ErrorCode failure = reachPage(page);
  if (progressObserver) progressObserver->OnFormattingEnded();
  return withCause(error::pageRangeNotFormatted, failure);
}

ErrorCode PFPageBuilder::reachPage(uint32_t& page) {
  Ref<PFPageState> state(&formatter_.FindPageState(page));
  // If page 9 is wanted and the state found is that of page 5, the last, the caller's number
  // becomes 5 and a page at hand may serve.
  if (state->lastPage) {
    page = state->GetPageNumber();
    if (formatter_.GetPage(page, {.reuseDeferred = reuseDeferredPages, .progressive = progressive})) return 0;
  }
  while (state->GetPageNumber() < page && !state->lastPage && !isCancelled()) {
    if (progressObserver) progressObserver->OnPageStarting(state->GetPageNumber());
    if (auto e = FormatNextPage(*state)) return e;
    // After a cancel the state stays at the page that was being measured, and that one is made for
    // output below.
    if (!isCancelled()) state = Ref(&formatter_.FindPageState(state->GetPageNumber() + 1));
  }
  // Must be noted before cancelled_ is cleared, since isCancelled relies on it from here on.
  finishingAfterCancel_ = isCancelled();
  cancelled_ = false;
  page = state->GetPageNumber();
  if (progressObserver) progressObserver->OnPageChosen(page);
  if (auto e = beginRun(*state)) return e;
  if (auto e = FormatPage(*state, FormatMode::Output)) return e;
  finishSource(*state);
  if (finishingAfterCancel_ || !formatter_.AreStatesProvisional()) return 0;
  if (auto e = settlePages()) return e;
  // A cancel inside settlePages is still set at this point; the next call then makes the page it
  // finds and returns, as finishingAfterCancel_ becomes true.
  return reachPage(page);  // Pages may end elsewhere now, and none is cached.
}

}  // namespace vr
