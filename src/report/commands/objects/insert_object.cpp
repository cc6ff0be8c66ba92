#include "report/commands/objects/insert_object.h"

#include "report/bands/layout_edits.h"
#include "report/bands/section.h"
#include "report/commands/objects/followers.h"
#include "report/commands/sections/guided_resize.h"
#include "report/definition/report_definition.h"
#include "report/objects/blob_object.h"
#include "report/objects/drawing_object.h"

namespace vr {
namespace {

// Puts a new object into its section. Undo keeps it, and Redo brings back what was kept.
class EnterSection : public ReportCommand {
 public:
  EnterSection(RDReportDocument& report, std::unique_ptr<RDReportObject> object, const Rect& rect)
      : ReportCommand(report), object_(std::move(object)), rect_(rect) {}

  bool CanUndo() const override { return true; }
  ErrorCode Do() override {
    RDSection& section = *object_->GetSection();
    const bool isCopy = object_->GetSize() != Size{};  // What is pasted keeps its crop and its scale.
    RDReportObject& object = InsertObject(GetReportDefinition(), std::move(object_), section, rect_);
    location_ = FindObjectSection(object);
    if (auto* picture = dynamic_cast<RDBlobFieldObject*>(&object); picture && !isCopy)
      picture->RestorePictureGeometry(rect_.size(), {}, rect_);
    followGuidelines(object);
    return 0;
  }
  ErrorCode Undo() override {
    RDReportObject* object = GetObjectById(location_);
    if (!object) return QMSetError(error::notSupported);
    // A subreport cannot be kept. Its command has no undo, but a larger one that fails may take it back.
    return object->IsSubreportObject() ? RemoveObject(GetReportDefinition(), *object)
                                       : kept_.takeOut(*object);
  }
  ErrorCode Redo() override { return kept_.putBack(GetReportDefinition()); }

 private:
  std::unique_ptr<RDReportObject> object_;  // Null once it has entered.
  Rect rect_;
  ObjectLocation location_;
  KeptObject kept_;
};

}  // namespace

InsertObjectCommand::InsertObjectCommand(RDReportDocument& report, int32_t nameId, const RDSection& section,
                                         const Rect& rect)
    : ReportCommand(report, nameId), section_(GetSectionIndex(&section)), rect_(rect), steps_(document) {}

ErrorCode InsertObjectCommand::Do() {
  RDSection* section = GetSectionAt(section_);
  if (!section) return QMSetError(error::notSupported);
  // The default place, the greatest number, stands for none. A section with more objects could not be saved,
  // and its last ones could not be found again.
  if (section->GetObjects().GetSize() >= ObjectLocation().place)
    return QMSetError(error::insertedObjectNotPlaced);
  Rect rect = rect_;
  std::unique_ptr<RDReportObject> object;
  if (auto e = guarded([&] { return BuildObject(*section, rect, object); })) return e;
  if (!object) return QMSetError(error::notSupported);
  if (rect.size() == Size{})
    if (const auto natural = object->GetNaturalSize())
      rect = Rect{0, 0, natural->cx, natural->cy}.moved(rect.topLeft());
  // A chart does not stay in a page header or footer.
  if (RDSection* last = object->IsChartObject() ? sectionForChart(*section) : nullptr;
      last && last != section) {
    if (auto e = object->SetSection(last)) return e;
    section = last;
    section_ = GetSectionIndex(last);
    rect = rect.moved({0, -rect.top});
  }
  rect = findFreePlace(*object, *section, rect, sought_);
  return place(*section, rect, std::move(object));
}

ErrorCode InsertObjectCommand::place(RDSection& section, Rect rect, std::unique_ptr<RDReportObject> built) {
  PlacementRequest request{.arrival = Arrival::Inserted, .rect = rect};
  auto* drawing = dynamic_cast<RDDrawingObject*>(built.get());
  if (drawing) {
    request.endSection = drawing->GetEndSection();
    request.end = drawing->endPoint;
  }
  const Placement placement = planPlacement(*built, section, request);
  if (drawing) drawing->endPoint = placement.end;
  if (auto e = growSection(steps_, GetDocument(), section, placement.sectionHeight,
                           error::insertedObjectNotPlaced))
    return e;

  location_ = {.section = uint16_t(section_), .place = uint16_t(section.GetObjects().GetSize())};
  if (auto e = steps_.run(std::make_unique<EnterSection>(GetDocument(), std::move(built), placement.rect)))
    return QMSetError(error::insertedObjectNotPlaced, e);
  RDReportObject& object = *GetObjectById(location_);
  object.GetName();  // A name that is made later might not be the same in the report's file.
  takeStyleFromData(object);
  if (section.GetSectionOptions()->freeFormPlacement) return 0;
  // The baseline stays. The old height is left at 0, since the guideline has had no room for the object yet.
  const int32_t baseline = object.GetBaselineOrHeight();
  return steps_.run(createGuidedResizeCommand(GetDocument(), object,
                                              {placement.rect, placement.outerRect, baseline, baseline}));
}

}  // namespace vr
