// One pie or doughnut as a solid, seen from above or at a slant. Turns are radians, clockwise from the top;
// distances are radii.
#pragma once
#include "plugins/chart/qztsdk80/types/chart_type.h"

namespace vr::chartEngine {

struct PieSlice {
  int series;
  double from, to;    // turns
  double offset = 0;  // distance by which it is pulled out
  double middle() const { return (from + to) / 2; }
  bool isWhole() const;
};

class PieBody {
 public:
  struct Form {
    double tilt = 0;        // radians
    double thickness = 0;   // distance
    double hole = 0;        // distance
    double height() const;  // on the page, of a pie with the radius 1
  };
  PieBody(const Form&, PointF middle, double radius);

  double width() const { return rx_; }  // half of the upper side's, as the next one
  double height() const { return ry_; }
  double sideHeight() const { return side_; }
  PointF hub() const { return hub_; }
  PointF at(const PieSlice&, double turn, double distance) const;  // on the upper side
  bool covers(const PieSlice&, PointF) const;                      // its upper side
  void draw(Plot&, int group, const std::vector<PieSlice>&) const;
  void drawEmpty(Plot&) const;

 private:
  struct Side {  // of a solid slice
    double nearness;
    const PieSlice* slice;
    Path path;
    double light;
  };
  void addSides(std::vector<Side>&, const PieSlice&, bool hasCuts) const;
  Path wall(const PieSlice&, double from, double to, double distance) const;
  Path cut(const PieSlice&, double turn) const;
  Path top(const PieSlice&) const;
  RectF ring(const PieSlice&, double distance, double down = 0) const;  // around the circle at that distance
  Form form_;
  PointF hub_;  // the middle of the upper side
  double rx_, ry_, side_;
};

}  // namespace vr::chartEngine
