/*
 * Lets clients edit summaries and running totals while the fields around them stay consistent.
 * Setters that take a field or a type check it first and then go through change, which applies the
 * edit, fits the formats, gives percentages a replacement for the old total and reports to the
 * document. The conditions of running totals take another path: start clears the old condition and
 * drops its formula, the setter fills in the new one, and changed reports it. Checks come before
 * the first edit, so a refused argument leaves the field as it was.
 */
#include "automation/fields/summary_proxies.h"

#include "report/bands/areas.h"
#include "report/commands/fields/kept_field.h"
#include "report/definition/change.h"
#include "report/definition/report_definition.h"
#include "report/document/report_document.h"
#include "report/fields/field_manager.h"
#include "report/fields/formula_field.h"
#include "report/fields/summary_kinds.h"
#include "report/fields/whole_numbers.h"
#include "report/objects/formatted_fields.h"

namespace vr {
namespace {

// Percentages go on with the summary that they had, and do not divide a count by a sum.
ErrorCode keepPercentages(RDSummaryFieldDefinition& changed, const SummaryOperands& before) {
  RDFieldManager& fields = *changed.GetFieldManager();
  // The list is a copy, since GetGroupSummaryField may add a summary to the manager during the
  // loop.
  const std::vector<RDFieldDefinition*> summaries = fields.GetFields(FieldKind::Summary);
  for (RDFieldDefinition* one : summaries) {
    auto& percentage = static_cast<RDSummaryFieldDefinition&>(*one);
    const bool isPart = percentage.GetSummarizedField() == &changed,
               isWhole = percentage.GetSecondarySummarizedField() == &changed;
    if (!percentage.IsPercentage() || (!isPart && !isWhole) || !changed.GetAreaPair()) continue;
    RDSummaryFieldDefinition* again = nullptr;
    // before holds the operands from ahead of the edit. If a sum becomes an average, a percentage
    // of that sum is moved to a summary in the same group that still sums.
    if (auto e = fields.GetGroupSummaryField(changed.GetAreaPair(), before, again)) return e;
    if (isPart) percentage.SetSummarizedField(again);
    if (isWhole) percentage.SetSecondarySummarizedField(again);
  }
  return 0;
}

// The whole of a percentage is the same total of a wider group. Files keep only which group that is.
bool isWholeOf(const RDFieldDefinition& field, const RDFieldDefinition* summarized) {
  const auto *whole = dynamic_cast<const RDSummaryFieldDefinition*>(&field),
             *part = dynamic_cast<const RDSummaryFieldDefinition*>(summarized);
  // A smaller group number is a wider group: for a part in group 2 a whole in group 1 passes,
  // while one in group 2 or 3 is refused.
  if (!whole || !part || !whole->GetAreaPair() || whole->GetGroupNumber() >= part->GetGroupNumber())
    return false;
  SummaryOperands operands = whole->GetOperands();
  operands.hierarchical = part->GetOperands().hierarchical;  // does not count
  return operands == part->GetOperands();
}

}  // namespace

// ---- What is summarized, and how

void RDSummaryFieldDefinitionBaseProxy::changed() const {
  RecordChange();
  document()->GetReportDefinition()->Changed(field().IsSummaryField() ? ChangeGroups
                                                                      : ChangeRunningTotalEdited);
}

Status RDSummaryFieldDefinitionBaseProxy::checkOperand(RDFieldDefinition& operand) const {
  FieldCollector fields;
  // Finding this field among those that the operand rests on means a circle, such as a total of a
  // formula that names the total itself.
  operand.EnumerateFields(fields, kAllFields);
  if (fields.Contains(&field())) return E_INVALIDARG;
  // Those of cross-tabs and charts are filled later. Running totals are checked before each run.
  const auto* total = dynamic_cast<const RDSummaryFieldDefinition*>(&field());
  // A running total fails the cast and a cross-tab's summary has no area pair, so neither is
  // tested here; a percentage is let through as well.
  const bool ofRecords = total && total->GetAreaPair() && !total->IsPercentage();
  return ofRecords && isKnownToPagesOnly(operand) ? QMSetError(error::fieldNotSummarizable) : Status();
}

// The order matters. The old operands and format type are read ahead of alter, the formats are
// fitted once the value type is new, and percentages move to their replacement before the
// dependents are told. kept is released last, on return, and may end the field, so callers must
// not touch it afterwards.
Status RDSummaryFieldDefinitionBaseProxy::change(
    const std::function<void(RDSummaryFieldDefinitionBase&)>& alter) {
  // A summary that nothing uses yet stays, as nothing lets go of it.
  const FieldReference kept(nullptr, field().IsUsedOrHeld() ? &field() : nullptr, CountedAs::Hold);
  const SummaryOperands before = summary().GetOperands();
  const FieldType formatBefore = formatTypeOf(field());
  alter(summary());
  FitFormatsOf(field(), formatBefore);
  Status result;
  if (field().IsSummaryField()) {
    // A failure here does not stop the rest: the edit has been made, so dependents and the report
    // must still hear of it, and the error goes back at the end.
    result = keepPercentages(static_cast<RDSummaryFieldDefinition&>(field()), before);
    field().NotifyDependents(HintNameChanged);
  }
  changed();
  return result;
}

Status RDSummaryFieldDefinitionBaseProxy::SetSummarizedField(Ready, const FieldArgument& operand) {
  if (auto s = checkOperand(*operand)) return s;
  RDSummaryFieldDefinition* whole = nullptr;
  if (summary().IsPercentage()) {
    // The cast below rests on this check, which must come first.
    if (!canSummarize(vrSTDPercentage, *operand)) return E_INVALIDARG;
    const auto& part = static_cast<const RDSummaryFieldDefinition&>(*operand);
    // A faulty file may have a running total that says it is a percentage.
    const auto* own = dynamic_cast<const RDSummaryFieldDefinition*>(&field());
    if (!own || !part.GetAreaPair() || part.GetAreaPair() != own->GetAreaPair()) return E_INVALIDARG;
    // A negative base group counts as level 0. The whole is found or made ahead of change, so a
    // failure leaves the percentage untouched.
    RDAreaPair* wider = document()->GetReportDefinition()->GetAreaPairForLevel(
        uint16_t(std::max<int16_t>(own->GetPercentageBaseGroup(), 0)));
    if (auto e = own->GetFieldManager()->GetGroupSummaryField(wider, part.GetOperands(), whole)) return e;
  }
  return change([&](auto& summary) {
    summary.SetSummarizedField(operand.get());
    if (whole) summary.SetSecondarySummarizedField(whole);
    // A new total is a sum, and that of texts would always be 0.
    if (!canSummarize(summary.GetSummaryOperation(), *operand))
      summary.SetSummaryOperation(usualSummaryOf(*operand), /*update=*/false);
    // A replaced operation was set without an update, so this single call works out the value type
    // once operand, whole and operation agree.
    summary.UpdateValueTypeAndNotify();
  });
}

Status RDSummaryFieldDefinitionBaseProxy::SetSecondarySummarizedField(Ready, const FieldArgument& operand) {
  if (auto s = checkOperand(*operand)) return s;
  if (!operand->IsNumeric()) return E_INVALIDARG;  // A weight cannot be a text.
  if (summary().IsPercentage() && !isWholeOf(*operand, summary().GetSummarizedField())) return E_INVALIDARG;
  return change([&](auto& summary) { summary.SetSecondarySummarizedField(operand.get()); });
}

// The cast keeps the low 16 bits: 65541 becomes 5 and -1 becomes 65535.
Status RDSummaryFieldDefinitionBaseProxy::SetSummaryOperationParameter(Ready, int32_t parameter) {
  return change([&](auto& summary) { summary.SetOperationParameter(uint16_t(parameter)); });
}

Status RDSummaryFieldDefinitionBaseProxy::SetSummaryType(Ready, VRSummaryType type) {
  if (!isSummaryOperation(type)) return QMSetError(error::invalidSummaryType);
  // Refused in both directions: no total turns into a percentage here, and no percentage into
  // another total.
  if (type == vrSTDPercentage || summary().IsPercentage()) return QMSetError(error::cannotConvertSummaryType);
  const RDFieldDefinition* summarized = summary().GetSummarizedField();
  if (!summarized) return {};
  if (!canSummarize(type, *summarized)) return QMSetError(error::cannotConvertSummaryType);
  if (type == summary().GetSummaryOperation()) return {};
  // A field that it did not take until now may have come to depend on this total.
  if (RDFieldDefinition* second = summary().GetSecondarySummarizedField(); second && takesSecondField(type))
    if (auto s = checkOperand(*second)) return s;
  // No separate call follows to refresh the value type, hence update is true, unlike in
  // SetSummarizedField.
  return change([&](auto& summary) { summary.SetSummaryOperation(type, /*update=*/true); });
}

Status RDSummaryFieldDefinitionBaseProxy::SetHierarchicalSummaryType(Ready, VRHierarchicalSummaryType type) {
  if (type != vrHierarchicalSummaryNone && type != vrSummaryAcrossHierarchy) return E_INVALIDARG;
  return change([&](auto& summary) { summary.SetHierarchicalSummaryType(type); });
}

// ---- Where a summary belongs

RDArea* RDSummaryFieldDefinitionProxy::HeaderArea() const {
  const RDAreaPair* pair = object().GetAreaPair();
  return pair ? &pair->GetHeaderArea() : nullptr;
}

RDArea* RDSummaryFieldDefinitionProxy::FooterArea() const {
  const RDAreaPair* pair = object().GetAreaPair();
  return pair ? &pair->GetFooterArea() : nullptr;
}

// ---- The conditions of running totals

static Status expectKind(const RDRunningTotalCondition& condition, VRRunningTotalCondition kind) {
  return condition.GetConditionKind() == kind ? Status() : QMSetError(error::runningTotalConditionMismatch);
}

Result<int16_t> RDRunningTotalFieldDefinitionProxy::groupNumber(const Condition& condition) const {
  if (auto s = expectKind(condition, vrRTEvalOnChangeOfGroup)) return s;
  // The kind fits but no group is set: that is a missing parameter, not a mismatch.
  if (!condition.GetGroupArea()) return DISP_E_PARAMNOTFOUND;
  return int16_t(condition.GetGroupNumber());
}

Result<RDFieldDefinition*> RDRunningTotalFieldDefinitionProxy::conditionField(
    const Condition& condition) const {
  if (auto s = expectKind(condition, vrRTEvalOnChangeOfField)) return s;
  return condition.GetConditionField();
}

Result<std::string> RDRunningTotalFieldDefinitionProxy::formulaText(const Condition& condition) const {
  if (auto s = expectKind(condition, vrRTEvalOnFormula)) return s;
  const RDFormulaFieldDefinition* formula = condition.GetConditionFormula();
  if (!formula) return DISP_E_PARAMNOTFOUND;
  document()->lastFormulaSyntax = formula->GetSyntax();
  return formula->GetFormulaText();
}

// What the condition watched before goes, even if the kind stays.
void RDRunningTotalFieldDefinitionProxy::start(Condition& condition, VRRunningTotalCondition kind) {
  // Noted first, because setting the kind lets go of the formula, and dropConditionFormula needs
  // it afterwards.
  const FormulaReference old(nullptr, condition.GetConditionFormula(), CountedAs::Nothing);
  condition.SetConditionKind(vrRTEvalNoCondition);
  condition.SetConditionKind(kind);
  dropConditionFormula(document()->GetReportDefinition()->GetFieldManager(), old);
}

void RDRunningTotalFieldDefinitionProxy::setNone(Condition& condition) {
  start(condition, vrRTEvalNoCondition);
  changed();
}

Status RDRunningTotalFieldDefinitionProxy::setGroupNumber(Condition& condition, int16_t number) {
  // Clients' group 1 is index 0, and a number of 0 wraps to 65535 in the cast. The lookup comes
  // ahead of start, so a number without a group leaves the old condition in place.
  RDGroupAreaPair* group = document()->GetReportDefinition()->GetGroupAreaPair(uint16_t(number - 1));
  if (!group) return E_INVALIDARG;
  start(condition, vrRTEvalOnChangeOfGroup);
  condition.SetGroupArea(group);
  changed();
  return {};
}

Status RDRunningTotalFieldDefinitionProxy::setField(Condition& condition, const FieldArgument& watched) {
  // A total that waits for a field resting on the total itself would be a circle too.
  if (auto s = checkOperand(*watched)) return s;
  start(condition, vrRTEvalOnChangeOfField);
  condition.SetConditionField(watched.get());
  changed();
  return {};
}

Status RDRunningTotalFieldDefinitionProxy::setFormula(Condition& condition, const std::string& text) {
  RDFormulaFieldDefinition* formula = nullptr;
  RDFieldManager& fields = document()->GetReportDefinition()->GetFieldManager();
  // Made ahead of start, so that a failure leaves the old condition whole.
  if (auto e = fields.AddFormulaField({}, {.kind = FLFormulaKind::RunningTotalCondition}, formula)) return e;
  // It has its text before it is used: only then does it compile, and count the parameters that it names.
  formula->SetFormulaTextAndSyntax(text, document()->formulaSyntax);
  start(condition, vrRTEvalOnFormula);
  condition.SetConditionFormula(formula);
  changed();
  return {};
}

}  // namespace vr
