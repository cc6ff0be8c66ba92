/*
 * Lays out and draws one pie for each shown group, and writes the legend's texts for the series.
 * Values first become slices, measured in turns, and the plot's frame is divided into equal rooms.
 * Tilt, thickness, insets and the farthest pulled-out slice then limit the radius. The labels must
 * all be known before the common radius is chosen, because those beside the pies can make it
 * smaller; only then are bodies, names and labels drawn.
 */
#include "plugins/chart/qztsdk80/types/pies.h"

#include <algorithm>
#include <cmath>
#include <numbers>

#include "plugins/chart/qztsdk80/types/pie_labels.h"

namespace vr::chartEngine {
namespace {

namespace attribute = chartAttribute;

constexpr double kWholeTurn = 2 * std::numbers::pi;
constexpr double kSteepest = 80;     // degrees
constexpr double kFarthestOut = .4;  // A slice that is pulled out by 100 % moves so many radii.
// Points. Pies that would be smaller stand in rows of another length than the chart wishes, if that makes
// them larger.
constexpr double kSmallWidth = 36;
constexpr double kNameGap = 3, kRoomGap = 6;      // points
constexpr double kGapPart = .1, kMostNames = .3;  // of a pie's room

// The last decimal that all amounts of a legend have if their format names none: whole ones have no decimals,
// others cents, or more digits where all of them are small.
double stepOf(const std::vector<double>& amounts) {
  constexpr double kCent = .01, kTolerance = 1e-9;
  double largest = 0;
  bool areWhole = true;
  for (const double amount : amounts) {
    largest = std::max(largest, std::abs(amount));
    // The tolerance grows with the amount, so that rounding errors of a large sum don't count as
    // decimals.
    areWhole &= std::abs(amount - std::round(amount)) <= kTolerance * std::max(1., std::abs(amount));
  }
  // Keeps three digits of the largest amount if it is below 1: .5 gives .001, while 2.5 gives .01.
  // The logarithm is finite, since amounts that are all 0 are whole.
  return areWhole ? 1 : std::min(kCent, std::pow(10, std::floor(std::log10(largest)) - 2));
}

// Without any value other than 0, the sum is 0 and there are no slices.
struct Pie {
  int group;
  double sum;
  std::vector<PieSlice> slices;
};

Pie pieOf(const Plot& plot, int group) {
  const ShownData& data = plot.data;
  Pie pie{group, 0, {}};
  for (int s = 0; s < data.series(); ++s) pie.sum += std::abs(data.value(s, group).value_or(0));
  // Nothing may be divided by a sum of 0.
  if (!(pie.sum > 0)) return pie;
  double turn = 0;
  for (int s = 0; s < data.series(); ++s) {
    const double part = std::abs(data.value(s, group).value_or(0)) / pie.sum;
    if (!(part > 0)) continue;
    // Initializers in braces run in order, so the slice begins at the old turn before the sum
    // moves on. The minimum keeps rounding from carrying the last one past the whole turn. Values
    // 3 and -1 give three quarters and one quarter.
    PieSlice slice{s, turn, std::min(turn += part * kWholeTurn, kWholeTurn)};
    const int16_t offset =
        plot.graph.get(attribute::SliceOffset, {ChartObject::Slice, int16_t(s), int16_t(group)}).value;
    // A slice that is the whole pie stays in place. Otherwise 50 % gives .2 radii.
    if (!slice.isWhole()) slice.offset = std::clamp(offset / 100., 0., 1.) * kFarthestOut;
    pie.slices.push_back(slice);
  }
  return pie;
}

// The rooms of several pies, which stand in rows.
struct Rooms {
  RectF area;
  int columns, rows, count;
  double gap() const {
    return std::min({kRoomGap, area.width() / columns * kGapPart, area.height() / rows * kGapPart});
  }
  // Gaps stand only between rooms, one fewer than columns: 206 points with two columns and a gap
  // of 6 give rooms of 100.
  double width() const { return (area.width() + gap()) / columns - gap(); }
  double height() const { return (area.height() + gap()) / rows - gap(); }
  RectF at(int i) const {
    // A last row that isn't full is centred: with five pies in three columns, it moves right by
    // half a room and half a gap.
    const int row = i / columns, inRow = std::min(columns, count - row * columns);
    const double left = area.left + (i % columns + (columns - inRow) / 2.) * (width() + gap()),
                 top = area.top + row * (height() + gap());
    return {left, top, left + width(), top + height()};
  }
};

Rooms roomsFor(const RectF& area, int count, int wishedColumns) {
  auto with = [&](int columns) {
    return Rooms{area, columns, (count + columns - 1) / columns, count};
  };
  auto size = [](const Rooms& rooms) {
    return std::min(rooms.width(), rooms.height());
  };
  // Needs a count of at least 1, which the caller ensures.
  Rooms best = with(std::clamp(wishedColumns, 1, count));
  if (size(best) >= kSmallWidth) return best;
  for (int columns = 1; columns <= count; ++columns)
    if (size(with(columns)) > size(best)) best = with(columns);
  return best;
}

}  // namespace

int Pies::groupsShown(const ShownData& data) const {
  return count_ == First ? std::min(data.groups(), 1) : data.groups();
}

void Pies::draw(Plot& plot) const {
  const int count = groupsShown(plot.data);
  if (!count) return;
  std::vector<Pie> pies;
  double largestSum = 0, offset = 0;
  for (int g = 0; g < count; ++g) {
    pies.push_back(pieOf(plot, g));
    largestSum = std::max(largestSum, pies.back().sum);
    // The farthest slice of all pies counts, since they share one radius.
    for (const PieSlice& slice : pies.back().slices) offset = std::max(offset, slice.offset);
  }

  const ChartGraph& graph = plot.graph;
  const Rooms rooms = roomsFor(plot.frame, count, graph.get(attribute::PiesInRow));
  const FontSpec nameFont = plot.font(ChartObject::SliceLabel);
  double names = measure("0", nameFont).height() + kNameGap;
  // From here on, 0 also means that no names are drawn.
  if (count < 2 || !graph.get(attribute::PieTitles) || names > rooms.height() * kMostNames) names = 0;
  const double width = rooms.width(), height = rooms.height() - names;

  const PieBody::Form form{
      std::clamp<double>(graph.get(attribute::PieTilt), 0, kSteepest) * std::numbers::pi / 180,
      std::clamp(graph.get(attribute::PieThickness) / 100., 0., 1.), hole_};
  const ChartInsets insets = graph.get(attribute::PieInsets);
  auto inset = [](double length, double before, double after) {
    return length * (1 - std::clamp((before + after) / 100, 0., .95));
  };
  // The width holds two radii, and the height one radius times the form's height. An offset of .4
  // leaves a radius of 100 where 140 would fit.
  const double largest = std::min(inset(width, insets.left, insets.right) / 2,
                                  inset(height, insets.top, insets.bottom) / form.height()) /
                         (1 + offset);
  if (!(largest > 0)) return;
  auto sizeOf = [&](const Pie& pie) {  // its radius, as a part of the largest one's
    // The root makes areas, not radii, follow the sums: a quarter of the largest sum gives half
    // the radius.
    return count_ == AllInProportion && largestSum > 0 ? std::sqrt(pie.sum / largestSum) : 1;
  };
  PieLabels labels(plot, form, offset, width, height);
  for (const Pie& pie : pies)
    for (const PieSlice& slice : pie.slices) {
      const double part = (slice.to - slice.from) / kWholeTurn;
      // Slices come only from values other than 0, so there is a sign to pass on.
      labels.add(plot, pie.group, slice, plot.data.value(slice.series, pie.group) < 0 ? -part : part,
                 sizeOf(pie));
    }
  const double radius = labels.choosePlaces(largest);

  for (const Pie& pie : pies) {
    RectF room = rooms.at(pie.group);
    room.bottom -= names;
    const PointF middle{(room.left + room.right) / 2, (room.top + room.bottom) / 2};
    const PieBody body(form, middle, radius * sizeOf(pie));
    if (pie.slices.empty())
      body.drawEmpty(plot);
    else
      body.draw(plot, pie.group, pie.slices);
    // The common radius, not the pie's own, sets the distance, so names in a row stand at one
    // height.
    if (names)
      plot.addText({ChartObject::SliceLabel, kNoChartElement, int16_t(pie.group)},
                   shorten(plot.data.groupLabel(pie.group), nameFont, width, plot.data), nameFont,
                   {middle.x, std::min(middle.y + labels.roomBelow(radius), room.bottom) + names / 2}, {});
    labels.draw(plot, pie.group, body, room);
  }
}

// The legend can also say how large the slices are, in all pies together.
std::vector<LabelText> Pies::legendTexts(const ChartGraph& graph, const ShownData& data) const {
  const int kind = graph.get(attribute::PieLegend);
  const bool hasAmounts = kind == kPieNamesAndAmounts || kind == kPieNamesAndBoth,
             hasPercents = kind == kPieNamesAndPercents || kind == kPieNamesAndBoth;
  if (!hasAmounts && !hasPercents && !graph.get(attribute::LegendNames)) return {};
  const ChartNumberFormat format = graph.get(attribute::ValueFormat);
  ChartNumberFormat amountFormat = format;
  // Amounts can't use a percent format, but the percentages below still get the original one.
  if (format.kind == ChartNumberKind::Percent) initNumberFormat(amountFormat);
  std::vector<double> sums;
  double whole = 0;
  for (int s = 0; s < data.series(); ++s) {
    sums.push_back(0);
    for (int g = 0; g < groupsShown(data); ++g) {
      // Signs count in a series' sum but not in the whole: 5 and -3 give 2 and 8, so 25 % if there
      // is no other series.
      sums.back() += data.value(s, g).value_or(0);
      whole += std::abs(data.value(s, g).value_or(0));
    }
  }
  const double step = stepOf(sums);
  std::vector<LabelText> texts;
  for (int s = 0; s < data.series(); ++s) {
    std::string number = hasAmounts ? formatNumber(sums[size_t(s)], amountFormat, step) : std::string();
    if (hasPercents && whole > 0) {
      const std::string percent = percentText(sums[size_t(s)] / whole, format);
      number += hasAmounts ? " (" + percent + ")" : percent;
    }
    texts.push_back({data.seriesLabel(s), std::move(number)});
  }
  return texts;
}

}  // namespace vr::chartEngine
