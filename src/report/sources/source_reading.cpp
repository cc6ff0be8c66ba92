// What every data source does for its readers: variables and cancelling.
#include "platform/system/time.h"
#include "platform/window/modal.h"
#include "report/definition/change.h"
#include "report/definition/formula_interface.h"
#include "report/document/report_document.h"
#include "report/saved/read_progress.h"
#include "report/sources/data_source_base.h"
#include "report/sources/record_reader.h"

namespace vr {
namespace {

constexpr uint32_t kProgressInterval = 500;  // milliseconds

}  // namespace

ErrorCode DSDataSourceBase::ReadRecord(uint32_t, DSRecordStore&, const RecordRequest&) {
  return QMSetError(error::notSupported);
}

ErrorCode DSDataSourceBase::EvaluateSectionFormulas(const RDSection&, DSRecordReader&) {
  return 0;
}

ErrorCode DSDataSourceBase::CreateRunningTotals(std::shared_ptr<SharedValueArray>& totals) {
  totals = nullptr;
  return 0;
}

ErrorCode DSDataSourceBase::GetFieldPlace(const RDFieldDefinition& field, FieldPlace& place) {
  ValueDescription description;
  if (auto e = DescribeValue(field, description)) return e;
  place = description.place;
  return description.origin == ValueDescription::Origin::Record ? 0 : QMSetError(error::fieldNotInRecord);
}

// ---- Variables

ErrorCode DSDataSourceBase::SetVariableValues(const FLVariableValueSet* values) {
  FLVariableValueSet* current = GetVariableValues();
  return current ? current->Update(values) : 0;
}

ErrorCode DSDataSourceBase::RestoreVariables(DSRecordReader& reader, const FLVariableValueSet* values) {
  FLVariableValueSet* current = GetVariableValues();
  if (!current) return 0;
  const RDReportFormulaInterface::ReaderScope attached(*document_->GetFormulaInterface(), &reader);
  ErrorCode failure = current->Update(values ? values : GetFinalVariableValues());
  if (!failure) failure = FLUserFunctionLibraries::RestoreStates(GetSelf(), current->GetLibraryStates());
  return withCause(error::variablesNotRestored, failure);
}

ErrorCode DSDataSourceBase::EvaluateVariables(DSRecordReader& reader, Ref<FLVariableValueSet>& newSet,
                                              FLValueSetKind kind) {
  newSet = nullptr;
  FLVariableValueSet* current = GetVariableValues();
  if (!current) return QMSetError(error::notSupported);
  RDReportFormulaInterface& host = *document_->GetFormulaInterface();
  const RDReportFormulaInterface::ReaderScope attached(host, &reader);
  FLUserFunctionStates states;
  if (auto e = host.GetUserFunctionLibraries().CaptureStates(GetSelf(), states)) return e;
  current->ReplaceLibraryStates(std::move(states));
  newSet = FLVariableValueSet::Create(*current, kind);
  return 0;
}

// ---- Cancelling. Differences of ticks are right also where the count starts again from 0.

bool DSDataSourceBase::CheckCancel(bool force) {
  if (force || lastCheck_ - lastPump_ > pumpInterval_) {
    const DataSourceWatch alive(this);
    ++pumpDepth_;
    lastPump_ = lastCheck_;
    while (alive && !cancelled_ && !stopAfterChange_ && document_->RunIdleUntilMessage()) continue;
    if (!alive) return true;  // a message has closed the report
    --pumpDepth_;
  }
  lastCheck_ = GetTickCount();
  if (cancelled_) return DecideCancel(/*limitReached=*/false);
  cancelled_ = IsReadLimitReached(GetRecordCount(), {});
  return DecideCancel(/*limitReached=*/true);
}

// Answers whether reading is cancelled. For a viewer it is only stopped instead, and the records so far stay,
// if the user says so, or where pages are shown while records are read.
bool DSDataSourceBase::DecideCancel(bool limitReached) {
  if (!cancelled_ || IsComplete() || HasUsableRecords()) return cancelled_;
  const auto mayUseSome = [this] {
    if (!std::exchange(askBeforeStop_, false)) return false;
    static_cast<void>(CloseQuery());  // A server need not work on until the user has answered.
    return askToUseDataReadSoFar();
  };
  // A run that needs all records has no use for some, nor has a user who has closed the window.
  const bool keepsWhatWasRead =
      !cancelEndsReading_ && !hasModalDialogEnded() && (!ReadsAllFirst() || mayUseSome());
  if (keepsWhatWasRead) cancelled_ = false;
  if (keepsWhatWasRead || limitReached) {
    stopRequested_ = true;
    stopsAtLimit_ = limitReached;
  }
  return cancelled_;
}

uint32_t DSDataSourceBase::SetPumpInterval(uint32_t milliseconds) {
  return std::exchange(pumpInterval_, milliseconds);
}

bool DSDataSourceBase::IsProgressDue() const {
  return !lastProgress_ || lastCheck_ - *lastProgress_ > kProgressInterval;
}

void DSDataSourceBase::NoteProgress() {
  lastProgress_ = lastCheck_;
}

bool DSDataSourceBase::OnDocumentChange(int32_t code) {
  constexpr int32_t kEndReading[] = {ChangeObjectInserted, ChangeObjectRemoved,  ChangeObjectContent,
                                     ChangeDataDiscarding, ChangeFormulaDeleted, ChangeFormulaText,
                                     ChangeGroups,         ChangeGroupRemoved};
  if (std::ranges::count(kEndReading, code)) stopAfterChange_ = true;
  return code == ChangeDataDiscarding;
}

}  // namespace vr
