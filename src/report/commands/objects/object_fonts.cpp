/*
 * Changes the font or border of a single object and makes the room that the new look needs. The
 * functions share one order: measure the object with its old look, make the change, then resize
 * from the old measures, which can no longer be read once the look has changed. If the change
 * fails, the resize is left out.
 */
#include "report/commands/objects/object_fonts.h"

#include <algorithm>

#include "framework/document/running_command.h"
#include "framework/draw/logical_font.h"
#include "report/commands/formats/font_commands.h"
#include "report/commands/text/text_room.h"
#include "report/definition/report_definition.h"
#include "report/formats/border.h"
#include "report/formats/font_colour.h"
#include "report/objects/field_object.h"
#include "report/objects/object_format.h"
#include "report/text/text_object.h"

namespace vr {

// Must be called while the object still has its old border, as the old outer height is read from
// it. The content keeps its size and moves right or down only if the new border would begin before
// 0. With content at 20 and a border that reaches out by 50, the outer edge is at -30, so the
// content moves by 30 to 50. Without a guideline, the old baseline is 0, which means not known.
MoveResizeRequest makeRoomForBorder(const RDReportObject& object, const RDAdornmentType& border) {
  const Rect content = object.GetContentRect(), outer = border->GetOuterRect(content);
  const int32_t baseline = object.GetBaselineOrHeight();
  return {.rect = content.moved({std::max(-outer.left, 0), std::max(-outer.top, 0)}),
          .newBaseline = baseline,
          .oldBaseline = object.FindGuidelineConnection() ? baseline : 0,
          .oldOuterHeight = object.GetFullRect().height()};
}

ErrorCode SetObjectFont(RDReportObject& object, const FontCharFormat& changes, std::optional<Color> colour) {
  if (!object.IsFieldObject() && !object.IsTextObject()) return QMSetError(error::notSupported);
  return doWithoutHistory(
      ChangeFontCommand(*object.GetReportDefinition()->GetDocument(), object, changes, colour));
}

static Rect rectInFont(const RDFieldObject& field, const LogicalFont& font) {
  Rect rect = field.GetContentRect();
  const LogicalFont* before = field.GetFont();
  // A field is not made smaller for a smaller font. This compares with the font that the field
  // still has, so it must run before the change.
  if (!before || font.GetMetrics().height <= before->GetMetrics().height) return rect;
  const Size needed = field.SizeForFont(font);
  // A field with a rotation grows to the right, another one downwards. The top left corner stays,
  // and a field that is large enough already keeps its size.
  if ((*field.GetObjectFormat())->rotation)
    rect.right = std::max(rect.right, rect.left + needed.cx);
  else
    rect.bottom = std::max(rect.bottom, rect.top + needed.cy);
  return rect;
}

static ErrorCode doIfAny(std::unique_ptr<QMCommand> growth) {
  // No command means that there is nothing to resize, which counts as success.
  return growth ? doWithoutHistory(std::move(*growth)) : ErrorCode(0);
}

ErrorCode GrowWithLook(RDTextObject& text, const std::function<ErrorCode()>& change) {
  if (auto e = text.ReadBackEdits()) return e;
  // Taken after the edits are read back, so that they count, and before the change, so that the
  // growth is reckoned from the old look.
  const TextExtent extent(text);
  if (auto e = change()) return e;
  return doIfAny(GrowWithText(*text.GetReportDefinition()->GetDocument(), text, extent));
}

ErrorCode GrowWithFont(RDReportObject& object, const LogicalFont& font,
                       const std::function<ErrorCode()>& change) {
  // For a text, the font is not looked at: its growth comes from the extent of what is written in
  // it.
  if (auto* text = dynamic_cast<RDTextObject*>(&object)) return GrowWithLook(*text, change);
  const auto* field = dynamic_cast<const RDFieldObject*>(&object);
  const Rect rect = field ? rectInFont(*field, font) : object.GetContentRect();
  if (auto e = change()) return e;
  return doIfAny(ResizeOnGuideline(*object.GetReportDefinition()->GetDocument(), object, rect));
}

ErrorCode SetObjectBorder(RDReportObject& object, const RDAdornmentType& border) {
  // Worked out before the border is set. For content 200 high whose border goes from 10 to 30 on
  // each side, the request holds the old outer height of 220, while the object measures 260 when
  // the move runs.
  const MoveResizeRequest request = makeRoomForBorder(object, border);
  if (auto e = object.SetAdornment(border)) return e;
  return doWithoutHistory(MoveResizeCommand(*object.GetReportDefinition()->GetDocument(), object, request));
}

}  // namespace vr
