// How the line styles of borders and drawing objects are drawn. A double line is two solid ones.
#pragma once
#include "model/enums.h"
#include "platform/draw/dc.h"

namespace vr {

constexpr bool IsBrokenLine(VRLineStyle style) {
  return style == vrLSDashLine || style == vrLSDotLine;
}
constexpr PenStyle PenStyleFromLineStyle(VRLineStyle style) {
  return style == vrLSDashLine ? PenStyle::Dash : style == vrLSDotLine ? PenStyle::Dot : PenStyle::Solid;
}

}  // namespace vr
