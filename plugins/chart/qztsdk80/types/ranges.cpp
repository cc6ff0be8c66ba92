#include "plugins/chart/qztsdk80/types/ranges.h"

#include <algorithm>
#include <cmath>
#include <iterator>

namespace vr::chartEngine {
namespace {

namespace attribute = chartAttribute;

constexpr double kLineWidth = 2, kKeyLine = .75;  // points
// A tick's length to one side as a part of a marker's size, half a bar's width as a part of a tick, and the
// longest tick as a part of a group's room.
constexpr double kTickPart = .6, kBarPart = .75, kMostTick = .42;

// A tick on the line from low to high, across it or to one side.
struct Tick {
  double from, to;  // -1 left, 1 right
  double keyPlace;  // of a key's height, from above
  PointF labelSide;
};
constexpr Tick kTicks[] = {
    {-1, 1, 0, {0, -1}},    // high
    {-1, 1, 1, {0, 1}},     // low
    {-1, 0, .65, {-1, 0}},  // open
    {0, 1, .35, {1, 0}},    // close
};

// All parts have the colour of the first series, unless someone has given them others.
Line lineOf(const Plot& plot, int series, int group, double width) {
  const bool isGiven = plot.graph.find(attribute::Colour.number, {ChartObject::Riser, int16_t(series)});
  return {plot.lookOf(isGiven ? series : 0, group).line.colour, width};
}

// High and low are one value more than one; with open and close there are three more.
int tickCount(const ChartGraph& graph, const ShownData& data) {
  return std::min({graph.get(attribute::ExtraValues) > 1 ? int(std::size(kTicks)) : 2, data.series()});
}

}  // namespace

Axes Ranges::axes(const ChartGraph& graph, const ShownData& data) const {
  Axes axes{.kind = Axes::Groups, .labelsBeyond = true};
  for (int s = 0; s < tickCount(graph, data); ++s)
    for (int g = 0; g < data.groups(); ++g) axes.data[0].add(data.value(s, g));
  return axes;
}

// Two values are the ends of a bar; with four there is a line, and ticks for open and close.
void Ranges::draw(Plot& plot) const {
  const Scale& scale = plot.scales[0];
  const int count = tickCount(plot.graph, plot.data);
  for (int g = 0; g < plot.data.groups(); ++g) {
    Extent all;
    for (int s = 0; s < count; ++s) all.add(plot.data.value(s, g));
    if (all.isEmpty() || all.high < scale.low || all.low > scale.high) continue;
    const PointF from = plot.at(g + .5, scale.clamp(all.low)), to = plot.at(g + .5, scale.clamp(all.high));
    const PointF start = plot.at(g, scale.low), next = plot.at(g + 1, scale.low);
    const double pitch = std::abs(next.x - start.x) + std::abs(next.y - start.y);
    const double length = std::min(plot.markerSize() * kTickPart, pitch * kMostTick);
    const PointF side = plot.isVertical ? PointF{length, 0} : PointF{0, length};
    const ChartElement range{ChartObject::RiserLine, kNoChartElement, int16_t(g)};
    if (count > 2 || from == to)
      plot.addLine(range, from - (from == to ? side : PointF{}), to + (from == to ? side : PointF{}),
                   lineOf(plot, 0, g, std::min(kLineWidth, pitch / 3)));
    else
      plot.addArea(range,
                   polygonPath({from - side * kBarPart, to - side * kBarPart, to + side * kBarPart,
                                from + side * kBarPart}),
                   plot.lookOf(0, g).area);

    for (int s = 0; s < count; ++s) {
      const auto value = plot.data.value(s, g);
      if (!value || scale.partOfWay(*value, *value).isEmpty()) continue;
      const Tick& tick = kTicks[s];
      const PointF at = plot.at(g + .5, *value);
      const bool isEnd = s < 2;
      if (isEnd) {
        plot.addTarget(s, g, linePath({at, (from + to) * .5}), true);
      } else {
        const ChartElement riser{ChartObject::Riser, int16_t(s), int16_t(g)};
        plot.addLine(riser, at + side * tick.from, at + side * tick.to, lineOf(plot, s, g, kLineWidth));
      }
      const PointF away = plot.isVertical ? tick.labelSide : PointF{-tick.labelSide.y, tick.labelSide.x};
      plot.addValueLabel(s, g, {{at + away * (isEnd ? 0 : length), away}});
    }
  }
}

// The line from low to high in small, with the tick that the entry stands for; for a group, with those at
// both ends.
void Ranges::drawOwnKey(Plot& plot, const ChartElement& element, const RectF& box) const {
  const double middle = (box.left + box.right) / 2, half = box.width() / 2;
  const bool isSeries = element.series != kNoChartElement;
  const Line line = isSeries ? lineOf(plot, element.series, kNoChartElement, kLineWidth)
                             : lineOf(plot, 0, element.group, kLineWidth);
  plot.addLine(element, {middle, box.top}, {middle, box.bottom},
               {isSeries ? kAxisColour : line.colour, isSeries ? kKeyLine : kLineWidth});
  for (size_t s = 0; s < std::size(kTicks); ++s) {
    if (isSeries ? s != size_t(element.series) : s > 1) continue;
    const double y = box.top + box.height() * kTicks[s].keyPlace;
    plot.addLine(element, {middle + kTicks[s].from * half, y}, {middle + kTicks[s].to * half, y}, line);
  }
}

std::vector<LabelText> Ranges::legendTexts(const ChartGraph& graph, const ShownData& data) const {
  auto texts = ChartType::legendTexts(graph, data);
  if (graph.get(attribute::LegendOfSeries)) texts.resize(size_t(tickCount(graph, data)));
  return texts;
}

}  // namespace vr::chartEngine
