// Alerts are raised by the data source of the whole report, once for each reading: by a record, or by a group
// once its totals are known. Where only the message has totals, any record may raise the alert, but once they
// are known.
#include "engine/datasources/data_source.h"
#include "engine/datasources/record_taking.h"
#include "report/definition/formatted_report.h"
#include "report/document/report_document.h"
#include "report/fields/constant_fields.h"
#include "report/fields/field_walk.h"

namespace vr {
namespace {

bool isTextWanted(const RDFormulaFieldDefinition* formula) {
  return formula && formula->HasText();
}

// Whether only its message has totals.
bool watchesRecords(const RDReportAlert& alert) {
  FieldCollector fields;
  alert.GetConditionFormula()->EnumerateFields(fields, {});
  return std::ranges::none_of(fields, [](const auto* field) { return groupLevelOf(*field) >= 0; });
}

}  // namespace

void DSDataSource::clearAlerts() {
  raisedAlerts.clear();
  if (GetDocument()->IsSubreport() || HasAlerts()) return;
  for (const Ref<RDReportAlert>& alert : GetFormattedReport().GetDefinition().GetReportAlerts())
    alert->ClearAlertMessage();
}

ErrorCode DSDataSource::raiseIfDue(RDReportAlert& alert, DSRecordReader& reader) {
  RDFormulaFieldDefinition *condition = alert.GetConditionFormula(), *text = alert.GetMessageFormula();
  if (!isTextWanted(condition) || IsAlertTriggered(alert)) return 0;
  bool isDue = false;
  if (auto e = condition->EvaluateCondition(&reader, isDue); e || !isDue) return e;

  AddTriggeredAlert(alert);
  std::string message = alert.GetDefaultMessage();
  if (isTextWanted(text)) {
    if (auto e = text->IsCompiled() ? ErrorCode() : text->Compile()) return e;
    if (auto e = text->Evaluate({&reader})) return e;
    if (const void* result = text->GetResultData(); result && IsStringOrMemoType(text->GetValueType()))
      message = valueText(result);
  }
  raisedAlerts.back().message = message;
  alert.SetAlertMessage(std::move(message));
  return 0;
}

// Meanwhile the records of other parameter values may have raised the same alerts.
void DSDataSource::tellAlerts() {
  for (const RaisedAlert& raised : raisedAlerts) raised.alert->SetAlertMessage(raised.message);
}

ErrorCode DSDataSource::raiseRecordAlerts(const RecordTaking& taking) {
  for (const Ref<RDReportAlert>& alert : taking.alerts)
    if (auto e = raiseIfDue(*alert, *reader_)) return e;
  return 0;
}

ErrorCode DSDataSource::raiseGroupAlerts() {
  if (HasAlerts() || !totaller_ || !totaller_->GetRecordCount()) return 0;
  using Alerts = std::vector<Ref<RDReportAlert>>;
  Alerts ofGroups, ofRecords;
  for (const Ref<RDReportAlert>& alert : GetFormattedReport().GetDefinition().GetReportAlerts())
    if (alert->IsEnabled() && alert->IsGroupLevel() && isTextWanted(alert->GetConditionFormula()))
      (watchesRecords(*alert) ? ofRecords : ofGroups).push_back(alert);
  if (ofRecords.empty() && ofGroups.empty()) return 0;

  const auto record = makeRef<DSRecordStore>(this);
  const Ref<DSRecordReader> reader = readerOver(*record);
  const auto raise = [&](Alerts& due, uint32_t number) -> ErrorCode {
    if (auto e = readSorted(number, *record); e || record->endOfData) return e;  // The time may be over.
    for (const Ref<RDReportAlert>& alert : due)
      if (auto e = raiseIfDue(*alert, *reader)) return e;
    std::erase_if(due, [&](auto& alert) { return IsAlertTriggered(*alert); });
    return 0;
  };
  const DataSourceWatch alive(this);
  ReadingPace pace;
  for (uint32_t number = 0; !ofRecords.empty() && number < totaller_->GetRecordCount(); ++number) {
    if (auto e = raise(ofRecords, number)) return e;
    if (!pace.IsDue() || (!CheckCancel(false) && alive && !stopAfterChange_ && totaller_)) continue;
    if (alive) discardTotals();  // The next run totals the records again, and looks at all of them.
    return 0;
  }
  for (int level = totaller_->GetInfo().GetGroupCount(); level >= 0; --level) {
    Alerts due;
    std::ranges::copy_if(ofGroups, std::back_inserter(due),
                         [&](auto& alert) { return alert->GetEvaluationLevel() == level; });
    SubtotalHandle group;
    if (auto e = due.empty() ? ErrorCode() : totaller_->GetSubtotalForRecord(uint16_t(level), 0, group))
      return e;
    while (group && !due.empty()) {
      if (auto e = raise(due, group->GetFirstSortedIndex())) return e;
      if (!level || group->GetNextInLevel(group)) break;  // there are no more
    }
  }
  return 0;
}

}  // namespace vr
