// Commands on SQL expressions. Their texts are checked against the report's database.
#pragma once
#include "report/commands/fields/named_field_commands.h"

namespace vr {

enum class FaultyText : bool { Refused, Kept };  // what becomes of a text that the database does not take

class NewSQLExpressionCommand : public NewFieldCommand {
 public:
  NewSQLExpressionCommand(RDReportDocument&, std::string name, std::string text,
                          FaultyText = FaultyText::Refused);

 private:
  ErrorCode make() override;

  std::string text_;
  FaultyText faulty_;
};

class DeleteSQLExpressionCommand : public DeleteFieldCommand {
 public:
  DeleteSQLExpressionCommand(RDReportDocument&, std::string name);
};

class RenameSQLExpressionCommand : public RenameFieldCommand {
 public:
  RenameSQLExpressionCommand(RDReportDocument&, std::string oldName, std::string newName);
};

// The expression keeps the new text also if the database does not take it.
class EditSQLExpressionCommand : public NamedFieldCommand {
 public:
  EditSQLExpressionCommand(RDReportDocument&, std::string name, std::string text);

  ErrorCode Check() override;
  bool CanUndo() const override { return true; }
  ErrorCode Do() override;
  ErrorCode Undo() override;

 private:
  std::string newText_;
  std::string oldText_;
  FieldRecord before_;
  FieldFollowers followers_;
};

}  // namespace vr
