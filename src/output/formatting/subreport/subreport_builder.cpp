#include "output/formatting/subreport/subreport_builder.h"

#include "report/sources/record_reader.h"

namespace vr {

PFSubreportPageBuilder::PFSubreportPageBuilder(PFReportFormatter& own, PFReportFormatter& around,
                                               QMDrawContext& measuring)
    : PFPageBuilder(own, around.GetObjectLists(), measuring), countIsKnown_(around.IsStateListFinal()) {}

ErrorCode PFSubreportPageBuilder::FormatSubreportPage(PFPageState& start, const SubreportFrame& frame) {
  body_ = frame.size;
  furtherSheets_ = frame.further;
  lastChance_ = cutsFirstLabel_ = frame.lastChance;
  cancelled_ = false;
  finishingAfterCancel_ = frame.afterCancel;
  reuseDeferredPages = frame.placeholders;
  shared_ = frame.shared;
  finished_ = nullptr;
  continuation_ = nullptr;
  const Ref<PFPageState> held(&start);
  ErrorCode failure = beginRun(start);
  if (!failure) failure = FormatPage(start, frame.mode);
  if (failure) return QMSetError(error::subreportNotOpened, failure);
  finishSource(start);
  return 0;
}

// The page outlives its formatter.
Ref<PFFormattedPage> PFSubreportPageBuilder::NewPage() {
  auto page =
      makeRef<PFFormattedPage>(state_->GetPageNumber(), body_, nullptr, source_->GetFormattedReport());
  page->contentHeightPage = true;
  return page;
}

// The state at which it goes on has the shared variables of its own moment. Others have changed them since.
ErrorCode PFSubreportPageBuilder::SetupReaderForPage() {
  if (shared_ && !page_)
    if (auto e = reader_->SetVariableValues(shared_.get())) return e;
  return setPageNumbers(countIsKnown_);
}

bool PFSubreportPageBuilder::CanKeepTogether(uint32_t mark) const {
  return !lastChance_ || PFPageBuilder::CanKeepTogether(mark);
}

// What was tried at the end of the page, and did not fit, leaves no trace in shared variables.
ErrorCode PFSubreportPageBuilder::AddPageState(Ref<PFPageState> next) {
  continuation_ = std::move(next);
  return reader_->RestoreVariables(continuation_->start.variables.get());
}

}  // namespace vr
