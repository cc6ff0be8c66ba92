// Resizes a field or a text that hangs on a guideline of its section, and makes room for it: the guideline
// and the next one move, or the section gets higher.
#pragma once
#include "report/commands/object_place.h"
#include "report/commands/sections/section_layout.h"

namespace vr {

struct GuidedResize {
  Rect rect, outerRect;  // The outer one includes the border.
  // Baselines count from the object's top: in the new size, and before the change. The old outer height is
  // also from before the change; 0 for a new object.
  int32_t newBaseline = 0, oldBaseline = 0, oldOuterHeight = 0;
  uint16_t tag = 0;  // It goes into the notices.
};

// Answers null if the object needs none: it is no text, hangs on no guideline or on several, or neither its
// baseline nor its height changes.
std::unique_ptr<QMCommand> createGuidedResizeCommand(RDReportDocument&, const RDReportObject&,
                                                     const GuidedResize&);

class GuidedResizeCommand : public ObjectCommand {
 public:
  GuidedResizeCommand(RDReportDocument& report, const RDReportObject& object, const GuidedResize& wanted)
      : ObjectCommand(report, kNoName, object), wanted_(wanted) {}

  bool CanUndo() const override { return true; }
  ErrorCode Do() override;
  ErrorCode Undo() override;

 private:
  ErrorCode resize(RDReportObject&, RDGuideline&);
  ErrorCode putBack(RDReportObject&) const;

  GuidedResize wanted_;
  ObjectPlace place_;
  SectionLayout layout_;
};

}  // namespace vr
