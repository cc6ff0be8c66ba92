// Gives an object a new rectangle within its own section, with all that this drags along: the heights of
// sections, guidelines, and the indents of a text that gets too narrow for them.
#pragma once
#include "report/commands/command_steps.h"
#include "report/commands/objects/object_move.h"

namespace vr {

struct MoveResizeRequest {
  Rect rect;                              // the content's
  const RDSection* endSection = nullptr;  // Where a line or a box ends; without it, the end comes along.
  Point end;
  bool attach = true;  // to the guidelines at its new edges
  MoveNotice notice;
  // Where placement is not free: the objects on the same guideline make room. The old values are those from
  // before the change that this is a part of. 0: not known.
  bool arrange = false;
  int32_t newBaseline = 0, oldBaseline = 0, oldOuterHeight = 0;
};

class MoveResizeCommand : public ObjectCommand {
 public:
  MoveResizeCommand(RDReportDocument&, const RDReportObject&, const MoveResizeRequest&);

  bool CanUndo() const override { return true; }
  ErrorCode Do() override;  // Answers error::sectionNotGrown if a section cannot grow.
  ErrorCode Undo() override;
  ErrorCode Redo() override { return steps_.redo(); }

 private:
  ErrorCode resize(RDReportObject&);
  ErrorCode resizeInGrid(RDReportObject&);
  ErrorCode move(const RDReportObject&, const Rect&, std::optional<DrawingEnd> = {});

  MoveResizeRequest request_;  // The end section in it is good only for the constructor.
  int32_t endSection_;
  CommandSteps steps_;
};

// MoveResizeCommand as one of several changes: the object is looked for when those before it are done.
class MoveOneObjectCommand : public MoveResizeCommand {
 public:
  MoveOneObjectCommand(RDReportDocument&, RDReportObject&, const MoveResizeRequest&);
  ErrorCode Check() override { return object_.locate(location_); }

 private:
  AwaitedObject object_;
};

}  // namespace vr
