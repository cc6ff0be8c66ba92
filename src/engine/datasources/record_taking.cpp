#include "engine/datasources/record_taking.h"

#include "engine/analysis/items/compiled_copy.h"
#include "engine/analysis/reading_selection.h"
#include "engine/analysis/report_analysis.h"
#include "engine/datasources/data_source.h"
#include "platform/system/time.h"
#include "report/bands/areas.h"
#include "report/definition/formatted_report.h"
#include "report/document/report_document.h"
#include "report/fields/field_walk.h"
#include "report/selection/selection_analysis.h"

namespace vr {
namespace {

bool restsOnVariables(RDFormulaFieldDefinition& formula) {
  FieldCollector fields;  // It also collects the formula itself.
  formula.EnumerateFields(fields, {});
  return std::ranges::any_of(fields, [](const RDFieldDefinition* field) {
    return field->IsFormulaField() &&
           CompiledCopy(static_cast<const RDFormulaFieldDefinition*>(field)).UsesSharedVariables();
  });
}

}  // namespace

bool ReadingPace::restart() {
  const uint32_t now = GetTickCount();
  step_ = now - lastTick_ > kSlow ? std::max(step_ / 8, 1u) : std::min(step_ * 2, kMostRecords);
  lastTick_ = now;
  left_ = step_;
  return true;
}

// ---- Planning

std::vector<RecordTaking::Formula> RecordTaking::FormulasOf(DSReportAnalysis& analysis,
                                                            EvaluationLevel level) {
  std::vector<Formula> formulas;
  for (const auto& item : analysis.GetFormulas(level)) {
    RDFormulaFieldDefinition* field = item->GetField();
    ValueDescription place;
    if (field && field->IsUsed() && !analysis.DescribeValue(*field, place) &&
        place.origin == ValueDescription::Origin::Record)
      formulas.push_back({field, place});
  }
  return formulas;
}

// What the report has selected of the records that this source of alerts shares with it. Null: nothing yet.
const DSDataView* DSDataSource::viewOfReport() const {
  auto* report = sharesRecords() ? dynamic_cast<DSDataSource*>(GetAttachedSource()->GetSelf()) : nullptr;
  if (!report || report->saved_.get() != saved_.get() || !report->state_.holdsRecords ||
      !report->state_.viewComplete)
    return nullptr;
  if (!report->view_.GetFilter() || !report->view_.Prepare()) return &report->view_;
  QMClearError();  // The report meets the same damage.
  return nullptr;
}

// Whether formulas of reading time rest on variables.
bool DSDataSource::countsInVariables() const {
  return std::ranges::any_of(RecordTaking::FormulasOf(reportAnalysis(), EvaluationLevel::WhileReading),
                             [](const auto& formula) { return restsOnVariables(*formula.field); });
}

// Whether the records are sorted or grouped by such a formula.
bool DSDataSource::sortsByVariables() const {
  return std::ranges::any_of(reportAnalysis().GetSortKeys(), [](const SortField& key) {
    auto* formula = dynamic_cast<RDFormulaFieldDefinition*>(key.field.get());
    return formula && restsOnVariables(*formula);
  });
}

std::vector<RDFormulaFieldDefinition*> DSDataSource::selectionsInUse() const {
  std::vector<RDFormulaFieldDefinition*> selections = SelectionsInUse(GetFormattedReport());
  for (const Ref<RDReportAlert>& alert : GetParameters().GetAlerts())
    selections.push_back(alert->GetConditionFormula());
  for (const RDGroupAreaPair* group : reportAnalysis().GetGroupsWithoutOthers())
    selections.push_back(group->GetGroupOptions().GetSpecifiedOrderFormula());
  std::erase(selections, nullptr);
  return selections;
}

// Then each record counts in the variables, also one that is left out: "n := n + 1; n mod 3 = 0" selects
// every third one. So the formulas cannot be evaluated again without the records that were left out.
bool DSDataSource::selectsByVariables(std::optional<EvaluationLevel> ofOthers) const {
  return SelectionSetsVariables(GetFormattedReport(), ofOthers) ||
         std::ranges::any_of(selectionsInUse(), [](auto* one) { return SelectsByFormerRecords(*one); });
}

RecordTaking DSDataSource::planTaking(const RecordWork& work) const {
  DSReportAnalysis& analysis = reportAnalysis();
  RDReportDefinition& report = GetFormattedReport().GetDefinition();
  RecordTaking taking;
  taking.totals = work.totals;
  if (work.formulas) {
    taking.formulas = RecordTaking::FormulasOf(analysis, EvaluationLevel::WhileReading);
    // What only pages take from the selection, such as a title, counts no records.
    if (!taking.formulas.empty() && !selectsByVariables(EvaluationLevel::WhileReading)) {
      FieldCollector selecting;
      for (RDFormulaFieldDefinition* selection : selectionsInUse()) selection->EnumerateFields(selecting, {});
      const auto ofSelected = std::ranges::stable_partition(taking.formulas, [&](const auto& formula) {
        return !restsOnVariables(*formula.field) || selecting.Contains(formula.field);
      });
      taking.formulasOfSelected.assign(ofSelected.begin(), ofSelected.end());
      taking.formulas.erase(ofSelected.begin(), ofSelected.end());
    }
  }
  if (work.selection) {
    auto select = [&](RDFormulaFieldDefinition* selection) {
      if (selection && selection->HasText()) taking.selections.push_back(selection);
    };
    // An alert takes over what its report has selected: a selection by the current time could now leave out
    // records that the report shows.
    const DSDataView* const ofReport = feed_ ? nullptr : viewOfReport();
    if (ofReport && ofReport->GetFilter()) taking.ofReport = *ofReport->GetFilter();
    // Records that are a server's groups may lack a column of the selections. Then the server has formed the
    // groups for these selections, and nothing is left to select.
    if (!ofReport && !(feed_ && serverWork_.groupHoldsSelections) && analysis.CanUseSavedData()) {
      select(GetFormattedReport().GetRecordSelectionFormula());
      select(report.GetSupplementarySelectionFormula());
    }
    for (const Ref<RDReportAlert>& alert : GetParameters().GetAlerts())
      if (alert->IsDetailLevel()) select(alert->GetConditionFormula());
  }
  if (work.groupOrders)  // RecordField asks where the formula lies, and DescribeValue may enter it.
    for (const RDGroupAreaPair* group : analysis.GetGroupsWithoutOthers())
      taking.groupOrders.emplace_back(group->GetGroupOptions().GetSpecifiedOrderFormula(),
                                      const_cast<DSDataSource*>(this));
  if (work.alerts && !HasAlerts())
    for (const Ref<RDReportAlert>& alert : report.GetReportAlerts())
      if (alert->IsEnabled() && alert->IsDetailLevel()) taking.alerts.push_back(alert);
  return taking;
}

// ---- One record

ErrorCode RecordTaking::Formula::StoreInto(DSRecordStore& record, DSRecordReader& reader) const {
  if (auto e = field->Evaluate({&reader})) return e;
  const void* result = field->GetResultData();
  if (!result && field->IsEvaluatedWhileReadingRecords() && record.GetDataSource()->ConvertsNullToDefault())
    result = defaultValueOf(field->GetValueType());
  record.SetFieldText(*field, place, result);
  return 0;
}

ErrorCode DSDataSource::selectRecord(const RecordTaking& taking, bool& passes) {
  passes = !feed_ || feed_->IsIncluded();
  if (!passes) return 0;
  for (RDFormulaFieldDefinition* selection : taking.selections) {
    if (auto e = selection->EvaluateCondition(reader_.get(), passes))
      return QMSetError(error::recordSelectionFailed, e);
    if (passes) continue;
    state_.leavesOut |= feed_ != nullptr;
    return 0;
  }
  if (feed_) {
    if (auto e = IsInGroup(serverWork_, *reader_, passes)) return QMSetError(error::recordSelectionFailed, e);
    if (!passes) return 0;
  }
  for (const RecordField& order : taking.groupOrders) {
    RecordValue value;
    if (auto e = order.Read(*current_, value)) return QMSetError(error::recordFilterFailed, e);
    // Null: the condition of a named group has read a null, and so takes nothing.
    if (!value.bytes ||
        DSDataValue::ToDouble(order.GetType(), value.bytes) == DSGroupSubtotalInfo::kDiscardedKey) {
      passes = false;
      state_.discardsOthers |= feed_ != nullptr;
      return 0;
    }
  }
  return 0;
}

ErrorCode DSDataSource::takeRecord(const RecordTaking& taking, bool& passes) {
  const auto evaluate = [&](const std::vector<RecordTaking::Formula>& formulas) -> ErrorCode {
    for (const RecordTaking::Formula& formula : formulas)
      if (auto e = formula.StoreInto(*current_, *reader_))
        return QMSetError(error::whileReadingFormulasFailed, e);
    return 0;
  };
  if (auto e = evaluate(taking.formulas)) return e;
  if (auto e = selectRecord(taking, passes); e || !passes) return e;
  if (auto e = evaluate(taking.formulasOfSelected)) return e;
  if (feed_ && layout_.memoColumns)
    if (auto e = feed_->ReadMemos(*current_)) return e;
  if (taking.totals)
    if (auto e = totaller_->AddRecord(*current_)) return QMSetError(error::recordNotTotalled, e);
  return taking.alerts.empty() ? 0 : raiseRecordAlerts(taking);
}

}  // namespace vr
