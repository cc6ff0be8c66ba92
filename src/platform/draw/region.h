// Regions as rectangles that do not overlap.
#pragma once
#include <vector>

#include "platform/base/types.h"

namespace vr {

using Boxes = std::vector<Rect>;
Boxes intersected(const Boxes&, const Rect&);
Boxes intersected(const Boxes&, const Boxes&);
Boxes without(const Boxes&, const Rect&);
Boxes united(Boxes, const Rect&);
Boxes regionOf(std::vector<Rect> anyRects);  // they may overlap
Rect boundsOf(const Boxes&);

}  // namespace vr
