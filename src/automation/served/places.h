// Places and sizes as clients give them: twips. One that no report can have ends the call with E_INVALIDARG.
#pragma once
#include "automation/served/body.h"
#include "report/bands/design_limits.h"

namespace vr {

inline Point checkedPoint(int32_t x, int32_t y) {
  const Point point{x, y};
  if (limitedPoint(point) != point) throw COleException(E_INVALIDARG);
  return point;
}

inline Rect checkedRect(int32_t left, int32_t top, int32_t right, int32_t bottom) {
  const Point start = checkedPoint(left, top), end = checkedPoint(right, bottom);
  if (end.x < start.x || end.y < start.y) throw COleException(E_INVALIDARG);
  return {start.x, start.y, end.x, end.y};
}

}  // namespace vr
