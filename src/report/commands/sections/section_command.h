// Commands on one section, and its height.
#pragma once
#include <memory>
#include <optional>

#include "report/commands/command_steps.h"
#include "report/commands/report_command.h"

namespace vr {

// A command on one section, which it finds by its index each time that it runs.
class SectionCommand : public ReportCommand {
 public:
  SectionCommand(RDReportDocument& report, int32_t nameId, const RDSection& section)
      : ReportCommand(report, nameId), sectionIndex_(GetSectionIndex(&section)) {}

  RDSection* GetSection() const { return GetSectionAt(sectionIndex_); }  // Answers null if there is none.

 protected:
  ErrorCode findSection(RDSection*&) const;  // Answers error::notSupported if there is none.

  int32_t sectionIndex_;
};

class SectionHeightCommand : public SectionCommand {
 public:
  // Where guidelines are adjusted, those below the new height go, and new ones fill the new room.
  enum class Guidelines { Stay, Adjust };
  SectionHeightCommand(RDReportDocument&, const RDSection&, int32_t height, Guidelines, uint16_t tag = 0);

  bool CanUndo() const override { return true; }
  ErrorCode Do() override;
  ErrorCode Undo() override;

 private:
  int32_t height_, oldHeight_ = 0;
  Guidelines guidelines_;
  uint16_t tag_;
  CommandSteps adjustment_;
};

// Lets a section grow to the height as one of a command's steps; without a height it stays. After a failure
// the answer is `failure`, with its cause.
ErrorCode growSection(CommandSteps&, RDReportDocument&, const RDSection&, std::optional<int32_t> height,
                      ErrorCode failure, uint16_t tag = 0);
// Undoes such steps for an object. Those for one in a grid go from first to last: a section does not shrink
// below the grid that stands in it.
ErrorCode undoGrowing(CommandSteps&, const ObjectLocation&);

}  // namespace vr
