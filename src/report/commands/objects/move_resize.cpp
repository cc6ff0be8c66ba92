/*
 * Gives an object a new rectangle and brings sections, guidelines and grids into line with it. Do
 * looks the object up, resets indents that the new size has no room for, and then takes one of two
 * ways: resize for an object that stands by itself, resizeInGrid for one that belongs to a grid.
 * Both end in move, unless a guided resize does the whole work. The parts run through steps_, so
 * that they are undone and redone as one change.
 */
#include "report/commands/objects/move_resize.h"

#include "report/bands/section.h"
#include "report/commands/objects/reset_indents.h"
#include "report/commands/sections/guided_resize.h"
#include "report/definition/report_definition.h"
#include "report/formats/border.h"
#include "report/needs/grids.h"
#include "text_ids.h"

namespace vr {
namespace {

// The grid has a say in the size of such an object, so Do keeps it away from the placement and
// guideline work in resize.
bool isInGrid(const RDReportObject& object) {
  return object.IsFieldObjectInCrossTab() || object.IsTextObjectInCrossTab() ||
         object.IsInGridSectionHeading() || object.IsOlapGridSectionHeadingObject();
}

}  // namespace

MoveResizeCommand::MoveResizeCommand(RDReportDocument& report, const RDReportObject& object,
                                     const MoveResizeRequest& request)
    : ObjectCommand(report, textId::moveResize, object),
      request_(request),
      endSection_(GetSectionIndex(request.endSection)),
      steps_(document) {}

ErrorCode MoveResizeCommand::Do() {
  RDReportObject* object = nullptr;
  if (auto e = findObject(object)) return e;
  // Judged by the size that is asked for, while the object still has its old one. The reset is a
  // step of its own, so a later failure has something to take back.
  if (ResetIndentsCommand::IsNeededFor(*object, request_.rect.size()))
    if (auto e = steps_.run(std::make_unique<ResetIndentsCommand>(GetDocument(), *object))) return e;
  return isInGrid(*object) ? resizeInGrid(*object) : resize(*object);
}

ErrorCode MoveResizeCommand::resize(RDReportObject& object) {
  RDSection& section = *object.GetSection();
  const RDSection* endSection = GetSectionAt(endSection_);
  const Placement placement =
      planPlacement(object, section, {Arrival::Moved, request_.rect, endSection, request_.end});
  // Then the guidelines need no room for another height: they are arranged after the move.
  const bool onlyMoves = object.GetFullRect().height() == request_.oldOuterHeight &&
                         object.GetPosition().y != placement.rect.top;
  // The height compared is the one that the object has now, not that of the new rectangle. If it
  // was 300 high before the larger change and still is, and its top goes from 100 to 180, it only
  // moves. If that change has already made it 340 high, it goes to the guided resize. An old
  // height of 0, not known, makes an object of any real height count as resized.
  if (request_.arrange && !onlyMoves && !object.IsDrawingObject()) {
    auto guided =
        createGuidedResizeCommand(GetDocument(), object,
                                  {placement.rect, placement.outerRect, request_.newBaseline,
                                   request_.oldBaseline, request_.oldOuterHeight, request_.notice.tag});
    // Without a guided command, the plain way below does the work. The arrangement at its end is
    // then left out, as onlyMoves is false here.
    if (guided) return steps_.run(std::move(guided));
  }

  // The tag tells clients that typing has resized a text. No line or box has one.
  const uint16_t tag = object.IsDrawingObject() ? 0 : request_.notice.tag;
  // The section grows before the object moves, so that the new rectangle has room when it is set.
  if (auto e =
          growSection(steps_, GetDocument(), section, placement.sectionHeight, error::sectionNotGrown, tag))
    return e;
  // Stays empty for objects that are no drawings, and for a drawing without an end section, whose
  // end comes along with it.
  std::optional<DrawingEnd> end;
  if (endSection && object.IsDrawingObject()) {
    if (auto e = growSection(steps_, GetDocument(), *endSection, placement.endSectionHeight,
                             error::sectionNotGrown))
      return e;
    end = {endSection_, placement.end};
  }
  if (auto e = move(object, placement.rect, end)) return e;
  return request_.arrange && onlyMoves
             ? steps_.run(std::make_unique<ObjectsStateCommand>(GetDocument(), section))
             : 0;
}

// A cross-tab lays itself out anew when one of its cells gets another size, and then its section grows. For a
// text in the heading of a cube's grid, the section grows before.
ErrorCode MoveResizeCommand::resizeInGrid(RDReportObject& object) {
  const RDReportObject* grid = object.GetOwningGridObject();
  // Do may have reset the indents by now, so the error goes through abandon instead of being
  // returned directly.
  if (!grid) return steps_.abandon(QMSetError(error::notSupported));
  const auto growTo = [&](int32_t bottom) {
    return growSection(steps_, GetDocument(), *grid->GetSection(), bottom, error::sectionNotGrown);
  };
  const auto* headed = dynamic_cast<const OlapGridContents*>(grid);
  if (!headed || object.IsFieldObjectInCrossTab() || object.IsTextObjectInCrossTab()) {
    if (auto e = move(object, request_.rect)) return e;
    // The grid's bottom is read after the move, since the new size of the cell shows in it only
    // then.
    return growTo(grid->GetFullRect().bottom);
  }
  // GetRectForHeading cuts the growth to what the heading has room for.
  const Size before = object.GetSize();
  // Negative where the text gets smaller. If a text of 1000 by 200 is to be 1500 by 300, the
  // growth is 500 by 100. Should the heading have room for just 300 more in width, the call below
  // cuts it to 300 by 100, and the text becomes 1300 by 300.
  Size growth{request_.rect.width() - before.cx, request_.rect.height() - before.cy};
  if (auto e = growTo(headed->GetRectForHeading(object, growth).bottom)) return e;
  const Rect grown{0, 0, before.cx + growth.cx, before.cy + growth.cy};
  // The corner is the one that the text has now. Of the rectangle asked for, only the size counts
  // here.
  return move(object, grown.moved(object.GetContentRect().topLeft()));
}

ErrorCode MoveResizeCommand::Undo() {
  return undoGrowing(steps_, location_);
}

ErrorCode MoveResizeCommand::move(const RDReportObject& object, const Rect& rect,
                                  std::optional<DrawingEnd> end) {
  // A host that heard of a section's new height may have deleted the object.
  RDReportObject* there = nullptr;
  if (auto e = findObject(there)) return steps_.abandon(e);
  // Another object may stand at the location by now. Up to this test, the method uses the object
  // passed in for its address alone, because it may be gone.
  if (there != &object) return steps_.abandon(QMSetError(error::notSupported));
  GuidelineFollowing guidelines{.attach = request_.attach};
  // 0 stands for a baseline that is not known, and is not passed on as a position.
  if (request_.newBaseline) guidelines.baseline = request_.newBaseline;
  // The target is the object's own section, so this command does not carry it into another one.
  const ObjectTarget target{GetSectionIndex(object.GetSection()), rect, end, guidelines};
  return steps_.run(std::make_unique<ObjectMove>(GetDocument(), location_, target,
                                                 ObjectMove::Manner::Resized, request_.notice));
}

MoveOneObjectCommand::MoveOneObjectCommand(RDReportDocument& report, RDReportObject& object,
                                           const MoveResizeRequest& request)
    : MoveResizeCommand(report, object, request), object_(object) {}

}  // namespace vr
