// Bars side by side, on top of each other, or as parts of the whole.
#pragma once
#include "plugins/chart/qztsdk80/types/chart_type.h"

namespace vr::chartEngine {

class Bars : public ChartType {
 public:
  // `isApart`: each of two data axes has its own half of the plot.
  explicit Bars(Stacking stacking, bool isApart = false) : stacking_(stacking), isApart_(isApart) {}
  Axes axes(const ChartGraph&, const ShownData&) const override;
  void draw(Plot&) const override;
  struct Bar {
    int series, group;
    bool isDown;  // The value is negative: the bar goes down, or to the left.
    RectF box;
  };

 private:
  void labelBar(Plot&, const Bar&, double widths, const Area&) const;
  Stacking stacking_;
  bool isApart_;
};

}  // namespace vr::chartEngine
