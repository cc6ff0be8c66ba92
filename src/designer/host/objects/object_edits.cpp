// The place and the order of an object.
#include <algorithm>

#include "automation/served/places.h"
#include "designer/host/objects/object_design.h"
#include "report/commands/formats/stacking_order.h"
#include "report/commands/objects/guided_move.h"
#include "report/commands/objects/move_resize.h"
#include "report/objects/drawing_object.h"
#include "text_ids.h"

namespace vr {

Status ObjectDesign::changeObjectBounds(Ready, int32_t left, int32_t top, int32_t right, int32_t bottom,
                                        RDSection* endSection, int32_t endX, int32_t endY) {
  // The end is measured against the section the object is in now, since changing the bounds does
  // not move it to another.
  requireEndBelow(*object().GetSection(), endSection);
  // Without an end section, endX and endY are ignored and not even checked: a host may pass 500
  // and 500, and the request still holds an empty point.
  return submit<MoveResizeCommand>(object(),
                                   MoveResizeRequest{.rect = checkedRect(left, top, right, bottom),
                                                     .endSection = endSection,
                                                     .end = endSection ? checkedPoint(endX, endY) : Point{}});
}

Status ObjectDesign::moveObject(Ready, RDSection& section, int32_t newX, int32_t newY, RDSection* endSection,
                                int32_t endX, int32_t endY) {
  // Here the end must suit the section the object moves to, not the one it leaves.
  requireEndBelow(section, endSection);
  return submit<MoveResizeGuidedCommand>(
      object(), GuidedMoveRequest{.section = section,
                                  .position = checkedPoint(newX, newY),
                                  .endSection = endSection,
                                  .end = endSection ? checkedPoint(endX, endY) : Point{}});
}

// ---- The drawing order

namespace {

// The text id in name is all that the command learns about the move, so it picks the move as well
// as its wording. The flag towardsFront serves only canMoveObjectOrder.
struct OrderMove {
  VRObjectMoveDirection direction;
  int32_t name;
  bool towardsFront;
};
constexpr OrderMove kOrderMoves[] = {{vrMoveForward, textId::bringForward, true},
                                     {vrMoveBackward, textId::sendBackward, false},
                                     {vrMoveToFront, textId::bringToFront, true},
                                     {vrMoveToBack, textId::sendToBack, false}};

// The direction comes from a host and may be any number; null stands for one that is not in the
// table.
const OrderMove* findOrderMove(VRObjectMoveDirection direction) {
  const auto* found = std::ranges::find(kOrderMoves, direction, &OrderMove::direction);
  return found == std::end(kOrderMoves) ? nullptr : found;
}

}  // namespace

One ObjectDesign::canMoveObjectOrder(VRObjectMoveDirection direction) const {
  const OrderMove* const move = findOrderMove(direction);
  const RDSection* const section = object().GetSection();
  // An object without a section has no neighbours to pass, so the answer is no, as for an unknown
  // direction.
  if (!move || !section || !object().CanMove()) return 0;
  const int32_t place = section->IndexOfObject(&object());
  // A higher index is nearer the front. With the object at 1 of four, moving forward looks at 2
  // and 3, moving backward at 0. One neighbour in the same layer is enough, so one step and the
  // whole way get the same answer. The test against place is needed going back: there i > place is
  // false for the object itself too, and it would count as its own neighbour.
  for (int32_t i = 0; i < section->GetObjects().GetSize(); ++i)
    if (i != place && (i > place) == move->towardsFront && AreInOneLayer(*section->GetObjects()[i], object()))
      return 1;
  return 0;
}

Status ObjectDesign::moveObjectOrder(Ready, VRObjectMoveDirection direction) {
  const OrderMove* const move = findOrderMove(direction);
  // An unknown direction changes nothing, and is no failure.
  return move ? submit<StackingOrderCommand>(object(), move->name) : Status();
}

}  // namespace vr
