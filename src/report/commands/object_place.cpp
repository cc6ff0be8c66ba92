/*
 * Records how an object stands in the report and writes that back onto it later. ObjectPlace::keep
 * reads a live object and changes nothing in the report. apply writes the kept state to an object
 * that is already in its section; moveBack first carries the object across sections, then calls
 * apply, then sends the notice. Sections are held by index, and shown fields by their position in
 * the list that ShownFieldsOf builds, so both orders must be the same again when the state is
 * restored.
 */
#include "report/commands/object_place.h"

#include "report/bands/section.h"
#include "report/definition/change.h"
#include "report/definition/report_definition.h"
#include "report/fields/field_definition.h"
#include "report/objects/drawing_object.h"
#include "report/objects/field_object.h"
#include "report/objects/picture_object.h"
#include "report/text/field_element.h"
#include "report/text/text_object.h"

namespace vr {
namespace {

// Answers null for an object that stands in no grid.
GridContents* gridOf(const RDReportObject& object) {
  return dynamic_cast<GridContents*>(object.GetOwningGridObject());
}

// The fields of a text, or of all texts in a grid.
std::vector<RDFieldElement*> fieldsInTextsOf(const RDReportObject& object) {
  std::vector<RDFieldElement*> fields;
  const auto add = [&](const RDReportObject& one) {
    if (const auto* text = dynamic_cast<const RDTextObject*>(&one))
      std::ranges::copy(text->GetFieldElements(), std::back_inserter(fields));
  };
  // The object itself may be a text, or a grid whose objects are visited next. For anything else
  // the list stays empty.
  add(object);
  if (const auto* grid = dynamic_cast<const GridContents*>(&object)) grid->ForEachObject(add);
  return fields;
}

}  // namespace

std::vector<RDFieldDefinition*> ShownFieldsOf(const RDReportObject& object) {
  // A field object gives a list of one, and that one may be null.
  if (object.IsFieldObject()) return {object.GetFieldDefinition()};
  std::vector<RDFieldDefinition*> fields;
  for (const RDFieldElement* element : fieldsInTextsOf(object))
    fields.push_back(element->GetFieldDefinition());
  return fields;
}

// The index counts as in ShownFieldsOf, and a field object ignores it. A null field leaves a field
// object as it is, but is handed on to the element of a text.
ErrorCode ReplaceShownField(RDReportObject& object, int32_t index, RDFieldDefinition* field) {
  if (auto* fieldObject = dynamic_cast<RDFieldObject*>(&object)) {
    if (field) showField(*fieldObject, *field);
    return 0;
  }
  const std::vector<RDFieldElement*> elements = fieldsInTextsOf(object);
  // A negative index fails here too: as size_t, -1 is larger than any list.
  if (size_t(index) >= elements.size()) return QMSetError(error::notSupported);
  elements[size_t(index)]->SetFieldDefinition(field);
  return 0;
}

void showField(RDFieldObject& object, RDFieldDefinition& field) {
  if (GridContents* grid = field.IsSummaryField() ? gridOf(object) : nullptr)
    grid->ReplaceSummary(field, object);
  else  // The only failure is a format's formula that does not compile, which stays as it is.
    static_cast<void>(object.SetFieldDefinition(&field));
}

// The new list is built aside and replaces the old one only at the end, so a failure leaves the
// earlier summaries in place.
ErrorCode ShownSummaries::keep(const RDReportObject& object) {
  std::vector<Shown> kept;
  const std::vector<RDFieldDefinition*> fields = ShownFieldsOf(object);
  for (int32_t i = 0; i < std::ssize(fields); ++i) {
    // Skipped fields still count. Of a name, a sum, a null and a sum, the entries kept have the
    // indexes 1 and 3.
    if (!fields[i] || !fields[i]->IsSummaryField()) continue;
    if (auto e = SnapshotField(*object.GetReportDefinition(), *fields[i], kept.emplace_back(Shown{i}).field))
      return e;
  }
  summaries_ = std::move(kept);
  return 0;
}

ErrorCode ShownSummaries::restore(RDReportObject& object) const {
  for (const Shown& shown : summaries_) {
    FieldReference field;
    if (auto e = RestoreField(*object.GetReportDefinition(), shown.field, field)) return e;
    if (auto e = ReplaceShownField(object, shown.index, field.get())) return e;
  }
  return 0;
}

ErrorCode ObjectPlace::keep(const RDReportObject& object, const ObjectLocation& location) {
  if (location == ObjectLocation()) return QMSetError(error::notSupported);
  location_ = location;
  if (auto e = summaries_.keep(object)) return e;
  rect_ = object.GetContentRect();
  const GridContents* grid = gridOf(object);
  grid_ = grid ? std::make_unique<GridSizes>(grid->GetSizes()) : nullptr;
  ties_ = GuidelineTies(object);
  // scale_ and endSection_ are set for pictures and drawings alone. apply takes them as proof of
  // the object's type when it casts.
  if (const auto* picture = dynamic_cast<const RDGraphicObject*>(&object)) scale_ = picture->GetCropScale();
  if (const auto* drawing = dynamic_cast<const RDDrawingObject*>(&object)) {
    endSection_ = object.GetReportDefinition()->GetSectionIndex(drawing->GetEndSection());
    end_ = drawing->endPoint;
  }
  return 0;
}

ErrorCode ObjectPlace::apply(RDReportObject& object) const {
  const std::vector<RDSection*>& sections = object.GetReportDefinition()->GetSections();
  // Checked before anything is changed. With five sections an end index of 4 passes, and 5 fails.
  if (endSection_ >= std::ssize(sections)) return QMSetError(error::notSupported);
  if (auto e = ties_.restore(object)) return e;
  if (auto e = summaries_.restore(object)) return e;
  // A grid places its objects itself, and what is resized there takes others along.
  if (GridContents* grid = grid_ ? gridOf(object) : nullptr)
    grid->SetSizes(*grid_);
  else if (!location_.isInGrid())
    object.SetRect(rect_);
  else
    object.SetSize(rect_.size());
  // Must follow the new size, since a size brings a scale of its own that would replace the kept
  // one.
  if (scale_) static_cast<RDGraphicObject&>(object).RestoreCropScale(*scale_);
  if (endSection_ != kNotFound) {
    auto& drawing = static_cast<RDDrawingObject&>(object);
    drawing.SetEndSection(sections[endSection_]);
    drawing.endPoint = end_;
  }
  return 0;
}

ErrorCode ObjectPlace::moveBack(RDReportObject& object, MoveNotice told) const {
  RDReportDefinition& report = *object.GetReportDefinition();
  if (location_.section >= report.GetSections().size()) return QMSetError(error::notSupported);
  RDSection &from = *object.GetSection(), &to = *report.GetSections()[location_.section];
  // Made while the object still stands at its present place, which the notice has to name as the
  // old one.
  ObjectSectionNotice notice(object, told.flags, told.tag);
  if (&from != &to) {
    // Horizontal guidelines belong to the section that the object leaves. apply ties it to the
    // kept ones again.
    object.DetachHorizontalGuidelines();
    to.InsertObject(from.RemoveObject(object), location_.place);
  }
  if (auto e = apply(object)) return e;
  tellObjectMoved(notice);
  return 0;
}

}  // namespace vr
