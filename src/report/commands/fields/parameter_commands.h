// Commands on parameters, and the dialog that makes them.
#pragma once
#include "report/commands/fields/named_field_commands.h"
#include "report/fields/parameter_field.h"

namespace vr {

class CWnd;

// For a parameter that is made for a subreport link, the settings have the `optionFlag` kMadeForLink.
class NewParameterCommand : public NewFieldCommand {
 public:
  NewParameterCommand(RDReportDocument&, std::string name, FieldType, ParameterSettings);

 private:
  ErrorCode make() override;

  FieldType type_;
  ParameterSettings settings_;
};

class DeleteParameterCommand : public DeleteFieldCommand {
 public:
  DeleteParameterCommand(RDReportDocument&, std::string name);
};

// The database goes on to know a parameter by the name that it was created with.
class RenameParameterCommand : public RenameFieldCommand {
 public:
  RenameParameterCommand(RDReportDocument&, std::string oldName, std::string newName);
};

// Of the settings it takes those that a person can edit. Where a boolean is asked for in a group, the others
// of the group become exclusive or not with it.
class EditParameterCommand : public NamedFieldCommand {
 public:
  EditParameterCommand(RDReportDocument&, std::string name, FieldType, ParameterSettings);

  ErrorCode Check() override;
  bool CanUndo() const override { return true; }
  ErrorCode Do() override;
  ErrorCode Undo() override;

 private:
  struct Edited {
    FieldType type;
    ParameterSettings settings;
  };
  void apply(RDPromptingVarFieldDefinition&, const Edited&);
  void tell(const RDPromptingVarFieldDefinition&);

  Edited new_, old_;
  FieldRecord before_;
  FieldFollowers followers_;
  std::vector<std::string> changedInGroup_;  // other parameters whose exclusive flag the edit has turned
};

// Runs a dialog over the parent window, and gives the command that its OK asks for; none if it is cancelled,
// or if the parameter is one of those that nobody may edit. `name` becomes that of the new parameter.
ErrorCode RunNewParameterField(CWnd* parent, RDReportDocument&, std::string& name,
                               std::unique_ptr<QMCommand>&);
ErrorCode RunEditParameterField(CWnd* parent, RDReportDocument&, const RDPromptingVarFieldDefinition&,
                                std::unique_ptr<QMCommand>&);

}  // namespace vr
