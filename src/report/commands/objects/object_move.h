// The bare move of an object, within its section or into another. What it needs around it, such as a higher
// section, is the business of the commands that run it as one of their steps.
#pragma once
#include "report/commands/groups/kept_charts.h"
#include "report/commands/object_place.h"
#include "report/commands/placement.h"
#include "report/commands/report_command.h"

namespace vr {

class RDDrawingObject;

// Where a line or a box ends, as commands keep it.
struct DrawingEnd {
  int32_t section;  // its index
  Point point;
};

struct ObjectTarget {
  int32_t section;                // its index
  Rect rect;                      // The size of a line or a box that gets an end follows from that.
  std::optional<DrawingEnd> end;  // Without it, the end of a line or a box comes along.
  GuidelineFollowing guidelines;
};

class ObjectMove : public ObjectCommand {
 public:
  // `Placed` is the way of a drag: the object goes to the top of another section's objects, and the move is
  // also told as an insertion.
  enum class Manner { Resized, Placed };
  ObjectMove(RDReportDocument&, const ObjectLocation&, const ObjectTarget&, Manner, MoveNotice);

  bool CanUndo() const override { return true; }
  ErrorCode Do() override;
  ErrorCode Undo() override;

 private:
  ErrorCode move(RDReportObject&, RDSection&);
  ErrorCode moveDrawing(RDDrawingObject&, RDSection&, const DrawingEnd&);

  ObjectTarget target_;
  Manner manner_;
  MoveNotice notice_;
  ObjectPlace before_;                // Undo puts it there from `location_`, where it stands meanwhile.
  std::unique_ptr<KeptChart> chart_;  // A chart shows the groups of the place to which it goes.
};

}  // namespace vr
