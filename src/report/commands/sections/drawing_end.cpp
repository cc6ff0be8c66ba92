/*
 * Makes a line or box end at the bottom of a given section, keeping the position where it starts.
 * Do stores the old place before it touches the drawing, and Undo moves it back from there. The
 * start section stays the same, so location_ needs no update between the two.
 */
#include "report/commands/sections/drawing_end.h"

#include "report/bands/section.h"
#include "report/commands/placement.h"
#include "report/definition/change.h"
#include "report/definition/report_definition.h"
#include "report/objects/drawing_object.h"

namespace vr {

void tellObjectPlaced(ObjectSectionNotice& moved) {
  tellObjectMoved(moved);
  RDReportObject& object = moved.object;
  ObjectRectNotice placed(object, object.GetSection(), object.GetContentRect());
  object.GetReportDefinition()->Changed(ChangeObjectInserted, &placed);
}

DrawingEndCommand::DrawingEndCommand(RDReportDocument& report, const RDDrawingObject& drawing,
                                     const RDSection& section)
    : ObjectCommand(report, kNoName, drawing), section_(GetSectionIndex(&section)) {}

ErrorCode DrawingEndCommand::Do() {
  RDDrawingObject* drawing = nullptr;
  RDSection* section = GetSectionAt(section_);
  if (auto e = findObject(drawing)) return e;
  if (!section) return QMSetError(error::notSupported);
  if (auto e = before_.keep(*drawing, location_)) return e;

  // Built before the end changes, since it describes the move from the old state.
  ObjectSectionNotice moved(*drawing, 1, 0);  // flags and tag, as in MoveNotice
  drawing->SetEndSection(section);
  // Only y changes: in a section 1200 high the end lands at y 1200.
  drawing->endPoint.y = section->GetHeight();
  drawing->RecomputeSpan(drawing->GetSection(), drawing->GetPosition());
  // Guidelines are matched against the content rectangle, so the span must be recomputed first.
  followGuidelines(*drawing);
  tellObjectPlaced(moved);
  return 0;
}

ErrorCode DrawingEndCommand::Undo() {
  RDReportObject* drawing = nullptr;
  if (auto e = findObject(drawing)) return e;
  return before_.moveBack(*drawing, {});
}

}  // namespace vr
