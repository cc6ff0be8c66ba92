#include "report/commands/fields/alert_commands.h"

#include <algorithm>

#include "report/definition/report_alert.h"
#include "report/definition/report_definition.h"
#include "report/document/report_document.h"
#include "report/fields/field_manager.h"
#include "report/sources/data_source_base.h"
#include "report/sources/data_source_manager.h"
#include "text_ids.h"

namespace vr {
namespace {

using FormulaOrNone = std::optional<AlertFormula>;

FormulaOrNone describe(const RDFormulaFieldDefinition* formula) {
  if (!formula) return {};
  return AlertFormula{{formula->GetFormulaText(), formula->GetSyntax()}, formula->GetName()};
}

// Gives the formula the wanted name and text, and makes it first if `formula` is null. Where none is wanted,
// `formula` becomes null. `ownName` is for a formula that is wanted without a name, `linked` the condition of
// which a message must take account.
ErrorCode updateFormula(const RDReportDefinition& report, const FormulaOrNone& wanted,
                        const std::string& ownName, FLFormulaKind kind, RDFormulaFieldDefinition* linked,
                        RDFormulaFieldDefinition*& formula) {
  if (!wanted || (wanted->text.empty() && wanted->name.empty())) {
    formula = nullptr;
    return 0;
  }
  const std::string& name = wanted->name.empty() ? ownName : wanted->name;
  if (!formula) {
    if (auto e = report.GetFieldManager().AddFormulaField(name, {kind}, formula)) return e;
  } else if (formula->GetName() != name) {
    formula->SetName(name);
  }
  formula->SetLinkedFormula(linked);
  formula->SetFormulaTextAndSyntax(wanted->text, wanted->syntax);
  static_cast<void>(formula->Compile());  // A faulty one tells when the report runs.
  return 0;
}

// The message is linked to the condition: it may only use what has one value wherever the condition is
// evaluated.
ErrorCode updateFormulas(const RDReportDefinition& report, RDReportAlert& alert,
                         const AlertDefinition& wanted) {
  RDFormulaFieldDefinition *condition = alert.GetConditionFormula(), *message = alert.GetMessageFormula();
  if (auto e = updateFormula(report, wanted.condition, wanted.name + "_ac", FLFormulaKind::AlertCondition,
                             nullptr, condition))
    return e;
  const FormulaReference keep(nullptr, condition, CountedAs::Hold);  // Nobody uses a new one yet.
  if (auto e = updateFormula(report, wanted.message, wanted.name + "_mf", FLFormulaKind::AlertMessage,
                             condition, message))
    return e;
  alert.SetMessageFormula(message);
  alert.SetConditionFormula(condition);
  return 0;
}

ErrorCode updateAlert(const RDReportDefinition& report, RDReportAlert& alert, const AlertDefinition& wanted) {
  alert.SetDefaultMessage(wanted.defaultMessage);
  alert.SetEnabled(wanted.enabled);
  alert.SetAlertMessage(wanted.raisedMessage);
  if (auto e = updateFormulas(report, alert, wanted)) return e;
  alert.ComputeEvaluationLevel();
  watchRecordsAgain(*report.GetDocument());
  return 0;
}

// How often the document's data keep the alert because it was raised.
size_t countRaised(const RDReportDocument& document, const RDReportAlert& alert) {
  const DSDataSourceManager* sources = document.GetDataSourceManager();
  size_t count = 0;
  for (size_t i = 0; sources && i < sources->GetDataSourceCount(); ++i)
    if (const DSDataSourceBase* source = sources->GetDataSourceAt(int32_t(i)))
      count += source->IsAlertTriggered(alert);
  return count;
}

}  // namespace

AlertDefinition describeAlert(const RDReportAlert& alert) {
  return {alert.GetName(),
          alert.GetDefaultMessage(),
          alert.IsEnabled(),
          describe(alert.GetConditionFormula()),
          describe(alert.GetMessageFormula()),
          alert.GetRaisedMessage()};
}

void watchRecordsAgain(RDReportDocument& document) {
  DSDataSourceManager* sources = document.GetDataSourceManager();
  if (!sources) return;
  for (size_t i = 0; i < sources->GetDataSourceCount(); ++i)
    if (DSDataSourceBase* source = sources->GetDataSourceAt(int32_t(i))) source->MarkForRefresh();
  sources->MarkSavedDataStale();
  // The pages go, with those of subreports: as long as they are there, nothing reads the records again.
  document.GetMainReport().ResetFormatters(true);
}

// ---- What the commands share

ErrorCode AlertCommand::addAlert(const AlertDefinition& wanted) {
  RDReportDefinition& report = GetReportDefinition();
  if (report.FindReportAlert(wanted.name)) return QMSetError(error::memoryFull);
  auto alert = makeRef<RDReportAlert>(&report);
  alert->SetName(wanted.name);
  if (auto e = updateAlert(report, *alert, wanted)) return e;
  if (!report.AddReportAlert(alert)) return QMSetError(error::memoryFull);
  report.MarkModified();
  return 0;
}

ErrorCode AlertCommand::removeAlert(const std::string& name) {
  RDReportDefinition& report = GetReportDefinition();
  RDReportAlert* alert = report.FindReportAlert(name);
  if (!alert) return QMSetError(error::memoryFull);
  const size_t raised = countRaised(GetDocument(), *alert);
  // The report has one reference, and the records that raised the alert have the others. More are a client's.
  if (alert->GetRefCount() > raised + 1) return QMSetError(error::userCancelled);
  AlertNotice notice(*alert);
  if (raised) report.GetMainDefinition().Notify(ChangeAlerts, &notice);

  const Ref<RDReportAlert> keep(alert);
  report.RemoveReportAlert(*alert);
  alert->SetMessageFormula(nullptr);  // The data may keep the alert for longer.
  alert->SetConditionFormula(nullptr);
  report.MarkModified();
  return 0;
}

void AlertCommand::keepOrder() {
  order_.clear();
  for (const Ref<RDReportAlert>& alert : GetReportDefinition().GetReportAlerts())
    order_.emplace_back(alert->GetName(), alert->GetEvaluationLevel());
}

void AlertCommand::restoreOrder() {
  RDReportDefinition& report = GetReportDefinition();
  for (auto& [name, level] : order_) {
    const Ref<RDReportAlert> alert(report.FindReportAlert(name));
    if (!alert) continue;
    alert->SetEvaluationLevel(level);
    report.RemoveReportAlert(*alert);
    report.AddReportAlert(alert);  // at the end, so all stand in the kept order after the last one
  }
}

// ---- The commands

AddAlertCommand::AddAlertCommand(RDReportDocument& report, AlertDefinition alert)
    : AlertCommand(report, textId::addAlert), alert_(std::move(alert)) {}

ErrorCode AddAlertCommand::Do() {
  keepOrder();
  return addAlert(alert_);
}

ErrorCode AddAlertCommand::Undo() {
  if (auto e = removeAlert(alert_.name)) return e;
  restoreOrder();
  return 0;
}

DeleteAlertCommand::DeleteAlertCommand(RDReportDocument& report, const RDReportAlert& alert)
    : AlertCommand(report, textId::deleteAlert), alert_(describeAlert(alert)) {}

ErrorCode DeleteAlertCommand::Do() {
  keepOrder();
  return removeAlert(alert_.name);
}

ErrorCode DeleteAlertCommand::Undo() {
  if (auto e = addAlert(alert_)) return e;
  restoreOrder();
  return 0;
}

ModifyAlertCommand::ModifyAlertCommand(RDReportDocument& report, const RDReportAlert& alert,
                                       AlertDefinition wanted)
    : AlertCommand(report, textId::modifyAlert), before_(describeAlert(alert)), after_(std::move(wanted)) {
  after_.raisedMessage.clear();
  // Who empties a formula's text removes the formula. With a new name of the alert, its formulas get new
  // ones.
  for (FormulaOrNone AlertDefinition::*formula : {&AlertDefinition::condition, &AlertDefinition::message}) {
    FormulaOrNone& now = after_.*formula;
    if (!now) continue;
    if (now->text.empty() && before_.*formula && !(before_.*formula)->text.empty())
      now.reset();
    else if (after_.name != before_.name)
      now->name.clear();
  }
}

ErrorCode ModifyAlertCommand::Do() {
  keepOrder();
  RDReportAlert* alert = nullptr;
  if (auto e = findAlert(before_.name, after_.name, alert)) return e;
  const ErrorCode failure = guarded([&] {
    // `change` would rename it too, but undo needs the texts of the formulas that name the alert.
    if (after_.name != before_.name)
      if (auto e = texts_.rename(GetReportDefinition(), [&] { return rename(*alert, after_.name); }))
        return e;
    return change(*alert, after_);
  });
  return failure ? recoverFrom(failure, document, [&] { return change(*alert, before_); }) : 0;
}

ErrorCode ModifyAlertCommand::Undo() {
  RDReportAlert* alert = nullptr;
  if (auto e = findAlert(after_.name, before_.name, alert)) return e;
  if (after_.name != before_.name)
    if (auto e = texts_.renameBack(GetReportDefinition(), [&] { return rename(*alert, before_.name); }))
      return e;
  if (auto e = change(*alert, before_)) return e;
  restoreOrder();
  return 0;
}

ErrorCode ModifyAlertCommand::findAlert(const std::string& name, const std::string& newName,
                                        RDReportAlert*& alert) const {
  alert = GetReportDefinition().FindReportAlert(name);
  const RDReportAlert* other = GetReportDefinition().FindReportAlert(newName);
  return alert && (!other || other == alert) ? 0 : QMSetError(error::memoryFull);
}

ErrorCode ModifyAlertCommand::rename(RDReportAlert& alert, const std::string& name) {
  if (alert.GetName() == name) return 0;
  RDReportDefinition& report = GetReportDefinition();
  report.GetFieldManager().RenameReportAlert(name, alert);
  alert.SetName(name);
  RenameNotice notice(alert, name);
  report.Notify(ChangeAlertName, &notice);
  return 0;
}

ErrorCode ModifyAlertCommand::change(RDReportAlert& alert, const AlertDefinition& wanted) {
  if (auto e = rename(alert, wanted.name)) return e;
  RDReportDefinition& report = GetReportDefinition();
  if (auto e = updateAlert(report, alert, wanted)) return e;
  report.MarkModified();
  AlertNotice notice(alert);
  report.GetMainDefinition().Notify(ChangeAlerts, &notice);
  return 0;
}

}  // namespace vr
