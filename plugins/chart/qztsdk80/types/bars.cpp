#include "plugins/chart/qztsdk80/types/bars.h"

#include <algorithm>

namespace vr::chartEngine {
namespace {

namespace attribute = chartAttribute;

double gapOf(const ChartGraph& graph) {  // a part of the group's room
  return std::clamp(graph.get(attribute::BarGap) / 100., 0., .95);
}

// The right and the upper side of a bar that looks solid.
void addSides(Plot& plot, ChartElement element, const RectF& bar, const Area& area) {
  const PointF d = plot.depth, rightTop{bar.right, bar.top}, rightBottom{bar.right, bar.bottom},
               leftTop{bar.left, bar.top};
  plot.addArea(element, polygonPath({rightTop, rightTop + d, rightBottom + d, rightBottom}),
               shaded(area, kSideLight));
  plot.addArea(element, polygonPath({leftTop, leftTop + d, rightTop + d, rightTop}), shaded(area, kTopLight));
}

// A bar that looks solid covers the sides of those on its left and below it.
void sortFromBack(std::vector<Bars::Bar>& bars, bool isVertical) {
  std::stable_sort(bars.begin(), bars.end(), [&](const Bars::Bar& a, const Bars::Bar& b) {
    const std::pair one(a.box.left, -a.box.bottom), other(b.box.left, -b.box.bottom);
    return isVertical ? one < other : std::pair(one.second, one.first) < std::pair(other.second, other.first);
  });
}

}  // namespace

// Puts a label beyond the end of the bar, or else within it; parts of a stack have no end of their own. A
// label beyond the end may be `widths` times as wide as the bar.
void Bars::labelBar(Plot& plot, const Bar& labelled, double widths, const Area& area) const {
  const auto& [series, group, isDown, bar] = labelled;
  const PointF middle{(bar.left + bar.right) / 2, (bar.top + bar.bottom) / 2};
  if (stacking_ != Stacking::None)
    return plot.addValueLabel(series, group, {{middle, {}, bar.width(), bar.height(), area}});
  const double way = isDown != plot.isVertical ? -1 : 1;  // 1: the bar ends on the right or below
  const PointF end = plot.isVertical ? PointF{middle.x, isDown ? bar.bottom : bar.top}
                                     : PointF{isDown ? bar.left : bar.right, middle.y};
  const PointF out = plot.isVertical ? PointF{0, way} : PointF{way, 0}, in{-out.x, -out.y};
  LabelPlace beyond{end, out};
  (plot.isVertical ? beyond.width : beyond.height) = (plot.isVertical ? bar.width() : bar.height()) * widths;
  const LabelPlace within{end, in, bar.width(), bar.height(), area};
  // The bar's own upper or right side lies beyond its upper or right end, and so may a higher neighbour's.
  const PointF side =
      plot.isVertical ? PointF{plot.depth.x / 2, plot.depth.y} : PointF{plot.depth.x, plot.depth.y / 2};
  // Below the lowest bars stand the groups' names, so the labels of these may go to where the bars begin.
  LabelPlace atStart = beyond;
  atStart.at = (plot.isVertical ? PointF{middle.x, bar.top} : PointF{bar.right, middle.y}) + side;
  atStart.side = in;
  const LabelPlace& instead = isDown ? atStart : beyond;
  if (!(plot.depth.x > 0)) {
    // Where the bars are too thin, those that end beyond their neighbours still have labels.
    LabelPlace clear{.at = end, .side = out, .isClearOfBars = true};
    (plot.isVertical ? clear.width : clear.height) =
        (plot.isVertical ? plot.frame.width() : plot.frame.height()) / plot.data.groups();
    return plot.addValueLabel(series, group, {beyond, within, instead, clear});
  }
  if (!isDown) beyond.at = end + side;
  beyond.needsPaper = atStart.needsPaper = plot.data.series() > 1;
  if (beyond.needsPaper) return plot.addValueLabel(series, group, {within, beyond, instead});
  plot.addValueLabel(series, group, {beyond, within, instead});
}

Axes Bars::axes(const ChartGraph& graph, const ShownData& data) const {
  Axes axes{.kind = Axes::Groups,
            .standsOnZero = true,
            .isPercent = stacking_ == Stacking::Percent,
            .isApart = isApart_,
            .labelsBeyond = stacking_ == Stacking::None,
            .labelPart = data.series() > 1 ? (1 - gapOf(graph)) / data.series() : 1 + gapOf(graph)};
  const Stacks stacks(graph, data, stacking_);
  for (int s = 0; s < data.series(); ++s) {
    Extent& extent = axes.data[isSeriesOnSecondAxis(graph, data, s)];
    for (int g = 0; g < data.groups(); ++g)
      if (const auto value = stacks.at(s, g)) {
        extent.add(value->from);
        extent.add(value->to);
      }
  }
  return axes;
}

void Bars::draw(Plot& plot) const {
  const ShownData& data = plot.data;
  const Stacks stacks(plot.graph, data, stacking_);
  const double gap = gapOf(plot.graph);
  const int columns = stacking_ == Stacking::None ? std::max(data.series(), 1) : 1;
  const double width = (1 - gap) / columns;
  std::vector<Bar> bars;
  for (int g = 0; g < data.groups(); ++g)
    for (int s = 0; s < data.series(); ++s)
      if (const auto value = stacks.at(s, g)) {
        const double from = g + gap / 2 + (columns > 1 ? s : 0) * width;
        bars.push_back({s, g, value->to < value->from,
                        plot.box(from, value->from, from + width, value->to, plot.dataAxisOf(s))});
      }
  if (plot.depth.x > 0) sortFromBack(bars, plot.isVertical);

  for (const Bar& bar : bars) {
    const Area area = plot.lookOf(bar.series, bar.group).area;
    const ChartElement element{ChartObject::Riser, int16_t(bar.series), int16_t(bar.group)};
    if (plot.depth.x > 0) addSides(plot, element, bar.box, area);
    plot.addArea(element, rectPath(bar.box), area);
    labelBar(plot, bar, columns == 1 ? (1 + gap) / (1 - gap) : 1, area);
  }
}

}  // namespace vr::chartEngine
