#include "plugins/chart/qztsdk80/types/points.h"

#include <algorithm>
#include <cmath>

namespace vr::chartEngine {
namespace {

namespace attribute = chartAttribute;

constexpr double kLargestBubble = .11;   // its radius, of the plot's smaller side
constexpr double kStandardBubble = .35;  // of the largest one, where the data have no sizes
constexpr double kCrossing = .05;        // of an axis: so far a bubble may cross 0
constexpr double kBubbleRoom = .14;      // of an axis, that it is longer for the largest bubble at its end

struct DataPoint {
  double x, y;
  std::optional<double> size;
  double radius;  // as a part of the largest bubble's
  ChartElement element;
  std::string name;
};

std::vector<DataPoint> pointsOf(const ShownData& data) {
  std::vector<DataPoint> points;
  double largest = 0;
  if (data.parts() < 2) {
    for (int s = 0; s < data.series(); ++s)
      for (int g = 0; g < data.groups(); ++g)
        if (const auto value = data.value(s, g))
          points.push_back({g + .5,
                            *value,
                            {},
                            kStandardBubble,
                            {ChartObject::Riser, int16_t(s), int16_t(g)},
                            data.groupLabel(g)});
    return points;
  }
  const bool haveSizes = data.parts() > ShownData::BubbleSize;
  for (int p = 0; p < data.points(); ++p) {
    const auto x = data.part(p, ShownData::X), y = data.part(p, ShownData::Y),
               size = data.part(p, ShownData::BubbleSize);
    if (!x || !y) continue;
    points.push_back({*x, *y, size, haveSizes ? 0 : kStandardBubble,
                      data.elementOfPoint(ChartObject::Riser, p), data.pointLabel(p)});
    largest = std::max(largest, std::abs(size.value_or(0)));
  }
  if (largest > 0)
    for (DataPoint& point : points) point.radius = std::sqrt(std::abs(point.size.value_or(0)) / largest);
  return points;
}

// Makes room for the bubbles near the ends. Where all values lie on one side of 0, a small one may cross it.
void addRoom(Extent& extent, const std::vector<DataPoint>& points, double DataPoint::*coordinate) {
  const double length = extent.high - extent.low;
  Extent wider = extent;
  for (const DataPoint& point : points) {
    wider.add(point.*coordinate - length * kBubbleRoom * point.radius);
    wider.add(point.*coordinate + length * kBubbleRoom * point.radius);
  }
  if (extent.low >= 0 && wider.low < 0 && wider.low > -length * kCrossing) wider.low = 0;
  if (extent.high <= 0 && wider.high > 0 && wider.high < length * kCrossing) wider.high = 0;
  extent = wider;
}

}  // namespace

Axes Points::axes(const ChartGraph& graph, const ShownData& data) const {
  Axes axes{.kind = data.parts() < 2 ? Axes::Groups : Axes::Numbers, .labelsBeyond = !areBubbles_};
  Extent &along = axes.numbers, &up = axes.data[0];
  const auto points = pointsOf(data);
  for (const DataPoint& point : points) {
    along.add(point.x);
    up.add(point.y);
  }
  if (!areBubbles_ || points.empty()) return axes;
  if (!graph.get(attribute::DataNeedsNoZero)) up.add(0);
  addRoom(along, points, &DataPoint::x);
  addRoom(up, points, &DataPoint::y);
  return axes;
}

void Points::draw(Plot& plot) const {
  auto points = pointsOf(plot.data);
  const double largest = kLargestBubble * std::min(plot.frame.width(), plot.frame.height());
  if (areBubbles_)  // Small ones stand before large ones.
    std::stable_sort(points.begin(), points.end(),
                     [](const DataPoint& a, const DataPoint& b) { return a.radius > b.radius; });
  for (const DataPoint& point : points) {
    const Scale &up = plot.scales[0], &along = plot.numbers;
    if (up.partOfWay(point.y, point.y).isEmpty() ||
        (plot.axes.kind == Axes::Numbers && along.partOfWay(point.x, point.x).isEmpty()))
      continue;
    const PointF at = plot.at(point.x, point.y);
    const auto [object, series, group] = point.element;
    Look look = plot.lookOf(series, group);
    if (look.marker == kNoMarker) look.marker = kCircleMarker;
    double radius = plot.markerSize() / 2;
    if (areBubbles_) {
      radius = std::max(point.radius * largest, .5);
      Path bubble;
      bubble.addEllipse({at.x - radius, at.y - radius, at.x + radius, at.y + radius});
      if (point.size.value_or(0) < 0) look.area = {kPaper};  // A negative size shows as an empty bubble.
      const Clipped clipped = plot.clippedIfOutside(bubble.bounds());
      plot.addArea(point.element, std::move(bubble), look.area, clipped);
    } else {
      plot.addMarker(point.element, at, look, radius * 2);
    }
    const auto beside = [&](double x, double y) {
      return LabelPlace{.at = at + PointF{x, y} * radius, .side = {x, y}, .isClearOfBars = areBubbles_};
    };
    const LabelPlace above = beside(0, -1), below = beside(0, 1), right = beside(1, 0), left = beside(-1, 0);
    // So wide is a rectangle within the bubble that is as high as its radius.
    const LabelPlace inside{at, {}, radius * 1.7, radius, look.area};
    const auto value = areBubbles_ && plot.showsSizes(series) ? point.size : point.y;
    if (areBubbles_)
      plot.addValueLabel(series, group, point.name, value, {inside, right, above, below, left});
    else
      plot.addValueLabel(series, group, point.name, value, {above, right, below, left});
  }
}

// Where the series are the coordinates of the points, only the second one (y) has an entry, since the points
// have its look.
std::vector<LabelText> Points::legendTexts(const ChartGraph& graph, const ShownData& data) const {
  auto texts = ChartType::legendTexts(graph, data);
  const bool listsParts =
      data.parts() > 1 && graph.get(attribute::LegendOfSeries) != graph.get(attribute::SwapSeriesAndGroups);
  const ChartElement shown = data.elementOfPoint(ChartObject::Riser, 0);
  const int listed = graph.get(attribute::LegendOfSeries) ? shown.series : shown.group;
  for (int i = 0; listsParts && i < int(texts.size()); ++i)
    if (i != listed) texts[size_t(i)] = {};
  return texts;
}

}  // namespace vr::chartEngine
