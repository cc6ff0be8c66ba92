// The members of Plot for the labels of values (types/chart_type.h). The labels look for a place when all
// else is drawn.
#include <algorithm>
#include <cmath>

#include "plugins/chart/qztsdk80/types/chart_type.h"

namespace vr::chartEngine {
namespace {

constexpr double kTight = 1.15;    // Letters leave some room above and below them.
constexpr double kWidest = 90;     // points
constexpr double kBesideText = 2;  // points; labels don't read on in the text beside them
constexpr double kSmallest = .75;  // of the font's size
constexpr double kMostRoom = .2;   // of the plot

TextPlaces::Corners cornersOf(const RectF& box) {
  return {{{box.left, box.top}, {box.right, box.top}, {box.right, box.bottom}, {box.left, box.bottom}}};
}

TextPlaces::Corners cornersAround(const RectF& box) {
  constexpr double kAround = .75;  // points
  return cornersOf({box.left - kAround, box.top - kAround, box.right + kAround, box.bottom + kAround});
}

// The text with so much more room at both ends; with less, if it is negative.
Text widened(Text text, double points) {
  const auto corners = text.corners();
  const double length = std::max(text.width, .01);
  text.at = text.at - (corners[1] - corners[0]) * (points / length);
  text.width += 2 * points;
  return text;
}

// What stands in an area may reach beyond it with its corners.
Text withoutCorners(Text text) {
  constexpr double kCorner = .2;
  text.ascent *= 1 - kCorner;
  text.descent = 0;
  return widened(std::move(text), -kCorner * text.width);
}

bool contains(const RectF& box, const Text& text) {
  const auto corners = text.corners();
  return std::all_of(corners.begin(), corners.end(), [&](PointF p) {
    return p.x >= box.left && p.x <= box.right && p.y >= box.top && p.y <= box.bottom;
  });
}

// Takes the places of lines, piece by piece.
struct LineTaker : LineSink {
  explicit LineTaker(TextPlaces& places) : places_(places) {}
  void moveTo(PointF p) override { last_ = p; }
  void lineTo(PointF p) override {
    constexpr double kWidth = .5;  // points
    const PointF way = p - last_;
    const double length = std::hypot(way.x, way.y);
    const PointF side = length > 0 ? PointF{way.y, -way.x} * (kWidth / length) : PointF{};
    if (length > 0) places_.take({{last_, p, p + side, last_ + side}});
    last_ = p;
  }
  void close() override {}

 private:
  TextPlaces& places_;
  PointF last_;
};

}  // namespace

bool Plot::showsLabels(int series) const {
  return labels_[size_t(series)];
}
bool Plot::showsSizes(int series) const {
  return labels_[size_t(series)] & kLabelSize;
}

// Whether labels that lie beyond the ends of bars have room: none meets that of a neighbour that ends alike,
// or reaches out of the plot. Solid bars of several series have theirs within.
bool Plot::labelsCanLie() const {
  if (depth.x > 0 && data.series() > 1) return true;
  PointF last{frame.left - kBesideText, 0};  // the end of the last label, and the height of its bar
  for (int g = 0; g < data.groups(); ++g)
    for (int s = 0; s < data.series(); ++s) {
      const auto value = data.value(s, g);
      if (!value || !showsLabels(s)) continue;
      const int axis = dataAxisOf(s);
      const double fromMiddle = (s - (data.series() - 1) / 2.) * axes.labelPart;
      const PointF end = at(g + .5 + fromMiddle, scales[size_t(axis)].clamp(*value), axis) + depth * .5;
      const double half = measure(labelText(s, data.groupLabel(g), value).text(), font(labelFont_)).width / 2;
      if (end.x - half < frame.left || end.x + half > frame.right + depth.x) return false;
      if (std::abs(end.y - last.y) < labelHeight_ && end.x - half < last.x + kBesideText) return false;
      last = {end.x + half, end.y};
    }
  return true;
}

// Flat axes call this again whenever they have changed the frame.
double Plot::fitLabels() {
  labelSize_ = 1;
  labelsUpright_ = false;
  beyondFrame_ = 0;
  const bool areShown = std::any_of(labels_.begin(), labels_.end(), [](int kinds) { return kinds != 0; });
  if (!areShown || !axes.labelsBeyond) return 0;
  if (!widestLabel_) {
    widestLabel_ = 0;
    for (int s = 0; s < data.series(); ++s)
      for (int g = 0; g < data.groups(); ++g)
        if (const auto value = data.value(s, g); value && showsLabels(s))
          widestLabel_ = std::max(
              *widestLabel_, measure(labelText(s, data.groupLabel(g), value).text(), font(labelFont_)).width);
    widestLabel_ = std::min(*widestLabel_, kWidest);
  }
  double beside = markerSize() / 2;
  if (axes.labelPart > 0) {
    const double room = (isVertical ? frame.width() : frame.height()) / data.groups() * axes.labelPart;
    labelsUpright_ = isVertical && (*widestLabel_ > room || !labelsCanLie());
    const double size = isVertical && !labelsUpright_ ? 1 : room / labelHeight_;
    if (size * kTight < kSmallest) return 0;
    labelSize_ = std::clamp(size, kSmallest, 1.);
    beside = 0;
  }
  const double length = (isVertical && !labelsUpright_ ? labelHeight_ : *widestLabel_) * labelSize_ + beside +
                        2 * kBesideText,
               height = isVertical ? frame.height() : frame.width();
  for (size_t axis = 0; axis < 2; ++axis) {
    if (axes.data[axis].isEmpty()) continue;
    double end = scales[axis].part(scales[axis].clamp(axes.data[axis].high));
    if (axes.isApart) end = (end + double(axis)) / 2;
    beyondFrame_ = std::max(beyondFrame_, length - (1 - end) * height);
  }
  return beyondFrame_ = std::min(beyondFrame_, height * kMostRoom);
}

LabelText Plot::labelText(int series, const std::string& name, std::optional<double> value) const {
  const int kinds = labels_[size_t(series)];
  LabelText text{kinds & kLabelName ? name : std::string(), {}};
  if (value && (kinds & kLabelValue || text.empty())) text.number = formatNumber(*value, valueFormat_);
  return text;
}

void Plot::addValueLabel(int series, int group, std::initializer_list<LabelPlace> places) {
  addValueLabel(series, group, data.groupLabel(group), data.value(series, group), places);
}

void Plot::addValueLabel(int series, int group, const std::string& name, std::optional<double> value,
                         std::initializer_list<LabelPlace> places) {
  const int16_t s = int16_t(series), g = int16_t(group);
  const bool fitsSomewhere = std::any_of(places.begin(), places.end(), [&](const LabelPlace& place) {
    return std::min(place.width, place.height) * kTight >= labelHeight_ * labelSize_;
  });
  if (!showsLabels(series) || !fitsSomewhere) return;
  valueLabels_.push_back({{ChartObject::RiserLabel, s, g}, labelText(series, name, value), places});
}

std::optional<Text> Plot::textAt(const ValueLabel& label, const LabelPlace& place) const {
  FontSpec look = font(labelFont_);
  look.size *= labelSize_;
  if (place.within) look.colour = readableOn(*place.within);
  const double widest = std::max(measure(label.text.number, look).width, kWidest);
  const std::string text = shorten(label.text, look, widest, data);
  const TextSize size = measure(text, look);
  const bool isUpright = labelsUpright_ || size.width > place.width;
  if (isUpright ? size.height() > place.width * kTight || size.width > place.height
                : size.height() > place.height * kTight)
    return {};
  return placedText(text, look, place.at, place.side, isUpright ? 90 : 0);
}

// A label that would cover a line, a marker or another text wherever it stands is left out.
void Plot::placeValueLabels() {
  if (valueLabels_.empty()) return;
  TextPlaces taken(width(), height());
  LineTaker taker(taken);
  for (const RectF& box : this->markers()) taken.take(cornersAround(box));
  for (const Shape& shape : layout().shapes) {
    if (shape.element.object == ChartObject::LegendKey) taken.take(cornersAround(shape.path.bounds()));
    const bool isLine = shape.element.object == ChartObject::RiserLine ||
                        (shape.element.object == ChartObject::Axis && axes.kind != Axes::Round);
    if (isLine && !shape.area) flatten(shape.path, {}, taker);
    if (shape.text) taken.take(widened(*shape.text, kBesideText));
  }
  std::optional<TextPlaces> bars;

  // Before the data axis' beginning stand the axes' own numbers and names. Beyond its end stand titles or the
  // legend, so a label goes there only if it must.
  RectF all{0, 0, width(), height()}, plot = all;
  if (axes.kind != Axes::None && axes.kind != Axes::Round) {
    // The label of a point on the left edge reaches beyond that.
    if (!axes.pointsOnEdges) plot.left = all.left = frame.left;
    plot.bottom = all.bottom = frame.bottom;
    plot.top = frame.top + depth.y;
    plot.right = frame.right + depth.x;
    isVertical ? plot.top -= beyondFrame_ : plot.right += beyondFrame_;
  }
  auto isClearOfBars = [&](const Text& text) {
    if (!bars) {
      bars.emplace(width(), height());
      for (const Shape& shape : layout().shapes)
        if (shape.element.object == ChartObject::Riser && shape.area)
          bars->take(cornersOf(shape.path.bounds()));
    }
    return bars->isFree(text);
  };
  for (const ValueLabel& label : valueLabels_) {
    auto placeWithin = [&](const RectF& within) {
      return std::any_of(label.places.begin(), label.places.end(), [&](const LabelPlace& place) {
        std::optional<Text> text = textAt(label, place);
        if (!text || !contains(within, *text)) return false;
        if (!taken.isFree(place.within ? withoutCorners(*text) : *text)) return false;
        if (place.isClearOfBars && !isClearOfBars(*text)) return false;
        const bool needsPaper = place.needsPaper || (place.within && place.within->hatch >= 0);
        if (!(needsPaper ? addTextOnPaper(label.element, *text) : addText(label.element, *text)))
          return false;
        taken.take(widened(*text, kBesideText));
        return true;
      });
    };
    if (!placeWithin(plot)) placeWithin(all);  // A label without a place is left out.
  }
}

}  // namespace vr::chartEngine
