// Page states clone the running totals for every record, and few clones are ever looked at. So a total keeps
// its past in a form that clones share: a summary that no longer changes, and the values that came after it.
// A summary to count with is made from these when it is first needed.
#include "engine/datasources/running_totals.h"

#include "engine/totals/summary_array.h"
#include "report/definition/report_definition.h"
#include "report/fields/running_total.h"

namespace vr {
namespace {

constexpr uint32_t kFewSteps = 64;

struct Step {
  std::shared_ptr<const Step> before;
  uint32_t number;  // from 1
  ValueBytes value, second;

  // Thousands may hang from the last one, so each lets go of those before it that nobody else holds.
  ~Step() {
    while (before && before.use_count() == 1) {
      std::shared_ptr<const Step> earlier = std::move(const_cast<Step&>(*before).before);
      before = std::move(earlier);
    }
  }
  void addTo(OwnedSummaries& summary) const {
    // It fails only for a memo or a blob that the operation cannot keep, and then adds nothing.
    (void)summary.array.AddValue(0, value.data(), second.data(), summary.arena);
  }
  void replay(OwnedSummaries& summary) const {
    std::vector<const Step*> steps(number);
    for (const Step* step = this; step; step = step->before.get()) steps[step->number - 1] = step;
    for (const Step* step : steps) step->addTo(summary);
  }
};

// A total at one moment.
struct Moment {
  std::shared_ptr<const OwnedSummaries> start;  // none: it is empty
  std::shared_ptr<const Step> last;
  std::optional<Ref<DSDataValue>> result;

  std::unique_ptr<OwnedSummaries> summary(const DSSummaryInfoList& info) const {
    auto made = start ? std::make_unique<OwnedSummaries>(*start) : std::make_unique<OwnedSummaries>(info);
    if (last) last->replay(*made);
    return made;
  }
};

class Total {
 public:
  explicit Total(RDRunningTotalFieldDefinition& field) : info_(makeRef<DSSummaryInfoList>()) {
    info_->Add(field, field.GetReportDefinition()->GetStringCompare());
  }
  Total(const Total& other) : info_(other.info_), now_(other.now_), before_(other.before_) {}

  RunningTotal* field() const {
    return static_cast<RDRunningTotalFieldDefinition*>(info().GetSummaryField());
  }
  void beginRecord() { before_ = now_; }
  void reset() {
    now_ = {};
    live_ = nullptr;
  }

  ErrorCode add(RunningTotalRecord& record) {
    Step step{now_.last, now_.last ? now_.last->number + 1 : 1};
    if (auto e = copyValue(record, info().GetValueField(), step.value)) return e;
    if (auto e = copyValue(record, info().GetSecondField(), step.second)) return e;
    step.addTo(live());
    if (mayAddSteps(step.number))
      now_ = {std::move(now_.start), std::make_shared<Step>(std::move(step))};
    else
      now_ = {std::make_shared<OwnedSummaries>(live())};
    return 0;
  }

  DSDataValue* result() {
    if (!now_.result) now_.result = live().array.GetValueAt(0);
    return now_.result->get();
  }
  DSDataValue* previousResult() {
    if (!before_.result) before_.result = before_.summary(*info_)->array.GetValueAt(0);
    return before_.result->get();
  }

 private:
  static ErrorCode copyValue(RunningTotalRecord& record, const RDFieldDefinition* field, ValueBytes& copy) {
    Ref<DSDataValue> value;
    const void* bytes = nullptr;
    if (auto e = field ? record.GetValue(*field, value) : ErrorCode(); e || !value) return e;
    if (auto e = value->GetValuePtr(bytes)) return e;
    copy = ValueBytes::Copy(field->GetValueType(), bytes, 1);  // For a blob only its presence counts.
    return 0;
  }
  // After many steps the past is summed up anew. A summary that keeps a list of values is copied whole for
  // that, so the steps must take as much memory first.
  bool mayAddSteps(uint32_t count) {
    return count < kFewSteps || count * sizeof(Step) < live().arena.GetSize();
  }
  const DSSummaryInfo& info() const { return (*info_)[0]; }
  OwnedSummaries& live() {
    if (!live_) live_ = now_.summary(*info_);
    return *live_;
  }

  Ref<DSSummaryInfoList> info_;
  Moment now_, before_;
  std::unique_ptr<OwnedSummaries> live_;  // The summary as of now_.
};

class Results final : public RunningTotalResults {
 public:
  ErrorCode Init(std::span<RunningTotal* const> fields) override {
    SetInfos(fields);
    hasResults_ = !totals_.empty();
    return 0;
  }
  void SetInfos(std::span<RunningTotal* const> fields) override {
    totals_.clear();
    for (RunningTotal* field : fields)
      totals_.emplace_back(static_cast<RDRunningTotalFieldDefinition&>(*field));
  }
  // There are no results once the report has lost one of the fields.
  bool HasResults() const override { return hasResults_ && std::ranges::all_of(totals_, &Total::field); }
  int32_t GetSize() const override { return int32_t(totals_.size()); }
  RunningTotal* GetOperation(int32_t index) const override { return totals_[index].field(); }

  void BeginRecord() override { std::ranges::for_each(totals_, &Total::beginRecord); }
  ErrorCode AddRecord(int32_t index, RunningTotalRecord& record) override {
    return totals_[index].add(record);
  }
  ErrorCode ResetSummary(const RunningTotal& field) override {
    Total* total = find(field);
    if (total) total->reset();
    return total ? 0 : error::notSupported;
  }
  ErrorCode GetResult(const RunningTotal& field, DSDataValue*& value, bool previous) override {
    Total* total = find(field);
    if (total) value = previous ? total->previousResult() : total->result();
    return total ? 0 : error::notSupported;
  }

  std::unique_ptr<RunningTotalResults> CreateEmpty() const override { return std::make_unique<Results>(); }
  std::unique_ptr<RunningTotalResults> Clone() const override { return std::make_unique<Results>(*this); }

 private:
  Total* find(const RunningTotal& field) {
    const auto found = std::ranges::find(totals_, &field, &Total::field);
    return found == totals_.end() ? nullptr : &*found;
  }

  std::vector<Total> totals_;
  bool hasResults_ = false;
};

}  // namespace

ErrorCode createRunningTotals(std::span<RDFieldDefinition* const> fields,
                              std::shared_ptr<SharedValueArray>& totals) {
  totals = nullptr;
  std::vector<RunningTotal*> used;
  for (RDFieldDefinition* field : fields)
    if (field->IsUsed()) used.push_back(static_cast<RDRunningTotalFieldDefinition*>(field));
  if (used.empty()) return 0;
  totals = std::make_shared<SharedValueArray>(std::make_unique<Results>());
  return totals->Init(used);
}

}  // namespace vr
