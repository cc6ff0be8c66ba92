// What follows an object that a drag takes to another area of the report.
#pragma once
#include "report/commands/command_steps.h"
#include "report/commands/object_place.h"
#include "report/commands/report_command.h"

namespace vr {

// Runs those commands that the move needs as its steps. The object still stands in its old section.
ErrorCode runFollowers(CommandSteps&, RDReportDocument&, const RDReportObject&, const RDSection& target);
// Runs those commands that give percentages the next wider base where theirs is no wider group any more:
// those that objects show, and those that groups are sorted by.
ErrorCode runToWidenBases(CommandSteps&, RDReportDocument&);
// Runs those commands that show a section, and its area, if they are hidden.
ErrorCode runToShow(CommandSteps&, RDReportDocument&, RDSection&);
void takeStyleFromData(RDReportObject&);             // Does nothing for what is no chart.
void takeStylesFromData(const RDReportDefinition&);  // of all its charts: their default titles
void takeStylesAfterMove(RDReportObject&);           // also those of charts that show a grid

// A chart or a map shows the section to which it goes, and the section's area.
class ChartAreaCommand : public ObjectCommand {
 public:
  ChartAreaCommand(RDReportDocument&, const RDReportObject& chart, const RDSection& target);
  bool CanUndo() const override { return true; }
  ErrorCode Do() override;
  ErrorCode Undo() override;

 private:
  int32_t section_;  // its index
  Snapshot instances_;
  CommandSteps steps_;
};

// The charts of a grid's values go where the grid goes.
class GridFollowCommand : public ObjectCommand {
 public:
  GridFollowCommand(RDReportDocument&, const RDReportObject& grid, const RDSection& target);
  bool CanUndo() const override { return true; }
  ErrorCode Do() override;
  ErrorCode Undo() override { return steps_.undo(); }
  ErrorCode Redo() override { return steps_.redo(); }

 private:
  int32_t section_;  // its index
  CommandSteps steps_;
};

// A percentage becomes one of the group to which it goes. If its base was no wider group than that, the new
// base is the next wider one.
class SummaryGroupCommand : public ObjectCommand {
 public:
  SummaryGroupCommand(RDReportDocument& report, const RDReportObject& object, int32_t group)
      : ObjectCommand(report, kNoName, object), group_(group) {}
  bool CanUndo() const override { return true; }
  ErrorCode Do() override;
  ErrorCode Undo() override;

 private:
  int32_t group_;  // 0 is the report, 1 to n are its groups.
  ShownSummaries before_;
};

}  // namespace vr
