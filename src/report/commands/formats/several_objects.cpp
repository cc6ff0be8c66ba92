#include "report/commands/formats/several_objects.h"

#include "report/commands/objects/object_fonts.h"
#include "report/definition/report_definition.h"
#include "report/objects/field_object.h"
#include "report/objects/object_format.h"
#include "report/text/text_object.h"

namespace vr {
namespace {

ErrorCode alignObject(RDReportObject& object, VRAlignment alignment) {
  if (auto* text = dynamic_cast<RDTextObject*>(&object)) text->SetHorAlignment(alignment);
  if (!object.IsFieldObject()) return 0;
  RDReportObjectFormat format = *object.GetObjectFormat();
  format.edit().horAlignment = alignment;
  return object.SetObjectFormat(format);
}

}  // namespace

SeveralObjectsCommand::SeveralObjectsCommand(RDReportDocument& report, Objects objects,
                                             std::function<ErrorCode(Objects)> change)
    : ReportCommand(report), change_(std::move(change)) {
  for (RDReportObject* object : objects) objects_.push_back(std::make_unique<AwaitedObject>(*object));
}

ErrorCode SeveralObjectsCommand::Do() {
  std::vector<RDReportObject*> objects;
  for (const std::unique_ptr<AwaitedObject>& awaited : std::exchange(objects_, {}))
    if (awaited->get()) objects.push_back(awaited->get());
  const ErrorCode failure = guarded([&] { return change_(objects); });
  GetReportDefinition().Changed(ChangeSeveralObjects);
  // Some may have changed already, and nothing brings them back: older commands have lost their ground.
  return failure ? recoverFrom(failure, document, [&] { return failure; }) : 0;
}

AlignObjectsCommand::AlignObjectsCommand(RDReportDocument& report, Objects objects, VRAlignment alignment)
    : SeveralObjectsCommand(report, objects, [=](Objects all) -> ErrorCode {
        for (RDReportObject* object : all)
          if (auto e = alignObject(*object, alignment)) return e;
        return 0;
      }) {}

ChangeObjectsFontCommand::ChangeObjectsFontCommand(RDReportDocument& report, Objects objects,
                                                   FontCharFormat changes)
    : SeveralObjectsCommand(report, objects, [changes = std::move(changes)](Objects all) {
        return SetObjectsFont(all, changes);
      }) {}

ChangeObjectsFontNameCommand::ChangeObjectsFontNameCommand(RDReportDocument& report, Objects objects,
                                                           std::string face)
    : SeveralObjectsCommand(
          report, objects, [face = std::move(face)](Objects all) { return SetObjectsFontName(all, face); }) {}

ChangeObjectsFontSizeCommand::ChangeObjectsFontSizeCommand(RDReportDocument& report, Objects objects,
                                                           int32_t points)
    : SeveralObjectsCommand(report, objects, [=](Objects all) { return SetObjectsFontSize(all, points); }) {}

ChangeObjectsFontStyleCommand::ChangeObjectsFontStyleCommand(RDReportDocument& report, Objects objects,
                                                             VRChangeFontStyle style, bool on)
    : SeveralObjectsCommand(report, objects,
                            [=](Objects all) { return SetObjectsFontStyle(all, style, on); }) {}

}  // namespace vr
