// The command that changes the links of subreports. Each link is worked out when it is its turn, since the
// links before it may have changed the same selection.
#include "designer/experts/subreport/link_items.h"
#include "designer/fields/table_combo_boxes.h"
#include "report/bands/placed_objects.h"
#include "report/commands/command_groups.h"
#include "report/commands/fields/formula_commands.h"
#include "report/commands/fields/kept_field.h"
#include "report/commands/fields/parameter_commands.h"
#include "report/commands/fields/subreport_links.h"
#include "report/definition/link_condition.h"
#include "report/definition/report_definition.h"
#include "report/document/report_document.h"
#include "report/fields/field_manager.h"
#include "report/objects/subreport_object.h"
#include "text_ids.h"

namespace vr {
namespace {

const RDPromptingVarLinkItem* linkOf(const RDSubreportObject& object,
                                     const RDPromptingVarFieldDefinition& parameter) {
  const RDPromptingVarLinkObject* links = object.GetPromptingVarLinks();
  return links ? links->FindLink(parameter.GetSequenceNumber()) : nullptr;
}

// Compares pointers. A null parameter would match the items that have none yet, so callers rule it
// out first.
bool usesParameter(const LinkItems& items, const RDFieldDefinition* parameter) {
  return std::ranges::any_of(items, [&](auto& item) { return item->GetParameterField() == parameter; });
}

// An item is done only when all three agree: parameter, main field and subreport field. A null
// subreport field matches a link that has none, so an item that just feeds a parameter can be done
// as well.
bool hasLink(const RDSubreportObject& object, const VLinkListItem& item) {
  if (!item.GetParameterField()) return false;
  const RDPromptingVarLinkItem* link = linkOf(object, *item.GetParameterField());
  return link && link->GetMainReportField() == item.GetMainField() &&
         link->GetSubreportField() == item.GetSubreportField();
}

// A parameter cannot be fed by another one unless the user chose it, or the subreport selects by it.
bool canMakeParameter(const VLinkListItem& item) {
  return item.GetSubreportField() || !dynamic_cast<RDPromptingVarFieldDefinition*>(item.GetMainField());
}

// A main field that is a parameter itself hands on its prompt, defaults, limits and grouping; for
// any other field the default settings stay.
ParameterSettings settingsOfLinkParameter(const RDFieldDefinition& mainField) {
  ParameterSettings settings;
  if (auto* asked = dynamic_cast<const RDPromptingVarFieldDefinition*>(&mainField)) {
    const ParameterSettings& theirs = asked->settings();
    settings.prompt = theirs.prompt;
    settings.defaults = theirs.defaults;
    settings.limits = theirs.limits;
    settings.editMask = theirs.editMask;
    settings.discreteValues = theirs.discreteValues;
    settings.rangeValues = theirs.rangeValues;
    settings.discreteAndRangeValues = theirs.discreteAndRangeValues;
    settings.placeInGroup = theirs.placeInGroup;
    settings.groupNumber = theirs.groupNumber;
    settings.exclusiveGroup = theirs.exclusiveGroup;
  }
  settings.optionFlag = kMadeForLink;
  return settings;
}

// Works through the subreports one at a time. For each it first runs the steps for the wanted
// links, then removes what no item claims. The items carry the result between the two:
// makeParameter enters a parameter in its item, and removeOthers keeps the parameters that it
// finds there. Each change goes through children_ as a command of its own.
class ChangeSubreportLinksCommand : public QMStepwiseGroupCommand {
 public:
  ChangeSubreportLinksCommand(RDReportDocument& container, std::vector<RDReportDocument*> subreports,
                              LinkItems items)
      : QMStepwiseGroupCommand(container, textId::changeSubreportLinks),
        subreports_(std::move(subreports)),
        items_(std::move(items)) {}

  ErrorCode Do() override;

 private:
  ErrorCode change(RDReportDocument& subreport);
  ErrorCode link(RDSubreportObject&, VLinkListItem&);
  ErrorCode makeParameter(const RDSubreportObject&, VLinkListItem&);
  ErrorCode removeOthers(const RDSubreportObject&);
  ErrorCode select(RDReportDefinition&, const RDFieldDefinition&, const RDFieldDefinition& parameter);
  ErrorCode selectNoMore(RDReportDefinition&, const RDFieldDefinition&, const RDFieldDefinition& parameter);

  // The subreports and their links are needed only until the steps are known.
  std::vector<RDReportDocument*> subreports_;
  LinkItems items_;
};

ErrorCode ChangeSubreportLinksCommand::Do() {
  const std::vector<RDReportDocument*> subreports = std::exchange(subreports_, {});
  for (RDReportDocument* subreport : subreports)
    if (auto e = guarded([&] { return change(*subreport); })) {
      items_.clear();
      return children_.abandon(e);
    }
  items_.clear();
  return 0;
}

ErrorCode ChangeSubreportLinksCommand::change(RDReportDocument& subreport) {
  RDSubreportObject* object = FindSubreportObjectForDocument(GetReportDefinition(), subreport);
  // A subreport that no object of the container shows cannot be linked, and ends the whole command
  // with an error.
  if (!object) return QMSetError(error::notSupported);
  for (auto& item : items_)
    if (&item->GetSubreportDocument() == &subreport)
      if (auto e = link(*object, *item)) return e;
  // Comes after the links, since makeParameter may take up a leftover parameter. If this ran
  // first, that parameter could be deleted and then made anew.
  return removeOthers(*object);
}

// ---- A link that is wanted

ErrorCode ChangeSubreportLinksCommand::link(RDSubreportObject& object, VLinkListItem& item) {
  if (!item.GetParameterField())
    if (auto e = makeParameter(object, item)) return e;
  if (!item.GetParameterField() || hasLink(object, item)) return 0;

  const RDPromptingVarFieldDefinition& parameter = *item.GetParameterField();
  RDReportDefinition& subreport = *object.GetSubreportDefinition();
  // Only a parameter made for links has its condition in the selection kept in step; for one of
  // the user's, just the link changes. Example: a link with parameter P moves from subreport field
  // A to B. The condition A = P is taken out, B = P goes in, and then the link itself is changed.
  // The old link is read before that, as it still tells A.
  if (IsMadeForLink(parameter)) {
    const RDPromptingVarLinkItem* old = linkOf(object, parameter);
    if (old && old->GetSubreportField())
      if (auto e = selectNoMore(subreport, *old->GetSubreportField(), parameter)) return e;
    if (item.GetSubreportField())
      if (auto e = select(subreport, *item.GetSubreportField(), parameter)) return e;
  }
  return children_.run(std::make_unique<ChangeSubreportLinkCommand>(
      GetDocument(), object,
      SubreportLinkRequest{parameter.GetName(), item.GetMainField(), item.GetSubreportField()}));
}

// A parameter that a former link has left behind, because something names it, is fed again. The item stays
// without a parameter if there can be none.
ErrorCode ChangeSubreportLinksCommand::makeParameter(const RDSubreportObject& object, VLinkListItem& item) {
  if (!canMakeParameter(item)) return 0;
  const RDFieldManager& fields = object.GetSubreportDefinition()->GetFieldManager();
  const FieldType type = item.GetMainField()->GetValueType();
  const std::string first = NameOfLinkParameter(item.GetText());
  RDPromptingVarFieldDefinition* left = fields.FindParameterFieldByName(first);
  // Four things must hold for reuse: the parameter was made for a link, no link feeds it now, no
  // item has claimed it, and its type fits. The third keeps two items whose texts give the same
  // name from sharing one parameter.
  if (left && IsMadeForLink(*left) && !linkOf(object, *left) && !usesParameter(items_, left) &&
      AreLinkCompatibleTypes(type, left->GetValueType())) {
    item.SetParameterField(left);
    return 0;
  }
  const std::string name = FreeNameOfLinkParameter(fields, first);
  if (auto e = children_.run(std::make_unique<NewParameterCommand>(
          *object.GetSubreportDocument(), name,
          AreLinkCompatibleTypes(type, FieldType::Number) ? FieldType::Number : type,
          settingsOfLinkParameter(*item.GetMainField()))))
    return e;
  item.SetParameterField(fields.FindParameterFieldByName(name));
  return 0;
}

// ---- Links that are there no more

ErrorCode ChangeSubreportLinksCommand::removeOthers(const RDSubreportObject& object) {
  RDReportDocument& subreport = *object.GetSubreportDocument();
  RDReportDefinition& definition = *subreport.GetReportDefinition();
  std::vector<std::string> others;  // names, since the commands below delete parameters
  // Parameters of the user's are in this list too. They can lose their link below, but they are
  // not deleted.
  for (const RDFieldDefinition* parameter : definition.GetFieldManager().GetFields(FieldKind::Parameter))
    if (!usesParameter(items_, parameter)) others.push_back(parameter->GetName());

  for (const std::string& name : others) {
    const auto& parameter = *definition.GetFieldManager().FindParameterFieldByName(name);
    const bool madeForLink = IsMadeForLink(parameter);
    if (const RDPromptingVarLinkItem* link = linkOf(object, parameter)) {
      // The condition goes while the link is still there to tell its subreport field. It also has
      // to go before the test for deletion below, since the condition itself names the parameter
      // in a formula.
      if (madeForLink && link->GetSubreportField())
        if (auto e = selectNoMore(definition, *link->GetSubreportField(), parameter)) return e;
      if (auto e = children_.run(std::make_unique<RemoveSubreportLinkCommand>(GetDocument(), object, name)))
        return e;
    }
    // What is still used, held or named stays in the subreport without a link, and makeParameter
    // can feed it again later.
    if (madeForLink && !parameter.IsUsedOrHeld() && !IsNamedByFormula(definition, parameter))
      if (auto e = children_.run(std::make_unique<DeleteParameterCommand>(subreport, name))) return e;
  }
  return 0;
}

// ---- The selection of the subreport

ErrorCode ChangeSubreportLinksCommand::select(RDReportDefinition& subreport, const RDFieldDefinition& field,
                                              const RDFieldDefinition& parameter) {
  // A field that has its value only while records are printed cannot select them as they are read,
  // so its condition goes into the group selection.
  RDFormulaFieldDefinition& formula = field.IsEvaluatedWhilePrintingRecords()
                                          ? *subreport.GetGroupSelectionFormula()
                                          : *subreport.GetRecordSelectionFormula();
  // An existing text keeps its syntax, as the condition is joined to it; an empty formula starts
  // in Vantrel.
  const FLSyntax syntax = formula.HasText() ? formula.GetSyntax() : FLSyntax::Vantrel;
  // TextWithoutLinkCondition finds a statement of the Basic syntax only without these blanks.
  const char* equals = syntax == FLSyntax::Basic ? "=" : " = ";
  const FormulaText text{
      TextWithLinkCondition(formula, field.GetFormulaReference() + equals + parameter.GetFormulaReference()),
      syntax};
  // A formula that was faulty before takes the condition too.
  if (!formula.Compile())
    if (auto e = CheckFormulaText(formula, text)) return e;
  return children_.run(std::make_unique<EditFormulaCommand>(*subreport.GetDocument(), formula, text));
}

// Looks through both formulas, whichever of them select would choose for the field. One that is
// null, empty or without this condition is passed over and gets no step, so a condition that is
// not there is no error.
ErrorCode ChangeSubreportLinksCommand::selectNoMore(RDReportDefinition& subreport,
                                                    const RDFieldDefinition& field,
                                                    const RDFieldDefinition& parameter) {
  for (RDFormulaFieldDefinition* formula :
       {subreport.GetRecordSelectionFormula(), subreport.GetGroupSelectionFormula()}) {
    std::optional<std::string> rest;
    if (formula && formula->HasText()) rest = TextWithoutLinkCondition(*formula, field, parameter);
    if (!rest) continue;
    if (auto e = children_.run(std::make_unique<EditFormulaCommand>(
            *subreport.GetDocument(), *formula, FormulaText{std::move(*rest), formula->GetSyntax()})))
      return e;
  }
  return 0;
}

// ---- Whether anything is to be changed

// A link that was removed and added again goes on with its parameter.
void takeFormerParameters(const RDSubreportObject& object, const LinkItems& items) {
  if (!object.GetPromptingVarLinks()) return;
  for (auto& link : object.GetPromptingVarLinks()->GetLinks()) {
    RDPromptingVarFieldDefinition* parameter = link->GetParameterField();
    if (!parameter || !IsMadeForLink(*parameter) || usesParameter(items, parameter)) continue;
    // The subreport field is not compared. If a link on main field M was removed and added again
    // with another subreport field, the item still gets the old parameter; hasLink then says no,
    // and link swaps the condition.
    for (auto& item : items)
      if (&item->GetSubreportDocument() == object.GetSubreportDocument() && !item->GetParameterField() &&
          item->GetMainField() == link->GetMainReportField() && canMakeParameter(*item))
        item->SetParameterField(parameter);
  }
}

bool hasOtherLinks(const RDSubreportObject& object, const LinkItems& items) {
  const RDPromptingVarLinkObject* links = object.GetPromptingVarLinks();
  return links && std::ranges::any_of(links->GetLinks(), [&](auto& link) {
           return link->GetParameterField() && !usesParameter(items, link->GetParameterField());
         });
}

}  // namespace

// Null means that no step is needed. Only the subreports that need one are handed on, but the
// items go along whole, and change picks out those of its own subreport.
std::unique_ptr<QMCommand> MakeSubreportLinksCommand(RDReportDocument& container,
                                                     std::span<RDSubreportObject* const> objects,
                                                     LinkItems items) {
  std::vector<RDReportDocument*> changed;
  for (const RDSubreportObject* object : objects) {
    RDReportDocument* subreport = object->GetSubreportDocument();
    // Has to come before the tests below. They go by the parameters of the items, and a former
    // link whose parameter is not taken up yet would count as one to remove.
    takeFormerParameters(*object, items);
    // An item that has no parameter and can get none is no reason for a command, since link would
    // do nothing for it.
    if (subreport && (hasOtherLinks(*object, items) || std::ranges::any_of(items, [&](auto& item) {
                        return &item->GetSubreportDocument() == subreport && !hasLink(*object, *item) &&
                               (item->GetParameterField() || canMakeParameter(*item));
                      })))
      changed.push_back(subreport);
  }
  if (changed.empty()) return nullptr;
  return std::make_unique<ChangeSubreportLinksCommand>(container, std::move(changed), std::move(items));
}

}  // namespace vr
