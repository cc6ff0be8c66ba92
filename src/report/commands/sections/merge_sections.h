// Merges a section with the one below it in its area: the contents of that one go to the bottom of this one.
#pragma once
#include "report/commands/command_steps.h"
#include "report/commands/sections/kept_section.h"
#include "report/commands/sections/section_layout.h"

namespace vr {

struct SectionMerging {
  bool takeLowerOptions = false;
  // Where placement is not free: the guidelines then get the room that their objects need.
  bool arrange = false;
};

class MergeSectionsCommand : public SectionCommand {
 public:
  MergeSectionsCommand(RDReportDocument&, const RDSection& upper, SectionMerging);
  bool CanUndo() const override { return true; }
  ErrorCode Do() override;  // Answers error::notSupported if there is no section below.
  ErrorCode Undo() override;

 private:
  ErrorCode merge(RDSection& upper, RDSection& lower);
  ErrorCode takeObject(RDReportObject&, RDSection& upper, const RDSection& lower, int32_t down);

  SectionMerging how_;
  SectionLayout upperLayout_;
  Snapshot upperOptions_;
  std::vector<ObjectPlace> places_;  // of all that starts or ends in the lower section
  std::optional<KeptSection> lower_;
  CommandSteps arrangement_;
};

}  // namespace vr
