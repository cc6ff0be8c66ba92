/*
 * Links fields of the main report to the parameters of a subreport, and takes such links away, in
 * a way that can be undone. Do first runs the added steps, then finds the parameter by its name,
 * keeps the present links, derives the new list from them and sets it. Undo and Redo set the kept
 * lists again. Links are kept as parameter numbers and field snapshots, and setLinks turns these
 * back into fields whenever it sets a list.
 */
#include "report/commands/fields/subreport_links.h"

#include "report/commands/fields/kept_field.h"
#include "report/definition/report_definition.h"
#include "report/document/report_document.h"
#include "report/fields/field_manager.h"
#include "report/fields/parameter_field.h"
#include "report/objects/subreport_links.h"
#include "report/objects/subreport_object.h"
#include "text_ids.h"

namespace vr {

std::string NameOfLinkParameter(std::string field) {
  return "Pm-" + nameForBraces(std::move(field));
}

std::string FreeNameOfLinkParameter(const RDFieldManager& fields, const std::string& wished) {
  std::string name = wished;
  // "Pm-Orders.Id??01": the readers of links take what stands before "??" for the name of the field.
  for (int n = 1; fields.FindParameterFieldByName(name); ++n)
    name = wished + (n < 10 ? "??0" : "??") + std::to_string(n);
  return name;
}

ChangeSubreportLinkCommand::ChangeSubreportLinkCommand(RDReportDocument& report,
                                                       const RDSubreportObject& object,
                                                       const SubreportLinkRequest& request,
                                                       std::vector<std::unique_ptr<QMCommand>> steps)
    : ObjectCommand(report, textId::changeSubreportLink, object),
      parameter_(request.parameter),
      steps_(report) {
  for (std::unique_ptr<QMCommand>& step : steps) steps_.add(std::move(step));
  if (!request.mainField) return;
  // The parameter number stays 0 for now, as the steps that may make the parameter have not run
  // yet.
  wanted_ = Link();
  QMThrowError(SnapshotField(GetReportDefinition(), *request.mainField, wanted_->mainField));
  if (request.comparedField)
    QMThrowError(SnapshotField(*request.comparedField->GetReportDefinition(), *request.comparedField,
                               wanted_->comparedField.emplace()));
}

// The parameter is not looked for here, since the steps may have yet to make it; change() refuses
// if it is still missing then.
ErrorCode ChangeSubreportLinkCommand::Check() {
  RDSubreportObject* object = nullptr;
  if (auto e = findObject(object)) return e;
  return object->GetSubreportDefinition() ? 0 : QMSetError(error::notSupported);
}

ErrorCode ChangeSubreportLinkCommand::Do() {
  RDSubreportObject* object = nullptr;
  if (auto e = findObject(object)) return e;
  if (auto e = steps_.runAdded(CommandSteps::Checks::BeforeEach)) return e;
  const ErrorCode failure = guarded([&] { return change(*object); });
  return failure ? steps_.abandon(failure) : 0;
}

ErrorCode ChangeSubreportLinkCommand::change(RDSubreportObject& object) {
  const RDPromptingVarFieldDefinition* parameter =
      object.GetSubreportDefinition()->GetFieldManager().FindParameterFieldByName(parameter_);
  if (!parameter) return QMSetError(error::notSupported);
  if (auto e = keepLinks(object, before_)) return e;

  after_ = before_;
  // A subreport without a list gets one here, while before_ keeps the difference for Undo.
  if (!after_) after_.emplace();
  // A parameter that has a link keeps its place in the list: with links for 3 and 5, a new one for
  // 5 replaces the second, and one for 7 is appended.
  const auto existing = std::ranges::find(*after_, parameter->GetSequenceNumber(), &Link::parameter);
  if (wanted_) {
    wanted_->parameter = parameter->GetSequenceNumber();
    if (existing == after_->end())
      after_->push_back(*wanted_);
    else
      *existing = *wanted_;
  } else if (existing != after_->end()) {
    after_->erase(existing);
  }
  return setLinks(object, after_);
}

ErrorCode ChangeSubreportLinkCommand::Undo() {
  RDSubreportObject* object = nullptr;
  if (auto e = findObject(object)) return e;
  // The old links go back first, because undoing the steps may take away the parameter that the
  // new link uses.
  if (auto e = setLinks(*object, before_)) return e;
  return steps_.undo();
}

ErrorCode ChangeSubreportLinkCommand::Redo() {
  RDSubreportObject* object = nullptr;
  if (auto e = findObject(object)) return e;
  // The steps come before the links: after_ names the parameter by its sequence number, and
  // setLinks fails if no parameter has that number.
  if (auto e = steps_.redo()) return e;
  const ErrorCode failure = guarded([&] { return setLinks(*object, after_); });
  return failure ? steps_.abandon(failure) : 0;
}

// Leaves out incomplete links: a stored report lacks them too.
ErrorCode ChangeSubreportLinkCommand::keepLinks(const RDSubreportObject& object, Links& links) const {
  links.reset();
  // No list differs from an empty one: `links` stays without a value, and setLinks then gives the
  // subreport a null list.
  if (!object.GetPromptingVarLinks()) return 0;
  links.emplace();
  for (auto& item : object.GetPromptingVarLinks()->GetLinks()) {
    if (!item->IsComplete()) continue;
    Link& link = links->emplace_back();
    link.parameter = item->GetParameterNumber();
    if (auto e = SnapshotField(GetReportDefinition(), *item->GetMainReportField(), link.mainField)) return e;
    if (const RDFieldDefinition* compared = item->GetSubreportField())
      if (auto e = SnapshotField(*object.GetSubreportDefinition(), *compared, link.comparedField.emplace()))
        return e;
  }
  return 0;
}

// Sets the links of a subreport. All fields are found first, so a failure changes nothing.
ErrorCode ChangeSubreportLinkCommand::setLinks(RDSubreportObject& object, const Links& links) {
  struct Found {
    RDPromptingVarFieldDefinition* parameter;
    FieldReference mainField{nullptr, CountedAs::Hold}, comparedField{nullptr, CountedAs::Hold};
  };
  const RDReportDefinition& subreport = *object.GetSubreportDefinition();
  std::vector<Found> found(links ? links->size() : 0);
  for (size_t i = 0; i < found.size(); ++i) {
    const Link& link = (*links)[i];
    found[i].parameter = subreport.GetFieldManager().FindParameterFieldById(link.parameter);
    if (!found[i].parameter) return QMSetError(error::notSupported);
    ErrorCode failure = RestoreField(GetReportDefinition(), link.mainField, found[i].mainField);
    if (!failure && link.comparedField)
      failure = RestoreField(subreport, *link.comparedField, found[i].comparedField);
    if (failure) return QMSetError(error::undoDataUnreadable, failure);
  }

  // The old links let go of their parameters before the new ones take theirs, since a parameter
  // may stand in both lists.
  if (const RDPromptingVarLinkObject* old = object.GetPromptingVarLinks())
    for (auto& link : old->GetLinks()) link->GiveParameterBack();
  auto list = links ? std::make_unique<RDSubreportPromptingVarLinkObject>() : nullptr;
  for (const Found& one : found) list->AddLink(one.parameter, one.mainField.get(), one.comparedField.get());
  // Must be taken before the list is replaced, as the notice below needs the old state.
  const std::string before = DescribeSubreportLinks(object);
  object.SetPromptingVarLinks(std::move(list));
  OnSubreportLinksChanged(object, before);
  return 0;
}

}  // namespace vr
