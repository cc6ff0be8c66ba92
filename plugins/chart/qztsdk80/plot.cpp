// The members of Plot that answer places and looks. types/chart_type.h declares them, and value_labels.cpp
// has the others.
#include <algorithm>
#include <cmath>
#include <numbers>

#include "plugins/chart/qztsdk80/types/chart_type.h"

namespace vr::chartEngine {
namespace {

namespace attribute = chartAttribute;

constexpr double kSideEdge = .4;  // points
constexpr int kLeastCorners = 3;  // of a ring that is no circle

// Asks `find` before `get`, so that a caller can tell a value that is there from what `get` would
// answer without one.
template <class Value>
std::optional<Value> given(const ChartGraph& graph, ChartAttribute<Value> which, ChartElement element) {
  if (!graph.find(which.number, element)) return {};
  return graph.get(which, element);
}

// All series have one shape unless someone has chosen shapes for some of them. In black and white each then
// gets the next one.
ChartMarker markerOf(const ChartGraph& graph, int16_t series, ChartMarker standard) {
  constexpr ChartMarker kShapes[] = {kSquareMarker, kCircleMarker, kDiamondMarker, kTriangleMarker};
  if (graph.get(attribute::MarkersShown, {ChartObject::None, series, kNoChartElement}).value ==
      kMarkersHidden)
    return kNoMarker;
  // A shape for the series itself goes before the one for all series. With neither, the series
  // keeps its standard marker, in black and white too.
  const auto own = given(graph, attribute::MarkerShape, {ChartObject::Riser, series});
  const auto all = given(graph, attribute::AllMarkerShapes, {ChartObject::None, series});
  const auto shape = own ? own : all ? std::optional(all->value) : std::nullopt;
  if (!shape) return standard;
  const bool isSameForAll = !own || (all && all->value == *own);
  // The search gives the place of the shape in kShapes, and the series number moves on from there,
  // around the end. With circles for all (place 1), series 0 keeps the circle, series 2 gets place
  // 3, the triangle, and series 3 gets (1 + 3) % 4 = 0, the square. A shape that is not in the
  // list stays as it is.
  if (isSameForAll && graph.get(attribute::BlackAndWhite))
    if (const auto* first = std::find(std::begin(kShapes), std::end(kShapes), *shape);
        first != std::end(kShapes))
      return kShapes[size_t(first - kShapes + series) % std::size(kShapes)];
  return ChartMarker(*shape);
}

}  // namespace

// labelHeight_ is measured in the font of labelFont_. Members are initialised in the order of
// their declarations in the class, not in the order of this list, so labelFont_ has to be declared
// before it.
Plot::Plot(const ChartGraph& g, const ShownData& d, double width, double height)
    : Canvas(width, height),
      graph(g),
      data(d),
      isVertical(g.get(attribute::IsVertical)),
      colouredByGroup_(g.get(attribute::Colouring) == kColourByGroup),
      valueFormat_(g.get(attribute::ValueFormat)),
      labelFont_(g.get(attribute::Type).kind == ChartKind::ThreeD ? ChartObject::DataLabels3D
                                                                  : ChartObject::DataLabels),
      labelHeight_(measure("0", font(labelFont_)).height()) {
  const bool isBlackAndWhite = g.get(attribute::BlackAndWhite);
  // A given colour replaces the whole area, so a hatch of the standard look goes too. Of the line
  // only the colour changes; width and dash stay.
  auto lookOf = [&](int index, ChartElement element) {
    Look look = standardLook(index, isBlackAndWhite);
    if (const auto colour = given(g, attribute::Colour, element)) {
      look.area = {*colour};
      look.line.colour = *colour;
    }
    return look;
  };
  // series_, onSecondAxis_ and labels_ get one entry each per turn, so that a series number is an
  // index into all three. A label of 0 means that the series shows none.
  for (int16_t s = 0; s < d.series(); ++s) {
    Look look = lookOf(s, {ChartObject::Riser, s});
    look.marker = markerOf(g, s, look.marker);
    series_.push_back(look);
    onSecondAxis_.push_back(isSeriesOnSecondAxis(g, d, s));
    const ChartElement series{ChartObject::None, s};
    labels_.push_back(g.get(attribute::ShowValueLabels, series).value
                          ? g.get(attribute::ValueLabel, series) | kLabelOn
                          : 0);
  }
  // groups_ stays empty unless the colours go by group, so it must not be read without asking
  // colouredByGroup_ first.
  if (colouredByGroup_)
    for (int16_t i = 0; i < d.groups(); ++i)
      groups_.push_back(lookOf(i, {ChartObject::Riser, kNoChartElement, i}));
}

// `along` counts groups, and group g has its middle at g + .5; on an axis of numbers it is a
// number itself. Nothing is clamped here: a value beyond the scale gives a place beyond the frame.
PointF Plot::at(double along, double value, int dataAxis) const {
  const int groups = data.groups();
  if (axes.kind == Axes::Round) return atSpoke(along - .5, scales[size_t(dataAxis)].part(value));
  // The first of four groups (along = .5) stands at .5 / 4 = .125 of the width, or at 0 / 3 = 0 if
  // the points reach the edges; the last one then stands at 3 / 3 = 1. A single group has no such
  // distance to divide by and goes to the middle. On a horizontal chart numbers are turned round,
  // since y grows downwards and they shall grow upwards.
  double part = axes.kind == Axes::Numbers ? (isVertical ? numbers.part(along) : 1 - numbers.part(along))
                : !axes.pointsOnEdges      ? along / std::max(groups, 1)
                : groups > 1               ? (along - .5) / (groups - 1)
                                           : .5;
  double height = scales[size_t(dataAxis)].part(value);
  // Half the height of the second axis thus becomes (.5 + 1) / 2 = .75 of the frame.
  if (axes.isApart) height = (height + dataAxis) / 2;  // The second axis has the farther half.
  return isVertical ? PointF{frame.left + part * frame.width(), frame.bottom - height * frame.height()}
                    : PointF{frame.left + height * frame.width(), frame.top + part * frame.height()};
}

// Spoke 0 points up and the others follow clockwise; `part` is 0 at the hub and 1 at the frame's
// edge.
PointF Plot::atSpoke(double spoke, double part) const {
  const int groups = data.groups();
  const PointF hub{(frame.left + frame.right) / 2, (frame.top + frame.bottom) / 2};
  auto end = [&](double at) {
    const double turn = 2 * std::numbers::pi * at / std::max(groups, 1);
    return hub + PointF{std::sin(turn) * frame.width(), -std::cos(turn) * frame.height()} * (part / 2);
  };
  const double before = std::floor(spoke);
  // Between two spokes a place lies on the straight line that joins them, so it stays on the
  // ring's side and not on a circle. With four groups and a radius of 50, spoke .5 is 25 right of
  // the hub and 25 above it, where a circle would have about 35 each.
  if (groups < kLeastCorners || spoke == before) return end(spoke);
  const PointF from = end(before), to = end(before + 1);
  return from + (to - from) * (spoke - before);
}

// Both values are clamped, so the box ends where the scale does; it has no height if both lie
// beyond the same end. The corners are sorted because negative values and horizontal charts swap
// them.
RectF Plot::box(double along, double value, double toAlong, double toValue, int dataAxis) const {
  const Scale& scale = scales[size_t(dataAxis)];
  const PointF a = at(along, scale.clamp(value), dataAxis), b = at(toAlong, scale.clamp(toValue), dataAxis);
  return {std::min(a.x, b.x), std::min(a.y, b.y), std::max(a.x, b.x), std::max(a.y, b.y)};
}

// The answer is an index into `scales`: 1 only if the second axis has any values, else 0.
int Plot::dataAxisOf(int series) const {
  return !axes.data[1].isEmpty() && onSecondAxis_[size_t(series)];
}

// Pairs of groups to be joined by a line. Three groups give 0-1 and 1-2, and on round axes also
// 2-0, which closes the ring.
std::vector<std::pair<int, int>> Plot::neighbours() const {
  std::vector<std::pair<int, int>> all;
  const int groups = data.groups();
  if (axes.kind == Axes::Round && groups < kLeastCorners) return all;
  for (int g = 0; g + 1 < groups; ++g) all.push_back({g, g + 1});
  if (axes.kind == Axes::Round) all.push_back({groups - 1, 0});
  return all;
}

// With colours by group, area and line come from the group, but the marker still tells the series.
Look Plot::lookOf(int series, int group) const {
  Look look = series_[size_t(series)];
  if (!colouredByGroup_ || group == kNoChartElement) return look;
  const Look& ofGroup = groups_[size_t(group)];
  return {ofGroup.area, ofGroup.line, look.marker};
}

// A stored 700 means 7 points; 0 still gives a marker of 1 point.
double Plot::markerSize() const {
  constexpr double kUnits = 100, kLargest = 50;  // of a point; points
  return std::clamp(graph.get(attribute::MarkerSize) / kUnits, 1., kLargest);
}

// The side is the front edge and its copy moved by `depth`, joined to a four-cornered area.
void Plot::addSide(ChartElement element, PointF from, PointF to, const Area& area) {
  add({.element = element,
       .path = polygonPath({from, from + depth, to + depth, to}),
       .area = area,
       .line = Line{area.colour, kSideEdge}});
}
// `front` is a copy, so its points can be moved without harm to the caller's path.
void Plot::addBackEdge(ChartElement element, Path front, const Area& area) {
  for (PointF& point : front.points) point = point + depth;
  if (!front.empty()) addLine(element, std::move(front), {edgeOf(area), kSideEdge});
}

// Adds a shape that is only there to be found. Layout::find allows half the line's width besides
// its tolerance, so with the usual 2 points a line is hit from up to 4 points away.
void Plot::addTarget(int series, int group, Path path, bool isLine) {
  constexpr double kWidth = 4;  // points
  Shape target{.element = {ChartObject::Riser, int16_t(series), int16_t(group)}, .path = std::move(path)};
  if (target.path.empty()) return;
  isLine ? void(target.line = Line{.width = kWidth}) : void(target.area = Area{});
  target.isDrawn = false;
  add(std::move(target));
}

bool ChartType::legendListsSeries(const ChartGraph& graph) const {
  return graph.get(attribute::LegendOfSeries);
}
// The texts stand in the order of the series or groups, so an index into them is also the number
// of the series or group.
std::vector<LabelText> ChartType::legendTexts(const ChartGraph& graph, const ShownData& data) const {
  const bool listsSeries = legendListsSeries(graph);
  std::vector<LabelText> texts;
  for (int i = 0; i < (listsSeries ? data.series() : data.groups()); ++i)
    texts.push_back({listsSeries ? data.seriesLabel(i) : data.groupLabel(i), {}});
  return texts;
}

}  // namespace vr::chartEngine
