#pragma once
#include "platform/draw/dc.h"

// Draws the outline of what a gesture would change or make.
inline void drawOutline(vr::CDC& dc, const vr::Rect& pixels) {
  dc.SelectPen({.style = vr::PenStyle::Dot, .width = 0});
  dc.SelectBrush({.style = vr::BrushStyle::Null});
  dc.Rectangle(pixels);
}
