/*
 * Deletes one object, or several, as commands that can be undone unless a subreport is among them.
 * The single command lets KeptObject take the object out and may then arrange the section as a
 * second step; Undo takes these back in the opposite order. The group makes one single command for
 * each object that is still there when its turn comes.
 */
#include "report/commands/objects/clear_objects.h"

#include <algorithm>

#include "report/bands/layout_edits.h"
#include "report/commands/sections/section_layout.h"
#include "report/definition/report_definition.h"
#include "report/document/report_document.h"
#include "text_ids.h"

namespace vr {

ClearObjectCommand::ClearObjectCommand(RDReportDocument& report, const RDReportObject& object, Layout layout)
    : ObjectCommand(report, textId::clearObject, object),
      canUndo_(!object.IsSubreportObject()),
      layout_(layout),
      arrangement_(document) {}

ErrorCode ClearObjectCommand::Do() {
  RDReportObject* object = nullptr;
  if (auto e = findObject(object)) return e;
  // Taken before the deletion, since the object can no longer be asked for its section when the
  // layout step needs it.
  const RDSection& section = *object->GetSection();
  // KeptObject refuses a subreport, so that one is removed directly and nothing is kept.
  if (auto e = canUndo_ ? kept_.takeOut(*object) : RemoveObject(GetReportDefinition(), *object)) return e;
  if (layout_ == Layout::Stays) return 0;
  const ErrorCode failure = arrangement_.run(std::make_unique<ObjectsStateCommand>(GetDocument(), section));
  return failure ? recoverFrom(failure, document, [&] { return kept_.putBack(GetReportDefinition()); }) : 0;
}

ErrorCode ClearObjectCommand::Undo() {
  // The layout was arranged without the object, so it goes back first. With Layout::Stays there is
  // no such step.
  if (auto e = arrangement_.undo()) return e;
  return kept_.putBack(GetReportDefinition());
}

ClearObjectsCommand::ClearObjectsCommand(RDReportDocument& report, std::span<RDReportObject* const> objects)
    : QMUndoGroupCommand(report, textId::clearObjects),
      canUndo_(std::ranges::none_of(objects, &RDReportObject::IsSubreportObject)) {
  for (RDReportObject* object : objects) objects_.push_back(std::make_unique<AwaitedObject>(*object));
}

// Some objects take others with them, so one may be gone when its turn comes.
ErrorCode ClearObjectsCommand::Do() {
  // What stands in a grid goes only with its group or its summary. The others need not go first to find out.
  if (std::ranges::any_of(objects_, [](const auto& awaited) {
        return awaited->get() && awaited->get()->GetOwningGridObject();
      }))
    return QMSetError(error::notSupported);
  // The list is moved out of the member, so objects_ is already empty when the first child runs,
  // and the entries end with the loop.
  for (const std::unique_ptr<AwaitedObject>& awaited : std::exchange(objects_, {}))
    if (const RDReportObject* object = awaited->get())
      if (auto e = children_.run(std::make_unique<ClearObjectCommand>(GetDocument(), *object))) return e;
  return 0;
}

}  // namespace vr
