// Show or hide a section, or all sections of an area.
#pragma once
#include "report/commands/sections/kept_section.h"
#include "report/commands/sections/section_command.h"

namespace vr {

// Hides the sections of an area until a reader drills down to them, or shows them again.
class AreaCommand : public ReportCommand {
 public:
  // The name is textId::hideSections or textId::showSections.
  AreaCommand(RDReportDocument& report, int32_t nameId, const RDArea& area)
      : ReportCommand(report, nameId), area_(area) {}
  bool CanUndo() const override { return true; }
  ErrorCode Do() override;
  ErrorCode Undo() override { return Do(); }

 private:
  AreaPlace area_;
};

class ShowHideSectionCommand : public SectionCommand {
 public:
  ShowHideSectionCommand(RDReportDocument&, const RDSection&);
  bool CanUndo() const override { return true; }
  ErrorCode Do() override;
  ErrorCode Undo() override { return Do(); }
};

}  // namespace vr
