// The labels of values. They look for a place when all else is drawn.
#include <algorithm>
#include <cmath>

#include "plugins/chart/qztsdk80/types/chart_type.h"

namespace vr::chartEngine {
namespace {

constexpr double kTight = 1.15;                  // Letters leave some room above and below them.
constexpr double kWidest = 90, kBesideText = 2;  // points

TextPlaces::Corners cornersAround(RectF box) {
  constexpr double kAround = .75;  // points
  box = {box.left - kAround, box.top - kAround, box.right + kAround, box.bottom + kAround};
  return {{{box.left, box.top}, {box.right, box.top}, {box.right, box.bottom}, {box.left, box.bottom}}};
}

// Labels don't read on in the text beside them.
Text widened(Text text) {
  const auto corners = text.corners();
  const double length = std::max(text.width, .01);
  text.at = text.at - (corners[1] - corners[0]) * (kBesideText / length);
  text.width += 2 * kBesideText;
  return text;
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

void Plot::addValueLabel(int series, int group, std::initializer_list<LabelPlace> places) {
  addValueLabel(series, group, data.groupLabel(group), data.value(series, group), places);
}

void Plot::addValueLabel(int series, int group, const std::string& name, std::optional<double> value,
                         std::initializer_list<LabelPlace> places) {
  const int16_t s = int16_t(series), g = int16_t(group);
  const int kinds = labels_[size_t(series)];
  const bool fitsSomewhere = std::any_of(places.begin(), places.end(), [&](const LabelPlace& place) {
    return std::min(place.width, place.height) * kTight >= labelHeight_;
  });
  if (!kinds || !fitsSomewhere) return;
  LabelText text{kinds & kLabelName ? name : std::string(), {}};
  if (value && (kinds & kLabelValue || text.empty())) text.number = formatNumber(*value, valueFormat_);
  valueLabels_.push_back({{ChartObject::RiserLabel, s, g}, std::move(text), places});
}

std::optional<Text> Plot::textAt(const ValueLabel& label, const LabelPlace& place) const {
  FontSpec look = font(labelFont_);
  if (place.within) look.colour = readableOn(*place.within);
  const double widest = std::max(measure(label.text.number, look).width, kWidest);
  const std::string text = shorten(label.text, look, widest);
  const TextSize size = measure(text, look);
  const bool isUpright = size.width > place.width;
  if (isUpright ? size.height() > place.width * kTight || size.width > place.height
                : size.height() > place.height * kTight)
    return {};
  return placedText(text, look, place.at, place.side, isUpright ? 90 : 0);
}

// A label that has no better place may interrupt a line, but hides no marker.
void Plot::placeValueLabels() {
  if (valueLabels_.empty()) return;
  TextPlaces markers(width(), height());
  for (const RectF& box : this->markers()) markers.take(cornersAround(box));
  for (const Shape& shape : layout().shapes) {
    if (shape.element.object == ChartObject::LegendKey) markers.take(cornersAround(shape.path.bounds()));
    if (shape.text) markers.take(widened(*shape.text));
  }
  TextPlaces lines = markers;
  LineTaker taker(lines);
  for (const Shape& shape : layout().shapes)
    if (shape.element.object == ChartObject::RiserLine && !shape.area) flatten(shape.path, {}, taker);

  for (const ValueLabel& label : valueLabels_) {
    auto placeClearOf = [&](const TextPlaces& obstacles) {
      return std::any_of(label.places.begin(), label.places.end(), [&](const LabelPlace& place) {
        std::optional<Text> text = textAt(label, place);
        if (!text || !obstacles.isFree(*text)) return false;
        const bool needsPaper =
            place.needsPaper || (place.within ? place.within->hatch >= 0 : !lines.isFree(*text));
        return needsPaper ? addTextOnPaper(label.element, std::move(*text))
                          : addText(label.element, std::move(*text));
      });
    };
    if (!placeClearOf(lines)) placeClearOf(markers);
  }
}

}  // namespace vr::chartEngine
