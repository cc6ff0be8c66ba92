/*
 * Gives a field or text its new size while its baseline stays at the same height in the section,
 * and then makes room around its guideline. The room is the largest that any object on the
 * guideline needs above and below; this guideline and the next one are spaced by it, or the
 * section height is set if there is no next one. Do keeps the object's place and the section's
 * layout before it changes anything, because putBack serves both Undo and a Do that fails.
 */
#include "report/commands/sections/guided_resize.h"

#include <algorithm>

#include "report/bands/layout_edits.h"
#include "report/bands/section.h"
#include "report/commands/command_steps.h"
#include "report/definition/change.h"
#include "report/definition/report_definition.h"
#include "report/objects/drawing_object.h"
#include "report/objects/guideline.h"

namespace vr {
namespace {

// Answers null if the object hangs on none of them or on several.
RDGuideline* onlyHorizontalGuideline(const RDReportObject& object) {
  // Vertical guidelines and empty connections do not count. A second horizontal connection gives
  // null at once, whichever guideline it leads to.
  RDGuideline* only = nullptr;
  for (const RDGuidelineConnection* connection : object.GetConnections()) {
    if (!connection->guideline || !connection->guideline->IsHorizontal()) continue;
    if (only) return nullptr;
    only = connection->guideline;
  }
  return only;
}

struct Room {
  int32_t above = 0, below = 0;
};

// The room above and below the guideline that the other objects on it need.
Room roomOfOthers(const RDGuideline& guideline, const RDReportObject& changing) {
  Room room;
  for (const RDReportObject* object : guideline.GetObjects()) {
    // The changing object still has its old size here; resize adds its new one. If no other object
    // hangs on the guideline, both values stay 0.
    if (object == &changing) continue;
    const Rect content = object->GetContentRect(), outer = object->GetFullRect();
    const int32_t baseline = object->GetBaselineOrHeight();
    // With an outer top of 100, a content top of 110, a baseline of 20 and an outer bottom of 150,
    // the object needs 10 + 20 = 30 above and 150 - 110 - 20 = 20 below: together its outer height
    // of 50.
    room.above = std::max(room.above, content.top - outer.top + baseline);
    room.below = std::max(room.below, outer.bottom - content.top - baseline);
  }
  return room;
}

// Lines and boxes count by their end point, taken from the spanning objects, and not by their own
// rectangle. The changing object is left out, and a section with nothing else gives 0.
int32_t contentBottom(const RDSection& section, const RDReportObject& changing) {
  int32_t bottom = 0;
  for (auto& object : section.GetObjects())
    if (object.get() != &changing && !object->IsDrawingObject())
      bottom = std::max(bottom, object->GetFullRect().bottom);
  for (const RDDrawingObject* drawing : section.GetSpanningObjects())
    bottom = std::max(bottom, drawing->endPoint.y);
  return bottom;
}

}  // namespace

std::unique_ptr<QMCommand> createGuidedResizeCommand(RDReportDocument& report, const RDReportObject& object,
                                                     const GuidedResize& wanted) {
  if ((!object.IsFieldObject() && !object.IsTextObject()) || object.IsFieldObjectInCrossTab() ||
      object.IsTextObjectInCrossTab() || !onlyHorizontalGuideline(object))
    return nullptr;
  // A new object passes 0 as its old outer height, so it gets a command even if its baselines are
  // equal, provided that its outer rectangle has a height.
  if (wanted.newBaseline == wanted.oldBaseline && wanted.outerRect.height() == wanted.oldOuterHeight)
    return nullptr;
  return std::make_unique<GuidedResizeCommand>(report, object, wanted);
}

ErrorCode GuidedResizeCommand::Do() {
  RDReportObject* object = nullptr;
  if (auto e = findObject(object)) return e;
  // Looked up again on each Do, as the command holds no guideline and the object may have left it
  // since the command was made.
  RDGuideline* guideline = onlyHorizontalGuideline(*object);
  if (!guideline) return QMSetError(error::notSupported);
  if (auto e = place_.keep(*object, location_)) return e;
  if (auto e = layout_.keep(*object->GetSection())) return e;
  const ErrorCode failure = guarded([&] { return resize(*object, *guideline); });
  return failure ? recoverFrom(failure, document, [&] { return putBack(*object); }) : 0;
}

ErrorCode GuidedResizeCommand::Undo() {
  RDReportObject* object = nullptr;
  if (auto e = findObject(object)) return e;
  return putBack(*object);
}

ErrorCode GuidedResizeCommand::putBack(RDReportObject& object) const {
  // The layout goes back first, so that the object returns to a section whose guidelines and
  // height are restored.
  if (auto e = layout_.restore(*object.GetSection(), wanted_.tag)) return e;
  return place_.moveBack(object, {.tag = wanted_.tag});
}

ErrorCode GuidedResizeCommand::resize(RDReportObject& object, RDGuideline& guideline) {
  RDReportDefinition& report = GetReportDefinition();
  RDSection& section = *object.GetSection();
  const int32_t baseline = wanted_.newBaseline;
  Room room = roomOfOthers(guideline, object);
  room.above = std::max(room.above, wanted_.rect.top - wanted_.outerRect.top + baseline);
  room.below = std::max(room.below, wanted_.outerRect.bottom - wanted_.rect.top - baseline);
  // A side for which no object needs room falls back to the spacing that the guideline has itself.
  if (!room.above) room.above = guideline.GetSpaceAbove();
  if (!room.below) room.below = guideline.GetSpaceBelow();

  // With an old baseline of 20 and a new one of 26 the object moves by -6: a top of 100 becomes
  // 94, and 94 + 26 is again 120.
  const Point up{0, wanted_.oldBaseline - baseline};  // The new baseline comes to lie where the old one was.
  if (auto e = MoveObject(report, object, wanted_.rect.moved(up), 0, wanted_.tag)) return e;

  // A space of kNoPosition is what the guidelines ask for by themselves.
  const auto moveGuideline = [&](RDGuideline& moved, int32_t above, int32_t below) {
    if (!moved.EnsureSpacing(above, below, &object, baseline)) return;
    GuidelineChangeNotice notice(wanted_.tag);
    report.Changed(ChangeGuidelines, &notice);
  };
  // This guideline is asked only for the room above it. The room below it is the business of the
  // next guideline or, after the last one, of the section's height.
  RDGuideline* next = guideline.GetNext();
  moveGuideline(guideline, room.above, kNoPosition);
  if (next) {
    moveGuideline(*next, kNoPosition, room.below);
  } else {
    // The position is read after the guideline has moved. At 300 with 40 needed below and other
    // contents down to 320, the height becomes 340.
    const int32_t height = std::max(contentBottom(section, object), guideline.GetPosition() + room.below);
    SetSectionHeight(report, section, height, false, wanted_.tag);  // never lower than its contents need
  }
  return 0;
}

}  // namespace vr
