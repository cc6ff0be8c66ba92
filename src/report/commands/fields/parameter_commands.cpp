/*
 * Makes, deletes, renames and edits the parameters of a report, each through a command that is
 * given the parameter's name. An edit stores the former state, applies the new settings, and then
 * brings the exclusive flag of the others in the same group into line. Undo depends on what the
 * last Do stored: the old settings, the record, the followers and the names of the parameters that
 * were turned. Both directions end in the same notification, and both have the field manager
 * resolve the links between parameters, as making one does.
 */
#include "report/commands/fields/parameter_commands.h"

#include "database/definition/database_definition.h"
#include "report/definition/report_definition.h"
#include "report/fields/field_manager.h"
#include "text_ids.h"

namespace vr {
namespace {

// What decides how the report asks for the parameter.
auto askedHow(FieldType type, const ParameterSettings& settings) {
  // Settings that are not in this tuple, such as the prompt, the default values or the limits, can
  // change without ChangeParameterOptions being sent.
  return std::tuple(type, settings.multipleValues, settings.discreteValues, settings.rangeValues,
                    settings.discreteAndRangeValues, settings.placeInGroup, settings.groupNumber,
                    settings.exclusiveGroup);
}

}  // namespace

NewParameterCommand::NewParameterCommand(RDReportDocument& report, std::string name, FieldType type,
                                         ParameterSettings settings)
    : NewFieldCommand(report, textId::newParameter, FieldKind::Parameter, std::move(name),
                      ChangeParameterAdded, ChangeParameterAdded),
      type_(type),
      settings_(std::move(settings)) {}

ErrorCode NewParameterCommand::make() {
  RDPromptingVarFieldDefinition* parameter = nullptr;
  RDFieldManager& fields = GetReportDefinition().GetFieldManager();
  if (auto e = fields.AddParameterField(name_, type_, settings_, parameter)) return e;
  // Runs only once the parameter is there; if adding it fails, the links are left alone.
  fields.ResolveParameterLinks();
  return 0;
}

DeleteParameterCommand::DeleteParameterCommand(RDReportDocument& report, std::string name)
    : DeleteFieldCommand(report, textId::deleteParameter, FieldKind::Parameter, std::move(name),
                         ChangeParameterDeleted) {}

RenameParameterCommand::RenameParameterCommand(RDReportDocument& report, std::string oldName,
                                               std::string newName)
    : RenameFieldCommand(report, textId::renameParameter, FieldKind::Parameter, std::move(oldName),
                         std::move(newName)) {}

// ---- Edits

EditParameterCommand::EditParameterCommand(RDReportDocument& report, std::string name, FieldType type,
                                           ParameterSettings settings)
    : NamedFieldCommand(report, textId::editParameter, FieldKind::Parameter, std::move(name)),
      new_{type, std::move(settings)} {}

ErrorCode EditParameterCommand::Check() {
  RDFieldDefinition* parameter = nullptr;
  return findField(parameter);
}

ErrorCode EditParameterCommand::Do() {
  RDPromptingVarFieldDefinition* parameter = nullptr;
  if (auto e = findField(parameter)) return e;
  // The record and the old settings must both be taken before the first setter runs, since Undo
  // needs the state from before the edit.
  if (auto e = before_.write(*parameter)) return e;
  old_ = {parameter->GetValueType(), parameter->settings()};
  if (auto e = followers_.keepDuring(*parameter, [&] {
        apply(*parameter, new_);
        return ErrorCode();
      }))
    return e;

  // Do may run more than once on the same command. Names left from an earlier run would make Undo
  // turn flags that this run did not touch.
  changedInGroup_.clear();
  if (parameter->IsAskedInGroup())
    GetReportDefinition().GetFieldManager().ForEach<RDPromptingVarFieldDefinition>([&](auto& other) {
      const bool exclusive = parameter->settings().exclusiveGroup;
      // The group is the one that the parameter has after the edit. If it is now exclusive in
      // group 2, a member of group 2 that is not exclusive gets turned; one that is exclusive
      // already, or that is in group 3, is passed over and not listed.
      if (&other == parameter || !other.IsAskedInGroup() || other.settings().exclusiveGroup == exclusive ||
          other.settings().groupNumber != parameter->settings().groupNumber)
        return true;
      other.SetEnableExclusiveGroup(exclusive);
      // Keeps the name and not a pointer, so that Undo looks the parameter up afresh.
      changedInGroup_.push_back(other.GetName());
      return true;
    });
  tell(*parameter);
  return 0;
}

ErrorCode EditParameterCommand::Undo() {
  RDPromptingVarFieldDefinition* parameter = nullptr;
  if (auto e = findField(parameter)) return e;
  apply(*parameter, old_);
  // The setters keep the settings consistent, but those of a stored report need not have been: the record
  // gives them back as they were.
  if (auto e = before_.read(*parameter)) return e;
  // Flipping is enough to restore the flags, because Do lists only parameters whose flag differed:
  // one that went from false to true goes back to false. A name that is no longer found is
  // skipped.
  for (const std::string& name : changedInGroup_)
    if (auto* other = GetReportDefinition().GetFieldManager().FindParameterFieldByName(name))
      other->SetEnableExclusiveGroup(!other->settings().exclusiveGroup);
  if (auto e = followers_.restore(GetReportDefinition())) return e;
  tell(*parameter);
  return 0;
}

// Serves Do with the new settings and Undo with the old ones. It leaves the notifications to tell.
void EditParameterCommand::apply(RDPromptingVarFieldDefinition& parameter, const Edited& edited) {
  const ParameterSettings& settings = edited.settings;
  parameter.SetValueType(edited.type);
  parameter.SetPrompt(settings.prompt);
  parameter.SetEnableShowDescriptionOnly(settings.showDescriptionOnly);
  // It sorts nothing: the default values below come in their order.
  parameter.SetPicklistSortMethod(settings.sortMethod, settings.sortOnDescription, false);
  // The loop below adds to what is there, so the former default values have to go first.
  parameter.ClearDefaultValues();
  for (const ParameterDefault& entry : settings.defaults)
    parameter.AddDefaultValue(entry.value, entry.description);
  parameter.SetDisallowEditing(settings.disallowEditing);
  parameter.SetEnableMultipleValues(settings.multipleValues);
  parameter.SetDiscreteOrRangeKind(settings.GetDiscreteOrRangeKind());
  parameter.SetPlaceInGroup(settings.placeInGroup);
  parameter.SetGroupNumber(settings.groupNumber);
  parameter.SetEnableExclusiveGroup(settings.exclusiveGroup);
  parameter.SetLimits(settings.limits);
  parameter.SetEditMask(settings.editMask);
  parameter.SetLinkedFieldName(settings.linkedFieldName);
  // The linked field name has just been set, so the links are resolved again after it.
  GetReportDefinition().GetFieldManager().ResolveParameterLinks();
}

void EditParameterCommand::tell(const RDPromptingVarFieldDefinition& parameter) {
  RDReportDefinition& report = GetReportDefinition();
  report.Changed(ChangeParameterEdited);
  // The comparison gives the same answer whichever way the edit goes, so Do and Undo notify alike.
  // A new prompt alone sends ChangeParameterEdited; a group number that goes from 1 to 2 sends
  // ChangeParameterOptions as well.
  if (askedHow(old_.type, old_.settings) != askedHow(new_.type, new_.settings))
    report.Notify(ChangeParameterOptions);
  if (parameter.IsFromDatabase())
    report.GetDatabaseDefinition().BindParameter(parameter.GetDatabaseParameterName(), parameter);
}

}  // namespace vr
