/*
 * Keeps a total's operands, answers its names and value type, and decides how long it lives. The
 * base class refers to its operands through counted references, and changes in them come back
 * through OnDependencyChanged, which passes them on, turns the operation into a count, or drops
 * the operands. The derived class adds the place, an area pair or an object, and switches its
 * operands between used and held as the report and its runs take up the summary and let it go.
 * Releasing a reference can end fields, this one included, so members are cleared before
 * dependents hear of it, and local references guard the object meanwhile.
 */
#include "report/fields/summary_field.h"

#include "framework/app/message.h"
#include "report/bands/areas.h"
#include "report/fields/special_fields.h"
#include "report/fields/summary_kinds.h"
#include "text_ids.h"

namespace vr {
namespace {

// A null field gives null, so callers may pass an operand that is missing.
const RDSummaryFieldDefinition* asSummary(const RDFieldDefinition* field) {
  return dynamic_cast<const RDSummaryFieldDefinition*>(field);
}

// What follows the fields in a formula's call. Nothing: no formula can name a summary of this place.
std::optional<std::string> placeArguments(const RDSummaryFieldDefinition& summary) {
  // An empty text and no text differ here: a total of the whole report needs no further argument,
  // while a summary without a pair, or in a group whose condition has no arguments, cannot be
  // written at all. The test for a group pair also has to come before the cast to RDGroupAreaPair.
  const RDAreaPair* pair = summary.GetAreaPair();
  if (!pair) return {};
  if (!pair->IsGroupPair()) return "";
  const std::string group = groupArguments(static_cast<const RDGroupAreaPair*>(pair)->GetGroupOptions());
  return group.empty() ? std::nullopt : std::optional(", " + group);
}

// Callers take the empty text to mean that no formula can name the field, and then give up their
// own reference too.
std::string referenceOf(const RDFieldDefinition* field) {
  return field ? field->GetFormulaReference() : std::string();
}

// Function and field come from the part, and the whole adds only its place. For a sum of X in
// group G, as a part of that in group H, the text is "PercentOfSum (X, G, H)". If the whole is the
// report's total, its place is empty and "PercentOfSum (X, G)" remains.
std::string percentageReference(const RDSummaryFieldDefinition* part, const RDSummaryFieldDefinition* whole) {
  if (!part || !whole) return {};
  const SummaryKind& kind = summaryKindOf(part->GetSummaryOperation());
  const std::string field = referenceOf(part->GetSummarizedField());
  const auto place = placeArguments(*part), basePlace = placeArguments(*whole);
  if (!kind.hasPercentage || field.empty() || !place || !basePlace) return {};
  return "PercentOf" + std::string(kind.function) + " (" + field + *place + *basePlace + ')';
}

// A second field that nothing computes with would still be read, and make records distinct that look alike.
// It waits for an operation that takes it.
CountedAs countOfSecond(const RDSummaryFieldDefinitionBase& total, CountedAs operands) {
  return takesSecondField(total.GetSummaryOperation()) ? operands : CountedAs::Hold;
}
// Chooses the count for a summary as it stands now: one that is not in the report only holds its
// second field, so that the field is not read on its account.
CountedAs countOfSecond(const RDSummaryFieldDefinitionBase& total) {
  const auto* summary = dynamic_cast<const RDSummaryFieldDefinition*>(&total);
  return countOfSecond(total, summary && !summary->IsInReport() ? CountedAs::Hold : CountedAs::Use);
}

}  // namespace

// ---- What is summarized, and how

RDSummaryFieldDefinitionBase::RDSummaryFieldDefinitionBase(RDFieldManagerBase* owner,
                                                           const SummaryOperands& operands)
    : RDFieldDefinition(owner),
      operation_(operands.operation),
      parameter_(operands.parameter),
      hierarchical_(operands.hierarchical) {
  // The operation has to be set by now, since it decides whether the second field is used or just
  // held.
  second_ = FieldReference(this, operands.second, countOfSecond(*this, CountedAs::Use));
  field_.Set(operands.field);
}

// The members are empty before the fields are released, which may end them and tell their dependents.
void RDSummaryFieldDefinitionBase::dropOperands() {
  // The two locals release the fields at the closing brace. A notice that comes back from there
  // matches neither member, so OnDependencyChanged ignores it.
  const FieldReference field = std::move(field_), second = std::move(second_);
}

// The new reference is made before the assignment lets go of the old one, so an operand is not
// without a reference in between. A second field that waits stays held, whatever the argument
// says.
void RDSummaryFieldDefinitionBase::countOperands(CountedAs as) {
  field_ = FieldReference(this, field_.get(), as);
  second_ = FieldReference(this, second_.get(), countOfSecond(*this, as));
}

// Groups move, so the base summary knows best.
int16_t RDSummaryFieldDefinitionBase::GetPercentageBaseGroup() const {
  // While the base summary has a pair, its group is read afresh: a base that moved from group 2 to
  // group 1 answers 1. The stored number serves before the two summaries are made, and for those
  // of charts, which have no pair.
  const RDSummaryFieldDefinition* base = IsPercentage() ? asSummary(second_.get()) : nullptr;
  return base && base->GetAreaPair() ? base->GetGroupNumber() : percentageBaseGroup_;
}

void RDSummaryFieldDefinitionBase::SetSummarizedField(RDFieldDefinition* field) {
  field_.Set(field);
}

void RDSummaryFieldDefinitionBase::SetSecondarySummarizedField(RDFieldDefinition* field) {
  second_ = FieldReference(this, field, countOfSecond(*this));
}

// The new operation is stored first, because countOfSecond reads it. Going from a weighted average
// to a sum releases the second field; going to a correlation keeps it, and one that was merely
// held becomes used.
void RDSummaryFieldDefinitionBase::SetSummaryOperation(VRSummaryType operation, bool update) {
  operation_ = operation;
  RDFieldDefinition* second = takesSecondField(operation) ? second_.get() : nullptr;
  second_ = FieldReference(this, second, countOfSecond(*this));
  if (update) UpdateValueTypeAndNotify();
}

// Without a field the type is a text of any length. Otherwise numbers get the fixed size of their
// type, and other values the length of the field: the maximum of a text of length 40 also has
// length 40.
ErrorCode RDSummaryFieldDefinitionBase::UpdateValueType() {
  if (!field_) {
    SetTypeAndLength(FieldType::String, kFLAnyTextLength);
    return 0;
  }
  FieldType type = summaryTypeOf(operation_, *field_);
  // A count that was stored as unsigned stays so.
  if (type == FieldType::Int32s && GetValueType() == FieldType::Int32u) type = FieldType::Int32u;
  SetTypeAndLength(type, IsNumericType(type) ? FixedSizeOf(type) : uint16_t(field_->GetLength()));
  return 0;
}

void RDSummaryFieldDefinitionBase::UpdateValueTypeAndNotify() {
  // Type and length are saved first, since UpdateValueType overwrites them and the notice has to
  // carry the old ones.
  const FieldType type = GetValueType();
  const uint32_t length = GetLength();
  if (!UpdateValueType()) NotifyTypeChange(type, length);
}

// All operations on texts compare them, but for a plain count.
bool RDSummaryFieldDefinitionBase::IsStringSensitive() const {
  return field_ && field_->GetValueType() == FieldType::String && operation_ != vrSTCount;
}

bool RDSummaryFieldDefinitionBase::RestsOnSingleUseDatabaseField() const {
  return field_ && field_->RestsOnSingleUseDatabaseField();
}

void RDSummaryFieldDefinitionBase::EnumerateFields(FieldCollector& fields, FieldWalk walk) {
  RDFieldDefinition::EnumerateFields(fields, walk);
  if (!walk.throughSummaries || !fields.Enter(this, walk)) return;
  for (RDFieldDefinition* operand : operandFields())
    if (operand) operand->EnumerateFields(fields, walk);
}

// A second field that waits is given as null, so neither walks over the fields nor the search for
// circles follow it.
std::vector<RDFieldDefinition*> RDSummaryFieldDefinitionBase::operandFields() const {
  return {field_.get(), takesSecondField(operation_) ? second_.get() : nullptr};
}

// The order of the tests matters. A second field that waits is dealt with first, then changes that
// are simply passed on, then the end of an operand, and last a change of its type. A field that is
// both operands counts as the summarized one.
void RDSummaryFieldDefinitionBase::OnDependencyChanged(QMObject* source, int32_t hint, intptr_t value) {
  if (!field_.Is(source) && !second_.Is(source)) return;
  if (!field_.Is(source) && !takesSecondField(operation_)) {
    // The total does not depend on a second field that waits. That goes when it ends, or is no number any
    // more.
    const bool isNumber = hint != HintDeleted && static_cast<const RDFieldDefinition*>(source)->IsNumeric();
    // The hint is tested before the type, so a field that is ending is not asked whether it is
    // numeric.
    if (!isNumber) second_.Set(nullptr);
    return;
  }
  // A formula with a total uses what the total's operand uses, and names a percentage after its summaries and
  // their groups.
  const bool concernsSummary =
      hint == HintNameChanged || hint == HintGroupNumberChanged || hint == HintGroupConditionChanged;
  // A percentage passes on a new name or group, because its own reference contains those of its
  // summaries. A plain sum does not: the same hint goes on to the test for type changes and ends
  // there.
  if (hint == HintEvaluationLevelChanged || (concernsSummary && IsPercentage()))
    return NotifyDependents(hint, value);
  // This reference keeps nothing alive. It tells, after calls that release operands, whether this
  // object still exists.
  const FieldReference self(nullptr, this, CountedAs::Nothing);
  if (hint == HintDeleted) {
    dropOperands();  // Without one of its operands it computes nothing, so its users let go of it.
    if (self) NotifyDependents(HintDeleted);
    return;
  }
  if (hint != HintValueTypeChanged && hint != HintValueLengthChanged) return;
  const auto& changed = static_cast<const RDFieldDefinition&>(*source);
  // The row of percentages has a numeric result and would ask for numbers, but the operands of a
  // percentage are summaries, so it is left out. A sum whose field turns into text becomes a
  // count, while a maximum stays and just takes the new type.
  const bool needsNumbers = summaryKindOf(operation_).needsNumbers() && !IsPercentage();
  // An operation that the new type does not allow becomes a count.
  if (operation_ != vrSTCount && (changed.IsMemo() || (needsNumbers && !changed.IsNumeric()))) {
    parameter_ = 0;
    second_.Set(nullptr);
    // No update is asked for here: the call below sets the type for both paths, so dependents get
    // one notice, not two.
    if (self) SetSummaryOperation(vrSTCount, false);
  }
  if (self) UpdateValueTypeAndNotify();
}

std::string RDSummaryFieldDefinitionBase::nameOver(const std::string& operand) const {
  if (!field_ || operand.empty() || !isSummaryOperation(operation_)) return {};
  // The texts must stand in the order of VRSummaryType, as the operation's number is added to the
  // first identifier.
  const uint32_t format = textId::summaryNames + operation_;
  std::optional<std::string> name;
  switch (summaryKindOf(operation_).argument) {
    case SummaryArgument::OnlyField:
      name = QMFormatMessage(format, IsPercentage() ? field_->GetFormulaName() : operand);
      break;
    case SummaryArgument::SecondField:
      name = QMFormatMessage(format, operand, second_ ? second_->GetDescriptiveName() : "");
      break;
    case SummaryArgument::Parameter: name = QMFormatMessage(format, parameter_, operand); break;
  }
  // If the message cannot be formatted, the name is empty, as it is for a missing operand.
  return name.value_or("");
}

// ---- Where

RDSummaryFieldDefinition::RDSummaryFieldDefinition(RDFieldManagerBase* owner)
    : RDSummaryFieldDefinitionBase(owner) {}

RDSummaryFieldDefinition::RDSummaryFieldDefinition(RDFieldManagerBase* owner, RDAreaPair* pair,
                                                   const SummaryOperands& operands)
    : RDSummaryFieldDefinitionBase(owner, operands) {
  setAreaPair(pair);
  // Remembers the group of the base, so that it is still known if the base summary goes or loses
  // its pair. For other operations this stays -1.
  percentageBaseGroup_ = GetPercentageBaseGroup();
}

RDSummaryFieldDefinition::RDSummaryFieldDefinition(RDFieldManagerBase* owner, SummaryLocation location,
                                                   RDReportObject* object, const SummaryOperands& operands,
                                                   int16_t percentageBaseGroup)
    : RDSummaryFieldDefinitionBase(owner, operands), location_(location), object_(object) {
  // These summaries have no pair that could be asked for the group, so the caller's number is
  // kept.
  percentageBaseGroup_ = percentageBaseGroup;
}

RDSummaryFieldDefinition::~RDSummaryFieldDefinition() {
  // All this happens while the object is still a whole RDSummaryFieldDefinition. A notice that
  // comes in while the operands are released finds no pair and no operand.
  beginEnding();
  setAreaPair(nullptr);
  dropOperands();
}

// Keeps the summary registered with the pair it points to and with no other. Setting the same pair
// again removes and adds it once, which changes nothing.
void RDSummaryFieldDefinition::setAreaPair(RDAreaPair* pair) {
  if (pair_) pair_->RemoveDependent(this);
  pair_ = pair;
  if (pair_) pair_->AddDependent(this);
}

int16_t RDSummaryFieldDefinition::GetGroupNumber() const {
  return pair_ ? pair_->GetGroupNumber() : int16_t(-1);
}

bool RDSummaryFieldDefinition::IsGroupOrNoPair() const {
  return !pair_ || pair_->GetKind() != AreaKind::Report;
}

bool RDSummaryFieldDefinition::IsShownInArea(const RDAreaPairIdentifier& area, bool forced) const {
  if (forced || location_ == SummaryLocation::AnalysisObject) return true;
  if (!pair_ || area.kind != AreaKind::Group) return false;
  // A total of group 1 answers true for an area of group 2, and false for one of group 1 itself.
  return !pair_->IsGroupPair() || area.groupNumber > pair_->GetIdentifier().groupNumber;
}

bool RDSummaryFieldDefinition::IsEqual(const QMObject* other) const {
  auto* summary = dynamic_cast<const RDSummaryFieldDefinition*>(other);
  if (!summary) return false;
  SummaryOperands operands = summary->GetOperands();
  operands.hierarchical = GetHierarchicalSummaryType();  // A setting that can change, and tells none apart.
  // The base group is compared apart from the operands: percentages whose base summaries have no
  // pair may differ in that number alone.
  return operands == GetOperands() && summary->location_ == location_ && summary->pair_ == pair_ &&
         summary->object_ == object_ && summary->GetPercentageBaseGroup() == GetPercentageBaseGroup();
}

void RDSummaryFieldDefinition::AddUse() {
  RDFieldDefinition::AddUse();
  // Uses by runs are subtracted: with three uses, two of them by runs, this is the first of the
  // report, and the operands go from held to used.
  if (GetUsesOfReport() == 1) countOperands(CountedAs::Use);
}

void RDSummaryFieldDefinition::ReleaseUse() {
  RDFieldDefinition::ReleaseUse();
  if (GetUsesOfReport() == 0) LeaveReport();
}

void RDSummaryFieldDefinition::ReleaseHold() {
  RDFieldDefinition::ReleaseHold();
  // Removal may end this object, so nothing may follow it.
  if (!IsUsedOrHeld() && !staysUnused_) removeFromOwner();
}

// Calls the AddUse of the base class, as the override above is for uses by the report.
// GetUsesOfReport stays as it was, say 1 - 0 before and 2 - 1 after. A summary that only runs use
// then has its operands merely held.
void RDSummaryFieldDefinition::AddUseOfRun() {
  ++usesOfRuns_;
  RDFieldDefinition::AddUse();
  restIfIdle();
}

void RDSummaryFieldDefinition::ReleaseUseOfRun() {
  --usesOfRuns_;
  RDFieldDefinition::ReleaseUse();
  restIfIdle();
}

void RDSummaryFieldDefinition::LeaveReport() {
  staysUnused_ = false;
  restIfIdle();
}

// There are three outcomes. A summary that the report uses, or that stays unused, is left alone;
// one that nobody uses or holds is removed; and one that is only held, or used by runs, remains
// but no longer uses its operands.
void RDSummaryFieldDefinition::restIfIdle() {
  if (GetUsesOfReport() > 0 || staysUnused_) return;
  if (!IsUsedOrHeld()) return removeFromOwner();
  const FieldReference self(nullptr, this,
                            CountedAs::Hold);  // An operand that ends tells those who hold this.
  countOperands(CountedAs::Hold);
}

void RDSummaryFieldDefinition::OnDependencyChanged(QMObject* source, int32_t hint, intptr_t value) {
  if (source != pair_) return RDSummaryFieldDefinitionBase::OnDependencyChanged(source, hint, value);
  if (hint == HintGroupNumberChanged || hint == HintGroupConditionChanged)
    return NotifyDependents(hint, value);
  if (hint != HintDeleted) return;
  setAreaPair(nullptr);
  // A summary that nothing has shown yet would otherwise outlast its place, because ReleaseHold
  // spares those that stay unused.
  staysUnused_ = false;
  const FieldReference keep(nullptr, this, CountedAs::Hold);  // Its users let go of it when they hear this.
  NotifyDependents(HintDeleted);
}

// ---- Names

std::string RDSummaryFieldDefinition::GetDescriptiveName() const {
  const RDFieldDefinition* field = GetSummarizedField();
  return field ? nameOver(field->GetDescriptiveName()) : std::string();
}

std::string RDSummaryFieldDefinition::GetFormulaName() const {
  const RDFieldDefinition* field = GetSummarizedField();
  return field ? nameOver(field->GetFormulaName()) : std::string();
}

std::string RDSummaryFieldDefinition::GetShortNameFor(bool operandOnly) const {
  const RDFieldDefinition* field = GetSummarizedField();
  const std::string operand = field ? field->GetShortNameFor(operandOnly) : std::string();
  return operandOnly ? operand : nameOver(operand);
}

// Percentages go first, since their row has no function name and would give an empty text. The
// others become, for a field X, a second field Y and a group G, "Sum (X, G)", "Correlation (X, Y,
// G)" or "PthPercentile (5, X, G)", and for the whole report "Sum (X)".
std::string RDSummaryFieldDefinition::GetFormulaReference() const {
  const auto [field, operation, second, parameter, hierarchical] = GetOperands();
  if (IsPercentage()) return percentageReference(asSummary(field), asSummary(second));
  const SummaryKind& kind = summaryKindOf(operation);
  const std::string operand = referenceOf(field);
  const auto place = placeArguments(*this);
  if (kind.function.empty() || operand.empty() || !place) return {};

  std::string text = std::string(kind.function) + " (";
  if (kind.argument == SummaryArgument::Parameter) text += std::to_string(parameter) + ", ";
  text += operand;
  if (kind.argument == SummaryArgument::SecondField) text += ", " + referenceOf(second);
  return text + *place + ')';
}

}  // namespace vr
