/*
 * Turns a graph's raw values and labels into the table that a chart shows, and that table into
 * stacks. The ShownData constructor settles the counts and the first cell once; values and labels
 * are then fetched from the graph on demand, through cellOf, which maps shown indexes to data
 * indexes. Stacks reads the shown values in its constructor and keeps only their places, so it
 * needs neither the graph nor the ShownData afterwards.
 */
#include "plugins/chart/qztsdk80/data.h"

#include <algorithm>
#include <cmath>

#include "charts/interface/graph_look_api.h"

namespace vr::chartEngine {
namespace {

namespace attribute = chartAttribute;

// Answers a reference, so the empty text has to be static to outlive the call. There may be fewer
// labels than series or groups.
const std::string& labelIn(const std::vector<std::string>& labels, int index) {
  static const std::string none;
  return index >= 0 && size_t(index) < labels.size() ? labels[size_t(index)] : none;
}

}  // namespace

ShownData::ShownData(const ChartGraph& graph)
    : graph_(graph),
      series_(std::clamp<int>(graph.info.series, 0, graph.values.series())),
      groups_(std::clamp<int>(graph.info.groups, 0, graph.values.groups())),
      isSwapped_(graph.get(attribute::SwapSeriesAndGroups)),
      seriesReversed_(graph.get(attribute::ReverseSeries)),
      groupsReversed_(graph.get(attribute::ReverseGroups)) {
  // Four zeros stand for no range, and the whole data is shown. The range counts in the data's own
  // order, so it is applied before the swap below.
  if (const auto& range = graph.dataRange; range != std::array<int16_t, 4>{}) {
    auto narrow = [](int first, int last, int& begin, int& count) {
      // With 6 series, first 1 and last 3 give begin 1 and count 3. A last before the first gives
      // count 0, not a negative one. The begin comes first because both lines need the old count.
      begin = std::clamp(first, 0, count);
      count = std::clamp(last + 1, begin, count) - begin;
    };
    narrow(range[0] - kRangeSeriesBase, range[2] - kRangeSeriesBase, firstSeries_, series_);
    narrow(range[1] - kRangeGroupBase, range[3] - kRangeGroupBase, firstGroup_, groups_);
  }
  if (isSwapped_) std::swap(series_, groups_);
}

ShownData::Cell ShownData::cellOf(int series, int group) const {
  // Reversing counts in shown series and groups, so it comes before the swap; the first cell
  // counts in the data, so it is added after it. With 3 shown series that are reversed and
  // swapped, (0, 1) becomes (2, 1), then data series 1 and group 2.
  if (seriesReversed_) series = series_ - 1 - series;
  if (groupsReversed_) group = groups_ - 1 - group;
  if (isSwapped_) std::swap(series, group);
  return {firstSeries_ + series, firstGroup_ + group};
}

std::optional<double> ShownData::value(int series, int group) const {
  const Cell cell = cellOf(series, group);
  const auto found = graph_.values.at(cell.series, cell.group);
  return found ? std::optional(std::clamp(*found, -kLargest, kLargest)) : std::nullopt;
}

const std::string& ShownData::seriesLabel(int series) const {
  const Cell cell = cellOf(series, 0);
  // When swapped, a shown series runs along a data group, so its name is among the group labels.
  return isSwapped_ ? labelIn(graph_.groupLabels, cell.group) : labelIn(graph_.seriesLabels, cell.series);
}
const std::string& ShownData::groupLabel(int group) const {
  const Cell cell = cellOf(0, group);
  return isSwapped_ ? labelIn(graph_.seriesLabels, cell.series) : labelIn(graph_.groupLabels, cell.group);
}

// The labels are collected at the first call, as views of the graph's own strings, so those must
// not change while this object is in use.
size_t ShownData::sameBeginning(std::string_view label) const {
  if (labels_.empty()) {
    for (int s = 0; s < series_; ++s) labels_.push_back(seriesLabel(s));
    for (int g = 0; g < groups_; ++g) labels_.push_back(groupLabel(g));
    std::sort(labels_.begin(), labels_.end());
    labels_.erase(std::unique(labels_.begin(), labels_.end()), labels_.end());
  }
  size_t most = 0;
  auto compare = [&](std::string_view other) {
    most = std::max(most, size_t(std::mismatch(label.begin(), label.end(), other.begin(), other.end()).first -
                                 label.begin()));
  };
  // In sorted order the longest common beginning is with a direct neighbour, so two comparisons
  // are enough. The range leaves out the label itself: of North, Northeast and South, North is
  // compared with Northeast only, which gives 5.
  const auto [before, after] = std::equal_range(labels_.begin(), labels_.end(), label);
  if (before != labels_.begin()) compare(before[-1]);
  if (after != labels_.end()) compare(*after);
  return most;
}

// Points are the data's groups, and parts its series.
int ShownData::points() const {
  return isSwapped_ ? series_ : groups_;
}
int ShownData::parts() const {
  return isSwapped_ ? groups_ : series_;
}
ChartElement ShownData::elementOfPoint(ChartObject object, int point) const {
  int part = std::min<int>(Y, parts() - 1);  // A point has the looks and labels of its y.
  if (isSwapped_ ? groupsReversed_ : seriesReversed_) part = parts() - 1 - part;
  return isSwapped_ ? ChartElement{object, int16_t(point), int16_t(part)}
                    : ChartElement{object, int16_t(part), int16_t(point)};
}
std::optional<double> ShownData::part(int point, int part) const {
  if (part >= parts()) return {};
  // cellOf will reverse the index again, so reversing it here cancels that, and X stays the data's
  // first series. With 3 reversed parts, 0 becomes 2 here and 0 again there.
  if (isSwapped_ ? groupsReversed_ : seriesReversed_) part = parts() - 1 - part;
  return isSwapped_ ? value(point, part) : value(part, point);
}
const std::string& ShownData::pointLabel(int point) const {
  return isSwapped_ ? seriesLabel(point) : groupLabel(point);
}

bool isSeriesOnSecondAxis(const ChartGraph& graph, const ShownData& data, int series) {
  if (!HasSecondDataAxis(graph.get(attribute::Type))) return false;
  const ChartElement riser{ChartObject::Riser, int16_t(series)};
  if (graph.find(attribute::OnSecondAxis.number, riser)) return graph.get(attribute::OnSecondAxis, riser);
  // With an odd number the first axis gets one more: of 5 series, 3 and 4 are on the second. A
  // single series stays on the first.
  return series >= (data.series() + 1) / 2;  // Unless someone has chosen, the second half of the series is.
}

Stacks::Stacks(const ChartGraph& graph, const ShownData& data, Stacking stacking, NegativeValues negative)
    : groups_(data.groups()), places_(size_t(data.series()) * size_t(data.groups())) {
  std::vector<size_t> axes;  // 0 or 1 for each series
  for (int s = 0; s < data.series(); ++s) axes.push_back(isSeriesOnSecondAxis(graph, data, s));
  for (int group = 0; group < data.groups(); ++group) {
    struct Stack {
      double whole = 0, up = 0, down = 0;
      bool isEmpty = true;
    } stacks[2];
    // The sums must be complete before the first share is computed, hence two passes. Sizes count
    // without their sign, so 3 and -1 make a whole of 4 and shares of .75 and -.25.
    for (int s = 0; s < data.series(); ++s)
      if (const auto value = data.value(s, group)) {
        stacks[axes[size_t(s)]].whole += std::abs(*value);
        stacks[axes[size_t(s)]].isEmpty = false;
      }
    for (int s = 0; s < data.series(); ++s) {
      Place& place = places_[size_t(s) * size_t(groups_) + size_t(group)];
      Stack& stack = stacks[axes[size_t(s)]];
      const auto value = data.value(s, group);
      place.hasValue = value.has_value();
      place.hasPlace = stacking == Stacking::None ? place.hasValue : !stack.isEmpty;
      // A percent stack of nothing but zeros has no whole; its values get size 0 instead of a
      // division by zero.
      const double whole = stacking != Stacking::Percent ? 1 : stack.whole > 0 ? stack.whole : 0;
      const double size = whole > 0 ? value.value_or(0) / whole : 0;
      // This is a reference, so adding to it below moves the stack on for the next series. Values
      // 3, -2, 4 lie at 0 to 3, 0 to -2 and 3 to 7 with BelowZero, but at 0 to 3, 3 to 1 and 1 to
      // 5 with FromSum.
      double& base = size < 0 && negative == NegativeValues::BelowZero ? stack.down : stack.up;
      if (stacking == Stacking::None) base = 0;
      place.from = base;
      place.to = base += size;
    }
  }
}

std::optional<StackedValue> Stacks::at(int series, int group) const {
  return place(series, group).hasValue ? std::optional<StackedValue>(place(series, group)) : std::nullopt;
}
std::optional<StackedValue> Stacks::placeAt(int series, int group) const {
  return place(series, group).hasPlace ? std::optional<StackedValue>(place(series, group)) : std::nullopt;
}

}  // namespace vr::chartEngine
