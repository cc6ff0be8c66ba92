// Draws a layout on a device context.
#pragma once
#include "platform/draw/dc.h"
#include "plugins/chart/qztsdk80/shapes.h"

namespace vr::chartEngine {

// The layout fills the rectangle, which is in the context's units.
void drawLayout(const Layout&, CDC&, const Rect&);

}  // namespace vr::chartEngine
