// How a solid chart is seen. Its data stand in a box: the groups side by side, the series behind each other.
// The eye is before it, above it and on its right, and sees the floor, the left wall and the back wall.
#pragma once
#include <span>
#include <vector>

#include "plugins/chart/qztsdk80/shapes.h"

namespace vr::chartEngine {

// A place in the box, from 0 to 1: to the right, upwards, and from the front to the back.
struct Place3 {
  double x = 0, y = 0, z = 0;
  Place3 operator+(Place3 o) const { return {x + o.x, y + o.y, z + o.z}; }
  Place3 operator-(Place3 o) const { return {x - o.x, y - o.y, z - o.z}; }
  Place3 operator*(double f) const { return {x * f, y * f, z * f}; }
};
using Face = std::vector<Place3>;

class View {
 public:
  View(int angle, int groups, int series);  // one of kViewingAngles, from 1

  double wall() const { return wall_; }  // how thick the floor and the walls are
  void fit(const RectF&);                // Makes the box as large as the place allows.
  PointF at(Place3) const;               // on the page, in points
  Path pathOf(std::span<const Place3>) const;
  RectF bounds() const;

  // The side of a convex body that has `inside` in it.
  bool sees(const Face&, Place3 inside) const;
  double light(const Face&, Place3 inside) const;  // as for shaded()
  bool looksDownOn(double height) const;

  // How far the eye is from a place on the floor, if the cells there have this size. What belongs to cells
  // is drawn from the farthest to the nearest.
  double distance(PointF floor, PointF cell) const;

 private:
  Place3 worldOf(Place3) const;  // the place in the box's true proportions, from its middle
  Place3 outwards(const Face&, Place3 inside) const;
  PointF projected(Place3) const;
  Place3 size_, right_, up_, ahead_, eye_;
  double distance_, wall_;
  PointF scale_{1, 1}, origin_;
};

}  // namespace vr::chartEngine
