// Solid (3-D) charts: each value stands on the floor of a box where its group and its series meet.
#pragma once
#include "plugins/chart/qztsdk80/solid/solid_axes.h"

namespace vr::chartEngine {

class Solid : public ChartType {
 public:
  Axes axes(const ChartGraph&, const ShownData&) const override;
  void draw(Plot&) const final;

 protected:
  explicit Solid(bool standsOnZero) : standsOnZero_(standsOnZero) {}
  virtual void drawValues(Plot&, const View&) const = 0;
  // A side of a value's body.
  static void addFace(Plot&, const View&, int series, int group, const Face&, double light);
  // The labels of values above their bodies, unless something stands before these. The first ones find room
  // before the others.
  struct Top {
    int series, group;
    Place3 place;
  };
  static void addLabels(Plot&, const View&, const std::vector<Top>&);

 private:
  bool standsOnZero_;
};

// Each value's body stands between 0 and the value, apart from the others.
class Risers : public Solid {
 public:
  enum Shape : uint8_t { Bar, Pyramid, Octagon, CutCorners, Honeycomb };
  explicit Risers(Shape shape) : Solid(true), shape_(shape) {}

 protected:
  void drawValues(Plot&, const View&) const override;

 private:
  Shape shape_;
};

// A cloth over all values. With sides it covers a body.
class Surface : public Solid {
 public:
  explicit Surface(bool hasSides) : Solid(hasSides), hasSides_(hasSides) {}

 protected:
  void drawValues(Plot&, const View&) const override;

 private:
  bool hasSides_;
};

}  // namespace vr::chartEngine
