/*
 * Works out the corners of a link line, and whether a point lies on it, from the two ends where it
 * meets the boxes. The stubs are tested first, then the slanted part between them.
 */
#include "designer/linking/link_line.h"

#include <algorithm>
#include <cstdlib>

namespace vr {
namespace {

constexpr int32_t kStubLength = 10, kHitDistance = 3;

bool isNear(double expected, int32_t actual) {
  return std::abs(actual - int32_t(expected + 0.5)) <= kHitDistance;
}

}  // namespace

std::array<Point, 4> LinkLine::GetCorners() const {
  const Point from = start.at, to = end.at;
  // A line is drawn without its last point, hence the + 1.
  return {from, {from.x + kStubLength, from.y}, {to.x - kStubLength, to.y}, {to.x + 1, to.y}};
}

bool LinkLine::HitTest(Point p) const {
  const Point from = start.at, to = end.at;
  if (p.x > from.x && p.x <= from.x + kStubLength && std::abs(p.y - from.y) <= kHitDistance) return true;
  if (p.x >= to.x - kStubLength && p.x < to.x && std::abs(p.y - to.y) <= kHitDistance) return true;

  const Rect spanned = Rect{from.x, from.y, to.x, to.y}.normalized().inflated(kHitDistance, kHitDistance);
  if (!spanned.contains(p)) return false;
  const int32_t across = to.x - from.x - 2 * kStubLength, down = to.y - from.y;
  if (across == 0 && down == 0) return false;
  const Point along = {p.x - from.x - kStubLength, p.y - from.y};
  // Dividing by the longer side avoids a zero divisor and keeps the slope at most 1. From (100,
  // 50) to (220, 100), across is 100 and down 50. The point (160, 77) lies 50 along, where 25 is
  // expected and 27 found, so it hits.
  if (std::abs(across) >= std::abs(down)) return isNear(double(along.x) * down / across, along.y);
  return isNear(double(along.y) * across / down, along.x);
}

}  // namespace vr
