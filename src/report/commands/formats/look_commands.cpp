#include "report/commands/formats/look_commands.h"

#include "report/bands/section.h"
#include "report/commands/objects/object_fonts.h"
#include "report/commands/sections/section_command.h"
#include "report/definition/report_definition.h"
#include "report/document/report_document.h"
#include "report/fields/field_definition.h"
#include "report/needs/grids.h"
#include "report/objects/field_object.h"
#include "report/objects/object_format.h"
#include "report/objects/picture_object.h"
#include "text_ids.h"

namespace vr {
namespace {

ErrorCode keepFormat(const RDReportDefinition& report, const RDReportObjectFormat& format, Snapshot& kept) {
  return kept.write(report, [&](QMArchive& archive) { return format.WriteArchive(archive); });
}

Snapshot newFormat(const RDReportDocument& report, const RDReportObjectFormat& format) {
  Snapshot kept;
  QMThrowError(keepFormat(*report.GetReportDefinition(), format, kept));
  return kept;
}

class SetBorderValues : public ValueCommand<BorderValues, ObjectCommand> {
 public:
  SetBorderValues(RDReportDocument& report, const ObjectLocation& location, const BorderValues& border)
      : ValueCommand(border, report, kNoName, location) {}

 private:
  ErrorCode get(BorderValues& border) const override {
    RDReportObject* object = nullptr;
    if (auto e = findObject(object)) return e;
    border = **object->GetAdornment();
    return 0;
  }
  ErrorCode set(const BorderValues& border) override {
    RDReportObject* object = nullptr;
    if (auto e = findObject(object)) return e;
    RDAdornmentType adornment = *object->GetAdornment();
    adornment.SetValues(border);
    if (auto* grid = dynamic_cast<GridContents*>(object->GetOwningGridObject())) {
      ObjectSectionNotice notice(*object, 0, 0);
      if (auto e = object->SetAdornment(adornment)) return e;
      grid->OnBorderChanged();
      tellObjectMoved(notice);
    } else if (auto e = object->SetAdornment(adornment)) {
      return e;
    }
    ReportObjectNotice changed(*object);
    GetReportDefinition().Changed(ChangeObjectProperties, &changed);
    return 0;
  }
};

}  // namespace

// ---- The object's format

ChangeObjectFormatCommand::ChangeObjectFormatCommand(RDReportDocument& report, const RDReportObject& object,
                                                     const RDReportObjectFormat& format)
    : ValueCommand(newFormat(report, format), report, textId::changeFormat, object) {}

ErrorCode ChangeObjectFormatCommand::get(Snapshot& format) const {
  const RDReportObject* object = GetObject();
  return object ? keepFormat(GetReportDefinition(), *object->GetObjectFormat(), format)
                : QMSetError(error::notSupported);
}

ErrorCode ChangeObjectFormatCommand::set(const Snapshot& kept) {
  RDReportObject* object = nullptr;
  if (auto e = findObject(object)) return e;
  RDReportDefinition& report = GetReportDefinition();
  RDReportObjectFormat format;
  if (auto e = kept.read(report, [&](QMArchive& archive) { return format.ReadArchive(archive, report); }))
    return e;
  // Its formulas may ask for the field's value, and in a cross-tab for the grid. One that does not fit the
  // field stays stale, and says why when it runs.
  if (object->IsFieldObjectInCrossTab()) static_cast<void>(format.SetOwnerObject(object));
  static_cast<void>(format.SetCurrentFieldValueSource(object->GetFieldDefinition()));
  return report.SetObjectFormat(*object, format);
}

// ---- Its border

ChangeAdornmentCommand::ChangeAdornmentCommand(RDReportDocument& report, const RDReportObject& object,
                                               const BorderValues& border)
    : ObjectCommand(report, textId::changeAdornment, object), border_(border), steps_(document) {}

ErrorCode ChangeAdornmentCommand::Do() {
  RDReportObject* object = nullptr;
  if (auto e = findObject(object)) return e;
  if (border_ == **object->GetAdornment()) return 0;
  const MoveResizeRequest request = makeRoomForBorder(*object, RDAdornmentType(border_));
  if (auto e = steps_.run(std::make_unique<SetBorderValues>(GetDocument(), location_, border_))) return e;
  if (const RDReportObject* grid = object->GetOwningGridObject())  // It has made room by itself.
    return growSection(steps_, GetDocument(), *grid->GetSection(), grid->GetFullRect().bottom,
                       error::sectionNotGrown);
  return steps_.run(std::make_unique<MoveResizeCommand>(GetDocument(), *object, request));
}

ErrorCode ChangeAdornmentCommand::Undo() {
  return undoGrowing(steps_, location_);
}

// ---- Highlighting

HighlightingCommand::HighlightingCommand(RDReportDocument& report, const RDReportObject& field,
                                         std::vector<HighlightRule> rules)
    : ValueCommand(std::move(rules), report, textId::highlighting, field) {}

ErrorCode HighlightingCommand::Check() {
  RDFieldObject* object = nullptr;
  if (auto e = findObject(object)) return e;
  const RDFieldDefinition* field = object->GetFieldDefinition();
  return newValue().empty() || (field && field->IsNumeric()) ? 0 : QMSetError(error::notSupported);
}

ErrorCode HighlightingCommand::get(std::vector<HighlightRule>& rules) const {
  RDFieldObject* field = nullptr;
  if (auto e = findObject(field)) return e;
  rules = field->GetHighlightingConditions();
  return 0;
}

ErrorCode HighlightingCommand::set(const std::vector<HighlightRule>& rules) {
  RDFieldObject* field = nullptr;
  if (auto e = findObject(field)) return e;
  if (auto e = field->SetHighlightingConditions(rules)) return e;
  ObjectSectionNotice notice(*field, field->GetSection(), field->GetFullRect(),
                             field->HasConditionalFormulas(), 1);
  GetReportDefinition().Changed(ChangeObjectMoved, &notice);
  return 0;
}

// ---- Pictures

ChangePictureFormatCommand::ChangePictureFormatCommand(RDReportDocument& report,
                                                       const RDReportObject& picture,
                                                       const PictureScale& scale)
    : ObjectCommand(report, kNoName, picture), scale_(scale) {}

ErrorCode ChangePictureFormatCommand::Do() {
  RDGraphicObject* picture = nullptr;
  if (auto e = findObject(picture)) return e;
  if (scale_.scaleX <= 0 || scale_.scaleY <= 0) return QMSetError(error::notSupported);
  const Size natural =
      picture->GetNaturalSize().value_or(picture->GetCropScale().UnscaleSize(picture->GetSize()));
  PictureScale scale = scale_;
  scale.ClampCrop(natural);

  const int32_t borderBelow = picture->GetFullRect().bottom - picture->GetContentRect().bottom;
  const int32_t bottom = picture->GetPosition().y + scale.Apply(natural).cy + borderBelow;
  CommandSteps steps(document);
  if (auto e = growSection(steps, GetDocument(), *picture->GetSection(), bottom, error::sectionNotGrown))
    return e;
  const ErrorCode failure = GetReportDefinition().RecropPicture(*picture, scale);
  return failure ? steps.abandon(failure) : 0;
}

}  // namespace vr
