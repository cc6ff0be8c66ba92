// What the user can change of a line or a box, by value.
#pragma once
#include "report/commands/command_steps.h"
#include "report/commands/report_command.h"
#include "report/formats/border.h"

namespace vr {

class RDDrawingObject;

struct DrawingFormat {
  VRLineStyle lineStyle = vrLSSingleLine;
  int32_t lineWidth = 0;  // twips
  Color lineColour{};
  bool extendToBottomOfSection = false, suppressed = false;

  // ---- Only of boxes
  Color fillColour = kNoColour;
  bool dropShadow = false, closeAtPageBreak = false;  // as chosen for square corners
  Size corner;  // the ellipse that rounds the corners, in twips

  // What the user has chosen, also where this object had it already: other selected ones may differ.
  struct Chosen {
    bool lineStyle = false, lineWidth = false, lineColour = false, fillColour = false;
    bool operator==(const Chosen&) const = default;
  };
  Chosen chosen;

  bool operator==(const DrawingFormat&) const = default;
  // A box with rounded corners has no shadow, and is closed at page breaks.
  bool IsRounded() const { return corner.cx > 0 || corner.cy > 0; }
  bool DropsShadow() const { return dropShadow && !IsRounded(); }
  bool ClosesAtPageBreak() const { return closeAtPageBreak || IsRounded(); }
};

DrawingFormat GetDrawingFormat(const RDDrawingObject&);
// The object's own format with what the user has changed or chosen, be it the edited object or another that
// was selected with it. A line takes nothing that only boxes have.
DrawingFormat GetChangedFormat(const RDDrawingObject&, const DrawingFormat& before, const DrawingFormat& now);
// Gives the object that format. Sections keep their heights, also where the object no longer fits.
ErrorCode ApplyDrawingChanges(RDDrawingObject&, const DrawingFormat& before, const DrawingFormat& now);

// The same as a step of the history. The sections in which the object begins and ends get the room for it.
class FormatDrawingCommand : public ObjectCommand {
 public:
  FormatDrawingCommand(RDReportDocument&, const RDDrawingObject&, const DrawingFormat& before,
                       const DrawingFormat& now);

  bool CanUndo() const override { return true; }
  ErrorCode Do() override;
  ErrorCode Undo() override { return steps_.undo(); }
  ErrorCode Redo() override { return steps_.redo(); }

 private:
  ErrorCode makeRoom(const RDDrawingObject&);

  DrawingFormat before_, now_;
  CommandSteps steps_;
};

}  // namespace vr
