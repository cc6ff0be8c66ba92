/*
 * Keeps one alert of a report: its name and messages, its two formulas and the level at which it
 * is evaluated. The level follows from the fields that the formulas use, and is worked out again
 * when groups change, after which the owner sorts its alerts. The stream form stores the formulas
 * as indexes into the field manager, so that must have its formulas before an alert is loaded. The
 * archive form writes the formulas themselves and leaves out the level and the raised message.
 */
#include "report/definition/report_alert.h"

#include "framework/objects/record_form.h"
#include "report/definition/change.h"
#include "report/definition/report_definition.h"
#include "report/document/report_document.h"
#include "report/fields/constant_fields.h"
#include "report/fields/field_manager.h"
#include "report/fields/formula_field.h"
#include "report/needs/automation.h"

namespace vr {
namespace {

struct StoredAlert {
  std::string name, defaultMessage, raisedMessage;
  bool enabled = false, hasCondition = false, hasMessage = false;
  uint16_t condition = kNoIndex, message = kNoIndex;
  uint16_t level = 0;
};

// An index is stored only where there is a formula, so both flags must come before this step in
// kAlertSteps: in reading they have just been filled and tell what follows. An alert with only a
// message has a single index here, that of the message.
ErrorCode transferFormulas(FieldSink& sink, StoredAlert& alert) {
  if (alert.hasCondition)
    if (auto e = TransferValue(sink, alert.condition, As::Word)) return e;
  return alert.hasMessage ? TransferValue(sink, alert.message, As::Word) : 0;
}

constexpr Step<StoredAlert> kAlertSteps[] = {
    field<&StoredAlert::name>(As::Text),
    field<&StoredAlert::defaultMessage>(As::Text),
    field<&StoredAlert::raisedMessage>(As::Text),
    field<&StoredAlert::enabled>(As::Short),
    constant<0>(As::Short),
    field<&StoredAlert::hasCondition>(As::Short),
    field<&StoredAlert::hasMessage>(As::Short),
    call<transferFormulas>(),
    field<&StoredAlert::level>(As::Word, {.group = 1}),
    constant<0>(As::DWord, {.group = 2}),
    constant<0>(As::DWord, {.group = 2}),
};
constexpr RecordForm<StoredAlert> kAlertForm{336, 0x701, 2, kAlertSteps};

// The raised message and the level are not among these, so ReadArchive leaves the alert's own as
// they are. The formulas follow behind these steps in WriteArchive.
constexpr Step<StoredAlert> kUndoSteps[] = {
    field<&StoredAlert::name>(As::Text),
    field<&StoredAlert::defaultMessage>(As::Text),
    field<&StoredAlert::enabled>(As::Short),
};

}  // namespace

// The formula references are released after this body has run. With the owner already null,
// OnDependencyChanged returns at once and does not touch the report.
RDReportAlert::~RDReportAlert() {
  owner_ = nullptr;  // releasing its formulas may send hints back
}

QMDocBase* RDReportAlert::GetDocument() const {
  return owner_ ? owner_->GetDocument() : nullptr;
}

Kept<QMProxy> RDReportAlert::CreateProxy() {
  return createAutomationProxy(*this);
}

void RDReportAlert::SetName(std::string name) {
  if (name == name_) return;
  name_ = std::move(name);
  NotifyDependents(HintAlertRenamed);
}

// ---- Formulas

RDFormulaFieldDefinition* RDReportAlert::GetConditionFormula() const {
  return condition_.get();
}
RDFormulaFieldDefinition* RDReportAlert::GetMessageFormula() const {
  return message_.get();
}
FLFormula* RDReportAlert::GetAlertCondition() const {
  return condition_.get();
}
FLFormula* RDReportAlert::GetAlertMessage() const {
  return message_.get();
}

void RDReportAlert::SetConditionFormula(RDFormulaFieldDefinition* formula) {
  condition_.Set(formula);
}

void RDReportAlert::SetMessageFormula(RDFormulaFieldDefinition* formula) {
  message_.Set(formula);
}

void RDReportAlert::VisitUsedFields(FieldCollector& fields, FieldWalk walk) const {
  condition_.EnumerateFields(fields, walk);
  message_.EnumerateFields(fields, walk);
}

// ---- When it is evaluated

void RDReportAlert::ComputeEvaluationLevel() {
  FieldCollector fields;
  VisitUsedFields(fields, {});
  // The highest level among the used fields wins: fields of levels 1 and 3 give 3. If none has a
  // level, an alert with a condition and an owner goes to the details, which is 4 in a report of
  // three groups, and any other goes to 0.
  int32_t level = -1;
  for (const RDFieldDefinition* field : fields) level = std::max(level, groupLevelOf(*field));
  if (level < 0) level = condition_ && owner_ ? owner_->GetNumberOfGroups() + 1 : 0;
  level_ = uint16_t(level);
}

bool RDReportAlert::IsDetailLevel() const {
  // Compared with the present number of groups. Level 4 means the details with three groups but
  // the innermost group with four, so levels must be computed again when groups are added or
  // removed.
  return owner_ && level_ == owner_->GetNumberOfGroups() + 1;
}

// Groups that move or change may change the level. Otherwise only a new text or new options of the condition
// matter.
void RDReportAlert::OnDependencyChanged(QMObject* source, int32_t hint, intptr_t) {
  if (!owner_) return;
  if (hint == HintGroupNumberChanged || hint == HintGroupConditionChanged) {
    ComputeEvaluationLevel();
    if (auto* formula = dynamic_cast<RDFormulaFieldDefinition*>(source)) formula->MarkStale();
  } else if (!condition_.Is(source) || (hint != HintTextChanged && hint != HintParameterOptionsChanged)) {
    return;
  }
  owner_->SortReportAlerts();
  // The sort above happens even while the owner is busy, only the notice is left out then. It goes
  // to the main definition, also for an alert of a subreport.
  if (!owner_->IsBusy()) owner_->GetMainDefinition().Notify(ChangeAlerts);
}

// All levels are renewed before the one sort, so that it does not meet a mix of old and new ones.
void RDReportDefinition::RecomputeAlertLevels() {
  for (const Ref<RDReportAlert>& alert : alerts_) alert->ComputeEvaluationLevel();
  SortReportAlerts();
}

// ---- Stored forms

ErrorCode RDReportAlert::SaveTSLV(QMTSLVStream& stream) {
  const RDFieldManager* fields = fieldManagerOf(stream);
  if (!fields) return QMSetError(error::notSupported);
  StoredAlert stored{name_, defaultMessage_, raisedMessage_, enabled_, bool(condition_), bool(message_)};
  // Without a formula the index stays kNoIndex and its flag false, and transferFormulas then
  // writes nothing for it.
  if (condition_) stored.condition = fields->GetFieldIndex(condition_.get());
  if (message_) stored.message = fields->GetFieldIndex(message_.get());
  stored.level = level_;
  FieldSink sink(stream, true);
  return Transfer(sink, stored, kAlertForm);
}

ErrorCode RDReportAlert::LoadTSLV(QMTSLVStream& stream) {
  const RDFieldManager* fields = fieldManagerOf(stream);
  if (!fields) return QMSetError(error::notSupported);
  StoredAlert stored;
  FieldSink sink(stream, false);
  // The record is read into a copy first, so a failure here leaves the alert as it was. The level
  // is then taken as stored, not computed.
  if (auto e = Transfer(sink, stored, kAlertForm)) return e;
  name_ = std::move(stored.name);
  defaultMessage_ = std::move(stored.defaultMessage);
  raisedMessage_ = std::move(stored.raisedMessage);
  enabled_ = stored.enabled;
  condition_.Set(fields->GetFormulaField(stored.condition));
  message_.Set(fields->GetFormulaField(stored.message));
  level_ = stored.level;
  return 0;
}

// The caller's reference is null until the whole alert has been read, and a failure releases the
// new one.
ErrorCode RDReportAlert::Load(QMTSLVStream& stream, RDReportDefinition& owner, Ref<RDReportAlert>& alert) {
  alert = nullptr;
  auto read = makeRef<RDReportAlert>(&owner);
  if (auto e = read->LoadTSLV(stream)) return e;
  alert = std::move(read);
  return 0;
}

ErrorCode RDReportAlert::WriteArchive(QMArchive& archive) const {
  StoredAlert stored{.name = name_, .defaultMessage = defaultMessage_, .enabled = enabled_};
  FieldSink sink(archive);
  if (auto e = TransferFields(sink, stored, kUndoSteps)) return e;
  if (auto e = RDFormulaFieldDefinition::SerializeConditionFormula(archive, condition_.get())) return e;
  return RDFormulaFieldDefinition::SerializeConditionFormula(archive, message_.get());
}

ErrorCode RDReportAlert::ReadArchive(QMArchive& archive) {
  if (!owner_) return QMSetError(error::notSupported);
  StoredAlert stored;
  FieldSink sink(archive);
  if (auto e = TransferFields(sink, stored, kUndoSteps)) return e;
  // Goes through SetName so that dependents hear of a changed name.
  SetName(std::move(stored.name));
  defaultMessage_ = std::move(stored.defaultMessage);
  enabled_ = stored.enabled;
  // The condition comes before the message, as WriteArchive has written them.
  for (FormulaReference* formula : {&condition_, &message_}) {
    FormulaReference read;
    if (auto e = RDFormulaFieldDefinition::ReadConditionFormula(archive, owner_->GetFieldManager(), read))
      return e;
    formula->Set(read.get());
  }
  return 0;
}

}  // namespace vr
