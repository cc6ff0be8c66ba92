// Moves an object to a position in any section, as a drag does. What belongs to it follows: see followers.h.
#pragma once
#include "report/commands/command_steps.h"
#include "report/commands/objects/object_move.h"

namespace vr {

struct GuidedMoveRequest {
  const RDSection& section;
  Point position;
  const RDSection* endSection = nullptr;  // Where a line or a box ends; without it, the end comes along.
  Point end;
  // Where placement is not free: the guidelines of these sections get the room that their objects need.
  bool arrangeOldSection = false, arrangeNewSection = false;
  uint16_t noticeFlag = 1;  // as in MoveNotice
};

class MoveResizeGuidedCommand : public ObjectCommand {
 public:
  MoveResizeGuidedCommand(RDReportDocument&, const RDReportObject&, const GuidedMoveRequest&);

  bool CanUndo() const override { return true; }
  ErrorCode Do() override;  // Answers error::sectionNotGrown if a section cannot grow.
  ErrorCode Undo() override { return steps_.undo(); }
  ErrorCode Redo() override { return steps_.redo(); }

 private:
  ErrorCode makeRoom(const RDReportObject&, const RDSection&, ObjectTarget&);

  int32_t section_;  // its index
  Point position_;
  std::optional<DrawingEnd> end_;
  bool arrangeOldSection_, arrangeNewSection_;
  uint16_t noticeFlag_;
  CommandSteps steps_;
};

// The same for one of several changes: the object is looked for when those before it are done.
class MoveOneGuidedObjectCommand : public MoveResizeGuidedCommand {
 public:
  MoveOneGuidedObjectCommand(RDReportDocument& report, RDReportObject& object,
                             const GuidedMoveRequest& request)
      : MoveResizeGuidedCommand(report, object, request), object_(object) {}
  ErrorCode Check() override { return object_.locate(location_); }

 private:
  AwaitedObject object_;
};

}  // namespace vr
