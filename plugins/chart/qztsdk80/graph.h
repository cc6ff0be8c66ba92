// A graph: the data, titles and attributes of one chart.
//
//   graph.set(chartAttribute::BarGap, 19);
//   graph.set(chartAttribute::Colour, red, {ChartObject::Riser, 2});
//   if (graph.get(chartAttribute::IsVertical)) ...
#pragma once
#include <array>
#include <cstring>
#include <map>
#include <memory>
#include <optional>
#include <string>
#include <type_traits>
#include <vector>

#include "charts/interface/chart_attributes_api.h"
#include "charts/interface/chart_engine_api.h"

namespace vr::chartEngine {

struct Layout;

enum class Title : uint8_t { Chart, Subtitle, Footnote, Series, Groups, Data, SecondData };
inline constexpr int kTitles = 7;

struct AttributeKey {
  int16_t number;
  ChartElement element;
  bool operator==(const AttributeKey&) const = default;
  auto operator<=>(const AttributeKey& o) const { return packed() <=> o.packed(); }

 private:
  uint64_t packed() const {
    uint64_t all = 0;
    for (int16_t part : {number, int16_t(element.object), element.series, element.group})
      all = all << 16 | uint16_t(part + 0x8000);  // so that negative numbers come first
    return all;
  }
};

// The values as the caller gave them, by series and by group.
class Values {
 public:
  static constexpr int64_t kMost = 1'000'000;  // series times groups

  int series() const { return int(rows_.size()); }
  int groups() const { return groups_; }  // of the longest series
  std::optional<double> at(int series, int group) const;
  bool set(int series, int group, std::optional<double>);  // Answers false beyond kMost.
  void keepFirst(int series, int groups);

 private:
  std::vector<std::vector<double>> rows_;  // not a number: no value
  int groups_ = 0;
};

}  // namespace vr::chartEngine

namespace vr {

struct ChartGraph {
  template <class Value>
  Value get(ChartAttribute<Value> attribute, ChartElement element = {}) const {
    Value value;
    read(attribute.number, element, &value);
    return value;
  }
  template <class Value>
  void set(ChartAttribute<Value> attribute, const std::type_identity_t<Value>& value,
           ChartElement element = {}) {
    write(attribute.number, element, &value);
  }

  // A value has the size of the attribute's type, and 2 bytes if the attribute is not listed. Where the
  // record has an index, that is the series. Reading answers the value of the nearest that has one: the
  // element, its series, its object, the chart; or the attribute's default. Writing for kAllChartSeries
  // replaces what single ones have.
  void read(int16_t number, ChartElement, void* value) const;
  void write(int16_t number, ChartElement, const void* value);
  const std::string* find(int16_t number, ChartElement) const;  // as reading does; null: only the default

  std::map<chartEngine::AttributeKey, std::string> attributes;
  std::array<std::string, chartEngine::kTitles> titles;
  std::vector<std::string> seriesLabels, groupLabels;
  chartEngine::Values values;
  ChartDataInfo info{};  // How many series and groups are shown. The rest is only kept for the caller.
  std::array<int16_t, 4> dataRange{};  // first series, first group, last ones; all 0: everything

  // How it was drawn or laid out last: what FindDetNode searches. Not copied.
  std::shared_ptr<const chartEngine::Layout> layout;
};

}  // namespace vr
