/*
 * Formats pages for one data source and one set of parameters, and keeps the formatter's pages in
 * step with the records. A wanted page is looked for among those the formatter has; if it is
 * lacking, withBuilder sets up a page builder that formats up to it. The builder calls back into
 * the target while it works, which passes progress on and asks the document whether a report
 * without records is wanted. Pages that the source has marked as outdated are dropped before a
 * build, and again after it.
 */
#include "output/print/output_target.h"

#include "framework/app/module_app.h"
#include "framework/print/printer.h"
#include "platform/window/modal.h"
#include "report/definition/report_definition.h"
#include "report/document/report_document.h"
#include "report/document/report_use.h"
#include "report/sources/source_work.h"
#include "report/sources/start_variables.h"

namespace vr {

PrintOutputContext::PrintOutputContext(RDReportDocument& document) : dc_(CDC::forMeasuring()) {
  // The base class is constructed before dc_, so the context can be attached only here in the
  // body. The destructor detaches it before dc_ goes.
  AttachDC(dc_);
  Printer* printer = document.GetMainReport().GetReportDefinition()->GetPrinter();
  if (printer && printer->HasDC()) SetReferenceContext(&printer->GetDrawContext());
}

void PageOutputTarget::Cancel(bool cancel) {
  // The flag is also kept here, so that IsCancelled still answers once the data source is deleted.
  cancelled_ = cancel;
  if (!source_) return;
  source_->SetCancelled(cancel, CancelScope::WithChildren);
  // A pending stop request is cleared whether the cancel is set or taken back.
  source_->SetStopRequested(false);
}

bool PageOutputTarget::IsCancelled() const {
  return cancelled_ || (source_ && source_->IsCancelled());
}

uint32_t PageOutputTarget::GetRecordsPrinted() const {
  PFReportFormatter* formatter = findFormatter();
  return formatter ? formatter->GetFormattedRecordCount() : 0;
}

uint32_t PageOutputTarget::GetPageCountSoFar() const {
  const PFReportFormatter* formatter = findFormatter();
  return formatter ? formatter->GetPageCountSoFar() : 0;
}

PFReportFormatter* PageOutputTarget::findFormatter() const {
  // Looked up anew each time, so withBuilder can compare the answer with its own pointer to learn
  // whether that formatter still exists.
  return static_cast<PFReportFormatter*>(document_.FindFormatter(source_.get(), parameters_.get()));
}

PageMargins PageOutputTarget::margins() const {
  PageMargins margins;
  document_.GetReportDefinition()->GetPageMargins(margins);
  return margins;
}

Size PageOutputTarget::paperSize() const {
  Printer* printer = document_.GetReportDefinition()->GetPrinter();
  return printer ? printer->GetPaperSize() : UnPrinter().GetPaperSize();
}

// Answers whether there were any. Even while pages are made, a reading that had failed may begin anew.
static bool dropOutdatedPages(DSDataSourceBase* source, PFReportFormatter* formatter) {
  // The flag is taken last: without a formatter it stays set for a later call.
  if (!source || !formatter || !std::exchange(source->pagesAreOutdated, false)) return false;
  formatter->DiscardPages(/*alsoStates=*/true);
  return true;
}

// Holds the design, the source and the start variables while the work runs. The work must bear
// being run twice: if pages turn out to be outdated after the first build, they are dropped and
// built once more, but not a third time.
template <class Work>
ErrorCode PageOutputTarget::withBuilder(QMDrawContext& measuring, Work work) {
  if (!source_) return QMSetError(error::dataSourceNotCreated);
  const HeldDesign designHeld(document_);
  const SourceWork sourceHeld(*source_);
  const StartVariables untilDone(document_, *parameters_);
  PFReportFormatter* formatter = nullptr;
  if (auto e = PFReportFormatter::FindOrCreate(*source_, parameters_.get(), formatter)) return e;
  // A run that can do without all values leaves the flag set for one that cannot.
  if (needsAllValues && std::exchange(source_->pagesLackValues, false))
    formatter->DiscardPages(/*alsoStates=*/true);
  formatter->SetFormatsPagesOnce(formatsPagesOnce);
  source_->needsAllValues = needsAllValues;
  const auto build = [&] {
    PFPageBuilder builder(*formatter, margins(), measuring);
    builder.progressObserver = builder.pageObserver = this;
    builder.progressive = progressive;
    builder.reuseDeferredPages = reuseDeferredPages;
    return work(builder, *formatter);
  };
  dropOutdatedPages(source_.get(), formatter);
  const ErrorCode result = build();
  // The build may have removed the formatter, so the old pointer is used again only if a fresh
  // look-up finds the same one.
  const bool isThere = formatter == findFormatter();
  // The order of the tests matters: outdated pages are dropped even after a failure, but only a
  // build that succeeded is repeated.
  return isThere && dropOutdatedPages(source_.get(), formatter) && !result ? build() : result;
}

// What was formatted last before a cancel may lack its subreports, and the next page then begins too early or
// too late.
void PageOutputTarget::discardIfCancelled(PFReportFormatter& formatter, uint32_t fromPage) const {
  if (!IsCancelled()) return;
  formatter.DiscardPagesFrom(fromPage);
  formatter.DiscardStatesFrom(fromPage);
}

ErrorCode PageOutputTarget::FormatPage(uint32_t& number, QMDrawContext& measuring,
                                       Ref<PFFormattedPage>& page) {
  // Between pages the application sees to what waits for a quiet moment, so that its windows stay up to date.
  if (QMModuleApp* application = QMGetModuleApp()) application->RunIdle();
  PFReportFormatter* existing = findFormatter();
  dropOutdatedPages(source_.get(), existing);
  page = existing
             ? existing->GetPage(number, {.reuseDeferred = reuseDeferredPages, .progressive = progressive})
             : nullptr;
  if (page) return 0;
  // Formatting changes number: kLastPage may become 12. If the renewed report has 15 pages, a
  // second build that began with 12 would stop too early.
  const uint32_t wanted = number;
  return withBuilder(measuring, [&](PFPageBuilder& builder, PFReportFormatter& formatter) -> ErrorCode {
    number = wanted;  // Where pages were outdated, this comes a second time.
    if (auto e = builder.FormatUpToPage(number, paperSize())) return e;
    page = formatter.GetCachedPage(number);
    discardIfCancelled(formatter, number);
    return 0;
  });
}

ErrorCode PageOutputTarget::FormatPageToShow(uint32_t& number, QMDrawContext& measuring,
                                             Ref<PFFormattedPage>& page) {
  const ErrorCode failure = FormatPage(number, measuring, page);
  const bool isInOrder = source_ && (source_->IsReadingComplete() || !source_->ReadsAllFirst());
  // Who has closed the window wants no page.
  if (failure || !IsCancelled() || !isInOrder || hasModalDialogEnded()) return failure;
  // The cancel is taken back before the next attempt, whose pages would otherwise be discarded as
  // well.
  Cancel(false);
  // Page 7 gives 6, while 0, 1 and 2 all give 1, so the number cannot wrap below the first page.
  number = std::max(number, 2u) - 1;
  const bool wasProgressive = std::exchange(progressive, true);  // The count of pages is what took too long.
  const ErrorCode result = FormatPage(number, measuring, page);
  progressive = wasProgressive;
  return result;
}

ErrorCode PageOutputTarget::FormatAllPages(QMDrawContext& measuring, bool& statesChanged, uint32_t maxPages,
                                           const PFPageBuilder::StopTest& stops) {
  return withBuilder(measuring, [&](PFPageBuilder& builder, PFReportFormatter& formatter) {
    const ErrorCode failure = builder.FormatAllPages(paperSize(), statesChanged, maxPages, stops);
    discardIfCancelled(formatter, formatter.GetLastPageNumber());
    return failure;
  });
}

void PageOutputTarget::OnPageChosen(uint32_t page) {
  if (listener_) listener_->OnGeneratingPage(page);
}

bool PageOutputTarget::IsReportDeclined() {
  if (isDeclined_) return *isDeclined_;
  isDeclined_ = document_.FireNoData();
  // An earlier run whose client wanted no report has left it with a single page.
  const PFReportFormatter* formatter = findFormatter();
  // The flag is set in the middle of a build and takes effect when withBuilder looks at it
  // afterwards. The second build finds the answer in isDeclined_ and so does not set the flag
  // again.
  if (!*isDeclined_ && formatter && formatter->IsLastPageKnown() && formatter->GetLastPageNumber() == 1)
    source_->pagesAreOutdated = true;
  return *isDeclined_;
}

void PageOutputTarget::OnPageFormatted(uint32_t page, bool) {
  if (listener_) listener_->OnFormattingPage(page);
}

}  // namespace vr
