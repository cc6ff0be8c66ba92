// Symbols are drawn shapes, chosen by a style's character.
#pragma once
#include "plugins/map/vrmap/canvas.h"

namespace vr::maps {

void drawSymbol(Canvas&, const Style&, PointF middle, double size);  // the size in pixels

}  // namespace vr::maps
