/*
 * Carries out making, deleting and renaming of named fields, with undo. Commands hold names rather
 * than pointers, because undo and redo replace the field object. Deleting moves the field into a
 * kept copy, from which Undo of a deletion and Redo of a creation bring it back. Around these
 * steps they store and restore what depends on the field: followers, formulas that name it and
 * subreport links. The report hears of an addition or deletion after the steps have succeeded.
 */
#include "report/commands/fields/named_field_commands.h"

#include "report/bands/placed_objects.h"
#include "report/commands/fields/subreport_links.h"
#include "report/definition/report_definition.h"
#include "report/document/report_document.h"
#include "report/fields/field_names.h"
#include "report/fields/parameter_field.h"
#include "report/fields/running_total.h"
#include "report/fields/special_fields.h"
#include "report/hints.h"
#include "report/objects/subreport_links.h"
#include "report/objects/subreport_object.h"

namespace vr {

// ---- New ones

NewFieldCommand::NewFieldCommand(RDReportDocument& report, int32_t nameId, FieldKind kind, std::string name,
                                 ChangeCode added, ChangeCode deleted)
    : NamedFieldCommand(report, nameId, kind, std::move(name)), added_(added), deleted_(deleted) {}

ErrorCode NewFieldCommand::Check() {
  // A name that cannot stand in a formula gets its own error, apart from that for a taken name.
  if (!canStandInBraces(name_)) return QMSetError(error::invalidName);
  return findNamedField(GetReportDefinition(), kind_, name_) ? QMSetError(error::notSupported) : 0;
}

ErrorCode NewFieldCommand::Do() {
  // The field is made inside the callback, so that `followers_` can keep what its arrival changes
  // and Undo can restore it.
  if (auto e = followers_.keepDuringArrival(GetReportDefinition(), [&] { return make(); })) return e;
  GetReportDefinition().Changed(added_);
  return 0;
}

ErrorCode NewFieldCommand::Undo() {
  RDFieldDefinition* field = nullptr;
  if (auto e = findField(field)) return e;
  // Keeps the field as it is now, not as `make` left it. Redo therefore puts back this copy and
  // does not call `make` again.
  if (auto e = kept_.takeOut(*field)) return e;
  // The followers are restored after the field has gone.
  if (auto e = followers_.restore(GetReportDefinition())) return e;
  GetReportDefinition().Changed(deleted_);
  return 0;
}

ErrorCode NewFieldCommand::Redo() {
  RDReportDefinition& report = GetReportDefinition();
  // Runs inside keepDuringArrival like the first making, so the followers are kept afresh for the
  // next Undo.
  const auto putBack = [&]() -> ErrorCode {
    if (auto e = kept_.putBack(report)) return e;
    // A formula compiles those that it names, as it did when it was made.
    if (auto* formula = dynamic_cast<RDFormulaFieldDefinition*>(findNamedField(report, kind_, name_)))
      static_cast<void>(formula->Compile());
    return 0;
  };
  if (auto e = followers_.keepDuringArrival(report, putBack)) return e;
  report.Changed(added_);
  return 0;
}

// ---- Deleted ones

DeleteFieldCommand::DeleteFieldCommand(RDReportDocument& report, int32_t nameId, FieldKind kind,
                                       std::string name, ChangeCode change)
    : NamedFieldCommand(report, nameId, kind, std::move(name)), change_(change), links_(report) {}

// The links belong to the subreport object in the parent document. A report without a parent, or
// an object without links, has nothing to remove.
ErrorCode DeleteFieldCommand::removeLinks(const RDFieldDefinition& field) {
  RDReportDocument* main = GetDocument().GetParentDocument();
  const RDSubreportObject* object =
      main ? FindSubreportObjectForDocument(*main->GetReportDefinition(), GetDocument()) : nullptr;
  if (!object || !object->GetPromptingVarLinks()) return 0;
  std::vector<std::string> fed;  // names, since each step makes the links anew
  // Incomplete links are skipped first, as the parameter's name is read from the link below. A
  // link counts if the field is either of its two ends.
  for (const auto& link : object->GetPromptingVarLinks()->GetLinks())
    if (link->IsComplete() && (link->GetParameterField() == &field || link->GetSubreportField() == &field))
      fed.push_back(link->GetParameterField()->GetName());
  for (const std::string& parameter : fed)
    if (auto e = links_.run(std::make_unique<RemoveSubreportLinkCommand>(*main, *object, parameter)))
      return e;
  return 0;
}

ErrorCode DeleteFieldCommand::Do() {
  RDFieldDefinition* field = nullptr;
  if (auto e = findField(field)) return e;
  // Must be asked before the deletion, while the users still hold the field. For a used field
  // nothing is kept for undo, and its links are not removed here.
  canUndo_ = !field->IsUsed();
  if (canUndo_) {
    // Comes before takeOut, after which the formulas would no longer refer to the field.
    if (auto e = naming_.keepNaming(*field)) return e;
    if (auto e = removeLinks(*field)) return e;
  }
  // The links are already gone by now, so a failure here has to go through `links_` as well.
  if (auto e = kept_.takeOut(*field)) return links_.abandon(e);
  GetReportDefinition().Changed(change_);
  return 0;
}

ErrorCode DeleteFieldCommand::Undo() {
  // The field comes first, because the formulas' records and the links refer to it and must find
  // it again.
  if (auto e = kept_.putBack(GetReportDefinition())) return e;
  if (auto e = naming_.restore(GetReportDefinition())) return e;
  if (auto e = links_.undo()) return e;
  GetReportDefinition().Changed(change_);
  return 0;
}

// ---- Other names

RenameFieldCommand::RenameFieldCommand(RDReportDocument& report, int32_t nameId, FieldKind kind,
                                       std::string oldName, std::string newName)
    : NamedFieldCommand(report, nameId, kind, std::move(oldName)), newName_(std::move(newName)) {}

ErrorCode RenameFieldCommand::Check() {
  RDFieldDefinition* field = nullptr;
  if (auto e = findField(field)) return e;
  if (!canStandInBraces(newName_)) return QMSetError(error::invalidName);
  const RDFieldDefinition* other = findNamedField(GetReportDefinition(), kind_, newName_);
  // Finding the field itself is no conflict. So a change of letter case alone, such as "total" to
  // "Total", is allowed.
  return other && other != field ? QMSetError(error::notSupported) : 0;
}

ErrorCode RenameFieldCommand::Do() {
  RDFieldDefinition* field = nullptr;
  if (auto e = findField(field)) return e;
  // Undo must give back the name as the field spells it, not as the caller typed it.
  oldName_ = field->GetName();  // It was found in any letter case.
  // Three layers: `followers_` watches the whole change, `texts_` compares the formulas before and
  // after, and `rename` does the work innermost.
  return followers_.keepDuring(
      *field, [&] { return texts_.rename(GetReportDefinition(), [&] { return rename(newName_); }); });
}

ErrorCode RenameFieldCommand::Undo() {
  // Undo goes the other way round: names and texts first, then the followers.
  if (auto e = texts_.renameBack(GetReportDefinition(), [&] { return rename(oldName_); })) return e;
  return followers_.restore(GetReportDefinition());
}

ErrorCode RenameFieldCommand::rename(std::string name) {
  RDFieldDefinition* field = nullptr;
  if (auto e = findField(field)) return e;
  // Set only after the search, which still needs the current name. Going from A to B, the field is
  // found as A and `name_` becomes B, under which Undo finds it. Copied, since `name` is moved
  // from below.
  name_ = name;
  RDReportDefinition& report = GetReportDefinition();
  if (auto* formula = dynamic_cast<RDFormulaFieldDefinition*>(field))
    RenameFormulaField(report, *formula, std::move(name));
  else if (auto* total = dynamic_cast<RDRunningTotalFieldDefinition*>(field))
    RenameRunningTotalField(report, *total, std::move(name));
  else if (auto* expression = dynamic_cast<RDSQLExpressionFieldDefinition*>(field))
    RenameSQLExpressionField(report, *expression, std::move(name));
  else
    RenameParameterField(report, static_cast<RDPromptingVarFieldDefinition&>(*field), std::move(name));
  return 0;
}

// ---- Users that let go

FieldDefinitionCommand::FieldDefinitionCommand(RDReportDocument& report, RDFieldDefinition& field)
    : ReportCommand(report, 0), field_(nullptr, &field, CountedAs::Nothing) {}

ErrorCode FieldDefinitionCommand::Do() {
  // The reference is empty if the field was deleted between making the command and running it.
  if (!field_) return QMSetError(error::notSupported);
  field_->NotifyDependents(HintSearchEnded);  // Objects and texts drop the field, as if it had been deleted.
  GetReportDefinition().MarkModified();
  return 0;
}

}  // namespace vr
