/*
 * Moves one object within the drawing order of its section and remembers both places. Do turns the
 * command's name into a direction and lets ChangeObjectOrder find the new place; Undo and Redo go
 * straight to a remembered place through moveTo, so they need a Do that succeeded.
 */
#include "report/commands/formats/stacking_order.h"

#include "report/bands/layout_edits.h"
#include "report/bands/section.h"
#include "report/definition/change.h"
#include "report/definition/report_definition.h"
#include "text_ids.h"

namespace vr {
namespace {

std::optional<ObjectOrder> orderNamed(int32_t nameId) {
  switch (nameId) {
    case textId::bringForward: return ObjectOrder::Forward;
    case textId::bringToFront: return ObjectOrder::ToFront;
    case textId::sendBackward: return ObjectOrder::Backward;
    case textId::sendToBack: return ObjectOrder::ToBack;
  }
  return {};
}

}  // namespace

ErrorCode StackingOrderCommand::Do() {
  RDReportObject* object = nullptr;
  if (auto e = findObject(object)) return e;
  const std::optional<ObjectOrder> order = orderNamed(nameId_);
  // An unknown name and an object that cannot go further both end as kNotFound, before any place
  // is recorded.
  const int32_t place = order ? ChangeObjectOrder(GetReportDefinition(), *object, *order) : kNotFound;
  if (place == kNotFound) return QMSetError(error::notSupported);
  // The old place must be read before the next line overwrites it.
  oldPlace_ = location_.place;
  newPlace_ = location_.place = uint16_t(place);
  return 0;
}

ErrorCode StackingOrderCommand::moveTo(uint16_t place) {
  RDReportObject* object = nullptr;
  if (auto e = findObject(object)) return e;
  RDSection* section = object->GetSection();
  section->SetObjectIndex(*object, place);
  location_.place = place;
  ObjectRectNotice notice(*object, section, object->GetContentRect());
  GetReportDefinition().Changed(ChangeObjectInserted, &notice);
  return 0;
}

}  // namespace vr
