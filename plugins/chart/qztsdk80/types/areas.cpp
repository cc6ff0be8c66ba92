#include "plugins/chart/qztsdk80/types/areas.h"

#include <algorithm>
#include <cmath>
#include <numeric>

#include "plugins/chart/qztsdk80/types/way.h"

namespace vr::chartEngine {
namespace {

constexpr double kLoneWidth = .2;                // of a group's room, for a value that has no neighbours
constexpr double kRoundLabel = 1.2;              // times the area's room, in a radar chart
constexpr double kInwards = .32;                 // of a group's room: from the edge to the outer labels
constexpr double kEdgeWidth = .5, kDense = 2.5;  // points

void drawArea(Plot& plot, const Stacks& stacks, int series) {
  const int axis = plot.dataAxisOf(series), groups = plot.data.groups();
  const ChartElement element{ChartObject::Riser, int16_t(series)};
  const Area area = plot.lookOf(series).area;
  const Scale& scale = plot.scales[size_t(axis)];
  // Where the values stand close to each other, edges would hide the areas.
  const PointF pitch = plot.at(1.5, scale.high, axis) - plot.at(.5, scale.high, axis);
  const bool isDense = area.hatch < 0 && groups > 1 && std::hypot(pitch.x, pitch.y) < kDense;
  const Line edge{isDense ? area.colour : edgeOf(area), kEdgeWidth};
  const double first = plot.axes.pointsOnEdges ? .5 : 0, last = groups - first;
  // Around a circle a lone value has the same angle, however many groups there are.
  const double loneWidth = plot.axes.kind == Axes::Round ? kLoneWidth * groups / 4 : kLoneWidth;
  Path inside, edges, ridge;
  std::vector<Path> parts(static_cast<size_t>(groups));  // of the area, that belong to each value
  std::vector<bool> hasLeft(parts.size()), hasRight(parts.size());

  // Adds the area from one group's value to the next one's. Its halves also go to `left` and `right`, by
  // which the two values are found.
  auto add = [&](double along, const StackedValue& a, double next, const StackedValue& b, Path& left,
                 Path& right) {
    const Way top(plot, {along, a.to}, {next, b.to}, axis),
        bottom(plot, {along, a.from}, {next, b.from}, axis);
    const auto [least, most] = std::minmax({a.from, a.to, b.from, b.to});
    if (least >= scale.high || most <= scale.low) return;
    if (plot.depth.x > 0) {
      Path front;
      top.addEdge(front, 0, 1);
      for (size_t i = 1; i < front.points.size(); ++i) {
        plot.addSide(element, front.points[i - 1], front.points[i],
                     shaded(area, plot.isVertical ? kTopLight : kSideLight));
        ridge.moveTo(front.points[i - 1]);
        ridge.lineTo(front.points[i]);
      }
    }
    top.addBand(inside, bottom);
    top.addBand(left, bottom, 0, .5);
    top.addBand(right, bottom, .5, 1);
    top.addLine(edges);
    bottom.addLine(edges);
  };
  // Closes the area where it ends, beside a group without a value or at the edge of the plot.
  auto addSide = [&](double along, const StackedValue& value, bool isSeen) {
    const PointF from = plot.at(along, scale.clamp(value.from), axis),
                 to = plot.at(along, scale.clamp(value.to), axis);
    if (from == to) return;
    if (plot.depth.x > 0 && isSeen)
      plot.addArea(element, polygonPath({from, from + plot.depth, to + plot.depth, to}),
                   shaded(area, plot.isVertical ? kSideLight : kTopLight));
    else if (plot.depth.x > 0)
      plot.addLine(element, to, to + plot.depth, edge);
    edges.moveTo(from);
    edges.lineTo(to);
  };

  for (const auto& [g, next] : plot.neighbours()) {
    const auto a = stacks.placeAt(series, g), b = stacks.placeAt(series, next);
    if (!a || !b) continue;
    add(g + .5, *a, g + 1.5, *b, parts[size_t(g)], parts[size_t(next)]);
    hasRight[size_t(g)] = hasLeft[size_t(next)] = true;
  }
  plot.addBackEdge(element, std::move(ridge), area);
  for (int g = 0; g < groups; ++g) {
    const auto place = stacks.placeAt(series, g);
    const bool left = hasLeft[size_t(g)], right = hasRight[size_t(g)];
    if (!place || (left && right)) continue;
    const double from = std::max(g + .5 - (left || right ? 0 : loneWidth / 2), first),
                 to = std::min(g + .5 + (left || right ? 0 : loneWidth / 2), last);
    if (!left && !right) add(from, *place, to, *place, parts[size_t(g)], parts[size_t(g)]);
    if (!left) addSide(from, *place, !plot.isVertical);
    if (!right) addSide(to, *place, plot.isVertical);
  }

  plot.add({.element = element, .path = std::move(inside), .area = area});
  plot.addLine({ChartObject::RiserLine, int16_t(series)}, std::move(edges), edge);
  for (int g = 0; g < groups; ++g)
    if (stacks.at(series, g)) plot.addTarget(series, g, std::move(parts[size_t(g)]), false);
}

// The lowest and the highest value between which the area covers all of a label that stands at `along`. Empty
// if there are none.
Extent heightAround(const Stacks& stacks, int series, double along, int last) {
  constexpr double kHalfLabel = .15;  // of a group's room; corners may leave the area
  Extent all{-ShownData::kLargest, ShownData::kLargest};
  for (const double at : {along - kHalfLabel, along, along + kHalfLabel}) {
    const double place = std::clamp<double>(at, 0, last), before = std::floor(place);
    const auto a = stacks.placeAt(series, int(before)),
               b = stacks.placeAt(series, std::min(int(before) + 1, last));
    if (!a || !b) continue;
    const auto [low, high] =
        std::minmax({std::lerp(a->from, b->from, place - before), std::lerp(a->to, b->to, place - before)});
    all = {std::max(all.low, low), std::min(all.high, high)};
  }
  return all;
}

}  // namespace

Axes Areas::axes(const ChartGraph& graph, const ShownData& data) const {
  Axes axes = Joined::axes(graph, data);
  axes.standsOnZero = true;
  axes.labelsBeyond = !isStacked();
  axes.pointsOnEdges = axes.kind == Axes::Groups && data.groups() > 1;
  return axes;
}

void Areas::draw(Plot& plot) const {
  const Stacks stacks = stacksOf(plot.graph, plot.data);
  std::vector<int> order(size_t(plot.data.series()));
  std::iota(order.begin(), order.end(), 0);
  if (!isStacked()) {  // The large ones stand behind the small ones.
    std::vector<double> sums(order.size());
    for (int s : order)
      for (int g = 0; g < plot.data.groups(); ++g)
        sums[size_t(s)] += std::abs(plot.data.value(s, g).value_or(0));
    std::stable_sort(order.begin(), order.end(),
                     [&](int a, int b) { return sums[size_t(a)] > sums[size_t(b)]; });
  }
  for (int s : order) drawArea(plot, stacks, s);
  for (int s : order) labelSeries(plot, stacks, s);
}

// Labels the values of a series: in a stack within their area, where that is high enough, and else above it.
void Areas::labelSeries(Plot& plot, const Stacks& stacks, int series) const {
  const int axis = plot.dataAxisOf(series), groups = plot.data.groups();
  const Scale& scale = plot.scales[size_t(axis)];
  const Area area = plot.lookOf(series).area;
  for (int g = 0; g < groups; ++g) {
    const auto value = stacks.at(series, g);
    if (!value) continue;
    if (!isStacked()) {
      const PointF top = plot.at(g + .5, scale.clamp(value->to), axis);
      plot.addValueLabel(series, g, {{top, plot.isVertical ? PointF{0, -1} : PointF{1, 0}}});
      continue;
    }
    // The first and the last value stand on the plot's edges, so their labels stand beside them.
    const int inwards = !plot.axes.pointsOnEdges ? 0 : g == 0 ? 1 : g == groups - 1 ? -1 : 0;
    const double along = g + inwards * kInwards;
    const Extent room = heightAround(stacks, series, along, groups - 1);
    if (room.isEmpty()) continue;
    const PointF from = plot.at(along + .5, scale.clamp(room.low), axis),
                 to = plot.at(along + .5, scale.clamp(room.high), axis), middle = (from + to) * .5;
    const bool isRound = plot.axes.kind == Axes::Round;  // The areas are narrow near the middle.
    const double widthAt = isRound ? scale.clamp((room.low + room.high) / 2) : scale.high;
    const PointF side = plot.at(g + 1, widthAt, axis) - plot.at(g + .5, widthAt, axis);
    const double pitch = 2 * std::hypot(side.x, side.y) * (inwards ? 2 * kInwards : 1);
    const double thickness = std::hypot(to.x - from.x, to.y - from.y);
    const bool isUpright = std::abs(to.y - from.y) > std::abs(to.x - from.x);
    LabelPlace place{middle, {}, isUpright ? pitch : thickness, isUpright ? thickness : pitch, area};
    if (isRound) place.width = place.height = std::min(place.width, place.height) * kRoundLabel;
    plot.addValueLabel(series, g, {place});
  }
}

}  // namespace vr::chartEngine
