// Lets a line or a box end elsewhere, when the section in which it ends goes or changes its place.
#pragma once
#include "report/commands/object_place.h"
#include "report/commands/report_command.h"

namespace vr {

class RDDrawingObject;
struct ObjectSectionNotice;

// Tells of a move as a drag does it: as one, and as an insertion.
void tellObjectPlaced(ObjectSectionNotice&);

class DrawingEndCommand : public ObjectCommand {
 public:
  // The line or box will end at the bottom of this section.
  DrawingEndCommand(RDReportDocument& report, const RDDrawingObject&, const RDSection&);
  bool CanUndo() const override { return true; }
  ErrorCode Do() override;
  ErrorCode Undo() override;

 private:
  int32_t section_;  // its index
  ObjectPlace before_;
};

}  // namespace vr
