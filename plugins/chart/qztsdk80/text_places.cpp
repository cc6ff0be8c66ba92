/*
 * Tells whether a text has room beside what already stands in the chart. isFree() first holds it
 * against the chart's borders, then compares it with the taken rectangles in the cells that its
 * bounding box touches. It reserves nothing: who uses the place has to call take().
 */
#include "plugins/chart/qztsdk80/text_places.h"

#include <algorithm>
#include <cmath>

#include "plugins/chart/qztsdk80/scale.h"

namespace vr::chartEngine {
namespace {

constexpr double kCell = 24, kTouch = .01;  // points: a cell's side, and by how much texts may meet

RectF boundsOf(const std::array<PointF, 4>& corners) {
  RectF box = kNoArea;
  for (const PointF& p : corners) box = around(box, p);
  return box;
}

// Two rectangles are apart if a side of one of them has the other one wholly beyond it.
bool isApartAlong(const std::array<PointF, 4>& a, const std::array<PointF, 4>& b) {
  for (size_t side = 0; side < 2; ++side) {
    const PointF way = a[side + 1] - a[side];
    auto extentOf = [&](const std::array<PointF, 4>& corners) {
      Extent extent;
      for (const PointF& p : corners) extent.add(p.x * way.x + p.y * way.y);
      return extent;
    };
    const Extent one = extentOf(a), other = extentOf(b);
    // The extents are products with way, so they are stretched by that side's length, and the
    // tolerance has to be stretched alike.
    const double touch = kTouch * std::hypot(way.x, way.y);
    if (one.high <= other.low + touch || other.high <= one.low + touch) return true;
  }
  return false;
}

}  // namespace

template <class Visit>
void TextPlaces::eachCell(const Corners& corners, Visit visit) {
  const RectF box = boundsOf(corners);
  // A box from 20 to 50 touches the cells 0, 1 and 2.
  for (int64_t y = int64_t(box.top / kCell); y <= int64_t(box.bottom / kCell); ++y)
    for (int64_t x = int64_t(box.left / kCell); x <= int64_t(box.right / kCell); ++x) visit(y << 32 | x);
}

bool TextPlaces::isFree(const Text& text) const {
  const Corners corners = text.corners();
  const RectF box = boundsOf(corners);
  if (!(box.left >= -kTouch && box.top >= -kTouch && box.right <= width_ + kTouch &&
        box.bottom <= height_ + kTouch))
    return false;
  bool isFree = true;
  eachCell(corners, [&](int64_t cell) {
    const auto found = cells_.find(cell);
    if (!isFree || found == cells_.end()) return;
    isFree = std::all_of(found->second.begin(), found->second.end(), [&](uint32_t i) {
      // One call tries only the sides of its first rectangle, so both orders are needed.
      return isApartAlong(corners, taken_[i]) || isApartAlong(taken_[i], corners);
    });
  });
  return isFree;
}

void TextPlaces::take(const Corners& corners) {
  // The size is the index that the corners get in the next line, so they must be added after this.
  eachCell(corners, [&](int64_t cell) { cells_[cell].push_back(uint32_t(taken_.size())); });
  taken_.push_back(corners);
}

}  // namespace vr::chartEngine
