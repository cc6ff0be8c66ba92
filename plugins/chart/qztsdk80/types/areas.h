// Areas between the values of a series and those that it stands on.
#pragma once
#include "plugins/chart/qztsdk80/types/joined.h"

namespace vr::chartEngine {

class Areas : public Joined {
 public:
  using Joined::Joined;
  Axes axes(const ChartGraph&, const ShownData&) const override;
  void draw(Plot&) const override;

 private:
  void labelSeries(Plot&, const Stacks&, int series) const;
};

}  // namespace vr::chartEngine
