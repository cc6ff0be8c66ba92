// Commands on running totals.
#pragma once
#include "report/commands/fields/named_field_commands.h"
#include "report/commands/value_command.h"
#include "report/fields/running_total.h"

namespace vr {

// What a running total sums up, and when. A command keeps only a description of it, so the conditions and
// their formulas stay the caller's.
struct RunningTotalRequest {
  SummaryOperands operands;
  const RDRunningTotalCondition& evaluate;
  const RDRunningTotalCondition& reset;
};

class NewRunningTotalCommand : public NewFieldCommand {
 public:
  NewRunningTotalCommand(RDReportDocument&, std::string name, const RunningTotalRequest&);

 private:
  ErrorCode make() override;

  Snapshot settings_;
};

class DeleteRunningTotalCommand : public DeleteFieldCommand {
 public:
  DeleteRunningTotalCommand(RDReportDocument&, std::string name);
};

class RenameRunningTotalCommand : public RenameFieldCommand {
 public:
  RenameRunningTotalCommand(RDReportDocument&, std::string oldName, std::string newName);
};

class EditRunningTotalCommand : public ValueCommand<Snapshot, NamedFieldCommand> {
 public:
  EditRunningTotalCommand(RDReportDocument&, std::string name, const RunningTotalRequest&);
  ErrorCode Check() override;  // Refuses what would make the total rest on itself.
  ErrorCode Do() override;
  ErrorCode Undo() override;

 private:
  bool isPossible_;
  FieldFollowers followers_;

  ErrorCode get(Snapshot&) const override;
  ErrorCode set(const Snapshot&) override;
};

}  // namespace vr
