/*
 * Builds one small command per suitable object while the constructor runs, then leaves doing,
 * undoing and redoing to the stepwise group they are added to. Alignment picks the kind of command
 * by the kind of object, whereas the three font classes merely fill in a FontCharFormat and pass
 * it to ChangeObjectsFontCommand. Do, Undo and Redo all hand the group's result to tell, which
 * announces the change once for the whole set.
 */
#include "report/commands/formats/several_objects.h"

#include "platform/base/units.h"
#include "report/commands/formats/font_commands.h"
#include "report/commands/formats/look_commands.h"
#include "report/definition/report_definition.h"
#include "report/objects/object_format.h"
#include "text_ids.h"

namespace vr {
namespace {

// The mask names the attribute to change, so a style switched off keeps its mask and sends zero
// effects: that clears italic instead of leaving it alone. Bold goes through the weight, not
// through an effect bit.
FontCharFormat fontStyle(VRChangeFontStyle style, bool on) {
  switch (style) {
    case vrCFSBold: return {.mask = CFM_BOLD, .weight = on ? kBoldFontWeight : kNormalFontWeight};
    case vrCFSItalic: return {.mask = CFM_ITALIC, .effects = on ? CFE_ITALIC : 0u};
    case vrCFSUnderline: return {.mask = CFM_UNDERLINE, .effects = on ? CFE_UNDERLINE : 0u};
  }
  QMThrowError(QMSetError(error::notSupported));
  return {};
}

}  // namespace

ErrorCode SeveralObjectsCommand::Do() {
  return tell(QMStepwiseGroupCommand::Do());
}
ErrorCode SeveralObjectsCommand::Undo() {
  return tell(QMStepwiseGroupCommand::Undo());
}
ErrorCode SeveralObjectsCommand::Redo() {
  return tell(QMStepwiseGroupCommand::Redo());
}

ErrorCode SeveralObjectsCommand::tell(ErrorCode failure) const {
  // A failed run sends no notice, and its error code goes back to the caller unchanged.
  if (!failure) GetReportDefinition().Changed(ChangeSeveralObjects);
  return failure;
}

AlignObjectsCommand::AlignObjectsCommand(RDReportDocument& report, Objects objects, VRAlignment alignment)
    : SeveralObjectsCommand(report, textId::changeFormat) {
  for (const RDReportObject* object : objects)
    if (object->IsTextObject()) {
      Add(std::make_unique<ChangeTextFormatCommand>(report, *object, alignment));
    } else if (object->IsFieldObject()) {
      // Starts from the field's whole format and alters the horizontal alignment alone, so that
      // the command carries the other settings along.
      RDReportObjectFormat format = *object->GetObjectFormat();
      format.edit().horAlignment = alignment;
      Add(std::make_unique<ChangeObjectFormatCommand>(report, *object, format));
    }
}

ChangeObjectsFontCommand::ChangeObjectsFontCommand(RDReportDocument& report, Objects objects,
                                                   const FontCharFormat& changes)
    : SeveralObjectsCommand(report, textId::changeFont) {
  for (const RDReportObject* object : objects)
    if (object->IsFieldObject() || object->IsTextObject())
      Add(std::make_unique<ChangeFontCommand>(report, *object, changes));
}

ChangeObjectsFontNameCommand::ChangeObjectsFontNameCommand(RDReportDocument& report, Objects objects,
                                                           std::string face)
    : ChangeObjectsFontCommand(report, objects, {.mask = CFM_FACE, .faceName = std::move(face)}) {}

// Sizes arrive in points and go on in twips, twenty to the point: 12 points become 240.
ChangeObjectsFontSizeCommand::ChangeObjectsFontSizeCommand(RDReportDocument& report, Objects objects,
                                                           int32_t points)
    : ChangeObjectsFontCommand(report, objects,
                               {.mask = CFM_SIZE, .size = uint32_t(points * kTwipsPerPoint)}) {}

ChangeObjectsFontStyleCommand::ChangeObjectsFontStyleCommand(RDReportDocument& report, Objects objects,
                                                             VRChangeFontStyle style, bool on)
    : ChangeObjectsFontCommand(report, objects, fontStyle(style, on)) {}

}  // namespace vr
