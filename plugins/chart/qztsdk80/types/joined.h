// What lines and areas share: the values of neighbouring groups are joined, from the left to the right or
// around a circle.
#pragma once
#include "plugins/chart/qztsdk80/types/chart_type.h"

namespace vr::chartEngine {

class Joined : public ChartType {
 public:
  // `isApart`: each of two data axes has its own half of the plot.
  explicit Joined(Stacking stacking, bool isApart = false, Axes::Kind axes = Axes::Groups)
      : stacking_(stacking), isApart_(isApart), axes_(axes) {}
  Axes axes(const ChartGraph&, const ShownData&) const override;
  // What joins the groups has the colour of its series.
  bool legendListsSeries(const ChartGraph&) const override { return true; }

 protected:
  Stacks stacksOf(const ChartGraph&, const ShownData&) const;
  bool isStacked() const { return stacking_ != Stacking::None; }

 private:
  Stacking stacking_;
  bool isApart_;
  Axes::Kind axes_;
};

}  // namespace vr::chartEngine
