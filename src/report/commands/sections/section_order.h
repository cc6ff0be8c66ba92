// The sections of an area: new ones, deleted ones, and their order.
#pragma once
#include "report/commands/command_steps.h"
#include "report/commands/sections/kept_section.h"
#include "report/commands/sections/section_command.h"

namespace vr {

class InsertSectionCommand : public ReportCommand {
 public:
  InsertSectionCommand(RDReportDocument&, const RDArea&, int32_t position);  // within the area
  bool CanUndo() const override { return true; }
  ErrorCode Do() override;
  ErrorCode Undo() override;
  ErrorCode Redo() override { return kept_.putBack(GetReportDefinition()); }

 private:
  AreaPlace area_;
  int32_t position_;
  KeptSection kept_;
};

// Lines and boxes that come from above then end in the section before it. A subreport is gone for good.
class DeleteSectionCommand : public SectionCommand {
 public:
  DeleteSectionCommand(RDReportDocument&, const RDSection&);
  bool CanUndo() const override { return canUndo_; }
  ErrorCode Do() override;
  ErrorCode Undo() override;

 private:
  bool canUndo_;
  KeptSection kept_;
  CommandSteps endMoves_;
};

// Lines and boxes that would end before they begin are cut off at the bottom of the section in which they
// begin.
class MoveSectionCommand : public SectionCommand {
 public:
  MoveSectionCommand(RDReportDocument&, const RDSection&, int32_t position);  // within its area
  bool CanUndo() const override { return true; }
  ErrorCode Do() override;
  ErrorCode Undo() override;

 private:
  ErrorCode cutDrawings(const RDSection&, int32_t newIndex);
  ErrorCode place(RDSection&, int32_t position);

  int32_t position_, oldPosition_ = 0;
  CommandSteps endMoves_;
};

}  // namespace vr
