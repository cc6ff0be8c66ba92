/*
 * Draws each series as one line through its values, with markers, labels and the places where a
 * value is found. A first pass over the neighbouring groups collects the whole line, gives each
 * half of a stretch to the value nearer to it, and notes which groups are joined. The second pass,
 * over the groups, depends on this: it hands out those halves and sees which values stand alone.
 */
#include "plugins/chart/qztsdk80/types/lines.h"

#include <algorithm>
#include <cmath>

#include "plugins/chart/qztsdk80/types/way.h"

namespace vr::chartEngine {
namespace {

constexpr double kLeastMarker = 2, kLoneMarker = 4;  // points
constexpr double kRoundMarkers = .045;               // of a radar chart's width

// Where there are many groups, or little room, markers don't hide the lines.
double lineMarkerSize(const Plot& plot) {
  if (plot.data.groups() < 2) return plot.markerSize();
  const PointF first = plot.at(.5, plot.scales[0].high), second = plot.at(1.5, plot.scales[0].high);
  // A marker may take half the distance between two neighbours: values 10 points apart allow 5,
  // and values 3 points apart allow 2 rather than 1.5. The chart's own marker size still wins if
  // it is smaller.
  double most = std::hypot(second.x - first.x, second.y - first.y) / 2;
  if (plot.axes.kind == Axes::Round) most = std::min(most, plot.frame.width() * kRoundMarkers);
  return std::min(plot.markerSize(), std::max(most, kLeastMarker));
}

void drawSeries(Plot& plot, const Stacks& stacks, int series) {
  const int axis = plot.dataAxisOf(series), groups = plot.data.groups();
  const Look look = plot.lookOf(series);
  const ChartElement element{ChartObject::RiserLine, int16_t(series)};
  Path line;
  std::vector<Path> parts(static_cast<size_t>(groups));  // of the line, that belong to each value
  std::vector<bool> isJoined(parts.size());
  for (const auto& [from, to] : plot.neighbours()) {
    const auto value = stacks.at(series, from), next = stacks.at(series, to);
    // A group without a value leaves a gap in the line, which is not bridged.
    if (!value || !next) continue;
    // Not to + .5: around a circle the last group is joined to the first, which also stands behind it.
    const Way way(plot, {from + .5, value->to}, {from + 1.5, next->to}, axis);
    isJoined[size_t(from)] = isJoined[size_t(to)] = true;
    if (PointF a, b; plot.depth.x > 0 && way.ends(a, b))
      plot.addSide(element, a, b, shaded({look.line.colour}, .85));
    way.addLine(line);
    way.addLine(parts[size_t(from)], 0, .5);
    way.addLine(parts[size_t(to)], .5, 1);
  }
  // The back edge gets a copy, as the front line still needs the path and then moves it away.
  if (plot.depth.x > 0) plot.addBackEdge(element, line, {look.line.colour});
  if (!line.empty()) plot.addLine(element, std::move(line), look.line);

  const double size = lineMarkerSize(plot);
  for (int g = 0; g < groups; ++g) {
    const auto value = stacks.at(series, g);
    if (!value || plot.scales[size_t(axis)].partOfWay(value->to, value->to).isEmpty()) continue;
    const PointF at = plot.at(g + .5, value->to, axis);
    const ChartElement riser{ChartObject::Riser, int16_t(series), int16_t(g)};
    // No line reaches a lone value, so without a marker nothing of it would be seen. It gets a
    // small circle.
    if (look.marker != kNoMarker)
      plot.addMarker(riser, at, look, size);
    else if (!isJoined[size_t(g)])
      plot.addMarker(riser, at, {look.area, look.line, kCircleMarker}, kLoneMarker);
    plot.addTarget(series, g, std::move(parts[size_t(g)]), true);
    const double away = look.marker == kNoMarker ? 0 : size / 2;
    const auto beside = [&](double x, double y) {
      return LabelPlace{at + PointF{x, y} * away, {x, y}};
    };
    // Beside a steep line there is room at a corner.
    if (plot.isVertical || plot.axes.kind == Axes::Round)
      plot.addValueLabel(series, g,
                         {beside(0, -1), beside(0, 1), beside(1, -1), beside(-1, -1), beside(1, 1),
                          beside(-1, 1), beside(1, 0), beside(-1, 0)});
    else
      plot.addValueLabel(series, g,
                         {beside(1, 0), beside(-1, 0), beside(1, -1), beside(1, 1), beside(-1, -1),
                          beside(-1, 1), beside(0, -1), beside(0, 1)});
  }
}

}  // namespace

void Lines::draw(Plot& plot) const {
  const Stacks stacks = stacksOf(plot.graph, plot.data);
  for (int s = 0; s < plot.data.series(); ++s) drawSeries(plot, stacks, s);
}

}  // namespace vr::chartEngine
