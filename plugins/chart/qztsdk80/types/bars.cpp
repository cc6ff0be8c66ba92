#include "plugins/chart/qztsdk80/types/bars.h"

#include <algorithm>

namespace vr::chartEngine {
namespace {

namespace attribute = chartAttribute;

// The right and the upper side of a bar that looks solid.
void addSides(Plot& plot, ChartElement element, const RectF& bar, const Area& area) {
  constexpr double kSideLight = .7, kTopLight = .88;
  const PointF d = plot.depth, rightTop{bar.right, bar.top}, rightBottom{bar.right, bar.bottom},
               leftTop{bar.left, bar.top};
  plot.addArea(element, polygonPath({rightTop, rightTop + d, rightBottom + d, rightBottom}),
               shaded(area, kSideLight));
  plot.addArea(element, polygonPath({leftTop, leftTop + d, rightTop + d, rightTop}), shaded(area, kTopLight));
}

}  // namespace

Axes Bars::axes(const ChartGraph& graph, const ShownData& data) const {
  Axes axes{.kind = Axes::Groups,
            .standsOnZero = true,
            .isPercent = stacking_ == Stacking::Percent,
            .isApart = isApart_};
  const Stacks stacks(data, stacking_);
  for (int s = 0; s < data.series(); ++s)
    for (int g = 0; g < data.groups(); ++g)
      if (const auto value = stacks.at(s, g)) {
        Extent& extent = axes.data[isSeriesOnSecondAxis(graph, data, s)];
        extent.add(value->from);
        extent.add(value->to);
      }
  return axes;
}

void Bars::draw(Plot& plot) const {
  const ShownData& data = plot.data;
  const Stacks stacks(data, stacking_);
  const double gap = std::clamp(plot.graph.get(attribute::BarGap) / 100., 0., .95);
  const int columns = stacking_ == Stacking::None ? std::max(data.series(), 1) : 1;
  const double width = (1 - gap) / columns;
  for (int g = 0; g < data.groups(); ++g) {
    for (int s = 0; s < data.series(); ++s) {
      const auto value = stacks.at(s, g);
      if (!value) continue;
      const int axis = plot.dataAxisOf(s);
      const double from = g + gap / 2 + (columns > 1 ? s : 0) * width;
      const RectF bar = plot.box(from, value->from, from + width, value->to, axis);
      const Area area = plot.lookOf(s, g).area;
      const ChartElement element{ChartObject::Riser, int16_t(s), int16_t(g)};
      if (plot.depth.x > 0) addSides(plot, element, bar, area);
      plot.addArea(element, rectPath(bar), area);

      const bool isDown = value->to < value->from;
      const PointF middle{(bar.left + bar.right) / 2, (bar.top + bar.bottom) / 2};
      if (stacking_ != Stacking::None)
        plot.addValueLabel(s, g, middle, {}, &area);
      else if (plot.isVertical)
        plot.addValueLabel(s, g, {middle.x, isDown ? bar.bottom : bar.top}, {0, isDown ? 1. : -1.});
      else
        plot.addValueLabel(s, g, {isDown ? bar.left : bar.right, middle.y}, {isDown ? -1. : 1., 0});
    }
  }
}

}  // namespace vr::chartEngine
