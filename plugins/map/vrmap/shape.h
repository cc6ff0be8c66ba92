// What a feature looks like on the plane, in metres with y upwards.
#pragma once
#include <cstddef>
#include <vector>

#include "platform/draw/path.h"

namespace vr::maps {

// Closed outlines, or points by themselves. Outer outlines run counter-clockwise and holes clockwise, so what
// they go around is inside.
struct Shape {
  std::vector<PointF> points;
  std::vector<size_t> ends;  // where each outline ends among the points; none: these are points by themselves
  RectF bounds;              // top is the least y

  void addPoint(PointF);
  // Fewer than three points are no outline.
  void addOutline(std::vector<PointF>, bool isHole);

  bool isArea() const { return !ends.empty(); }
  bool isEmpty() const { return points.empty(); }
  bool contains(PointF) const;
  // A place for a symbol: well inside the largest outline, or the first point.
  PointF middle() const;

  // Visits the outlines as (first point, count).
  template <class Visit>
  void eachOutline(Visit visit) const {
    size_t begin = 0;
    for (size_t end : ends) {
      visit(points.data() + begin, end - begin);
      begin = end;
    }
  }
};

void include(RectF& bounds, const RectF& more);
inline constexpr RectF kNowhere{1e300, 1e300, -1e300, -1e300};  // what bounds grow from

// One shape that covers all of the given ones. Borders between neighbours are gone.
Shape combined(const std::vector<const Shape*>&);

}  // namespace vr::maps
