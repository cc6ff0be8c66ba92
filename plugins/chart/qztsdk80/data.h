// The values that a chart shows: those of its data range, with series and groups swapped or reversed as its
// attributes say.
#pragma once
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "plugins/chart/qztsdk80/graph.h"

namespace vr::chartEngine {

class ShownData {
 public:
  explicit ShownData(const ChartGraph&);  // The graph must outlive it.

  int series() const { return series_; }
  int groups() const { return groups_; }
  // None also for what is no number. Very large ones are cut to kLargest, so that sums stay finite.
  std::optional<double> value(int series, int group) const;
  const std::string& seriesLabel(int) const;
  const std::string& groupLabel(int) const;
  // How many of the label's first bytes another label has too, so that a shortened one can still be told from
  // it.
  size_t sameBeginning(std::string_view label) const;

  // Scatter, bubble and stock charts take several values for each point: the data's first series, whether
  // they are swapped or not.
  enum Part : uint8_t { X = 0, Y = 1, BubbleSize = 2, High = 0, Low = 1, Open = 2, Close = 3 };
  int points() const;
  int parts() const;
  std::optional<double> part(int point, int part) const;
  const std::string& pointLabel(int) const;
  ChartElement elementOfPoint(ChartObject, int point) const;

  static constexpr double kLargest = 1e290;

 private:
  struct Cell {
    int series, group;
  };
  Cell cellOf(int series, int group) const;
  const ChartGraph& graph_;
  int firstSeries_ = 0, firstGroup_ = 0;  // of the data
  int series_ = 0, groups_ = 0;           // as they are shown
  bool isSwapped_ = false, seriesReversed_ = false, groupsReversed_ = false;
  mutable std::vector<std::string_view> labels_;  // all, in order, once one must be told from the others
};

// What stands where in stacked charts.
struct StackedValue {
  double from = 0, to = 0;
};
enum class Stacking : uint8_t { None, Stacked, Percent };  // percent: of the sum of all sizes in the group
// Where a negative value begins: under the negative ones before it, or at the sum of all before it.
enum class NegativeValues : uint8_t { BelowZero, FromSum };

bool isSeriesOnSecondAxis(const ChartGraph&, const ShownData&, int series);

class Stacks {  // Each data axis has its own ones.
 public:
  Stacks(const ChartGraph&, const ShownData&, Stacking, NegativeValues = NegativeValues::BelowZero);
  std::optional<StackedValue> at(int series, int group) const;
  // The place of a value in its stack. Where a stack lacks a value between others, it has an empty place.
  std::optional<StackedValue> placeAt(int series, int group) const;

 private:
  struct Place : StackedValue {
    bool hasPlace = false, hasValue = false;
  };
  const Place& place(int series, int group) const {
    return places_[size_t(series) * size_t(groups_) + size_t(group)];
  }
  int groups_;
  std::vector<Place> places_;
};

}  // namespace vr::chartEngine
