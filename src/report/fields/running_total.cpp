/*
 * Ties a running total to two conditions, one for counting a record and one for starting anew, and
 * keeps both consistent when a field, formula or group that they watch is deleted. A condition may
 * first carry a bare group number; once the areas are loaded, AttachConditions replaces it with
 * the area pair itself. The code that counts sees the conditions only as the plain data that
 * CountsWhen and ResetsWhen return. What the conditions watch is listed among the operands, so the
 * check for circles and the search for a formula cover it too.
 */
#include "report/fields/running_total.h"

#include "report/bands/areas.h"
#include "report/definition/report_definition.h"
#include "report/fields/field_manager.h"
#include "report/fields/field_record_sink.h"
#include "report/fields/formula_field.h"
#include "report/fields/summary_kinds.h"

namespace vr {
namespace {

constexpr uint16_t kRunningTotalTag = 128;

// The condition's field or its formula.
RDFieldDefinition* fieldOf(const RDRunningTotalCondition& condition) {
  // The kind decides, not which reference happens to be set. A group condition or no condition
  // gives null, so callers must test the result.
  if (condition.GetConditionKind() == vrRTEvalOnFormula) return condition.GetConditionFormula();
  return condition.GetConditionKind() == vrRTEvalOnChangeOfField ? condition.GetConditionField() : nullptr;
}

}  // namespace

// ---- Conditions

RDRunningTotalCondition::RDRunningTotalCondition(VRRunningTotalCondition kind) : kind_(kind) {}

RDRunningTotalCondition::~RDRunningTotalCondition() {
  // group_ is a plain pointer with a registration made by hand, so it has to be withdrawn from the
  // area pair here.
  SetGroupArea(nullptr);
  // The members are empty before the fields are released, which may end them and tell their dependents.
  const FieldReference field = std::move(field_), formula = std::move(formula_);
}

uint16_t RDRunningTotalCondition::GetGroupNumber() const {
  // The attached pair has the last word, so the number follows the group if that is renumbered.
  // The stored number serves only until a pair is attached.
  return group_ ? uint16_t(group_->GetGroupNumber()) : groupNumber_;
}

RDFormulaFieldDefinition* RDRunningTotalCondition::GetConditionFormula() const {
  return formula_.get();
}

bool RDRunningTotalCondition::SetConditionKind(VRRunningTotalCondition kind) {
  if (kind == kind_) return false;
  kind_ = kind;
  // This also sets the stored group number to 0. A caller therefore sets the kind first and then
  // the group, field or formula that goes with it.
  if (kind != vrRTEvalOnChangeOfGroup) SetGroupArea(nullptr);
  if (kind != vrRTEvalOnChangeOfField) field_.Set(nullptr);
  if (kind != vrRTEvalOnFormula) formula_.Set(nullptr);
  return true;
}

bool RDRunningTotalCondition::SetConditionField(RDFieldDefinition* field) {
  if (field == field_.get()) return false;
  field_.Set(field);
  return true;
}

void RDRunningTotalCondition::SetConditionFormula(RDFormulaFieldDefinition* formula) {
  formula_.Set(formula);
}

void RDRunningTotalCondition::SetGroupArea(RDAreaPair* group) {
  // The registration is what brings the pair's deletion to OnDependencyChanged. The stored number
  // is cleared in either case, so after SetGroupArea(nullptr) GetGroupNumber answers 0.
  if (group_) group_->RemoveDependent(this);
  group_ = group;
  groupNumber_ = 0;
  if (group_) group_->AddDependent(this);
}

bool RDRunningTotalCondition::IsEqual(const QMObject* other) const {
  // The field, the area pair and the formula must be the very same objects; equal contents are not
  // enough.
  auto* condition = dynamic_cast<const RDRunningTotalCondition*>(other);
  return condition && condition->kind_ == kind_ && condition->field_.get() == field_.get() &&
         condition->group_ == group_ && condition->formula_.get() == formula_.get();
}

// A condition without what it watches could never be met, nor be described.
void RDRunningTotalCondition::OnDependencyChanged(QMObject* source, int32_t hint, intptr_t) {
  if (hint != HintDeleted || (source != group_ && !field_.Is(source) && !formula_.Is(source))) return;
  // Found out before the references are cleared, because fieldOf would answer null afterwards.
  // Losing something that the current kind does not watch leaves the kind as it is.
  const bool watched = source == fieldOf(*this) || (source == group_ && kind_ == vrRTEvalOnChangeOfGroup);
  // Keeps the condition alive to the end of the method, should the steps below let go of the last
  // other reference to it.
  const Ref<RDRunningTotalCondition> keep(this);
  if (source == group_) SetGroupArea(nullptr);
  if (field_.Is(source)) field_.Set(nullptr);
  if (formula_.Is(source)) formula_.Set(nullptr);
  if (watched) SetConditionKind(vrRTEvalNoCondition);
}

ErrorCode RDRunningTotalCondition::WriteEmbeddedDescription(QMArchive& archive) const {
  const RDFieldDefinition* field = fieldOf(*this);
  // A field or formula condition whose reference is missing is written as no condition, so that
  // the kind written never promises a description that does not follow.
  const bool lacksField = !field && (kind_ == vrRTEvalOnChangeOfField || kind_ == vrRTEvalOnFormula);
  if (auto e = archive.WriteBool(lacksField ? vrRTEvalNoCondition : kind_)) return e;
  if (field) return field->WriteEmbeddedDescription(archive);
  return kind_ == vrRTEvalOnChangeOfGroup ? archive.WriteWord(GetGroupNumber()) : 0;
}

// ---- Running totals

RDRunningTotalFieldDefinition::RDRunningTotalFieldDefinition(RDFieldManagerBase* owner)
    : RDRunningTotalFieldDefinition(owner, {}, {}, nullptr, nullptr) {}

RDRunningTotalFieldDefinition::RDRunningTotalFieldDefinition(RDFieldManagerBase* owner,
                                                             const SummaryOperands& operands,
                                                             std::string name,
                                                             Ref<RDRunningTotalCondition> evaluate,
                                                             Ref<RDRunningTotalCondition> reset)
    : RDSummaryFieldDefinitionBase(owner, operands),
      evaluate_(evaluate ? std::move(evaluate) : makeRef<RDRunningTotalCondition>()),
      reset_(reset ? std::move(reset) : makeRef<RDRunningTotalCondition>()) {
  // A condition that was not given has been replaced above by one without a condition. As evaluate
  // condition it counts each record, as reset condition it never starts anew.
  setFirstName(std::move(name));
}

RDRunningTotalFieldDefinition::~RDRunningTotalFieldDefinition() {
  // Done here and not left to the base class: its destructor runs when the two conditions are gone
  // and virtual calls no longer reach this class.
  beginEnding();
  dropOperands();
}

// RunningTotal::When has the numbers of VRRunningTotalCondition.
static RunningTotal::Condition ruleOf(const RDRunningTotalCondition& condition) {
  const bool byFormula = condition.GetConditionKind() == vrRTEvalOnFormula;
  // The object is read only for a field or formula condition and the group only for a group
  // condition, so the parts that do not fit the kind may stay null or 0.
  return {RunningTotal::When(condition.GetConditionKind()),
          byFormula ? condition.GetConditionFormula() : condition.GetConditionField(),
          condition.GetGroupNumber()};
}

RunningTotal::Condition RDRunningTotalFieldDefinition::CountsWhen() const {
  return ruleOf(*evaluate_);
}

RunningTotal::Condition RDRunningTotalFieldDefinition::ResetsWhen() const {
  return ruleOf(*reset_);
}

ErrorCode RDRunningTotalFieldDefinition::AttachConditions() {
  const RDReportDefinition* report = GetReportDefinition();
  if (!report) return QMSetError(error::notSupported);
  // Comes before anything is attached, so a total that would depend on itself leaves its
  // conditions untouched. Below, a condition that already has its area is passed over, which lets
  // the method be called again. Group numbers count from 1 in a condition but from 0 in
  // GetGroupAreaPair: group 1 asks for pair 0.
  if (auto e = refuseCircles(operandFields())) return e;
  for (RDRunningTotalCondition* condition : conditions())
    if (condition->GetConditionKind() == vrRTEvalOnChangeOfGroup && !condition->GetGroupArea())
      condition->SetGroupArea(report->GetGroupAreaPair(uint16_t(condition->GetGroupNumber() - 1)));
  return 0;
}

void RDRunningTotalFieldDefinition::SetSummarizedField(RDFieldDefinition* field) {
  RDSummaryFieldDefinitionBase::SetSummarizedField(field);
  hasLostField_ = false;
  UpdateValueTypeAndNotify();
  // GetNameAndValueType puts the summarized field's name into this one's, so a new operand changes
  // the name as well.
  NotifyDependents(HintNameChanged);
}

void RDRunningTotalFieldDefinition::SetSummaryOperation(VRSummaryType operation, bool update) {
  // Compared before the base class takes the new operation; afterwards the two would be equal.
  const bool changes = operation != GetSummaryOperation();
  RDSummaryFieldDefinitionBase::SetSummaryOperation(operation, update);
  if (changes) NotifyDependents(HintNameChanged);
}

FieldType RDRunningTotalFieldDefinition::GetNameAndValueType(std::string& name) const {
  name = GetFormulaName();
  if (const RDFieldDefinition* field = GetSummarizedField())
    name += ": " + nameOver(field->GetDescriptiveName());
  return GetValueType();
}

bool RDRunningTotalFieldDefinition::IsStringSensitive() const {
  // A condition that watches text can decide which records count, so it makes the total sensitive
  // just as a summarized text does.
  for (const RDRunningTotalCondition* condition : conditions())
    if (const RDFieldDefinition* field = fieldOf(*condition); field && field->IsStringSensitive())
      return true;
  return RDSummaryFieldDefinitionBase::IsStringSensitive();
}

std::vector<RDFieldDefinition*> RDRunningTotalFieldDefinition::operandFields() const {
  std::vector<RDFieldDefinition*> fields = RDSummaryFieldDefinitionBase::operandFields();
  // Entries are null where a condition watches no field, so whoever walks the list has to test
  // them, as DependsOnFormula does.
  fields.insert(fields.end(), {fieldOf(*evaluate_), fieldOf(*reset_)});
  return fields;
}

void RDRunningTotalFieldDefinition::EnumerateFields(FieldCollector& fields, FieldWalk walk) {
  walk.throughSummaries = true;  // It takes its operands from each record, also while pages are made.
  RDSummaryFieldDefinitionBase::EnumerateFields(fields, walk);
}

bool RDRunningTotalFieldDefinition::DependsOnFormula(FLFormula& formula) const {
  // The walk starts at the operands and goes on through what they use, so a formula that is
  // reached only by way of another one is found too.
  FieldCollector fields;
  for (RDFieldDefinition* operand : operandFields())
    if (operand) operand->EnumerateFields(fields, kAllFields);
  return fields.Contains(static_cast<RDFieldDefinition*>(&formula.GetField()));
}

void RDRunningTotalFieldDefinition::OnDependencyChanged(QMObject* source, int32_t hint, intptr_t value) {
  // Judged before the base class handles the deletion, which may clear the operands. The second
  // field counts as lost only if the operation takes one.
  const bool losesOperand =
      hint == HintDeleted && (source == GetSummarizedField() || (source == GetSecondarySummarizedField() &&
                                                                 takesSecondField(GetSummaryOperation())));
  hasLostField_ |= losesOperand;
  // The base class may tell dependents, and one of them may end this field. The reference is then
  // empty and the last line touches nothing. It counts as nothing, so that it does not itself make
  // the field look used.
  const FieldReference self(nullptr, this, CountedAs::Nothing);
  RDSummaryFieldDefinitionBase::OnDependencyChanged(source, hint, value);
  // A total that is still used stays, and HasLostField tells its users what happened.
  if (losesOperand && self && !IsUsed()) removeFromOwner();
}

// ---- Stored forms

ErrorCode RDRunningTotalFieldDefinition::transferRecord(FieldRecordSink& sink) {
  RDFieldManager* manager = GetFieldManager();
  if (!manager) return QMSetError(error::notSupported);
  // Storing and loading share this one order: the summary's record, the evaluate condition, the
  // reset condition. Loading hands over the Ref itself, so that the manager can put another
  // condition in its place.
  return sink.Record(kRunningTotalTag, 4, [&]() -> ErrorCode {
    if (auto e = RDSummaryFieldDefinitionBase::transferRecord(sink)) return e;
    for (Ref<RDRunningTotalCondition>* condition : {&evaluate_, &reset_})
      if (auto e = sink.IsStoring() ? manager->SaveConditionTSLV(**condition, *sink.Records())
                                    : manager->LoadConditionTSLV(*condition, *sink.Records()))
        return e;
    return 0;
  });
}

ErrorCode RDRunningTotalFieldDefinition::WriteEmbeddedDescription(QMArchive& archive) const {
  if (auto e = RDSummaryFieldDefinitionBase::WriteEmbeddedDescription(archive)) return e;
  if (auto e = archive.WriteString(GetName())) return e;
  if (auto e = evaluate_->WriteEmbeddedDescription(archive)) return e;
  return reset_->WriteEmbeddedDescription(archive);
}

}  // namespace vr
