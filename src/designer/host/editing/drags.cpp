// A host drags the selected objects: the calls for single objects only collect steps, and the end makes one
// command of them.
#include "automation/served/places.h"
#include "designer/host/report_design.h"
#include "report/commands/fields/report_settings.h"
#include "report/commands/objects/guided_move.h"
#include "report/commands/objects/move_resize.h"

namespace vr {

Status ReportDesign::startChangingReportObjects(Ready, VRChangeObjectType type) {
  // Hosts know an unknown type by this status.
  if (type != vrMoveReportObject && type != vrResizeReportObject) return E_OUTOFMEMORY;
  drag_ = Drag{type};  // Esc ends a drag without an end: the next one forgets it.
  return {};
}

Status ReportDesign::moveOneReportObject(Ready, RDReportObject& moved, RDSection& section, int32_t x,
                                         int32_t y, RDSection* endSection, int32_t endX, int32_t endY) {
  const Point to = checkedPoint(x, y);
  if (&section != moved.GetSection()) return addMove(moved, section, to, endSection, {endX, endY});
  const Rect rect = Rect{0, 0, moved.GetWidth(), moved.GetHeight()}.moved(to);
  return addResize(moved, rect, endSection, {endX, endY});
}

Status ReportDesign::resizeOneReportObject(Ready, RDReportObject& resized, int32_t left, int32_t top,
                                           int32_t right, int32_t bottom, RDSection* section,
                                           RDSection* endSection, int32_t endX, int32_t endY) {
  const Rect rect = checkedRect(left, top, right, bottom);
  // Only lines and boxes can begin in another section when they are resized. All others stay in theirs.
  const bool leaves = section && section != resized.GetSection() && resized.IsDrawingObject();
  return leaves ? addMove(resized, *section, rect.topLeft(), endSection, {endX, endY})
                : addResize(resized, rect, endSection, {endX, endY});
}

// Moves an object to another section.
Status ReportDesign::addMove(RDReportObject& moved, const RDSection& section, Point to,
                             const RDSection* endSection, Point end) {
  if (!drag_) return E_UNEXPECTED;
  requireEndBelow(section, endSection);
  drag_->steps.push_back(std::make_unique<MoveOneGuidedObjectCommand>(
      object(), moved,
      GuidedMoveRequest{.section = section,
                        .position = to,
                        .endSection = endSection,
                        .end = endSection ? checkedPoint(end.x, end.y) : Point{},
                        .noticeFlag = 0}));  // only a step of a larger change (MoveNotice)
  return {};
}

// Within its section.
Status ReportDesign::addResize(RDReportObject& resized, const Rect& rect, const RDSection* endSection,
                               Point end) {
  if (!drag_) return E_UNEXPECTED;
  requireEndBelow(*resized.GetSection(), endSection);
  drag_->steps.push_back(std::make_unique<MoveOneObjectCommand>(
      object(), resized,
      MoveResizeRequest{.rect = rect,
                        .endSection = endSection,
                        .end = endSection ? checkedPoint(end.x, end.y) : Point{},
                        .notice = {.flags = 0}}));
  return {};
}

Status ReportDesign::endChangingReportObjects(Ready) {
  auto drag = std::exchange(drag_, {});
  if (!drag || drag->steps.empty()) return {};
  using Change = ChangeObjectsCommand::Change;
  auto command = std::make_unique<ChangeObjectsCommand>(
      object(), drag->type == vrMoveReportObject ? Change::Move : Change::Resize);
  for (auto& step : drag->steps) command->Add(std::move(step));
  return submit(std::move(command));
}

}  // namespace vr
