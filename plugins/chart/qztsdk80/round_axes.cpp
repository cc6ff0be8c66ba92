#include "plugins/chart/qztsdk80/round_axes.h"

#include <algorithm>
#include <cmath>
#include <numbers>

#include "plugins/chart/qztsdk80/data_axis.h"

namespace vr::chartEngine {
namespace {

constexpr double kRingWidth = .5, kNameGap = 3, kTick = 2;  // points
constexpr double kWidestNames[] = {.27, .22, .18};          // of the area
constexpr double kWidestScale = .4, kWidestWithTitle = .25;
// Of the area's smaller side. Shorter names may leave room for a good one; below the least they have to go.
constexpr double kGoodRadius = .28, kLeastRadius = .2;
constexpr double kRingPitch = 1.25, kSpokePitch = 1.1, kShortestName = 3.25;  // line heights
constexpr int kMostRings = 6;

}  // namespace

RoundAxes::RoundAxes(Plot& plot, const RectF& area)
    : area_(area),
      names_(plot.font(ChartObject::GroupLabels)),
      numbers_(plot.font(kDataAxes[0].labels)),
      title_(plot.font(kDataAxes[0].title)) {
  plot.depth = {};
  fit(plot, area);
  double widest = 0;
  for (const std::string& number : numbersOf(plot))
    widest = std::max(widest, measure(number, numbers_).width);
  const bool hasTitle =
      !plot.graph.titles[size_t(kDataAxes[0].titleText)].empty() && plot.graph.get(kDataAxes[0].showTitle);
  const bool hasNames = !labels_.empty();
  // Where there is little room, the scale is worth more than its title, and the names more than both.
  for (const bool withTitle : {true, false}) {
    if (withTitle && !hasTitle) continue;
    const double title = withTitle ? measure("0", title_).height() + kNameGap : 0,
                 room = title + widest + 2 * kNameGap;
    if (room > area.width() * (withTitle ? kWidestWithTitle : kWidestScale)) continue;
    RectF beside = area;
    beside.left += room;
    fit(plot, beside);
    if (hasNames && labels_.empty()) continue;
    if (withTitle) titleX_ = area.left + (title - kNameGap) / 2;
    scaleX_ = beside.left - kNameGap;
    return;
  }
  fit(plot, area);
}

void RoundAxes::fit(Plot& plot, const RectF& area) {
  const double side = std::min(area.width(), area.height());
  double radius = 0;
  bool hasRoom = false;
  for (const double least : {kGoodRadius, kLeastRadius})
    for (const double widest : kWidestNames) {
      if (hasRoom) break;
      radius = radiusWithLabels(plot, area, widest);
      hasRoom = radius >= side * least;
    }
  if (!hasRoom) {
    labels_.clear();
    radius = side / 2;
  }
  const PointF hub{(area.left + area.right) / 2, (area.top + area.bottom) / 2};
  plot.frame = {hub.x - radius, hub.y - radius, hub.x + radius, hub.y + radius};
  const double pitch = measure("0", numbers_).height() * kRingPitch;
  plot.scales[0] = dataScale(plot, 0, std::clamp(int(radius / pitch), 1, kMostRings));
}

std::vector<std::string> RoundAxes::numbersOf(const Plot& plot) const {
  const Scale& scale = plot.scales[0];
  std::vector<std::string> numbers;
  for (double tick : scale.ticks())
    numbers.push_back(
        formatNumber(tick, labelFormat(plot, 0), plot.axes.isPercent ? scale.step * 100 : scale.step));
  return numbers;
}

PointF RoundAxes::directionOf(const Plot& plot, int group) const {
  const double turn = 2 * std::numbers::pi * group / std::max(plot.data.groups(), 1);
  return {std::sin(turn), -std::cos(turn)};
}

// The largest radius with which each name stays in the area.
double RoundAxes::radiusWithLabels(const Plot& plot, const RectF& area, double widestName) {
  const double height = measure("0", names_).height(),
               width = std::max(area.width() * widestName, height * kShortestName);
  labels_.clear();
  double radius = std::min(area.width(), area.height()) / 2;
  const double room = 2 * std::numbers::pi * radius / std::max(plot.data.groups(), 1);
  every_ = int(std::clamp(std::ceil(height * kSpokePitch / std::max(room, .01)), 1., 1e6));
  auto limit = [&](double half, double side, double label) {
    if (side > .01) radius = std::min(radius, (half - label / 2) / side - label / 2 - kNameGap);
  };
  for (int g = 0; g < plot.data.groups(); g += every_) {
    labels_.push_back(shorten(plot.data.groupLabel(g), names_, width, plot.data));
    const PointF way = directionOf(plot, g);
    limit(area.width() / 2, std::abs(way.x), measure(labels_.back(), names_).width);
    limit(area.height() / 2, std::abs(way.y), height);
  }
  return radius;
}

void RoundAxes::drawBehind(Plot& plot) const {
  const ChartAxisLines lines = plot.graph.get(kDataAxes[0].lines);
  const Scale& scale = plot.scales[0];
  const int groups = plot.data.groups();
  auto ring = [&](double value, const Line& line) {
    Path path;
    if (groups < 3) {
      const PointF hub = plot.at(.5, scale.low), top = plot.at(.5, value);
      const double radius = hub.y - top.y;
      path.addEllipse({hub.x - radius, hub.y - radius, hub.x + radius, hub.y + radius});
    } else {
      for (int g = 0; g < groups; ++g) {
        const PointF corner = plot.at(g + .5, value);
        g ? path.lineTo(corner) : path.moveTo(corner);
      }
      path.close();
    }
    plot.addLine({ChartObject::GridLine}, std::move(path), line);
  };
  if (lines.minorGridlines)
    for (double tick : scale.minorTicks()) ring(tick, {kGridColour, kRingWidth / 2});
  if (lines.majorGridlines)
    for (double tick : scale.ticks()) ring(tick, {kGridColour, kRingWidth});
  ring(scale.high, {kAxisColour, kRingWidth});
  if (scale.low < 0 && scale.high > 0) ring(0, {kAxisColour, kRingWidth});
  for (int g = 0; g < groups; g += every_)
    plot.addLine({ChartObject::Axis}, plot.at(g + .5, scale.low), plot.at(g + .5, scale.high),
                 {kGridColour, kRingWidth});
}

void RoundAxes::drawBefore(Plot& plot) const {
  const Scale& scale = plot.scales[0];
  for (size_t i = 0; i < labels_.size(); ++i) {
    const int group = int(i) * every_;
    plot.addText({ChartObject::GroupLabels, kNoChartElement, int16_t(group)}, labels_[i], names_,
                 plot.at(group + .5, scale.high), directionOf(plot, group));
  }
  if (!scaleX_) return drawRange(plot);
  const PointF top{scaleX_, plot.at(.5, scale.high).y}, bottom{scaleX_, plot.at(.5, scale.low).y};
  const Line line{kAxisColour, kRingWidth};
  plot.addLine({ChartObject::Axis}, top, bottom, line);
  const auto numbers = numbersOf(plot);
  for (size_t i = 0; i < numbers.size(); ++i) {
    const PointF at{scaleX_, plot.at(.5, scale.ticks()[i]).y};
    plot.addLine({ChartObject::Axis}, at - PointF{kTick, 0}, at, line);
    plot.addText({kDataAxes[0].labels}, numbers[i], numbers_, at - PointF{kTick, 0}, {-1, 0});
  }
  if (!titleX_) return;
  // Beside the scale if it is short enough.
  const std::string title =
      shorten(plot.graph.titles[size_t(kDataAxes[0].titleText)], title_, plot.frame.height());
  const bool isShort = measure(title, title_).width <= bottom.y - top.y;
  plot.addText({kDataAxes[0].title}, title, title_,
               {titleX_, isShort ? (top.y + bottom.y) / 2 : (plot.frame.top + plot.frame.bottom) / 2}, {},
               90);
}

void RoundAxes::drawRange(Plot& plot) const {
  const auto numbers = numbersOf(plot);
  if (numbers.empty()) return;
  const RectF& frame = plot.frame;
  const PointF hub{(frame.left + frame.right) / 2, (frame.top + frame.bottom) / 2};
  for (const PointF side : {PointF{1, 1}, {-1, 1}, {1, -1}, {-1, -1}}) {
    const Text text =
        placedText(numbers.front() + " – " + numbers.back(), numbers_,
                   {side.x > 0 ? area_.left : area_.right, side.y > 0 ? area_.top : area_.bottom}, side);
    const RectF box{text.at.x, text.at.y - text.ascent, text.at.x + text.width, text.at.y + text.descent};
    const PointF nearest{std::clamp(hub.x, box.left, box.right), std::clamp(hub.y, box.top, box.bottom)};
    const bool isOutside = std::hypot(nearest.x - hub.x, nearest.y - hub.y) >= frame.width() / 2;
    if (isOutside && plot.addText({kDataAxes[0].labels}, text)) return;
  }
}

}  // namespace vr::chartEngine
