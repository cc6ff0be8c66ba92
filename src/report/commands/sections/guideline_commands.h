// A new guideline that runs through the whole report, and the move of one that lies in a section.
#pragma once
#include "report/commands/command_steps.h"
#include "report/commands/sections/section_layout.h"

namespace vr {

class AddGuidelineCommand : public ReportCommand {
 public:
  AddGuidelineCommand(RDReportDocument&, int32_t position);
  bool CanUndo() const override { return true; }
  ErrorCode Do() override;
  ErrorCode Undo() override;

 private:
  int32_t position_, index_ = -1;
};

struct GuidelineMove {
  enum class Objects {
    Follow,    // An object that is held at its other edge too stretches.
    Stay,      // The objects leave the guideline.
    MoveAlong  // The objects move with the guideline, and keep their size.
  };
  int32_t position = 0;
  Objects objects = Objects::Follow;
  bool arrange = false;  // Where placement is not free: the guidelines get the room that they need.
};

// Lines and boxes stay where they are.
class MoveGuidelineCommand : public SectionCommand {
 public:
  MoveGuidelineCommand(RDReportDocument&, const RDSection&, const RDGuideline&, const GuidelineMove&);
  bool CanUndo() const override { return true; }
  ErrorCode Do() override;
  ErrorCode Undo() override;

 private:
  ErrorCode move(RDSection&, RDGuideline&);

  int32_t index_;  // of the guideline in its section
  GuidelineMove move_;
  SectionLayout before_;
  CommandSteps steps_;
};

}  // namespace vr
