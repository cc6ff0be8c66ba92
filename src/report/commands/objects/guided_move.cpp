/*
 * Moves an object to a position in the same or another section, with all that this requires. Do
 * checks the target, makes room, runs the followers, moves the object and arranges the sections if
 * asked to. These are steps of one list, and their order matters: the room must be there before
 * the object comes, and the followers compare the old section with the new one.
 */
#include "report/commands/objects/guided_move.h"

#include "report/bands/section.h"
#include "report/commands/objects/followers.h"
#include "report/commands/objects/shown_in.h"
#include "report/commands/sections/section_layout.h"
#include "report/definition/report_definition.h"
#include "text_ids.h"

namespace vr {

MoveResizeGuidedCommand::MoveResizeGuidedCommand(RDReportDocument& report, const RDReportObject& object,
                                                 const GuidedMoveRequest& request)
    : ObjectCommand(report, textId::moveResize, object),
      section_(GetSectionIndex(&request.section)),
      position_(request.position),
      arrangeOldSection_(request.arrangeOldSection),
      arrangeNewSection_(request.arrangeNewSection),
      noticeFlag_(request.noticeFlag),
      steps_(document) {
  // Without an end section end_ stays empty, and the move then carries no end point.
  if (request.endSection) end_ = {GetSectionIndex(request.endSection), request.end};
}

ErrorCode MoveResizeGuidedCommand::Do() {
  RDReportObject* object = nullptr;
  if (auto e = findObject(object)) return e;
  RDSection *from = object->GetSection(), *to = GetSectionAt(section_);
  const bool isInCrossTab = object->IsFieldObjectInCrossTab() || object->IsTextObjectInCrossTab();
  if (!to || isInCrossTab) return QMSetError(error::notSupported);
  // A move within the section skips this question, as the object stands there already.
  if (to != from && !isShownIn(*to, *object)) return QMSetError(error::invalidSection);
  // The report would move a chart on from a page header or footer. It goes to its last section at once, since
  // that one must get the room.
  if (RDSection* last = object->IsChartObject() ? sectionForChart(*to) : nullptr; last && last != to) {
    to = last;
    // The member changes too, so another run goes straight to this section. The y that was asked
    // for counted in the other section, so the chart starts at the top.
    section_ = GetSectionIndex(to);
    position_.y = 0;
  }
  // The rectangle is still empty; makeRoom fills it in, and the end point of a drawing.
  ObjectTarget target{section_, {}, end_, {}};
  if (auto e = makeRoom(*object, *to, target)) return e;
  if (auto e = runFollowers(steps_, GetDocument(), *object, *to)) return e;
  if (auto e = steps_.run(std::make_unique<ObjectMove>(GetDocument(), FindObjectSection(*object), target,
                                                       ObjectMove::Manner::Placed,
                                                       MoveNotice{.flags = noticeFlag_})))
    return e;
  // `from` was read before the move, for the object now answers with its new section.
  if (arrangeOldSection_)
    if (auto e = steps_.run(std::make_unique<ObjectsStateCommand>(GetDocument(), *from))) return e;
  return arrangeNewSection_ ? steps_.run(std::make_unique<ObjectsStateCommand>(GetDocument(), *to)) : 0;
}

ErrorCode MoveResizeGuidedCommand::makeRoom(const RDReportObject& object, const RDSection& section,
                                            ObjectTarget& target) {
  const RDSection* endSection = end_ ? GetSectionAt(end_->section) : nullptr;
  // The object keeps its size. One that is 300 wide and 200 high, asked for at 50, 40, covers 50
  // to 350 across and 40 to 240 down.
  const Rect asked = Rect{0, 0, object.GetWidth(), object.GetHeight()}.moved(position_);
  const Placement placement =
      planPlacement(object, section, {Arrival::Moved, asked, endSection, end_ ? end_->point : Point{}});
  // The plan may differ from what was asked, so the move uses its rectangle and the section grows
  // to its height.
  target.rect = placement.rect;
  if (auto e = growSection(steps_, GetDocument(), section, placement.sectionHeight, error::sectionNotGrown))
    return e;
  // Only a drawing ends in a section of its own, which may need room as well. An end section is
  // found only if end_ is set, so target.end holds a value here.
  if (!endSection || !object.IsDrawingObject()) return 0;
  target.end->point = placement.end;
  return growSection(steps_, GetDocument(), *endSection, placement.endSectionHeight, error::sectionNotGrown);
}

}  // namespace vr
