#include "engine/datasources/former_records.h"

#include "engine/analysis/report_analysis.h"

namespace vr {

// Records of another data source do not stay, nor groups of a server that lack a column.
void DSDataSource::setRecordsAside() {
  if (!state_.holdsRecords || sharesRecords()) return;
  if (state_.isCutShort && former_) return;  // The former ones may be all.
  if (!reportAnalysis().CoversDetails() && columns_ != reportAnalysis().GetColumns()) return;
  former_.reset(new FormerRecords{std::exchange(saved_, nullptr), std::exchange(columns_, nullptr),
                                  std::exchange(selection_, {}), beforeReading_->record,
                                  beforeReading_->memos, dataDateTime_, state_.discardsOthers,
                                  state_.isCutShort});
}

// Whether the report selects records now that were left out when these were read.
bool DSDataSource::lacksSelected(const std::optional<ReadingSelection>& readBy) const {
  return readBy && !readBy->Includes(reportAnalysis().GetSelection(GetParameters()));
}

// All that follows from the columns is made anew: much may have changed meanwhile.
void DSDataSource::takeFormerRecords(const AnalysisRequest& request) {
  if (!former_ || former_->columns != reportAnalysis().GetColumns()) return;
  if (!request.keepRecords && lacksSelected(former_->selection)) return;
  if (former_->records->IsSortedByServer() && numbersGroups() && !request.keepRecords) return;
  const std::unique_ptr<FormerRecords> former = std::move(former_);
  saved_ = former->records;
  columns_ = former->columns;
  selection_ = former->selection;
  beforeReading_->record = former->constants;
  beforeReading_->memos = former->constantMemos;
  beforeReading_->ClearValues();
  dataDateTime_ = former->dataDateTime;
  state_.holdsRecords = true;
  state_.discardsOthers = former->discardsOthers;
  state_.isCutShort = former->isCutShort;
  keepRecords(Changes::All(), request.direct);
}

// The former records are loaded before their streams go, and forgotten if they are damaged.
void DSDataSource::ForgetFormerStreams() {
  if (former_ && former_->records->ReleaseStreams(/*loadFirst=*/true)) {
    QMClearError();
    former_ = nullptr;
  }
  if (copied_ && copied_->ReleaseStreams(/*loadFirst=*/true)) {
    QMClearError();
    copied_ = nullptr;
    selection_ = reportAnalysis().GetSelection(GetParameters());  // The copy has no others.
  }
}

}  // namespace vr
