// Edits that move the guidelines of a section, and with them all that hangs on them. Where placement is not
// free, other commands run them on the side.
#pragma once
#include <vector>

#include "report/commands/sections/section_command.h"
#include "report/commands/snapshot.h"

namespace vr {

// What such an edit changes, kept for undo: the section's height, its guidelines, and where its objects
// stand.
class SectionLayout {
 public:
  ErrorCode keep(RDSection&);
  // The section must have the same objects as then. Sends ChangeSectionHeight if it gets another height, else
  // ChangeGuidelines, with the tag.
  ErrorCode restore(RDSection&, uint16_t tag) const;

 private:
  struct Place {
    Point position;
    Size size;  // This and the end are those of a line or a box.
    Point end;
  };
  int32_t height_ = 0;
  std::vector<Place> places_;
  Snapshot guidelines_;
};

class SectionLayoutCommand : public SectionCommand {
 public:
  bool CanUndo() const override { return true; }
  ErrorCode Do() override;
  ErrorCode Undo() override;

 protected:
  SectionLayoutCommand(RDReportDocument& report, const RDSection& section, uint16_t tag = 0)
      : SectionCommand(report, kNoName, section), tag_(tag) {}
  virtual ErrorCode change(RDSection&) = 0;

 private:
  SectionLayout before_;
  uint16_t tag_;
};

// Gives each guideline the room that its objects need, and the section the height of its contents.
class ObjectsStateCommand : public SectionLayoutCommand {
 public:
  ObjectsStateCommand(RDReportDocument& report, const RDSection& section)
      : SectionLayoutCommand(report, section) {}

 private:
  ErrorCode change(RDSection&) override;
};

// Replaces the guidelines by new ones under the objects, and hangs the objects on them.
class SnapSectionToGuidelinesCommand : public SectionLayoutCommand {
 public:
  SnapSectionToGuidelinesCommand(RDReportDocument& report, const RDSection& section)
      : SectionLayoutCommand(report, section) {}

 private:
  ErrorCode change(RDSection&) override;
};

class RemoveGuidelinesBelowCommand : public SectionLayoutCommand {
 public:
  RemoveGuidelinesBelowCommand(RDReportDocument& report, const RDSection& section, int32_t height)
      : SectionLayoutCommand(report, section), height_(height) {}

 private:
  ErrorCode change(RDSection&) override;
  int32_t height_;
};

// Adds guidelines from the position down to the section's bottom.
class AddGuidelinesBelowCommand : public SectionLayoutCommand {
 public:
  AddGuidelinesBelowCommand(RDReportDocument& report, const RDSection& section, int32_t start)
      : SectionLayoutCommand(report, section), start_(start) {}

 private:
  ErrorCode change(RDSection&) override;
  int32_t start_;
};

}  // namespace vr
