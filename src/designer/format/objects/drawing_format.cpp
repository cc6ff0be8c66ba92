#include "designer/format/objects/drawing_format.h"

#include "report/formats/line_pen.h"
#include "report/objects/drawing_object.h"
#include "report/objects/object_format.h"

namespace vr {

DrawingFormat GetDrawingFormat(const RDDrawingObject& object) {
  const BorderValues& border = **object.GetAdornment();
  DrawingFormat format{.lineStyle = VRLineStyle(object.GetLineStyle()),
                       .lineWidth = border.lineWidth,
                       .lineColour = border.borderColour,
                       .extendToBottomOfSection = object.extendToBottomOfSection,
                       .suppressed = !(*object.GetObjectFormat())->shown};
  if (const auto* box = dynamic_cast<const RDBoxObject*>(&object)) {
    format.fillColour = border.backColour;
    format.dropShadow = border.dropShadow;
    format.closeAtPageBreak = box->closeAtPageBreak;
    format.corner = border.corner;
  }
  return format;
}

DrawingFormat GetChangedFormat(const RDDrawingObject& object, const DrawingFormat& before,
                               const DrawingFormat& now) {
  DrawingFormat format = GetDrawingFormat(object);
  const auto take = [](const auto& old, const auto& changed, auto& target, bool isChosen = false) {
    if (isChosen || changed != old) target = changed;
  };
  take(before.lineStyle, now.lineStyle, format.lineStyle, now.chosen.lineStyle);
  if (!IsBrokenLine(format.lineStyle) || IsBrokenLine(now.lineStyle))  // It takes no width of a plain one.
    take(before.lineWidth, now.lineWidth, format.lineWidth, now.chosen.lineWidth);
  take(before.lineColour, now.lineColour, format.lineColour, now.chosen.lineColour);
  take(before.extendToBottomOfSection, now.extendToBottomOfSection, format.extendToBottomOfSection);
  take(before.suppressed, now.suppressed, format.suppressed);
  if (!dynamic_cast<const RDBoxObject*>(&object)) return format;
  take(before.fillColour, now.fillColour, format.fillColour, now.chosen.fillColour);
  take(before.corner, now.corner, format.corner);
  take(before.DropsShadow(), now.DropsShadow(), format.dropShadow);
  take(before.ClosesAtPageBreak(), now.ClosesAtPageBreak(), format.closeAtPageBreak);
  return format;
}

ErrorCode ApplyDrawingChanges(RDDrawingObject& object, const DrawingFormat& before,
                              const DrawingFormat& now) {
  const DrawingFormat own = GetDrawingFormat(object), wanted = GetChangedFormat(object, before, now);
  if (wanted.lineStyle != own.lineStyle) object.SetLineStyle(wanted.lineStyle);
  object.extendToBottomOfSection = wanted.extendToBottomOfSection;

  RDAdornmentType border = *object.GetAdornment();
  BorderValues& values = border.edit();
  values.lineWidth = wanted.lineWidth;
  values.borderColour = wanted.lineColour;
  if (auto* box = dynamic_cast<RDBoxObject*>(&object)) {
    values.backColour = wanted.fillColour;
    values.corner = wanted.corner;
    values.dropShadow = wanted.dropShadow;
    box->closeAtPageBreak = wanted.closeAtPageBreak;
  }
  if (auto e = object.SetAdornment(border)) return e;

  if (wanted.suppressed == own.suppressed) return 0;
  RDReportObjectFormat format = *object.GetObjectFormat();
  format.edit().shown = !wanted.suppressed;
  return object.SetObjectFormat(format);
}

}  // namespace vr
