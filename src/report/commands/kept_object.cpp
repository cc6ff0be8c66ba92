#include "report/commands/kept_object.h"

#include "platform/ole/ole.h"
#include "report/bands/section.h"
#include "report/definition/report_definition.h"
#include "report/document/report_document.h"
#include "report/fields/field_definition.h"
#include "report/objects/blob_object.h"
#include "report/objects/drawing_object.h"
#include "report/objects/field_object.h"
#include "report/objects/ole_object.h"
#include "report/text/field_element.h"
#include "report/text/text_object.h"

namespace vr {
namespace {

// Answers the field of a field object, or the fields of a text in their order. Some may be null.
std::vector<RDFieldDefinition*> shownFields(const RDReportObject& object) {
  if (object.IsFieldObject()) return {object.GetFieldDefinition()};
  std::vector<RDFieldDefinition*> fields;
  if (const auto* text = dynamic_cast<const RDTextObject*>(&object))
    for (const RDFieldElement* element : text->GetFieldElements())
      fields.push_back(element->GetFieldDefinition());
  return fields;
}

ErrorCode replaceShownField(RDReportObject& object, int32_t index, RDFieldDefinition* field) {
  if (auto* fieldObject = dynamic_cast<RDFieldObject*>(&object)) {
    // The only failure is a format's formula that does not compile, and the object had that before.
    static_cast<void>(fieldObject->SetFieldDefinition(field));
    return 0;
  }
  const auto* text = dynamic_cast<RDTextObject*>(&object);
  RDFieldElement* element = text ? text->GetFieldElement(index) : nullptr;
  if (!element) return QMSetError(error::notSupported);
  element->SetFieldDefinition(field);
  return 0;
}

}  // namespace

ErrorCode KeptObject::keep(RDReportObject& object) {
  const RDReportDefinition* report = object.GetReportDefinition();
  if (!report || !object.CanCopy() || object.IsSubreportObject()) return QMSetError(error::notSupported);
  KeptObject kept;
  kept.location_ = report->GetObjectLocation(object);
  if (kept.location_ == ObjectLocation() || kept.location_.cell != ObjectLocation().cell)
    return QMSetError(error::notSupported);

  auto data = std::make_shared<COleDataSource>();
  if (auto e = object.CopyToDataSource(*data, {})) return e;
  if (auto e = kept.keepSummaries(object)) return e;
  kept.data_ = std::move(data);
  kept.position_ = object.GetPosition();
  kept.dispatchId_ = object.dispatchId;
  kept.ties_ = GuidelineTies(object);
  if (const auto* drawing = dynamic_cast<const RDDrawingObject*>(&object))
    kept.endSection_ = report->GetSectionIndex(drawing->GetEndSection());
  if (const auto* blob = dynamic_cast<const RDBlobFieldObject*>(&object))
    kept.sample_ = Sample{blob->GetPictureData(), blob->GetStreamNumber()};
  if (const auto* ole = dynamic_cast<const RDOleObject*>(&object); ole && ole->GetItem())
    kept.item_ = ole->GetItem()->GetRecord();
  *this = std::move(kept);
  return 0;
}

ErrorCode KeptObject::takeOut(RDReportObject& object) {
  if (auto e = keep(object)) return e;
  return object.GetReportDefinition()->RemoveObject(object);
}

ErrorCode KeptObject::putBack(RDReportDefinition& report) const {
  const std::vector<RDSection*>& sections = report.GetSections();
  if (!data_ || location_.section >= sections.size() || endSection_ >= std::ssize(sections))
    return QMSetError(error::notSupported);
  RDSection& section = *sections[location_.section];
  std::unique_ptr<RDReportObject> rebuilt;
  if (auto e = rebuild(section, rebuilt)) return e;
  if (auto e = ties_.restore(*rebuilt)) return e;
  // The definition's InsertObject would set the size again, and so round the scale of a picture anew.
  RDReportObject& object = section.InsertObject(std::move(rebuilt), location_.place);
  ObjectRectNotice notice(object, &section, object.GetContentRect());
  report.Changed(ChangeObjectInserted, &notice);
  return 0;
}

ErrorCode KeptObject::rebuild(RDSection& section, std::unique_ptr<RDReportObject>& object) const {
  if (auto e = guarded([&] { return RDReportObject::CreateFromDataObject(*data_, &section, object); }))
    return e;
  if (!object) return QMSetError(error::notSupported);
  object->SetPosition(position_);
  object->dispatchId = dispatchId_;
  if (auto* blob = dynamic_cast<RDBlobFieldObject*>(object.get()); blob && sample_) {
    const Size natural = *blob->GetNaturalSize();
    blob->SetPictureData(sample_->picture);
    blob->SetNaturalSize(natural);
    blob->SetStreamNumber(sample_->streamNumber);
  }
  if (auto* ole = dynamic_cast<RDOleObject*>(object.get()); ole && ole->GetItem())
    if (!ole->GetItem()->TakeRecord(item_)) return QMSetError(error::notSupported);
  return restoreSummaries(*object);
}

ErrorCode KeptObject::keepSummaries(const RDReportObject& object) {
  const std::vector<RDFieldDefinition*> fields = shownFields(object);
  for (int32_t i = 0; i < std::ssize(fields); ++i) {
    if (!fields[i] || !fields[i]->IsSummaryField()) continue;
    ShownSummary& summary = summaries_.emplace_back(ShownSummary{.index = i});
    if (auto e = SnapshotField(*object.GetReportDefinition(), *fields[i], summary.field)) return e;
  }
  return 0;
}

ErrorCode KeptObject::restoreSummaries(RDReportObject& object) const {
  for (const ShownSummary& summary : summaries_) {
    FieldReference field;
    if (auto e = RestoreField(*object.GetReportDefinition(), summary.field, field)) return e;
    if (auto e = replaceShownField(object, summary.index, field.get())) return e;
  }
  return 0;
}

}  // namespace vr
