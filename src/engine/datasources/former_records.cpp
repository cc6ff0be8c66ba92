#include "engine/datasources/former_records.h"

#include "engine/analysis/report_analysis.h"
#include "engine/datasources/older_record_mover.h"
#include "engine/datasources/server_order.h"
#include "report/definition/formatted_report.h"
#include "report/selection/selection_analysis.h"

namespace vr {

// Records of another data source do not stay, nor groups of a server that lack a column.
void DSDataSource::setRecordsAside() {
  if (!state_.holdsRecords || sharesRecords()) return;
  if (state_.isCutShort && former_) return;  // The former ones may be all.
  if (!reportAnalysis().CoversDetails() && columns_ != reportAnalysis().GetColumns()) return;
  former_.reset(new FormerRecords{std::exchange(saved_, nullptr), std::exchange(columns_, nullptr),
                                  std::exchange(selection_, {}), std::exchange(members_, nullptr),
                                  std::exchange(serverOrder_, nullptr), beforeReading_->record,
                                  beforeReading_->memos, dataDateTime_, state_.isCutShort});
}

// Whether the report selects records now that were left out when these were read.
bool DSDataSource::lacksSelected(const std::optional<ReadingSelection>& readBy) const {
  return readBy && !readBy->Includes(reportAnalysis().GetSelection(GetParameters()));
}

// Whether a group takes records now that were discarded when these were read. Where one rests on variables,
// only the records can tell.
bool DSDataSource::lacksMembers(const std::shared_ptr<GroupMembers>& readFor) const {
  if (!readFor || readFor->empty() || readFor == reportAnalysis().GetMembers()) return false;
  return SelectionSetsVariables(GetFormattedReport()) ||
         std::ranges::any_of(selectionsInUse(),
                             [](auto* one) { return !FindTakenVariables(*one).empty(); }) ||
         !Includes(*readFor, *reportAnalysis().GetMembers());
}

// By what the records were read, if they lack some that the report selects now, or on another day. Else
// whoever opens the file would take them for all that it selects.
std::optional<ReadingSelection> DSDataSource::selectionToStore() const {
  std::optional<ReadingSelection> readBy = selection_;
  if (readBy) readBy->servesAny = false;
  if (!lacksSelected(readBy) && !(readBy && SelectsByClock(GetFormattedReport()))) return {};
  if (copied_) readBy->texts = std::make_shared<std::optional<SelectionTexts>>();  // The copy has fewer.
  return readBy;
}

// For which groups they were read, if not for those of now. Else whoever opens the file would take them for
// all that these take, and for no more.
std::shared_ptr<GroupMembers> DSDataSource::membersToStore() const {
  const GroupMembers& now = *reportAnalysis().GetMembers();
  auto readFor = std::make_shared<GroupMembers>(members_ ? *members_ : GroupMembers());
  if (*readFor == now || (copied_ && !lacksMembers(members_))) return nullptr;
  if (copied_) readFor->insert(readFor->end(), now.begin(), now.end());  // The copy has only what both take.
  return readFor;
}

void DSDataSource::OnDatabaseRead() {
  if (former_ && former_->selection) former_->selection->servesAny = false;
  if (!selection_ || !std::exchange(selection_->servesAny, false)) return;
  state_.isSelectionStale |= lacksSelected(selection_);  // It may have changed since they were read.
}

bool DSDataSource::HasRecordsIn(const RecordColumns& columns) const {
  if (state_.holdsRecords)
    return columns_.get() == &columns && !lacksSelected(selection_) && !lacksMembers(members_);
  return former_ && former_->columns.get() == &columns && !lacksSelected(former_->selection) &&
         !lacksMembers(former_->members);
}

// All that follows from the columns is made anew: much may have changed meanwhile.
void DSDataSource::takeFormerRecords(const AnalysisRequest& request) {
  if (!former_ || former_->columns != reportAnalysis().GetColumns()) return;
  if (!request.keepRecords && (lacksSelected(former_->selection) || lacksMembers(former_->members))) return;
  if (!request.keepRecords && lackOrder(*former_->records, former_->serverOrder.get())) return;
  const std::unique_ptr<FormerRecords> former = std::move(former_);
  discardRecords();  // There may be some of a reading that has failed.
  saved_ = former->records;
  columns_ = former->columns;
  selection_ = former->selection;
  members_ = former->members;
  serverOrder_ = former->serverOrder;
  beforeReading_->record = former->constants;
  beforeReading_->memos = former->constantMemos;
  beforeReading_->ClearValues();
  dataDateTime_ = former->dataDateTime;
  state_.holdsRecords = true;
  state_.isCutShort = former->isCutShort;
  keepRecords(Changes::All(), request.direct);
}

// When others cannot be read. Answers whether the former ones lack nothing but the order of the database.
bool DSDataSource::takeFormerOrder() {
  if (!former_ || !former_->serverOrder) return false;
  former_->serverOrder->isAccepted = true;
  takeFormerRecords({});
  if (state_.holdsRecords) planReading();
  return state_.holdsRecords;
}

// All that an older report was saved with become former records, before anybody selects among them: the
// report may have changed since it was opened, and may change back. Those that lack a column by now are given
// up.
ErrorCode DSDataSource::readOlderRecords() {
  if (!older_) return 0;
  if (!older_->HasColumnsInUse(GetFormattedReport().GetDefinition())) {
    older_ = nullptr;
    return 0;
  }
  OlderRecordMover records(*older_, reportAnalysis());
  takeConstants({});
  if (auto e = records.ReadConstants(*beforeReading_)) return e;
  const auto read = makeRef<SRSavedRecords>(*this);
  if (auto e =
          read->ResetSavedRecords({.recordLength = layout_.recordLength, .memoFields = layout_.memoColumns}))
    return QMSetError(error::savedRecordsNotCreated, e);
  current_->formulas.clear();  // They are evaluated when somebody wants the records.
  for (uint32_t number = 0; number < older_->GetRecordCount(); ++number) {
    current_->ClearValues();
    current_->record.resize(layout_.recordLength);
    if (auto e = records.Read(number, *current_)) return e;
    current_->SetSequenceNumber(number);
    if (auto e = read->AppendRecord(*current_)) return e;
  }
  if (auto e = read->FinishReading()) return QMSetError(error::readingNotCompleted, e);
  former_.reset(new FormerRecords{read,
                                  reportAnalysis().GetColumns(),
                                  {},
                                  reportAnalysis().GetMembers(),
                                  /*serverOrder=*/nullptr,
                                  beforeReading_->record,
                                  beforeReading_->memos,
                                  older_->GetReadingMoment()});
  older_ = nullptr;
  return 0;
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
    members_ = reportAnalysis().GetMembers();
  }
}

}  // namespace vr
