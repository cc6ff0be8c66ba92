#include "plugins/chart/qztsdk80/axis_strip.h"

#include <algorithm>
#include <cmath>
#include <numbers>

namespace vr::chartEngine {
namespace {

constexpr double kGap = 3, kBetween = 2;  // points: from the labels to the title, and between two of them
// Degrees. At 45, a hair decides whether readers of a PDF take a text as lying or as standing.
constexpr double kSlant = 44.9, kUpright = 90;
constexpr double kMostShift = .12;  // of the plot's length, that it gives way to slanted labels beside it
constexpr size_t kMostLines = 3;
constexpr double kRounding = .01;   // points
constexpr double kLeastName = 2.5;  // line heights

// The room of one label. Labels have the same distance from each other.
double pitchOf(const std::vector<AxisLabel>& labels, double length) {
  if (labels.size() < 2) return length;
  return std::abs(labels.back().place - labels.front().place) * length / double(labels.size() - 1);
}

double radians(double degrees) {
  return degrees * std::numbers::pi / 180;
}

}  // namespace

AxisStrip::AxisStrip(const Plot& plot, Side side, ChartObject labels, ChartObject title,
                     std::string titleText, double gap)
    : data_(plot.data),
      side_(side),
      labelObject_(labels),
      titleObject_(title),
      labelFont_(plot.font(labels)),
      titleFont_(plot.font(title)),
      title_(std::move(titleText)),
      lineHeight_(measure("0", labelFont_).height()),
      gap_(gap) {}

double AxisStrip::titleHeight() const {
  return title_.empty() ? 0 : measure("0", titleFont_).height() + kGap;
}

bool AxisStrip::dropCutTitle(double length) {
  constexpr double kLeastTitle = 5;  // line heights
  const TextSize size = measure(title_, titleFont_);
  if (size.width <= length || length >= size.height() * kLeastTitle) return false;
  title_.clear();
  return true;
}

double AxisStrip::thickness() const {
  return (labelRoom_ > 0 ? labelRoom_ + gap_ : 0) + titleHeight();
}

double AxisStrip::overhang(bool atEnd) const {
  if (labels_.empty()) return 0;
  const AxisLabel& label = atEnd ? labels_.back() : labels_.front();
  const double width = measure(label.text, labelFont_).width;
  if (!isAcross()) return lineHeight_ / 2;
  if (slant_)
    return atEnd ? 0
                 : std::clamp(width * std::cos(slant_) + lineHeight_ - label.place * length_, 0.,
                              length_ * kMostShift);
  // Only a label that stands at the very end of its axis reaches beyond it.
  return label.place > .02 && label.place < .98 ? 0 : width / 2;
}

void AxisStrip::layStraight(double length, double most, size_t mostLines) {
  slant_ = 0;
  lines_.clear();
  const double slot = pitchOf(labels_, length);
  const double width = isAcross() ? std::max(slot * double(every_) - kBetween, 0.) : most;
  size_t lineCount = 0;
  double widest = 0;
  for (const AxisLabel& label : labels_) {
    lines_.push_back(wrap(label.text, labelFont_, width, mostLines, &data_));
    lineCount = std::max(lineCount, lines_.back().size());
    for (const std::string& line : lines_.back()) widest = std::max(widest, measure(line, labelFont_).width);
  }
  labelRoom_ = isAcross() ? double(lineCount) * lineHeight_ : widest;
}

void AxisStrip::setNumbers(std::vector<AxisLabel> labels, double length) {
  labels_ = std::move(labels);
  widest_ = 0;
  for (const AxisLabel& label : labels_) widest_ = std::max(widest_, measure(label.text, labelFont_).width);
  const double pitch = length / double(std::max<size_t>(labels_.size(), 2) - 1);
  every_ = size_t(
      std::clamp(std::ceil((isAcross() ? widest_ + kBetween : lineHeight_) / std::max(pitch, .01)), 1., 1e6));
  slant_ = 0;
  lines_.clear();
  for (const AxisLabel& label : labels_) lines_.push_back({label.text});
  labelRoom_ = labels_.empty() ? 0 : isAcross() ? lineHeight_ : widest_;
}

void AxisStrip::setNames(std::vector<AxisLabel> labels, double length, double most) {
  labels_ = std::move(labels);
  every_ = 1;
  widest_ = 0;
  for (const AxisLabel& label : labels_) widest_ = std::max(widest_, measure(label.text, labelFont_).width);
  const double slot = std::max(pitchOf(labels_, length), .001);
  if (!isAcross()) {
    every_ = size_t(std::clamp(std::ceil(lineHeight_ / slot), 1., 1e6));
    return layStraight(length, most, std::clamp<size_t>(size_t(slot / lineHeight_), 1, kMostLines));
  }

  // The labels stand straight if each one, wrapped between its words, fits its place in a few lines.
  const size_t mostLines = std::clamp<size_t>(size_t(most / lineHeight_), 1, kMostLines);
  const bool fits = std::all_of(labels_.begin(), labels_.end(), [&](const AxisLabel& label) {
    return fitsWrapped(label.text, labelFont_, slot - kBetween, mostLines);
  });
  if (fits || labels_.size() == 1) return layStraight(length, most, mostLines);

  // Else they slant, or stand upright if then none has to go.
  auto everyAt = [&](double degrees) {
    return std::ceil(lineHeight_ / std::sin(radians(degrees)) * 1.02 / slot);  // 2 % more than they need
  };
  const double everyStraight = std::ceil((widest_ + kBetween) / slot);
  const double degrees = everyAt(kSlant) > 1 && everyAt(kUpright) == 1 ? kUpright : kSlant;
  every_ = size_t(std::clamp(std::min(everyAt(degrees), everyStraight), 1., 1e6));
  if (everyStraight <= everyAt(degrees)) return layStraight(length, most, 1);
  // In a small chart the data are worth more than a letter or two of each name.
  const double room = (most - lineHeight_ * std::cos(radians(degrees))) / std::sin(radians(degrees));
  if (room < std::min(widest_, lineHeight_ * kLeastName)) {
    labels_.clear();
    labelRoom_ = 0;
    return;
  }
  slant_ = radians(degrees);
  length_ = length;
  labelRoom_ = std::min(widest_ * std::sin(slant_) + lineHeight_ * std::cos(slant_), most);
}

PointF AxisStrip::edgePoint(const RectF& frame, double place) const {
  const double x = frame.left + place * frame.width(), y = frame.top + place * frame.height();
  switch (side_) {
    case Side::Left: return {frame.left - gap_, y};
    case Side::Top: return {x, frame.top - gap_};
    case Side::Right: return {frame.right + gap_, y};
    case Side::Bottom: break;
  }
  return {x, frame.bottom + gap_};
}

void AxisStrip::drawStraight(Plot& plot, const AxisLabel& label,
                             const std::vector<std::string>& lines) const {
  const PointF point = edgePoint(plot.frame, label.place);
  double top = side_ == Side::Bottom ? point.y
               : side_ == Side::Top  ? point.y - lineHeight_ * double(lines.size())
                                     : point.y - lineHeight_ * double(lines.size()) / 2;
  for (const std::string& line : lines) {
    Text text = textOf(line, labelFont_);
    text.at = {isAcross()            ? point.x - text.width / 2
               : side_ == Side::Left ? point.x - text.width
                                     : point.x,
               top + text.ascent};
    plot.addText({labelObject_, kNoChartElement, label.group}, std::move(text));
    top += lineHeight_;
  }
}

// The end of the text points to its place on the axis. The text is cut where it would leave the labels' room,
// or the chart on the left.
void AxisStrip::drawSlanted(Plot& plot, const AxisLabel& label) const {
  const PointF point = edgePoint(plot.frame, label.place);
  const double sine = std::sin(slant_), cosine = std::cos(slant_);
  const double below = (labelRoom_ - lineHeight_ * cosine) / sine,
               beside = (point.x - lineHeight_) / std::max(cosine, .01);
  Text text = textOf(shorten(label.text, labelFont_, std::min(below, beside) + kRounding, data_), labelFont_,
                     slant_ * 180 / std::numbers::pi);
  const PointF end{point.x + (text.ascent - text.descent) * sine / 2, point.y + text.ascent * cosine};
  text.at = end - PointF{text.width * cosine, -text.width * sine};
  plot.addText({labelObject_, kNoChartElement, label.group}, std::move(text));
}

void AxisStrip::draw(Plot& plot) const {
  for (size_t i = 0; i < labels_.size(); i += every_)
    slant_ ? drawSlanted(plot, labels_[i]) : drawStraight(plot, labels_[i], lines_[i]);
  if (title_.empty()) return;
  const RectF& frame = plot.frame;
  const double away = thickness() - (titleHeight() - kGap) / 2;
  const PointF middle{(frame.left + frame.right) / 2, (frame.top + frame.bottom) / 2};
  const std::string text = shorten(title_, titleFont_, isAcross() ? frame.width() : frame.height());
  const PointF at = side_ == Side::Left    ? PointF{frame.left - away, middle.y}
                    : side_ == Side::Right ? PointF{frame.right + away, middle.y}
                    : side_ == Side::Top   ? PointF{middle.x, frame.top - away}
                                           : PointF{middle.x, frame.bottom + away};
  plot.addText({titleObject_}, text, titleFont_, at, {}, isAcross() ? 0 : 90);
}

}  // namespace vr::chartEngine
