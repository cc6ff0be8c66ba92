// Several commands that stand in the history as one, under the group's own name. If one of them fails, those
// before it are undone.
#pragma once
#include "report/commands/command_steps.h"
#include "report/commands/report_command.h"

namespace vr {

// Checks all children before it does the first, and undoes them in the order in which they were done. It is
// for children that do not touch the same thing.
class QMCompositeCommand : public ReportCommand {
 public:
  using ReportCommand::ReportCommand;

  void Add(std::unique_ptr<QMCommand> child) { children_.add(std::move(child)); }  // Null is left out.
  bool IsEmpty() const { return children_.isEmpty(); }

  ErrorCode Check() override { return children_.check(); }
  bool CanUndo() const override { return children_.canUndo(); }
  bool BlocksUndo() const override { return children_.blocksUndo(); }
  ErrorCode Do() override { return children_.runAdded(CommandSteps::Checks::AreDone); }
  ErrorCode Undo() override { return children_.undo(CommandSteps::Order::FirstToLast); }
  ErrorCode Redo() override { return children_.redo(); }

 protected:
  CommandSteps children_{document};
};

// A group that undoes its children from the last to the first.
class QMUndoGroupCommand : public QMCompositeCommand {
 public:
  using QMCompositeCommand::QMCompositeCommand;
  ErrorCode Undo() override { return children_.undo(); }
};

// Checks each child against the report as the children before it have left it.
class QMStepwiseGroupCommand : public QMUndoGroupCommand {
 public:
  using QMUndoGroupCommand::QMUndoGroupCommand;
  ErrorCode Check() override { return 0; }
  ErrorCode Do() override { return children_.runAdded(CommandSteps::Checks::BeforeEach); }
};

}  // namespace vr
