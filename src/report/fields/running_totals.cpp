/*
 * Decides for each record which running totals start anew and which ones count it, and leaves the
 * adding up to a RunningTotalResults. Init makes the results, MatchAll then takes the records one
 * by one, and Lookup reads the values in between. After SetInfos or the copy constructor the
 * totals are known but may have no results, in which case MatchAll does nothing and Lookup gives
 * null.
 */
#include "report/fields/running_totals.h"

#include "framework/base/error.h"

namespace vr {

static bool holds(const RunningTotal::Condition& condition, RunningTotalRecord& record,
                  bool withoutCondition) {
  using When = RunningTotal::When;
  int level = 0;
  switch (condition.when) {
    case When::None: return withoutCondition;
    case When::FieldChanges: return condition.object && record.HasChanged(*condition.object);
    // A group that begins makes the groups inside it begin too. If level is 1, a condition on
    // group 2 holds; if level is 3, it does not.
    case When::GroupChanges: return record.BeginsGroup(level) && level <= condition.group;
    case When::FormulaHolds: return condition.object && record.Holds(*condition.object);
  }
  return false;
}

SharedValueArray::SharedValueArray(std::unique_ptr<RunningTotalResults> results)
    : results_(std::move(results)) {}

SharedValueArray::SharedValueArray(const SharedValueArray& other)
    : QMObject(other), results_(other.results_->CreateEmpty()), ready_(other.ready_) {
  std::vector<RunningTotal*> totals;
  for (int32_t i = 0; i < other.results_->GetSize(); ++i) totals.push_back(other.GetOperation(i));
  results_->SetInfos(totals);
}

std::shared_ptr<SharedValueArray> SharedValueArray::Clone() const {
  auto clone = std::make_shared<SharedValueArray>(results_->Clone());
  clone->ready_ = ready_;
  return clone;
}

ErrorCode SharedValueArray::Init(std::span<RunningTotal* const> totals) {
  ready_ = false;
  if (auto e = results_->Init(totals)) return e;
  ready_ = results_->HasResults();
  return ready_ ? 0 : QMSetError(error::notImplemented);
}

void SharedValueArray::SetInfos(std::span<RunningTotal* const> totals) {
  results_->SetInfos(totals);
  ready_ = results_->HasResults();
}

// A copy may be ready without results. A total that is not among them has no value, which is no failure.
ErrorCode SharedValueArray::Lookup(const RunningTotal& total, DSDataValue*& value, bool previous) {
  if (!ready_ || !results_->HasResults() || results_->GetResult(total, value, previous)) value = nullptr;
  return 0;
}

ErrorCode SharedValueArray::MatchAll(RunningTotalRecord& record) {
  if (!results_->HasResults()) return 0;
  results_->BeginRecord();
  for (int32_t i = 0; i < results_->GetSize(); ++i) {
    const RunningTotal& total = *GetOperation(i);
    // The reset comes before the count, so the record that starts a new group is the first one in
    // the new total and not lost with the old.
    if (holds(total.ResetsWhen(), record, /*withoutCondition=*/false))
      if (auto e = results_->ResetSummary(total)) return e;
    if (holds(total.CountsWhen(), record, /*withoutCondition=*/true))
      if (auto e = results_->AddRecord(i, record)) return e;
  }
  return 0;
}

}  // namespace vr
