#include "plugins/chart/qztsdk80/types/pie_labels.h"

#include <algorithm>
#include <cmath>
#include <set>

namespace vr::chartEngine {
namespace {

namespace attribute = chartAttribute;

constexpr double kReaches[] = {5, 14, 24};                  // points, of the lines
constexpr double kTick = 4, kTextGap = 2, kFromMiddle = 5;  // points
constexpr double kLeaderWidth = .5;
constexpr double kNear = .1, kTouch = .998;         // of a line's length, and of the radius
constexpr double kLeastRadius = .6;                 // of the largest one: labels beside the pie take no more
constexpr double kLeastName = 2, kLeastText = 2.5;  // line heights
constexpr double kPitch = 1.05;                     // line heights, between two labels
// Where a slice can be wide enough for its label: distances from the hub.
constexpr double kWithin[] = {.66, .55};
constexpr double kSmallerFonts[] = {.85, .75};

LabelText textOfSlice(const Plot& plot, int series, int group, double part) {
  const ChartElement label{ChartObject::SliceLabel, int16_t(series)};
  const int kinds = plot.graph.get(attribute::SliceLabel, label).value;
  const ChartNumberFormat format = plot.graph.get(attribute::SliceValueFormat, label);
  LabelText text;
  if (kinds & kLabelName) text.name = plot.data.seriesLabel(series);
  if (kinds & kLabelPercent)
    text.number = percentText(part, format);
  else if (kinds & kLabelValue)
    text.number = formatNumber(plot.data.value(series, group).value_or(0), format);
  return text;
}

bool standsBeside(const ChartGraph& graph, int series) {
  const ChartElement label{ChartObject::SliceLabel, int16_t(series)};
  const int kinds = graph.get(attribute::SliceLabel, label).value;
  return (kinds & kLabelName && graph.get(attribute::SliceNamePlace, label) == kLabelsOutside) ||
         (kinds & ~kLabelName && graph.get(attribute::SliceValuePlace, label) == kLabelsOutside);
}

// Moves labels that stand closer than the pitch apart, as little as possible. They are ordered by their
// places. Labels that meet become a block, which stands at the mean of the places that they had.
template <class Placed>
void spread(std::vector<Placed>& all, double pitch, double least, double most) {
  struct Block {
    double sum;
    int count;
    double mean() const { return sum / count; }
  };
  std::vector<Block> blocks;
  for (size_t i = 0; i < all.size(); ++i) {
    // Without the pitches above it, a label's place must only be no higher than that of the one before.
    blocks.push_back({all[i].y - double(i) * pitch, 1});
    while (blocks.size() > 1 && blocks[blocks.size() - 2].mean() > blocks.back().mean()) {
      const Block last = blocks.back();
      blocks.pop_back();
      blocks.back().sum += last.sum;
      blocks.back().count += last.count;
    }
  }
  const double highest = most - double(all.size() - 1) * pitch;
  size_t i = 0;
  for (const Block& block : blocks)
    for (int n = 0; n < block.count; ++n, ++i)
      all[i].y = std::max(std::min(block.mean(), highest), least) + double(i) * pitch;
}

}  // namespace

std::string percentText(double part, ChartNumberFormat format) {
  if (format.kind != ChartNumberKind::Percent) {
    initNumberFormat(format);
    format.kind = ChartNumberKind::Percent;
    format.decimals = 1;
  }
  return formatNumber(part, format);
}

PieLabels::PieLabels(const Plot& plot, const PieBody::Form& form, double offset, double roomWidth,
                     double roomHeight)
    : data_(plot.data),
      form_(form),
      font_(plot.font(ChartObject::SliceLabel)),
      fullSize_(font_.size),
      lineHeight_(measure("0", font_).height()),
      reach_(lineHeight_ / 2 + kReaches[0]),
      spread_(1 + offset),
      width_(roomWidth),
      height_(roomHeight) {}

void PieLabels::add(const Plot& plot, int group, const PieSlice& slice, double part, double size) {
  LabelText text = textOfSlice(plot, slice.series, group, part);
  if (!text.empty())
    labels_.push_back({group, slice, std::move(text), standsBeside(plot.graph, slice.series), size});
}

// Many labels need longer lines, or these would cross the pie.
double PieLabels::choosePlaces(double largest) {
  const std::vector<Label> all = labels_;
  auto radiusWith = [&](double reach) {
    labels_ = all;
    reach_ = lineHeight_ / 2 + reach;
    return moveBeside(largest);
  };
  double best = kReaches[0];
  size_t most = 0;
  for (double reach : kReaches) {
    const double radius = radiusWith(reach);
    const size_t placed = countPlaced(radius);
    if (placed == all.size()) return radius;
    if (placed > most) best = reach;
    most = std::max(most, placed);
  }
  return radiusWith(best);
}

// Finds out which labels do not fit within their slices, and answers the radius that leaves them room.
double PieLabels::moveBeside(double largest) {
  font_.size = fullSize_;
  const double beside = width_ / 2 - reach_ - kTextGap;
  most_ = beside - largest * spread_ * kLeastRadius;
  const double upright = (height_ - 2 * reach_ - lineHeight_) / form_.height() / spread_;
  auto fits = [&](const Label& label, double radius) {
    return within(label, PieBody(form_, {}, radius * label.size)).has_value();
  };
  if (most_ < lineHeight_ * kLeastText || upright < largest * kLeastRadius) {
    // The legend has the names, so what little room there is belongs to the numbers.
    if (!std::all_of(labels_.begin(), labels_.end(),
                     [&](const Label& label) { return fits(label, largest); }))
      keepNumbers();
    for (const double smaller : kSmallerFonts) {
      if (std::all_of(labels_.begin(), labels_.end(),
                      [&](const Label& label) { return fits(label, largest); }))
        break;
      font_.size = fullSize_ * smaller;
    }
    std::erase_if(labels_, [&](const Label& label) { return !fits(label, largest); });
    for (Label& label : labels_) label.isBeside = false;
    return largest;
  }
  const auto isTooWide = [&](const Label& label) {
    return measure(label.text.number, font_).width > most_;
  };
  for (const double smaller : kSmallerFonts)
    if (std::any_of(labels_.begin(), labels_.end(), isTooWide)) font_.size = fullSize_ * smaller;
  for (;;) {
    std::erase_if(labels_, [&](const Label& label) { return label.isBeside && isTooWide(label); });
    dropCutNames();
    double widest = 0;
    for (const Label& label : labels_)
      if (label.isBeside) widest = std::max(widest, measure(label.text.text(), font_).width);
    const double radius =
        widest ? std::min({largest, (beside - std::min(widest, most_)) / spread_, upright}) : largest;
    bool areAllPlaced = true;
    for (Label& label : labels_)
      if (!label.isBeside && !fits(label, radius)) {
        label.isBeside = true;
        areAllPlaced = false;
      }
    if (areAllPlaced) return radius;
  }
}

// Names of which only the same beginning or a letter finds room say nothing, so the numbers stand alone.
void PieLabels::dropCutNames() {
  std::set<std::pair<int, std::string>> names;
  bool sayNothing = false;
  for (const Label& label : labels_) {
    const auto& [name, number] = label.text;
    if (!label.isBeside || number.empty()) continue;
    const std::string text = shorten(label.text, font_, most_, data_);
    if (text == label.text.text()) continue;
    const double room = most_ - measure(number, font_).width;
    sayNothing |= room < lineHeight_ * kLeastName ||
                  !names.insert({label.group, text.substr(0, text.find(number))}).second;
  }
  if (sayNothing) keepNumbers();
}

void PieLabels::keepNumbers() {
  for (Label& label : labels_)
    if (!label.text.number.empty()) label.text.name.clear();
}

size_t PieLabels::countPlaced(double radius) const {
  size_t placed = 0;
  const RectF room{0, 0, width_, height_};
  for (size_t i = 0; i < labels_.size(); ++i) {
    placed += !labels_[i].isBeside;
    // The labels of a pie follow each other; those beside it are counted with the first.
    if (i && labels_[i].group == labels_[i - 1].group) continue;
    const PieBody body(form_, {width_ / 2, height_ / 2}, radius * labels_[i].size);
    for (double side : {-1, 1}) placed += placeBeside(labels_[i].group, body, room, side).size();
  }
  return placed;
}

double PieLabels::roomBelow(double radius) const {
  const bool hasBeside =
      std::any_of(labels_.begin(), labels_.end(), [](const Label& label) { return label.isBeside; });
  return radius * spread_ * form_.height() / 2 + (hasBeside ? reach_ + lineHeight_ / 2 : 0);
}

namespace {

bool covers(const PieBody& body, const PieSlice& slice, const Text& text) {
  const auto corners = text.corners();
  for (size_t i = 0; i < corners.size(); ++i) {
    const PointF next = corners[(i + 1) % corners.size()];
    if (!body.covers(slice, corners[i]) || !body.covers(slice, (corners[i] + next) * .5)) return false;
  }
  return true;
}

}  // namespace

// The label's text within its slice; nothing if it does not fit.
std::optional<Text> PieLabels::within(const Label& label, const PieBody& body) const {
  const std::string text = label.text.text();
  for (const double place : kWithin) {
    const double distance = form_.hole > 0 ? (1 + form_.hole) / 2 : label.slice.isWhole() ? 0 : place;
    Text placed = placedText(text, font_, body.at(label.slice, label.slice.middle(), distance), {});
    if (covers(body, label.slice, placed)) return placed;
  }
  return {};
}

void PieLabels::draw(Plot& plot, int group, const PieBody& body, const RectF& room) const {
  auto elementOf = [&](ChartObject object, const Label& label) {
    return ChartElement{object, int16_t(label.slice.series), int16_t(group)};
  };
  for (const Label& label : labels_) {
    if (label.group != group || label.isBeside) continue;
    const Area area = plot.lookOf(label.slice.series).area;
    const ChartElement element = elementOf(ChartObject::SliceLabel, label);
    std::optional<Text> text = within(label, body);
    if (!text) continue;
    text->font.colour = readableOn(area);
    area.hatch < 0 ? plot.addText(element, std::move(*text)) : plot.addTextOnPaper(element, std::move(*text));
  }
  for (double side : {-1, 1})
    for (Placed& placed : placeBeside(group, body, room, side)) {
      const std::string text = shorten(placed.label->text, font_, most_, data_);
      if (plot.addText(elementOf(ChartObject::SliceLabel, *placed.label), text, font_,
                       placed.leader.points.back(), {side, 0}))
        plot.addLine(elementOf(ChartObject::LeaderLine, *placed.label), std::move(placed.leader),
                     {kAxisColour, kLeaderWidth});
    }
}

// The labels on one side of a pie. Where there is no room for all, the smallest slices have none.
std::vector<PieLabels::Placed> PieLabels::placeBeside(int group, const PieBody& body, const RectF& room,
                                                      double side) const {
  const double pitch = lineHeight_ * kPitch, middle = body.hub().y + body.sideHeight() / 2,
               height = body.height() * spread_ + body.sideHeight() / 2 + reach_;
  std::vector<Placed> all;
  for (const Label& label : labels_) {
    const double turn = label.slice.middle();
    if (label.group == group && label.isBeside && std::sin(turn) * side >= 0)
      all.push_back({&label, middle - std::cos(turn) * height, {}});
  }
  auto sizeOf = [](const Placed& one) {
    return one.label->slice.to - one.label->slice.from;
  };
  std::stable_sort(all.begin(), all.end(),
                   [&](const Placed& a, const Placed& b) { return sizeOf(a) > sizeOf(b); });
  for (size_t most = std::min(all.size(), size_t(std::max(room.height() / pitch, 0.))); most > 0; --most) {
    std::vector<Placed> placed(all.begin(), all.begin() + ptrdiff_t(most));
    std::stable_sort(placed.begin(), placed.end(),
                     [](const Placed& a, const Placed& b) { return a.y < b.y; });
    spread(placed, pitch, room.top + lineHeight_ / 2, room.bottom - lineHeight_ / 2);
    for (Placed& one : placed) one.leader = leaderTo(one.label->slice, one.y, body, side);
    if (std::none_of(placed.begin(), placed.end(), [](const Placed& one) { return one.leader.empty(); }))
      return placed;
  }
  return {};
}

// The line from a slice's edge to its label. Empty if it would cross the pie.
Path PieLabels::leaderTo(const PieSlice& slice, double y, const PieBody& body, double side) const {
  const double turn = slice.middle();
  const PointF middle = body.hub() + PointF{0, body.sideHeight() / 2},
               size{body.width(), body.height() + body.sideHeight() / 2},
               reach = size * spread_ + PointF{reach_, reach_};
  const PointF edge = body.at(slice, turn, 1) + PointF{0, body.sideHeight() * (1 - std::cos(turn)) / 2};
  // Labels stand along an ellipse around the pie.
  const double up = (y - middle.y) / reach.y;
  const double x = std::max(
      {reach.x * std::sqrt(std::max(1 - up * up, 0.)), kFromMiddle, side * (edge.x - middle.x) + kTick});
  const PointF end{middle.x + side * x, y}, tick = end - PointF{side * std::min(kTick, x), 0};
  // The line crosses the pie if it is inside near its beginning or at its middle.
  const PointF near = edge + (tick - edge) * kNear - middle, far = edge + (tick - edge) * .5 - middle;
  for (const PointF& between : {near, far})
    if (std::hypot(between.x / size.x, between.y / size.y) < kTouch) return {};
  return linePath({edge, tick, end});
}

}  // namespace vr::chartEngine
