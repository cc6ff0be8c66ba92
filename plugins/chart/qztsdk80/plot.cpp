// What a type of chart draws with: places, looks and the labels of values.
#include <algorithm>
#include <cmath>

#include "plugins/chart/qztsdk80/types/chart_type.h"

namespace vr::chartEngine {
namespace {

namespace attribute = chartAttribute;

constexpr double kTight = 1.15;  // Letters leave some room above and below them.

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
  const auto own = given(graph, attribute::MarkerShape, {ChartObject::Riser, series});
  const auto all = given(graph, attribute::AllMarkerShapes, {ChartObject::None, series});
  const auto shape = own ? own : all ? std::optional(all->value) : std::nullopt;
  if (!shape) return standard;
  const bool isSameForAll = !own || (all && all->value == *own);
  if (isSameForAll && graph.get(attribute::BlackAndWhite))
    if (const auto* first = std::find(std::begin(kShapes), std::end(kShapes), *shape);
        first != std::end(kShapes))
      return kShapes[size_t(first - kShapes + series) % std::size(kShapes)];
  return ChartMarker(*shape);
}

Color readableOn(const Area& area) {
  const double light = .3 * redOf(area.colour) + .59 * greenOf(area.colour) + .11 * blueOf(area.colour);
  return area.hatch < 0 && light < 140 ? kPaper : kInk;
}

}  // namespace

Plot::Plot(const ChartGraph& g, const ShownData& d, double width, double height)
    : Canvas(width, height),
      graph(g),
      data(d),
      isVertical(g.get(attribute::IsVertical)),
      colouredByGroup_(g.get(attribute::Colouring) == kColourByGroup),
      valueFormat_(g.get(attribute::ValueFormat)),
      labelHeight_(measure("0", font(ChartObject::DataLabels)).height()) {
  const bool isBlackAndWhite = g.get(attribute::BlackAndWhite);
  auto lookOf = [&](int index, ChartElement element) {
    Look look = standardLook(index, isBlackAndWhite);
    if (const auto colour = given(g, attribute::Colour, element)) {
      look.area = {*colour};
      look.line.colour = *colour;
    }
    return look;
  };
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
  if (colouredByGroup_)
    for (int16_t i = 0; i < d.groups(); ++i)
      groups_.push_back(lookOf(i, {ChartObject::Riser, kNoChartElement, i}));
}

PointF Plot::at(double along, double value, int dataAxis) const {
  const int groups = data.groups();
  double part = axes.kind == Axes::Numbers ? numbers.part(along)
                : !axes.pointsOnEdges      ? along / std::max(groups, 1)
                : groups > 1               ? (along - .5) / (groups - 1)
                                           : .5;
  double height = scales[size_t(dataAxis)].part(value);
  if (axes.isApart) height = (height + dataAxis) / 2;
  return isVertical ? PointF{frame.left + part * frame.width(), frame.bottom - height * frame.height()}
                    : PointF{frame.left + height * frame.width(), frame.top + part * frame.height()};
}

RectF Plot::box(double along, double value, double toAlong, double toValue, int dataAxis) const {
  const Scale& scale = scales[size_t(dataAxis)];
  const PointF a = at(along, scale.clamp(value), dataAxis), b = at(toAlong, scale.clamp(toValue), dataAxis);
  return {std::min(a.x, b.x), std::min(a.y, b.y), std::max(a.x, b.x), std::max(a.y, b.y)};
}

int Plot::dataAxisOf(int series) const {
  return !axes.data[1].isEmpty() && onSecondAxis_[size_t(series)];
}

Look Plot::lookOf(int series, int group) const {
  Look look = series_[size_t(series)];
  if (!colouredByGroup_ || group == kNoChartElement) return look;
  const Look& ofGroup = groups_[size_t(group)];
  return {ofGroup.area, ofGroup.line, look.marker};
}

double Plot::markerSize() const {
  constexpr double kUnits = 100, kLargest = 50;  // of a point; points
  return std::clamp(graph.get(attribute::MarkerSize) / kUnits, 1., kLargest);
}

void Plot::addValueLabel(int series, int group, std::initializer_list<LabelPlace> places) {
  const int16_t s = int16_t(series), g = int16_t(group);
  const int kinds = labels_[size_t(series)];
  const bool fitsSomewhere = std::any_of(places.begin(), places.end(), [&](const LabelPlace& place) {
    return std::min(place.width, place.height) * kTight >= labelHeight_;
  });
  if (!kinds || !fitsSomewhere) return;
  const auto value = data.value(series, group);
  std::string text = kinds & kLabelName ? data.groupLabel(group) : std::string();
  if (value && (kinds & kLabelValue || text.empty()))
    text += (text.empty() ? "" : " ") + formatNumber(*value, valueFormat_);
  valueLabels_.push_back({{ChartObject::RiserLabel, s, g}, std::move(text), places});
}

bool Plot::placeValueLabel(const ValueLabel& label, const FontSpec& standard, const LabelPlace& place) {
  constexpr double kWidest = 90;  // points
  FontSpec look = standard;
  if (place.within) look.colour = readableOn(*place.within);
  const std::string text = shorten(label.text, look, kWidest);
  const TextSize size = measure(text, look);
  const bool isUpright = size.width > place.width;
  if (isUpright ? size.height() > place.width * kTight || size.width > place.height
                : size.height() > place.height * kTight)
    return false;
  Text placed = placedText(text, look, place.at, place.side, isUpright ? 90 : 0);
  const auto corners = placed.corners();
  const size_t background = layout().shapes.size();
  if (!addText(label.element, std::move(placed))) return false;
  if (place.within && place.within->hatch >= 0)
    insert(background, {.element = label.element,
                        .path = polygonPath({corners[0], corners[1], corners[2], corners[3]}),
                        .area = Area{kPaper}});
  return true;
}

void Plot::placeValueLabels() {
  const FontSpec look = font(ChartObject::DataLabels);
  for (const ValueLabel& label : valueLabels_)
    std::any_of(label.places.begin(), label.places.end(),
                [&](const LabelPlace& place) { return placeValueLabel(label, look, place); });
}

std::string ChartType::legendText(const ChartGraph& graph, const ShownData& data, int entry) const {
  return graph.get(attribute::LegendOfSeries) ? data.seriesLabel(entry) : data.groupLabel(entry);
}

}  // namespace vr::chartEngine
