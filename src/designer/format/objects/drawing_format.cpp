#include "designer/format/objects/drawing_format.h"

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

ErrorCode ApplyDrawingChanges(RDDrawingObject& object, const DrawingFormat& before,
                              const DrawingFormat& now) {
  const auto take = [](const auto& old, const auto& changed, auto& target) {
    if (changed != old) target = changed;
  };
  if (now.lineStyle != before.lineStyle) object.SetLineStyle(now.lineStyle);
  take(before.extendToBottomOfSection, now.extendToBottomOfSection, object.extendToBottomOfSection);

  RDAdornmentType border = *object.GetAdornment();
  BorderValues& values = border.edit();
  take(before.lineWidth, now.lineWidth, values.lineWidth);
  take(before.lineColour, now.lineColour, values.borderColour);
  if (auto* box = dynamic_cast<RDBoxObject*>(&object)) {
    take(before.fillColour, now.fillColour, values.backColour);
    take(before.corner, now.corner, values.corner);
    take(before.DropsShadow(), now.DropsShadow(), values.dropShadow);
    take(before.ClosesAtPageBreak(), now.ClosesAtPageBreak(), box->closeAtPageBreak);
  }
  if (auto e = object.SetAdornment(border)) return e;

  if (now.suppressed == before.suppressed) return 0;
  RDReportObjectFormat format = *object.GetObjectFormat();
  format.edit().shown = !now.suppressed;
  return object.SetObjectFormat(format);
}

}  // namespace vr
