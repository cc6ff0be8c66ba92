#include "plugins/chart/qztsdk80/types/joined.h"

namespace vr::chartEngine {

Stacks Joined::stacksOf(const ChartGraph& graph, const ShownData& data) const {
  // In a stack each line shows the sum of the series up to its own, so a negative value leads down from
  // there.
  return {graph, data, stacking_, NegativeValues::FromSum};
}

Axes Joined::axes(const ChartGraph& graph, const ShownData& data) const {
  Axes axes{
      .kind = axes_, .isPercent = stacking_ == Stacking::Percent, .isApart = isApart_, .labelsBeyond = true};
  const Stacks stacks = stacksOf(graph, data);
  for (int s = 0; s < data.series(); ++s)
    for (int g = 0; g < data.groups(); ++g)
      if (const auto value = stacks.at(s, g)) axes.data[isSeriesOnSecondAxis(graph, data, s)].add(value->to);
  return axes;
}

}  // namespace vr::chartEngine
