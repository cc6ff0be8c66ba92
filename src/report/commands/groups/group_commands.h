// Insert, delete, change and reorder the groups of a report.
#pragma once
#include <span>

#include "report/commands/command_steps.h"
#include "report/commands/fields/field_followers.h"
#include "report/commands/groups/alert_order.h"
#include "report/commands/groups/kept_charts.h"
#include "report/commands/groups/kept_group.h"
#include "report/commands/value_command.h"

namespace vr {

class RDGroupAreaPair;
class RDGroupOptions;

struct NewGroup {
  const RDGroupOptions& options;
  bool repeatHeader = false, keepTogether = false;
  bool insertNameField = false;  // in its header, if the user's options want that
};

// The new group becomes the innermost.
class InsertGroupCommand : public ReportCommand {
 public:
  InsertGroupCommand(RDReportDocument&, const NewGroup&);

  bool CanUndo() const override { return true; }
  ErrorCode Do() override;
  ErrorCode Undo() override { return steps_.undo(); }
  ErrorCode Redo() override { return steps_.redo(); }

 private:
  ErrorCode insertNameField();

  Snapshot options_;
  bool repeatHeader_, keepTogether_, insertNameField_;
  CommandSteps steps_;
};

// Deletes a group with its sections and all that stands there. This cannot be undone, since whatever rests on
// the group's name or summaries goes too.
class DeleteGroupCommand : public ReportCommand {
 public:
  DeleteGroupCommand(RDReportDocument&, const RDGroupAreaPair&);

  ErrorCode Do() override;
  // For a larger command that fails. What rested on the group's name or summaries stays lost, so this clears
  // the history.
  ErrorCode Undo() override;

 private:
  uint16_t number_;  // from 0
  CommandSteps sections_;
  KeptGroup kept_;
  KeptCharts charts_;
};

class ReorderGroupCommand : public ReportCommand {
 public:
  // Takes all groups, the outermost first.
  ReorderGroupCommand(RDReportDocument&, std::span<RDGroupAreaPair* const> order);

  ErrorCode Check() override;
  bool CanUndo() const override { return true; }
  ErrorCode Do() override;
  ErrorCode Undo() override;

 private:
  ErrorCode cutDrawings();
  ErrorCode putBack();

  std::vector<int32_t> numbers_;  // By its new place, the number that a group has now.
  KeptCharts charts_;
  AlertOrder alerts_;
  CommandSteps steps_;
};

struct GroupSettings {
  Snapshot options;
  bool repeatHeader = false, keepTogether = false;
  int32_t indent = 0;  // twips, for the levels of a tree
  bool operator==(const GroupSettings&) const = default;
};

class ChangeGroupCommand : public ValueCommand<GroupSettings> {
 public:
  struct Change {
    const RDGroupOptions& options;
    bool repeatHeader = false, keepTogether = false;
    int32_t indent = 0;
  };
  ChangeGroupCommand(RDReportDocument&, const RDGroupAreaPair&, const Change&);

  ErrorCode Do() override;
  ErrorCode Undo() override;

 private:
  ErrorCode get(GroupSettings&) const override;
  ErrorCode set(const GroupSettings&) override;
  ErrorCode fitNames(int32_t formerWidth);
  ErrorCode putBack();

  uint16_t number_;  // from 0
  FieldFollowers followers_;
  KeptCharts charts_;
  AlertOrder alerts_;
  CommandSteps names_;
};

}  // namespace vr
