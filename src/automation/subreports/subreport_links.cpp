/*
 * Lists, makes and removes the links that feed fields of the main report into parameters of a
 * subreport. A link to an ordinary subreport field needs three things that belong together: a
 * parameter made for it, a condition in a selection formula that compares field and parameter, and
 * the link itself. Add builds them in that order and takes the parameter back if the condition
 * fails; Delete removes the condition, then the link, then the parameter if nothing else needs it.
 * A link straight to an existing parameter has neither condition nor parameter of its own.
 */
#include "automation/subreports/subreport_links.h"

#include "automation/parameters/given_value.h"
#include "framework/document/running_command.h"
#include "report/commands/fields/kept_field.h"
#include "report/commands/fields/subreport_links.h"
#include "report/definition/link_condition.h"
#include "report/definition/report_definition.h"
#include "report/document/report_document.h"
#include "report/fields/field_manager.h"
#include "report/fields/formula_field.h"
#include "report/fields/parameter_field.h"

namespace vr {
namespace {

constexpr HRESULT kAlreadyExists = hresult(0x800700B7);

std::span<const std::unique_ptr<RDPromptingVarLinkItem>> linksOf(const RDSubreportObject& object) {
  // A subreport that never had links may have no link object, which reads as an empty list.
  const RDPromptingVarLinkObject* links = object.GetPromptingVarLinks();
  if (!links) return {};
  return {links->GetLinks().begin(), links->GetLinks().end()};
}

FieldType typeOfLinkParameter(const RDFieldDefinition& compared) {
  // A numeric field is compared with a Number parameter whatever its own numeric type. A parameter
  // keeps its type, because it is fed directly.
  return compared.IsNumeric() && !compared.IsPromptingVarField() ? FieldType::Number
                                                                 : compared.GetValueType();
}

// The parameter that a new link feeds. Null when it cannot be made.
RDPromptingVarFieldDefinition* makeLinkParameter(RDFieldManager& fields, const RDFieldDefinition& compared) {
  // The name is derived from the compared field and then made free, so that it cannot clash with a
  // field that the subreport has.
  const std::string name = FreeNameOfLinkParameter(fields, NameOfLinkParameter(compared.GetFormulaName()));
  RDPromptingVarFieldDefinition* parameter = nullptr;
  if (fields.AddParameterField(name, typeOfLinkParameter(compared),
                               {.prompt = name, .optionFlag = kMadeForLink}, parameter))
    return nullptr;
  return parameter;
}

// ---- The condition in the subreport's selection: {Orders.Id}={?Pm-Orders.Id}

// A formula that was faulty before takes the condition too. Otherwise a failure changes nothing.
ErrorCode addCondition(RDFormulaFieldDefinition& formula, const RDFieldDefinition& compared,
                       const RDFieldDefinition& parameter) {
  const std::string before = formula.GetFormulaText();
  const FLSyntax syntax = formula.GetSyntax();
  // Compile returns an error code, so 0 means that the old text was good. Only then can a failure
  // below be blamed on the condition.
  const bool compiled = !formula.Compile();
  // An existing text keeps its syntax, since the condition is joined to it. Only an empty formula
  // gets its syntax from here.
  formula.SetFormulaTextAndSyntax(
      TextWithLinkCondition(formula, compared.GetFormulaReference() + "=" + parameter.GetFormulaReference()),
      before.empty() ? FLSyntax::Vantrel : syntax);

  const ErrorCode failure = formula.Compile();
  if (!failure || !compiled) return 0;
  // The error is put aside before the old text is compiled again, which could replace the current
  // error.
  const QMErrorInfoPtr reason = QMMakeCurrentError(failure);
  formula.SetFormulaTextAndSyntax(before, syntax);
  static_cast<void>(formula.Compile());
  return QMSetCurrentError(reason);
}

void removeCondition(RDFormulaFieldDefinition* formula, const RDFieldDefinition& compared,
                     const RDFieldDefinition& parameter) {
  if (!formula || !formula->HasText()) return;
  // Nothing comes back when the text does not contain the condition; the formula then stays as the
  // user wrote it.
  std::optional<std::string> rest = TextWithoutLinkCondition(*formula, compared, parameter);
  if (!rest) return;
  formula->SetFormulaText(std::move(*rest));
  static_cast<void>(formula->Compile());
}

}  // namespace

// ---- One link

Result<RDFieldDefinition*> CMSubreportLink::fieldOf(RDFieldDefinition* (RDPromptingVarLinkItem::*field)()
                                                        const) const {
  // Looks the link up anew at each call. After the first link is deleted, the object made for
  // position 2 answers for what was the third.
  const auto link = itemOf(linksOf(about<RDSubreportObject>()), position_);
  if (link.status) return link.status;
  RDFieldDefinition* found = (link.value->*field)();
  if (!found) return E_INVALIDARG;
  return found;
}

Result<RDFieldDefinition*> CMSubreportLink::MainReportField() const {
  return fieldOf(&RDPromptingVarLinkItem::GetMainReportField);
}
Result<RDFieldDefinition*> CMSubreportLink::SubreportField() const {
  return fieldOf(&RDPromptingVarLinkItem::GetSubreportField);
}

// ---- The list

int32_t CMSubreportLinks::Count() const {
  return int32_t(linksOf(object()).size());
}

Result<Kept<CMSubreportLink>> CMSubreportLinks::Item(int32_t position) const {
  if (position < 1 || position > Count()) return DISP_E_BADINDEX;
  return makeKept<CMSubreportLink>(object(), position);
}

Result<Kept<CMSubreportLink>> CMSubreportLinks::Add(Ready, const FieldArgument& mainReportField,
                                                    const VARIANT& subreportField) {
  const FieldArgument compared(object().GetSubreportDocument(), subreportField);
  // A main report field can feed only one link, and a parameter can be fed by only one. This is
  // checked before anything changes.
  for (auto& link : linksOf(object()))
    if (link->GetMainReportField() == mainReportField.get() || link->GetParameterField() == compared.get())
      return kAlreadyExists;
  // Using a formula compiles it. One that is still to be corrected has no type yet.
  const FLFormula* formula = mainReportField->AsFormula();
  const FieldReference use(nullptr, formula ? mainReportField.get() : nullptr);
  const FieldType fed = typeOfLinkParameter(*compared);
  if ((!formula || formula->IsCompiled()) && isParameterType(fed) &&
      !CanFeedParameter(mainReportField->GetValueType(), fed))
    return E_INVALIDARG;

  RDReportDefinition& subreport = *object().GetSubreportDefinition();
  RecordChange();
  const RunningCommand steps(*document());
  // Null for an ordinary field, which then needs a parameter and a condition. An existing
  // parameter skips both.
  auto* parameter = compared.as<RDPromptingVarFieldDefinition>();
  const bool feedsParameter = parameter;
  if (!feedsParameter) {
    parameter = makeLinkParameter(subreport.GetFieldManager(), *compared);
    if (!parameter) return E_OUTOFMEMORY;
    // A field evaluated while records print has no value yet when records are selected, so its
    // condition belongs to the group selection.
    RDFormulaFieldDefinition* selection = compared->IsEvaluatedWhilePrintingRecords()
                                              ? subreport.GetGroupSelectionFormula()
                                              : subreport.GetRecordSelectionFormula();
    // addCondition has put the old formula back by now, so removing the parameter leaves nothing
    // of the attempt in the subreport.
    if (auto e = addCondition(*selection, *compared, *parameter)) {
      subreport.GetFieldManager().RemoveField(*parameter);
      return e;
    }
  }
  // The null in third place marks a link to a parameter itself; SubreportField answers
  // E_INVALIDARG for it.
  SetSubreportLink(*document()->GetReportDefinition(),
                   {parameter, mainReportField.get(), feedsParameter ? nullptr : compared.get()},
                   /*add=*/true, object());
  // The new link stands at the end of the list, so the last position is its own.
  return Item(Count());
}

Status CMSubreportLinks::Delete(Ready, int32_t position) {
  const auto found = itemOf(linksOf(object()), position);
  if (found.status) return found.status;
  RecordChange();
  const RunningCommand steps(*document());
  // Its fields must be read before RemoveLinkAt takes it out of the list.
  RDPromptingVarLinkItem& link = *found.value;
  // The parameter's last use may be the condition.
  FieldReferenceTo<RDPromptingVarFieldDefinition> parameter(nullptr, link.GetParameterField(),
                                                            CountedAs::Hold);
  // A parameter that was not made for a link belongs to the subreport: it stays, and so do the
  // formulas that use it.
  const bool madeForLink = parameter && IsMadeForLink(*parameter);
  RDReportDefinition* subreport = object().GetSubreportDefinition();
  // Tries both formulas, whichever of them Add chose; removeCondition leaves alone the one that
  // lacks the condition.
  if (const RDFieldDefinition* compared = link.GetSubreportField(); compared && madeForLink && subreport)
    for (RDFormulaFieldDefinition* selection :
         {subreport->GetRecordSelectionFormula(), subreport->GetGroupSelectionFormula()})
      removeCondition(selection, *compared, *parameter);
  // The state before the removal can be described only now; OnSubreportLinksChanged receives it
  // afterwards.
  const std::string before = DescribeSubreportLinks(object());
  object().GetPromptingVarLinks()->RemoveLinkAt(&link);
  // Comes after the condition and the link are gone, as both use the parameter. A formula that
  // merely names it still keeps it.
  if (madeForLink && parameter && subreport && !parameter->IsUsed() &&
      !IsNamedByFormula(*subreport, *parameter))
    parameter->GetOwner()->RemoveField(*parameter);
  OnSubreportLinksChanged(object(), before);
  return {};
}

}  // namespace vr
