// Make a field and place it in a section, in one command.
#pragma once
#include "report/commands/fields/running_total_commands.h"
#include "report/commands/formats/insert_field.h"

namespace vr {

class InsertNewFieldCommand : public ReportCommand {
 public:
  bool CanUndo() const override { return true; }
  ErrorCode Do() override;
  ErrorCode Undo() override { return steps_.undo(); }
  ErrorCode Redo() override { return steps_.redo(); }

 protected:
  // `makes` is the command that makes the field, of that kind and name.
  InsertNewFieldCommand(RDReportDocument&, int32_t nameId, std::unique_ptr<QMCommand> makes, FieldKind,
                        std::string name, const FieldInsertion&);

 private:
  std::unique_ptr<QMCommand> makes_;  // Null once it is one of the steps.
  FieldKind kind_;
  std::string name_;
  int32_t section_;  // its index
  Rect rect_;
  FontKey font_;
  bool withHeading_, onFirstGuideline_;
  FreePlace sought_;
  CommandSteps steps_;
};

class InsertRunningTotalFieldCommand : public InsertNewFieldCommand {
 public:
  InsertRunningTotalFieldCommand(RDReportDocument&, std::string name, const RunningTotalRequest&,
                                 const FieldInsertion&);
  ErrorCode Do() override { return tell(InsertNewFieldCommand::Do()); }
  ErrorCode Undo() override { return tell(InsertNewFieldCommand::Undo()); }
  ErrorCode Redo() override { return tell(InsertNewFieldCommand::Redo()); }

 private:
  ErrorCode tell(ErrorCode);
};

// The text of a formula that answers an empty value of the type. Binary values have none.
std::string textOfNewFormula(FieldType);

// Inserts such a formula, for somebody to write its text later.
class InsertFieldByNameCommand : public InsertNewFieldCommand {
 public:
  InsertFieldByNameCommand(RDReportDocument&, int32_t nameId, const std::string& formula, FieldType,
                           const FieldInsertion&);
};

}  // namespace vr
