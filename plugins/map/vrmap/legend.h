// The key to a theme: titles, and a mark with a text for each entry.
#pragma once
#include "plugins/map/vrmap/look.h"

namespace vr::maps {

Size legendSize(const Theme&);  // pixels
void drawLegend(Canvas&, const Theme&, PointF topLeft);

}  // namespace vr::maps
