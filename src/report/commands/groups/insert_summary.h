// Insert summaries of a field: into the footer of a group, or into that of the report.
#pragma once
#include <span>

#include "framework/draw/font_key.h"
#include "report/commands/command_groups.h"
#include "report/commands/groups/group_commands.h"
#include "report/commands/groups/summary_choice.h"

namespace vr {

struct NewSummary {
  const RDFieldDefinition& field;
  SummaryChoice choice;
  FontKey font;
  Rect rect;
  // A summary that the footer has already goes to the rectangle. Otherwise nothing is inserted then.
  bool moveExisting = false;
};

class InsertSummaryCommand : public ReportCommand {
 public:
  // Level 0 makes a grand total, 1 to n are the groups of the report.
  InsertSummaryCommand(RDReportDocument&, int32_t nameId, const NewSummary&, uint16_t level);
  // The report gets this group, unless it has one with the same condition. `ignoreOrder`: one that is sorted
  // otherwise will do too, and is then sorted so.
  InsertSummaryCommand(RDReportDocument&, int32_t nameId, const NewSummary&, const NewGroup&,
                       bool ignoreOrder);

  bool CanUndo() const override { return true; }
  // Answers error::notSupported if there is no such level, or if its footer has no section.
  ErrorCode Do() override;
  ErrorCode Undo() override { return steps_.undo(); }
  ErrorCode Redo() override { return steps_.redo(); }

 private:
  ErrorCode findGroup();
  ErrorCode insert(const RDFieldDefinition& summary, const RDSection& footer);

  Snapshot field_;
  KeptSummaryChoice choice_;
  FontKey font_;
  Rect rect_;
  bool moveExisting_;
  uint16_t level_ = 0;
  std::unique_ptr<QMCommand> newGroup_;  // Inserts the group. Only until it is known whether that is needed.
  Snapshot groupOptions_;                // of the group that is asked for
  bool ignoreOrder_ = false;
  CommandSteps steps_;
};

// The same summary at several levels.
class InsertSummaryGroupCommand : public QMStepwiseGroupCommand {
 public:
  InsertSummaryGroupCommand(RDReportDocument&, int32_t nameId, const NewSummary&,
                            std::span<const uint16_t> levels);
};

}  // namespace vr
