/*
 * Fits a solid chart's box into an area together with the texts along its edges, and draws them in
 * two steps. The constructor tries less and less text until the box is large enough; each try
 * places the texts anew while the box shrinks to make room for them. What it leaves in view_,
 * texts_ and plot.scales[0] belongs together, so drawBehind() only has to project walls and grid
 * lines, and drawBefore() only hands on the stored texts.
 */
#include "plugins/chart/qztsdk80/solid/solid_axes.h"

#include <algorithm>
#include <cmath>
#include <numbers>

#include "plugins/chart/qztsdk80/data_axis.h"

namespace vr::chartEngine {
namespace {

namespace attribute = chartAttribute;

constexpr double kGridWidth = .5, kLabelGap = 3, kTitleGap = 2, kOverflow = .25;  // points
constexpr double kTickPitch = 1.4, kNamePitch = 1.05, kLeastName = 2.5;           // line heights
constexpr double kMostNames = .28;  // of the area's width or height, for the longest name
constexpr double kLeastBox = .33;   // of the area, below which texts have to go
constexpr double kShortTitle = 50;  // points: one that may be longer than its edge
constexpr double kFarTitle = 2.5;   // line heights: too far away from its edge
constexpr double kLeastPitch = 2;   // points, between grid lines
constexpr double kSlant = std::numbers::pi / 4;
constexpr int kMostDivisions = 6, kPasses = 10;
constexpr uint8_t kBackLight = 250, kLeftLight = 243, kFloorLight = 235;

PointF unitAlong(PointF way) {
  const double length = std::hypot(way.x, way.y);
  return length > 0 ? way * (1 / length) : PointF{1, 0};
}
double dot(PointF a, PointF b) {
  return a.x * b.x + a.y * b.y;
}

// How names hang from their ticks: straight, or slanted if more of them find room then.
struct Hang {
  double slant = 0;  // radians
  int every = 1;     // 3: the first, the fourth and so on are shown
};
// Finds how many ticks a name needs, for the tightest of the given pitches. Straight names are
// clear of each other if they are apart either in height or in width, so the smaller need counts;
// slanted ones need the distance across their lines. With a pitch of (10, 2), a line height of 10
// and names 40 wide, straight ones need min(10.5 / 2, 43 / 10), so every 5th is shown; slanted
// ones need 10.5 / 8.49, so every 2nd is, and they win. A tie goes to the straight ones.
Hang hang(std::initializer_list<PointF> pitches, double lineHeight, double widest) {
  auto everyAt = [&](double slant) {
    double needed = 1;
    for (const PointF& pitch : pitches) {
      const double across = std::abs(pitch.x), down = std::abs(pitch.y),
                   apart = across * std::sin(slant) + down * std::cos(slant);
      const double byHeight = lineHeight * kNamePitch / std::max(apart, .001),
                   byWidth = slant ? byHeight : (widest + kLabelGap) / std::max(across, .001);
      needed = std::max(needed, std::ceil(std::min(byHeight, byWidth)));
    }
    // The cap keeps the conversion to int within range.
    return int(std::min(needed, 1e6));
  };
  const int straight = everyAt(0), slanted = everyAt(kSlant);
  return slanted < straight ? Hang{kSlant, slanted} : Hang{0, straight};
}

}  // namespace

// A lower edge of the box, with the names of the groups or series.
struct SolidNames {
  ChartAxis axis;
  Place3 from, to;  // from the left to the right
  bool endAtTicks;  // else they begin there
  ChartObject labels, title;
  Title titleText;
  ChartAttribute<int16_t> showTitle;
};
// The groups' names run along the front of the floor, those of the series along its right side,
// from the front to the back. The first reach left from their ticks and the others right, so both
// stay outside the box.
constexpr SolidNames kNameEdges[] = {
    {ChartAxis::Groups,
     {0, 0, 0},
     {1, 0, 0},
     true,
     ChartObject::GroupLabels3D,
     ChartObject::GroupsTitle3D,
     Title::Groups,
     attribute::ShowGroupsTitle3D},
    {ChartAxis::Series,
     {1, 0, 0},
     {1, 0, 1},
     false,
     ChartObject::SeriesLabels3D,
     ChartObject::SeriesTitle3D,
     Title::Series,
     attribute::ShowSeriesTitle3D},
};

// An outer edge of a wall, with the numbers.
struct SolidNumbers {
  Place3 foot, out;  // the edge's lower end, and the direction from there through the wall
  double side;       // -1: on its left
  ChartObject labels, title;
  Title titleText;
  ChartAttribute<ChartNumberFormat> format;
};
constexpr SolidNumbers kNumberEdges[] = {
    {{0, 0, 0},
     {-1, 0, 0},
     -1,
     ChartObject::DataLabels3D,
     ChartObject::DataTitle3D,
     Title::Data,
     attribute::DataFormat},
    {{1, 0, 1},
     {0, 0, 1},
     1,
     ChartObject::RightDataLabels3D,
     ChartObject::RightDataTitle3D,
     Title::SecondData,
     attribute::SecondDataFormat},
};

// Titles go first, then names and numbers, if the box would cover less than a third of the area:
// in 300 by 200 points it must cover 19,800. The last try has no texts and is kept whatever its
// size.
SolidAxes::SolidAxes(Plot& plot, const RectF& area)
    : view_(plot.graph.get(attribute::ViewingAngle), plot.data.groups(), plot.data.series()) {
  for (Detail detail : {Titles, Labels, Nothing}) {
    fit(plot, area, detail);
    const RectF box = view_.bounds();
    if (box.width() * box.height() >= area.width() * area.height() * kLeastBox) break;
  }
  plot.frame = view_.bounds();
}

// The texts' room is known only when the box has a size. So the box gets smaller by what the texts reach
// beyond the area, until they do no longer.
void SolidAxes::fit(Plot& plot, const RectF& area, Detail detail) {
  RectF box = area;
  const double lineHeight = measure("0", plot.font(ChartObject::DataLabels3D)).height();
  for (int pass = 0; pass < kPasses; ++pass) {
    view_.fit(box);
    const double height = view_.at({0, 0, 0}).y - view_.at({0, 1, 0}).y;
    // With a line height of 10 a division takes 14 points: an edge 60 high allows 4, and one 100
    // high 6 instead of 7. The scale must be set before addNumbers() reads its ticks.
    plot.scales[0] =
        dataScale(plot, 0, std::clamp(int(height / (lineHeight * kTickPitch)), 1, kMostDivisions));
    texts_.clear();
    if (detail == Nothing) return;
    for (const SolidNames& edge : kNameEdges) addNames(plot, edge, area, detail);
    for (const SolidNumbers& edge : kNumberEdges) addNumbers(plot, edge, area, detail);

    // Starting from the area keeps the four overhangs from being negative, so the box never grows
    // from pass to pass.
    RectF all = area;
    for (const BoxText& text : texts_)
      for (const PointF& corner : text.text.corners()) all = around(all, corner);
    const RectF over{area.left - all.left, area.top - all.top, all.right - area.right,
                     all.bottom - area.bottom};
    if (std::max({over.left, over.top, over.right, over.bottom}) < kOverflow) return;
    // The overhang comes off the present box, not off the area, so the passes add up: a text 6
    // points too far left moves the left side another 6 inwards.
    box = {box.left + over.left, box.top + over.top, box.right - over.right, box.bottom - over.bottom};
    // The negated comparison lets a NaN end the passes too. view_ still has the box for which
    // texts_ were placed.
    if (!(box.width() > 1 && box.height() > 1)) return;
  }
}

void SolidAxes::addNames(const Plot& plot, const SolidNames& edge, const RectF& area, Detail detail) {
  const bool areGroups = edge.axis == ChartAxis::Groups;
  const int count = areGroups ? plot.data.groups() : plot.data.series();
  if (!count) return;
  const FontSpec font = plot.font(edge.labels);
  const double lineHeight = measure("0", font).height();
  const Place3 first = edge.from - Place3{0, view_.wall(), 0}, whole = edge.to - edge.from;
  // Down is positive on the page, so the quarter turn makes (0, 1) of an edge that runs to the
  // right, (1, 0): away points below the edge.
  const PointF from = view_.at(first), to = view_.at(first + whole), along = unitAlong(to - from),
               away{-along.y, along.x};
  auto nameOf = [&](int i) {
    return areGroups ? plot.data.groupLabel(i) : plot.data.seriesLabel(i);
  };
  auto tick = [&](int i) {
    return view_.at(first + whole * ((i + .5) / count)) + away * kLabelGap;
  };
  const double mostWide = area.width() * kMostNames, mostHigh = area.height() * kMostNames;
  // In an area 100 wide a name may have 28 points. A line height of 12 asks for 30, so the names
  // and their title are both left out.
  if (mostWide < lineHeight * kLeastName) return;
  double widest = 0;
  for (int i = 0; i < count; ++i) widest = std::max(widest, measure(nameOf(i), font).width);
  widest = std::min(widest, mostWide);

  // Names that are farther away from the eye stand closer to each other.
  const auto [slant, every] =
      count > 1 ? hang({tick(1) - tick(0), tick(count - 1) - tick(count - 2)}, lineHeight, widest) : Hang{};
  const double sine = std::sin(slant), cosine = std::cos(slant);
  // A slanted name must keep both limits. At 45 degrees it takes up .707 of its length each way,
  // so with 84 points allowed across and 56 down it may be 79 long, the smaller of 119 and 79.
  const double most = sine > 0 ? std::min(mostWide / cosine, mostHigh / sine) : mostWide;
  double reach = 0;
  RectF names{from.x, from.y, from.x, from.y};
  for (int i = 0; i < count; i += every) {
    Text text = textOf(shorten(nameOf(i), font, most, plot.data), font,
                       (areGroups ? 1 : -1) * slant * 180 / std::numbers::pi);
    // Moves a slanted name so that the middle of its letters' height, not its baseline, points to
    // the tick. It is 0 for straight ones.
    const double inwards = (text.ascent - text.descent) * sine / 2;
    // If slanted, a group's name rises towards its tick, so it starts its whole length away; a
    // series' name starts at its tick and falls.
    text.at = tick(i) + (edge.endAtTicks
                             ? PointF{inwards - text.width * cosine, text.ascent * cosine + text.width * sine}
                             : PointF{-inwards, text.ascent * cosine});
    for (const PointF& corner : text.corners()) {
      reach = std::max(reach, dot(corner - from, away));
      names = around(names, corner);
    }
    texts_.push_back(
        {{edge.labels, areGroups ? kNoChartElement : int16_t(i), areGroups ? int16_t(i) : kNoChartElement},
         std::move(text)});
  }
  const std::string& title = plot.graph.titles[size_t(edge.titleText)];
  if (detail < Titles || title.empty() || !plot.graph.get(edge.showTitle)) return;
  const FontSpec titleFont = plot.font(edge.title);
  const double toMiddle = kTitleGap + measure("0", titleFont).height() / 2;
  PointF middle = (from + to) * .5 + away * (reach + toMiddle);
  // The angle of a text grows counterclockwise, that on the page clockwise, hence the minus: the
  // title falls where its edge does.
  double length = std::max(std::hypot(to.x - from.x, to.y - from.y), kShortTitle),
         angle = -std::atan2(along.y, along.x) * 180 / std::numbers::pi;
  if (reach > lineHeight * kFarTitle && !slant) {  // Long names have it below them instead.
    middle = {(names.left + names.right) / 2, names.bottom + toMiddle};
    length = std::max(names.width(), kShortTitle);
    angle = 0;
  }
  texts_.push_back(
      {{edge.title}, placedText(shorten(title, titleFont, length), titleFont, middle, {}, angle)});
}

void SolidAxes::addNumbers(const Plot& plot, const SolidNumbers& edge, const RectF& area, Detail detail) {
  const FontSpec font = plot.font(edge.labels);
  const Scale& scale = plot.scales[0];
  const ChartNumberFormat format = plot.graph.get(edge.format);
  const Place3 begin = edge.foot + edge.out * view_.wall();
  const PointF foot = view_.at(begin), head = view_.at(begin + Place3{0, 1, 0});
  double outermost = edge.side < 0 ? std::min(foot.x, head.x) : std::max(foot.x, head.x);
  for (double tick : scale.ticks()) {
    const Text text = placedText(formatNumber(tick, format, scale.step), font,
                                 view_.at(begin + Place3{0, scale.part(tick), 0}), {edge.side, 0});
    if (text.text.empty()) continue;
    outermost = edge.side < 0 ? std::min(outermost, text.at.x) : std::max(outermost, text.at.x + text.width);
    texts_.push_back({{edge.labels}, text});
  }
  const std::string& title = plot.graph.titles[size_t(edge.titleText)];
  if (detail < Titles || title.empty() || !plot.graph.get(attribute::ShowDataTitle3D)) return;
  const FontSpec titleFont = plot.font(edge.title);
  // A title that is longer than its edge may reach above it.
  const std::string shown = shorten(title, titleFont, foot.y - area.top);
  // The title is centred on its edge unless it would then reach below the foot. With the foot at
  // 200, the head at 140 and a title 100 long, the middle is at 150 rather than 170, and the title
  // ends at the foot.
  const PointF middle{outermost,
                      std::min((foot.y + head.y) / 2, foot.y - measure(shown, titleFont).width / 2)};
  texts_.push_back({{edge.title}, placedText(shown, titleFont, middle, {edge.side, 0}, 90)});
}

// Draws the lines of one axis on one surface: for the data at the ticks, else at the borders of
// the cells, so that 4 groups give 5 lines. For groups and series, count must be above 0, as the
// places are divided by it.
void SolidAxes::addLines(Plot& plot, ChartAttribute<ChartIndexedValue> lines, ChartAxis axis, int count,
                         const std::function<std::array<Place3, 2>(double)>& lineAt) const {
  if (!plot.graph.get(lines, {ChartObject::None, int16_t(axis)}).value) return;
  std::vector<double> places;
  if (axis == ChartAxis::Data)
    for (double tick : plot.scales[0].ticks()) places.push_back(plot.scales[0].part(tick));
  else
    for (int i = 0; i <= count; ++i) places.push_back(double(i) / count);
  auto ends = [&](double place) {
    const auto line = lineAt(place);
    return std::pair(view_.at(line[0]), view_.at(line[1]));
  };
  const PointF whole = ends(1).first - ends(0).first;
  // Crowded lines are all left out, not thinned: 80 groups have 81 lines, which need 162 points
  // from the first to the last.
  if (std::hypot(whole.x, whole.y) < kLeastPitch * double(places.size())) return;
  for (double place : places)
    plot.addLine({ChartObject::GridLine}, ends(place).first, ends(place).second, {kGridColour, kGridWidth});
}

void SolidAxes::drawBehind(Plot& plot) const {
  const double w = view_.wall();
  // The sides of a floor or wall that the eye can see.
  auto slab = [&](Place3 from, Place3 to, uint8_t light) {
    // The slab's middle tells sees() which side of a face is the outer one, so the corners below
    // may go round either way.
    const Place3 inside = (from + to) * .5;
    auto add = [&](const Face& face) {
      if (view_.sees(face, inside))
        plot.add({.element = {ChartObject::PlotFrame},
                  .path = view_.pathOf(face),
                  .area = Area{rgb(light, light, light)},
                  .line = Line{kGridColour, kGridWidth}});
    };
    // The front, the right side and the top are enough, since the eye is before, to the right of
    // and above the box.
    add({{from.x, from.y, from.z}, {to.x, from.y, from.z}, {to.x, to.y, from.z}, {from.x, to.y, from.z}});
    add({{to.x, from.y, from.z}, {to.x, from.y, to.z}, {to.x, to.y, to.z}, {to.x, to.y, from.z}});
    add({{from.x, to.y, from.z}, {to.x, to.y, from.z}, {to.x, to.y, to.z}, {from.x, to.y, to.z}});
  };
  slab({-w, -w, 1}, {1, 1, 1 + w}, kBackLight);
  slab({-w, -w, 0}, {0, 1, 1}, kLeftLight);
  slab({0, -w, 0}, {1, 0, 1}, kFloorLight);

  // Without groups or series there is still one cell, which keeps addLines() from dividing by 0.
  const int groups = std::max(plot.data.groups(), 1), series = std::max(plot.data.series(), 1);
  using Ends = std::array<Place3, 2>;
  auto across = [](double x) {
    return Ends{{{x, 0, 0}, {x, 0, 1}}};
  };
  addLines(plot, attribute::FloorLines3D, ChartAxis::Groups, groups, across);
  addLines(plot, attribute::FloorLines3D, ChartAxis::Series, series, [](double z) {
    return Ends{{{0, 0, z}, {1, 0, z}}};
  });
  addLines(plot, attribute::LeftLines3D, ChartAxis::Data, 0, [](double y) {
    return Ends{{{0, y, 0}, {0, y, 1}}};
  });
  addLines(plot, attribute::LeftLines3D, ChartAxis::Series, series, [](double z) {
    return Ends{{{0, 0, z}, {0, 1, z}}};
  });
  addLines(plot, attribute::RightLines3D, ChartAxis::Data, 0, [](double y) {
    return Ends{{{0, y, 1}, {1, y, 1}}};
  });
  addLines(plot, attribute::RightLines3D, ChartAxis::Groups, groups, [](double x) {
    return Ends{{{x, 0, 1}, {x, 1, 1}}};
  });
}

void SolidAxes::drawBefore(Plot& plot) const {
  for (const BoxText& text : texts_) plot.addText(text.element, text.text);
}

}  // namespace vr::chartEngine
