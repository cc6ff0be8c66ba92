/*
 * Lets clients read and change the alerts of a report. Each change is recorded through
 * RecordChange before it is made, and all but renaming and deleting end in alertsChanged. The two
 * formulas of an alert share one path: a FormulaOfAlert picks the kind, getter and setter, and
 * textOf and write work through it. Hosts may hear of a change while it is under way and delete
 * the alert, so the code looks again after such steps.
 */
#include "automation/alerts/alerts.h"

#include "automation/alerts/alert_instances.h"
#include "report/commands/fields/alert_commands.h"
#include "report/definition/report_definition.h"
#include "report/document/report_document.h"
#include "report/fields/field_manager.h"
#include "report/fields/formula_field.h"

namespace vr {
namespace {

// Which of an alert's two formulas.
struct FormulaOfAlert {
  FLFormulaKind kind;
  RDFormulaFieldDefinition* (RDReportAlert::*get)() const;
  void (RDReportAlert::*set)(RDFormulaFieldDefinition*);
};
constexpr FormulaOfAlert kCondition{FLFormulaKind::AlertCondition, &RDReportAlert::GetConditionFormula,
                                    &RDReportAlert::SetConditionFormula};
constexpr FormulaOfAlert kMessage{FLFormulaKind::AlertMessage, &RDReportAlert::GetMessageFormula,
                                  &RDReportAlert::SetMessageFormula};

void alertsChanged(RDReportDefinition& report) {
  watchRecordsAgain(*report.GetDocument());
  report.MarkModified();
}

// A formula that was never made reads as an empty text.
std::string textOf(const RDReportAlert& alert, const FormulaOfAlert& which) {
  const RDFormulaFieldDefinition* formula = (alert.*which.get)();
  return formula ? formula->GetFormulaText() : std::string();
}

// Makes the formula when the alert has none yet; afterwards only its text is replaced, so the
// alert keeps the same formula object.
void write(RDReportAlert& alert, const FormulaOfAlert& which, std::string text) {
  const RDReportDefinition& report = *alert.GetOwner();
  RDFormulaFieldDefinition* formula = (alert.*which.get)();
  if (!formula) {
    QMThrowError(report.GetFieldManager().AddFormulaField({}, {which.kind}, formula));
    (alert.*which.set)(formula);
  }
  // Setting the text may lead to the deletion of the formula. This reference then becomes null,
  // and the check below stops before Compile would use a formula that is gone.
  const FieldReference kept(nullptr, formula, CountedAs::Nothing);
  formula->SetFormulaTextAndSyntax(std::move(text), report.GetDocument()->formulaSyntax);
  if (!kept) throw COleException(E_POINTER);  // A host that heard of the text has deleted the alert.
  static_cast<void>(formula->Compile());      // A faulty text is kept.
}

// The owner is asked for only after write, which throws if the formula went away meanwhile.
void change(const RDReportAlertProxy& client, const FormulaOfAlert& which, std::string text) {
  client.RecordChange();
  write(client.object(), which, std::move(text));
  RDReportDefinition& report = *client.object().GetOwner();
  report.RecomputeAlertLevels();  // The new text may name other groups.
  alertsChanged(report);
}

}  // namespace

// ---- One alert

Status RDReportAlertProxy::SetName(Ready, const std::string& name) {
  RDReportAlert& alert = object();
  RDReportDefinition& report = *alert.GetOwner();
  const RDReportAlert* known = report.FindReportAlert(name);
  // Finding the alert itself is no clash. If its name is also the same to the letter, the next
  // line ends the call before a change is recorded.
  if (known && known != &alert) return QMSetError(error::invalidName);
  if (name == alert.GetName()) return {};
  RecordChange();
  // The field manager gets the new name and the alert, so this comes before SetName, while the
  // alert can still tell its former name.
  report.GetFieldManager().RenameReportAlert(name, alert);
  alert.SetName(name);
  RenameNotice notice(alert, name);  // ChangeAlertName tells the new name, other codes the former one.
  report.Changed(ChangeAlertName, &notice);
  return {};
}

void RDReportAlertProxy::SetDefaultMessage(Ready, std::string text) {
  RecordChange();
  object().SetDefaultMessage(std::move(text));
  alertsChanged(*object().GetOwner());
}

void RDReportAlertProxy::SetIsEnabled(Ready, bool enabled) {
  // Setting the present value again neither records a change nor marks the report as modified.
  if (enabled == object().IsEnabled()) return;
  RecordChange();
  object().SetEnabled(enabled);
  alertsChanged(*object().GetOwner());
}

std::string RDReportAlertProxy::ConditionFormula() const {
  return textOf(object(), kCondition);
}
std::string RDReportAlertProxy::MessageFormula() const {
  return textOf(object(), kMessage);
}
void RDReportAlertProxy::SetConditionFormula(Ready, std::string text) {
  change(*this, kCondition, std::move(text));
}
void RDReportAlertProxy::SetMessageFormula(Ready, std::string text) {
  change(*this, kMessage, std::move(text));
}

Kept<CCmdTarget> RDReportAlertProxy::AlertInstances() const {
  return makeKept<CMReportAlertInstances>(object());
}

// ---- The list

RDReportDefinition& CMReportAlerts::report() const {
  return *document()->GetReportDefinition();
}

int32_t CMReportAlerts::Count() const {
  return int32_t(report().GetReportAlertCount(/*withSubreports=*/true));
}

// Positions start at 1 and run on into the subreports: with two alerts of its own and one in a
// subreport, 3 becomes position 2 below and reaches the subreport's. A name finds no alert of a
// subreport.
Result<RDReportAlert*> CMReportAlerts::Item(const VARIANT& index) const {
  if (IsVariantInteger(index)) {
    const int32_t position = VariantToLong(index);
    if (position < 1 || position > Count()) return DISP_E_BADINDEX;
    return report().GetReportAlert(size_t(position - 1), /*withSubreports=*/true);
  }
  if (!IsVariantString(index)) return E_POINTER;
  const std::string name = VariantToString(index);
  if (name.empty()) return DISP_E_BADINDEX;
  if (RDReportAlert* alert = report().FindReportAlert(name)) return alert;
  return QMSetError(error::invalidName);
}

Result<RDReportAlert*> CMReportAlerts::Add(Ready, std::string name, std::string defaultMessage, bool enabled,
                                           std::string condition, std::string message) {
  if (report().FindReportAlert(name)) return QMSetError(error::invalidName);
  RecordChange();
  // This reference keeps the alert alive until the end, even if somebody who hears of it removes
  // it. The last check notices that by the missing owner.
  const auto alert = makeRef<RDReportAlert>(&report());
  alert->SetName(std::move(name));
  alert->SetDefaultMessage(std::move(defaultMessage));
  alert->SetEnabled(enabled);
  write(*alert, kCondition, std::move(condition));
  // An empty condition still gets a formula, an empty message gets none.
  if (!message.empty()) write(*alert, kMessage, std::move(message));
  if (!alert->GetProxy()) return E_OUTOFMEMORY;  // before the report has an alert that its client lacks
  // Who heard of the new formulas may have added one of that name, or delete this one when they hear of it.
  if (!report().AddReportAlert(alert)) return QMSetError(error::invalidName);
  report().RecomputeAlertLevels();
  alertsChanged(report());
  if (!alert->GetOwner()) return E_POINTER;
  return alert.get();
}

Status CMReportAlerts::Delete(Ready, const VARIANT& index) {
  const Result<RDReportAlert*> found = Item(index);
  // An engine error, such as that for an unknown name, becomes DISP_E_BADINDEX; a platform code is
  // passed on as it is.
  if (found.status) return found.status.error ? Status(DISP_E_BADINDEX) : found.status;
  const Ref<RDReportAlert> alert(found.value);
  // Taken before the removal, after which the alert may no longer know its owner.
  RDReportDefinition& owner = *alert->GetOwner();  // the report, or one of its subreports
  RecordChange();
  owner.RemoveReportAlert(*alert);
  owner.MarkModified();  // Unlike a new alert, one less needs no other reading of the records.
  // The data that raised it may keep it for longer.
  alert->SetConditionFormula(nullptr);
  alert->SetMessageFormula(nullptr);
  // A client may hold its proxy for longer than the report holds the alert, so the two are parted.
  // An alert without a proxy gets none for this.
  if (QMProxy* client = alert->GetExistingProxy()) client->Detach(alert.get());
  return {};
}

}  // namespace vr
