// Commands on what belongs to a report as a whole.
#pragma once
#include "framework/print/page_margins.h"
#include "report/commands/command_groups.h"
#include "report/commands/value_command.h"

namespace vr {

class SetPageMarginsCommand : public ValueCommand<PageMargins> {
 public:
  SetPageMarginsCommand(RDReportDocument&, const PageMargins&);

 private:
  ErrorCode get(PageMargins&) const override;
  ErrorCode set(const PageMargins&) override;
};

struct ReportDate {
  int32_t date = -1, time = -1;  // -1: each run sets its own
  bool fixed = false;            // Runs leave it as it is.
  bool operator==(const ReportDate&) const = default;
};

// Subreports share the date of their main report, so the command changes that one.
class SetReportDateCommand : public ValueCommand<ReportDate> {
 public:
  SetReportDateCommand(RDReportDocument&, const ReportDate&);

 private:
  ErrorCode get(ReportDate&) const override;
  ErrorCode set(const ReportDate&) override;
};

// What a host does with several objects in one gesture: a move or a resize for each.
class ChangeObjectsCommand : public QMStepwiseGroupCommand {
 public:
  enum class Change { Move, Resize };
  ChangeObjectsCommand(RDReportDocument&, Change);
};

}  // namespace vr
