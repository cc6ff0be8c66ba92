#include "plugins/chart/qztsdk80/flat_axes.h"

#include <algorithm>
#include <cmath>

#include "plugins/chart/qztsdk80/data_axis.h"

namespace vr::chartEngine {
namespace {

namespace attribute = chartAttribute;

constexpr double kGridWidth = .5, kAxisWidth = .75, kMostDepth = 10, kDepthPart = .04;  // points
constexpr double kMostLabels = .35;  // of the area's height or width, for the labels on one side
constexpr double kLeastFrame = .4;   // of the area: below it the titles go, below half of it the labels
constexpr double kTickPitch = 2.2, kNumberPitch = 1.5;  // line heights, widths of the widest number
constexpr double kLabelGap = 3;                         // points, from the plot
constexpr int kMostDivisions = 10, kPasses = 5;

// Where a value stands along its side of the plot, from the left or from the top.
double placeOf(const Plot& plot, double value, size_t axis) {
  double part = plot.scales[axis].part(value);
  if (plot.axes.isApart) part = (part + double(axis)) / 2;
  return plot.isVertical ? 1 - part : part;
}

}  // namespace

FlatAxes::FlatAxes(Plot& plot, const RectF& area) {
  // Where there is little room, the data are worth more than the axes' titles, and these more than labels.
  for (bool withTitles : {true, false}) {
    makeStrips(plot, area, withTitles);
    fit(plot, area);
    bool hasMoreRoom = false;
    for (AxisStrip& strip : strips_)
      hasMoreRoom |= strip.dropCutTitle(strip.isAcross() ? plot.frame.width() : plot.frame.height());
    if (hasMoreRoom) fit(plot, area);
    if (plot.frame.width() >= area.width() * kLeastFrame &&
        plot.frame.height() >= area.height() * kLeastFrame)
      return;
  }
  if (plot.frame.width() > 0 && plot.frame.height() > 0 &&
      plot.frame.width() >= area.width() * kLeastFrame / 2 &&
      plot.frame.height() >= area.height() * kLeastFrame / 2)
    return;
  strips_.clear();
  plot.frame = area;
}

void FlatAxes::makeStrips(const Plot& plot, const RectF& area, bool withTitles) {
  const ChartGraph& graph = plot.graph;
  auto title = [&](Title which, ChartAttribute<int16_t> shown) {
    return withTitles && graph.get(shown) ? graph.titles[size_t(which)] : std::string();
  };
  const bool v = plot.isVertical;
  // Labels leave room for those around the corner, and for markers on the edges.
  const bool hasNumbers = plot.axes.kind == Axes::Numbers;
  const double beside = hasNumbers ? plot.markerSize() / 2 + 1 : kLabelGap;
  const double lineHeight = measure("0", plot.font(ChartObject::DataLabels)).height();
  // Of very many groups the first one stands at the edge, too.
  const bool startsOnEdge = hasNumbers || plot.axes.pointsOnEdges ||
                            (v ? area.width() : area.height()) < plot.data.groups() * lineHeight / 2;
  const double across = startsOnEdge ? std::max(beside, lineHeight / 2 + 1) : kLabelGap;
  strips_.clear();
  strips_.emplace_back(plot, v ? Side::Bottom : Side::Left, ChartObject::GroupLabels,
                       ChartObject::GroupsTitle, title(Title::Groups, attribute::ShowGroupsTitle),
                       v ? across : beside);
  for (size_t axis = 0; axis < 2; ++axis) {
    const DataAxis& row = kDataAxes[axis];
    if (axis && plot.axes.data[axis].isEmpty()) continue;
    const Side side = axis ? (v ? Side::Right : Side::Top) : v ? Side::Left : Side::Bottom;
    strips_.emplace_back(plot, side, row.labels, row.title, title(row.titleText, row.showTitle),
                         v ? beside : across);
  }
}

// Fills the strips for the plot's present frame.
void FlatAxes::fill(Plot& plot, const RectF& area) {
  const bool v = plot.isVertical;
  const RectF& frame = plot.frame;
  auto most = [&](const AxisStrip& strip) {
    return (strip.isAcross() ? area.height() : area.width()) * kMostLabels;
  };
  auto length = [&](const AxisStrip& strip) {
    return std::max(strip.isAcross() ? frame.width() : frame.height(), 1.);
  };
  auto divisions = [&](const AxisStrip& strip, double room) {
    const double pitch = strip.isAcross()
                             ? std::max(strip.widestLabel() * kNumberPitch, strip.labelHeight() * 3)
                             : strip.labelHeight() * kTickPitch;
    return std::clamp(int(room / pitch), 1, kMostDivisions);
  };

  AxisStrip& along = strips_[0];
  std::vector<AxisLabel> labels;
  if (plot.axes.kind == Axes::Numbers) {
    plot.numbers = makeScale(plot.axes.numbers,
                             {.includesZero = false, .mostDivisions = divisions(along, length(along))});
    ChartNumberFormat format;
    initNumberFormat(format);
    for (double tick : plot.numbers.ticks()) {
      const double part = plot.numbers.part(tick);
      labels.push_back({v ? part : 1 - part, formatNumber(tick, format, plot.numbers.step)});
    }
    along.setNumbers(std::move(labels), length(along));
  } else {
    for (int g = 0; g < plot.data.groups(); ++g) {
      const PointF at = plot.at(g + .5, 0);
      const double place = v ? (at.x - frame.left) / frame.width() : (at.y - frame.top) / frame.height();
      labels.push_back({place, plot.data.groupLabel(g), int16_t(g)});
    }
    along.setNames(std::move(labels), length(along), most(along));
  }

  for (size_t axis = 0; axis + 1 < strips_.size(); ++axis) {
    AxisStrip& strip = strips_[axis + 1];
    const double room = length(strip) / (plot.axes.isApart ? 2 : 1);
    Scale& scale = plot.scales[axis];
    scale = dataScale(plot, axis, divisions(strip, room));
    std::vector<AxisLabel> numbers;
    const ChartNumberFormat format = labelFormat(plot, axis);
    for (double tick : scale.ticks())
      numbers.push_back({placeOf(plot, tick, axis),
                         formatNumber(tick, format, plot.axes.isPercent ? scale.step * 100 : scale.step)});
    strip.setNumbers(std::move(numbers), room);
  }
}

FlatAxes::Room FlatAxes::needed() const {
  Room room;
  auto take = [](double& side, double size) {
    side = std::max(side, size);
  };
  for (const AxisStrip& strip : strips_) {
    take(strip.side() == Side::Left    ? room.left
         : strip.side() == Side::Right ? room.right
         : strip.side() == Side::Top   ? room.top
                                       : room.bottom,
         strip.thickness());
    const double ends[] = {strip.overhang(false), strip.overhang(true)};
    // The first label of a vertical axis may stand at its lower end, so both ends get the larger overhang.
    take(strip.isAcross() ? room.left : room.top, std::max(ends[0], strip.isAcross() ? 0 : ends[1]));
    take(strip.isAcross() ? room.right : room.bottom, std::max(ends[1], strip.isAcross() ? 0 : ends[0]));
  }
  return room;
}

// The strips' room depends on the frame, and the frame on their room. So both are found by turns; the room
// only grows, until it is enough.
void FlatAxes::fit(Plot& plot, const RectF& area) {
  const double depth = plot.graph.get(attribute::DepthEffect)
                           ? std::min(kMostDepth, std::min(area.width(), area.height()) * kDepthPart)
                           : 0;
  plot.depth = {depth, -depth};
  Room room;
  for (int pass = 0; pass < kPasses; ++pass) {
    plot.frame = {area.left + room.left, area.top + room.top + depth, area.right - room.right - depth,
                  area.bottom - room.bottom};
    fill(plot, area);
    Room now = needed();
    double& beyond = plot.isVertical ? now.top : now.right;
    beyond = std::max(beyond, plot.fitLabels());
    if (now.left <= room.left && now.top <= room.top && now.right <= room.right && now.bottom <= room.bottom)
      return;
    room = {std::max(room.left, now.left), std::max(room.top, now.top), std::max(room.right, now.right),
            std::max(room.bottom, now.bottom)};
  }
}

// The grid lines of the groups' axis. The major ones stand between the groups, or at their values if these go
// from edge to edge (pointsOnEdges); the minor ones stand halfway. Among very many groups there is no room
// for them.
void FlatAxes::drawGroupLines(Plot& plot) const {
  constexpr double kLeastPitch = 3;  // points
  const int16_t lines = plot.graph.get(attribute::GroupLines);
  const RectF& f = plot.frame;
  const PointF d = plot.depth;
  const auto draw = [&](double along, bool isMajor) {
    if (!(lines & (isMajor ? kMajorGroupLines : kMinorGroupLines))) return;
    const PointF at = plot.at(along, 0);
    const PointF from = plot.isVertical ? PointF{at.x, f.bottom} : PointF{f.left, at.y};
    const PointF across = plot.isVertical ? PointF{0, -f.height()} : PointF{f.width(), 0};
    plot.addLine({ChartObject::GridLine}, linePath({from, from + d, from + d + across}),
                 {kGridColour, isMajor ? kGridWidth : kGridWidth / 2});
  };
  if (plot.axes.kind == Axes::Numbers) {
    for (const double tick : plot.numbers.minorTicks()) draw(tick, false);
    for (const double tick : plot.numbers.ticks()) draw(tick, true);
    return;
  }
  const int groups = plot.data.groups();
  if ((plot.isVertical ? f.width() : f.height()) < groups * kLeastPitch) return;
  // `half` counts half groups: an odd number is the middle of a group, where its value stands.
  for (int half = 1; half < 2 * groups; ++half) draw(half / 2., (half % 2 != 0) == plot.axes.pointsOnEdges);
}

void FlatAxes::drawBehind(Plot& plot) const {
  const RectF& f = plot.frame;
  const PointF d = plot.depth;
  if (d.x > 0) {
    const Line edge{kGridColour, kGridWidth};
    auto wall = [&](std::initializer_list<PointF> corners, uint8_t light) {
      plot.add({.element = {ChartObject::PlotFrame},
                .path = polygonPath(corners),
                .area = Area{rgb(light, light, light)},
                .line = edge});
    };
    const PointF leftTop{f.left, f.top}, leftBottom{f.left, f.bottom}, rightTop{f.right, f.top},
        rightBottom{f.right, f.bottom};
    wall({leftTop + d, rightTop + d, rightBottom + d, leftBottom + d}, 250);
    wall({leftTop, leftTop + d, leftBottom + d, leftBottom}, 242);
    wall({leftBottom, leftBottom + d, rightBottom + d, rightBottom}, 235);
  }
  drawGroupLines(plot);
  for (size_t axis = 0; axis + 1 < strips_.size(); ++axis) {
    const ChartAxisLines lines = plot.graph.get(kDataAxes[axis].lines);
    auto draw = [&](const std::vector<double>& values, double width) {
      for (double value : values) {
        const double place = placeOf(plot, value, axis);
        const PointF from = plot.isVertical ? PointF{f.left, f.top + place * f.height()}
                                            : PointF{f.left + place * f.width(), f.bottom};
        const PointF across = plot.isVertical ? PointF{f.width(), 0} : PointF{0, -f.height()};
        plot.addLine({ChartObject::GridLine}, linePath({from, from + d, from + d + across}),
                     {kGridColour, width});
      }
    };
    if (lines.minorGridlines) draw(plot.scales[axis].minorTicks(), kGridWidth / 2);
    if (lines.majorGridlines) draw(plot.scales[axis].ticks(), kGridWidth);
  }
}

void FlatAxes::drawBefore(Plot& plot) const {
  const RectF& f = plot.frame;
  const Line line{kAxisColour, kAxisWidth};
  const PointF corner{f.left, f.bottom}, right{f.right, f.bottom}, top{f.left, f.top};
  const ChartElement axis{ChartObject::Axis};
  plot.addLine(axis, corner, plot.isVertical ? right : top, line);
  // The data axis has a line of its own only where no grid lines lead to its numbers.
  if (!plot.graph.get(attribute::DataLines).majorGridlines)
    plot.addLine(axis, corner, plot.isVertical ? top : right, line);
  for (size_t i = 0; i + 1 < strips_.size(); ++i) {
    const Scale& scale = plot.scales[i];
    // A line at 0 if it lies within the scale, and one between the halves of axes that stand apart.
    if (!(scale.low < 0 && scale.high > 0) && !(plot.axes.isApart && i)) continue;
    const double place = placeOf(plot, scale.clamp(0), i);
    const PointF from = plot.isVertical ? PointF{f.left, f.top + place * f.height()}
                                        : PointF{f.left + place * f.width(), f.bottom};
    plot.addLine(axis, from, from + (plot.isVertical ? PointF{f.width(), 0} : PointF{0, -f.height()}), line);
  }
  for (const AxisStrip& strip : strips_) strip.draw(plot);
}

}  // namespace vr::chartEngine
