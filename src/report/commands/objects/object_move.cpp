#include "report/commands/objects/object_move.h"

#include "report/bands/layout_edits.h"
#include "report/bands/section.h"
#include "report/commands/command_steps.h"
#include "report/commands/objects/followers.h"
#include "report/definition/change.h"
#include "report/definition/report_definition.h"
#include "report/needs/charts.h"
#include "report/objects/drawing_object.h"

namespace vr {

ObjectMove::ObjectMove(RDReportDocument& report, const ObjectLocation& object, const ObjectTarget& target,
                       Manner manner, MoveNotice notice)
    : ObjectCommand(report, kNoName, object), target_(target), manner_(manner), notice_(notice) {}

ErrorCode ObjectMove::Do() {
  RDReportObject* object = nullptr;
  if (auto e = findObject(object)) return e;
  const RDSection* from = object->GetSection();
  RDSection* section = GetSectionAt(target_.section);
  if (!section) return QMSetError(error::notSupported);
  if (auto e = before_.keep(*object, location_)) return e;
  // A chart that has lost a field cannot be kept, but it moves all the same.
  chart_ = nullptr;
  if (const auto* chart = dynamic_cast<const AnalysisContents*>(object)) {
    chart_ = std::make_unique<KeptChart>();
    if (chart_->keep(GetReportDefinition(), *chart)) chart_ = nullptr;
  }
  if (ErrorCode failure = guarded([&] { return move(*object, *section); }))
    return recoverFrom(failure, document, [&] { return before_.moveBack(*object, notice_); });
  if (manner_ == Manner::Placed) takeStylesAfterMove(*object);
  if (section != from) location_ = FindObjectSection(*object);
  return 0;
}

ErrorCode ObjectMove::Undo() {
  RDReportObject* object = nullptr;
  if (auto e = findObject(object)) return e;
  if (auto e = before_.moveBack(*object, notice_)) return e;
  location_ = before_.location();
  if (chart_) return chart_->restore(GetReportDefinition(), dynamic_cast<AnalysisContents&>(*object));
  if (manner_ == Manner::Placed) takeStylesAfterMove(*object);
  return 0;
}

ErrorCode ObjectMove::move(RDReportObject& object, RDSection& section) {
  RDReportDefinition& report = GetReportDefinition();
  if (object.IsFieldObjectInCrossTab() || object.IsTextObjectInCrossTab()) {
    if (manner_ == Manner::Placed) return QMSetError(error::notSupported);
    ObjectSectionNotice notice(object, notice_.flags, notice_.tag);
    object.SetSize(target_.rect.size());  // The cross-tab places it.
    tellObjectMoved(notice);
    return 0;
  }
  if (target_.end && object.IsDrawingObject()) {
    if (auto e = moveDrawing(static_cast<RDDrawingObject&>(object), section, *target_.end)) return e;
  } else if (manner_ == Manner::Resized) {
    if (auto e = MoveObjectToSection(report, object, section, target_.rect, notice_.flags, notice_.tag))
      return e;
  }
  constexpr int32_t kNoIndex = -1;  // The move says where the object stands among the section's others.
  if (manner_ == Manner::Placed)
    if (auto e = PlaceObject(report, object, section, target_.rect.topLeft(), kNoIndex, notice_.flags))
      return e;
  followGuidelines(object, target_.guidelines);
  return 0;
}

// The report lets the end follow the start, so the wanted end is set again after the move. A level line ends
// in the section where it begins.
ErrorCode ObjectMove::moveDrawing(RDDrawingObject& drawing, RDSection& section, const DrawingEnd& end) {
  const auto* line = dynamic_cast<const RDLineObject*>(&drawing);
  RDSection* endSection = line && line->IsHorizontal() ? &section : GetSectionAt(end.section);
  if (!endSection) return QMSetError(error::notSupported);
  const auto setEnd = [&] {
    drawing.SetEndSection(endSection);
    drawing.endPoint = end.point;
  };
  const Point start = target_.rect.topLeft();
  const Size before = drawing.GetSize();
  setEnd();
  drawing.RecomputeSpan(&section, start);
  const Rect rect = Rect{0, 0, drawing.GetWidth(), drawing.GetHeight()}.moved(start);
  drawing.SetSize(before);
  if (auto e = MoveObjectToSection(GetReportDefinition(), drawing, section, rect, notice_.flags, notice_.tag))
    return e;
  // The report refuses a drawing that is wider than its mailing labels: then all stays as it was.
  if (drawing.GetContentRect() != rect) return before_.apply(drawing);
  setEnd();
  return 0;
}

}  // namespace vr
