/*
 * Finds the largest figure whose names and numbers fit into an area, and draws what surrounds the
 * data. The constructor tries several arrangements: `fit` shrinks the radius until placeNames
 * succeeds, then sets the plot's frame and first scale. Names, font size and every_ are kept in
 * the object and belong to that same frame. Both draw methods get their places from Plot::at, so
 * they need the frame and scale as the constructor left them. Shapes are drawn in the order of the
 * list, which is why rings and spokes are added separately from names and numbers.
 */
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
// Radii, as parts of the area's smaller side. Shorter names may leave room for a good one; below the least
// they have to go.
constexpr double kGoodRadius = .28, kLeastRadius = .2;
constexpr double kRingPitch = 1.25, kSpokePitch = 1.1, kShortestName = 3.25;  // line heights
constexpr int kMostRings = 6, kMostNameLines = 3, kRadiusSteps = 20;
constexpr double kFontSizes[] = {1, .85, .75};  // Smaller names are better than cut ones.
constexpr double kWhole = 1e9;                  // No name may be cut.

// 1 on the right of the figure, -1 on the left, and 0 above and below its middle.
double sideOf(PointF way) {
  // The sine of half a turn is not quite 0 in a double, so without this margin the lowest spoke
  // would count as one on the right.
  return std::abs(way.x) < .01 ? 0 : way.x > 0 ? 1 : -1;
}

}  // namespace

RoundAxes::RoundAxes(Plot& plot, const RectF& area)
    : area_(area),
      font_(plot.font(ChartObject::GroupLabels)),
      numbers_(plot.font(kDataAxes[0].labels)),
      title_(plot.font(kDataAxes[0].title)),
      fullSize_(font_.size) {
  plot.depth = {};
  // A first fit on the whole area, because the width of the numbers is known only once there is a
  // scale.
  fit(plot, area);
  double widest = 0;
  for (const std::string& number : numbersOf(plot))
    widest = std::max(widest, measure(number, numbers_).width);
  const bool hasTitle =
      !plot.graph.titles[size_t(kDataAxes[0].titleText)].empty() && plot.graph.get(kDataAxes[0].showTitle);
  const bool hasNames = !names_.empty();
  // Tries to keep a strip free on the left. Numbers 20 wide need 20 + 2 * 3 = 26 points, hence an
  // area at least 65 wide. With a title 9 high it is 9 + 3 + 26 = 38, and an area at least 152
  // wide.
  auto fitBeside = [&](bool withTitle) {
    const double title = withTitle ? measure("0", title_).height() + kNameGap : 0,
                 room = title + widest + 2 * kNameGap;
    if (room > area.width() * (withTitle ? kWidestWithTitle : kWidestScale)) return false;
    RectF beside = area;
    beside.left += room;
    fit(plot, beside);
    // The scale may not cost the names their place if they had one on the whole area. By now the
    // plot has been changed, so after this failure the caller has to fit again.
    if (hasNames && names_.empty()) return false;
    // The middle of the title's own strip. The 0 also removes what an earlier attempt with a title
    // has left.
    titleX_ = withTitle ? area.left + (title - kNameGap) / 2 : 0;
    scaleX_ = beside.left - kNameGap;
    return true;
  };
  // Where there is little room, the scale is worth more than its title, and the names more than both. Each
  // call of fitBeside and fit replaces what the one before has found, so the last one counts.
  const bool fitsAlone = fitBeside(false), cutsAlone = !areNamesWhole_;
  // The title stays if the names are whole beside it, or if they were cut even without it.
  // cutsAlone has been read before this call, which overwrites areNamesWhole_.
  if (hasTitle && fitBeside(true) && (areNamesWhole_ || cutsAlone)) return;
  if (fitsAlone)
    fitBeside(false);
  else
    fit(plot, area);
}

// The largest figure that leaves room for the names, and else for the beginnings of the longest.
void RoundAxes::fit(Plot& plot, const RectF& area) {
  const double side = std::min(area.width(), area.height());
  double radius = 0;
  // Goes from half the side down to `least` in 20 equal steps and stops at the first radius that
  // works. With a side of 200 and a least part of .28 these are 100, 97.8 and so on to 56.
  auto find = [&](double least, double enough) {
    for (int step = 0; step <= kRadiusSteps; ++step) {
      radius = side * std::lerp(.5, least, double(step) / kRadiusSteps);
      if (placeNames(plot, area, radius, enough)) return true;
    }
    return false;
  };
  areNamesWhole_ = false;
  // All font sizes are tried with a good radius before any smaller figure is, so names shrink to
  // three quarters before the radius falls below .28 of the side.
  for (const double least : {kGoodRadius, kLeastRadius})
    for (const double size : kFontSizes) {
      if (areNamesWhole_) break;
      font_.size = fullSize_ * size;
      areNamesWhole_ = find(least, kWhole);
    }
  bool hasRoom = areNamesWhole_;
  // If names must be cut anyway, they get their full size back.
  if (!hasRoom) font_.size = fullSize_;
  // The width that a cut name must keep falls from .27 to .18 of the area, but not below 3.25 line
  // heights. `||` skips further calls after a success, as another one would replace the names just
  // found.
  for (const double least : {kGoodRadius, kLeastRadius})
    for (const double widest : kWidestNames)
      hasRoom = hasRoom || find(least, std::max(area.width() * widest, lineHeight() * kShortestName));
  if (!hasRoom) {
    // A failed placeNames may have left some names behind.
    names_.clear();
    radius = side / 2;
  }
  const PointF hub{(area.left + area.right) / 2, (area.top + area.bottom) / 2};
  plot.frame = {hub.x - radius, hub.y - radius, hub.x + radius, hub.y + radius};
  const double pitch = measure("0", numbers_).height() * kRingPitch;
  // Each ring needs 1.25 times the height of a number: with a radius of 60 and numbers 9 high, 60
  // / 11.25 gives room for 5.
  plot.scales[0] = dataScale(plot, 0, std::clamp(int(radius / pitch), 1, kMostRings));
}

std::vector<std::string> RoundAxes::numbersOf(const Plot& plot) const {
  const Scale& scale = plot.scales[0];
  std::vector<std::string> numbers;
  // Percentages are written a hundred times as large, so their step must be too, or they would get
  // decimals for nothing: .2 becomes 20. The order is that of scale.ticks(), on which drawBefore
  // relies.
  for (double tick : scale.ticks())
    numbers.push_back(
        formatNumber(tick, labelFormat(plot, 0), plot.axes.isPercent ? scale.step * 100 : scale.step));
  return numbers;
}

double RoundAxes::lineHeight() const {
  return measure("0", font_).height();
}

// A way of length 1 from the hub, with y downwards: group 0 points up, and the others follow
// clockwise. Numbers outside the groups go round, so -1 is the last group.
PointF RoundAxes::directionOf(const Plot& plot, int group) const {
  const double turn = 2 * std::numbers::pi * group / std::max(plot.data.groups(), 1);
  return {std::sin(turn), -std::cos(turn)};
}

// Names stand beside their spokes' ends, and above and below the figure. Answers whether each has its room;
// one that is cut needs at least `enough`.
bool RoundAxes::placeNames(const Plot& plot, const RectF& area, double radius, double enough) {
  const double height = lineHeight(), pitch = height * kSpokePitch,
               arc = 2 * std::numbers::pi * radius / std::max(plot.data.groups(), 1);
  // As many spokes are passed over as a line of text needs. With a radius of 60 and names 9 high,
  // 72 groups are 5.2 points apart and the pitch is 9.9, so every second one is named. The bounds
  // avoid a division by zero and keep the result within an int.
  every_ = int(std::clamp(std::ceil(pitch / std::max(arc, .01)), 1., 1e6));
  names_.clear();
  for (int g = 0; g < plot.data.groups(); g += every_) {
    const PointF way = directionOf(plot, g);
    const double side = sideOf(way);
    // Beside the figure a name has the way from its spoke's end to the area's edge: in an area 300
    // wide with a radius of 60, the spoke to the right leaves 150 - 60 - 3 = 87.
    double width = side ? area.width() / 2 - radius * std::abs(way.x) - kNameGap : area.width(),
           room = kMostNameLines * pitch;
    for (const int other : {g - every_, g + every_}) {
      const PointF next = directionOf(plot, other);
      if (side * sideOf(next) < 0) continue;  // They stand on both sides of the figure.
      // Names on one side stand above each other, so the difference in height to the nearer
      // neighbour limits the lines: 25 points with a pitch of 9.9 give two. At least one line is
      // tried even if there is less.
      const double between = radius * std::abs(way.y - next.y);
      room = std::min(room, between);
      // A name above or below the figure stands between the neighbours' names, if these begin on its line.
      if (!side && sideOf(next) && between < pitch) width = std::min(width, 2 * radius * std::abs(next.x));
    }
    const auto most = size_t(std::clamp(room / pitch, 1., double(kMostNameLines)));
    const std::string& name = plot.data.groupLabel(g);
    // With kWhole a single name that does not fit ends the attempt. Otherwise only names at the
    // sides need the least width; those above and below may be cut at any.
    if (!fitsWrapped(name, font_, width, most) && (enough == kWhole || (side && width < enough)))
      return false;
    names_.push_back(wrap(name, font_, width, most, &plot.data));
    const double half = double(names_.back().size()) * height / 2;
    // The farthest edge of the name, as drawBefore places it, must stay within the area. With a
    // radius of 60, one line of 9 above the figure reaches 60 + 3 + 4.5 + 4.5 = 72 from the hub.
    if (std::abs(way.y) * (radius + kNameGap + half) + half > area.height() / 2) return false;
  }
  return true;
}

void RoundAxes::drawBehind(Plot& plot) const {
  const ChartAxisLines lines = plot.graph.get(kDataAxes[0].lines);
  const Scale& scale = plot.scales[0];
  const int groups = plot.data.groups();
  auto ring = [&](double value, const Line& line) {
    Path path;
    // One or two corners make no polygon, so the ring is a circle. Its radius is measured along
    // the first spoke, which points straight up.
    if (groups < 3) {
      const PointF hub = plot.at(.5, scale.low), top = plot.at(.5, value);
      const double radius = hub.y - top.y;
      path.addEllipse({hub.x - radius, hub.y - radius, hub.x + radius, hub.y + radius});
    } else {
      // The ring has a corner for each group, also for those whose spokes are left out.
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
  // The outermost ring does not depend on the gridline settings and comes after them, so it covers
  // a gridline at the same place. The ring for 0 is needed only if 0 lies inside; otherwise it
  // would be the hub or the outer ring.
  ring(scale.high, {kAxisColour, kRingWidth});
  if (scale.low < 0 && scale.high > 0) ring(0, {kAxisColour, kRingWidth});
  for (int g = 0; g < groups; g += every_)
    plot.addLine({ChartObject::Axis}, plot.at(g + .5, scale.low), plot.at(g + .5, scale.high),
                 {kGridColour, kRingWidth});
}

void RoundAxes::drawBefore(Plot& plot) const {
  const Scale& scale = plot.scales[0];
  const double height = lineHeight();
  for (size_t i = 0; i < names_.size(); ++i) {
    // placeNames took every every_-th group, so the index has to be turned back into a group.
    const int group = int(i) * every_;
    const PointF end = plot.at(group + .5, scale.high), way = directionOf(plot, group);
    const double half = double(names_[i].size()) * height / 2;
    // The middle of the first line. Two lines of 9 above the figure have half = 9 and start at 12
    // + 9 - 4.5 = 16.5 above the spoke's end; the second follows at 7.5, and its lower edge keeps
    // the gap of 3.
    double y = end.y + way.y * (half + kNameGap) - half + height / 2;
    for (const std::string& line : names_[i]) {
      plot.addText({ChartObject::GroupLabels, kNoChartElement, int16_t(group)}, line, font_, {end.x, y},
                   {sideOf(way), 0});
      y += height;
    }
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
      shorten(plot.graph.titles[size_t(kDataAxes[0].titleText)], title_, area_.height());
  // A title longer than the scale is centred on the whole figure, which is twice as high as the
  // scale.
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
  // The corners are tried in the order top left, top right, bottom left, bottom right, and the
  // first that works ends the search. If none does, no range is shown.
  for (const PointF side : {PointF{1, 1}, {-1, 1}, {1, -1}, {-1, -1}}) {
    const Text text =
        placedText(numbers.front() + " – " + numbers.back(), numbers_,
                   {side.x > 0 ? area_.left : area_.right, side.y > 0 ? area_.top : area_.bottom}, side);
    const RectF box{text.at.x, text.at.y - text.ascent, text.at.x + text.width, text.at.y + text.descent};
    // The point of the text's box that is nearest to the hub decides. With the hub at 50, 50 and a
    // radius of 45, a box from 0, 0 to 20, 9 has it at 20, 9, about 51 away, so it lies outside.
    const PointF nearest{std::clamp(hub.x, box.left, box.right), std::clamp(hub.y, box.top, box.bottom)};
    const bool isOutside = std::hypot(nearest.x - hub.x, nearest.y - hub.y) >= frame.width() / 2;
    if (isOutside && plot.addText({kDataAxes[0].labels}, text)) return;
  }
}

}  // namespace vr::chartEngine
