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
  auto operator<=>(const AttributeKey& o) const {
    auto all = [](const AttributeKey& k) {
      return std::array{k.number, int16_t(k.element.object), k.element.series, k.element.group};
    };
    return all(*this) <=> all(o);
  }
};

// The bytes of a value. What is not listed has the size of an int16_t.
size_t sizeOfAttribute(int16_t number);
std::string defaultOfAttribute(int16_t number);

// The values as the caller gave them, by series and by group.
class Values {
 public:
  static constexpr int kMost = 4'000'000;  // cells

  void resize(int series, int groups);  // Keeps what lies in both sizes.
  int series() const { return series_; }
  int groups() const { return groups_; }
  std::optional<double> at(int series, int group) const;
  bool set(int series, int group, std::optional<double>);  // Grows; false beyond kMost.

 private:
  int series_ = 0, groups_ = 0;
  std::vector<double> cells_;  // not a number: no value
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
  // Takes the value of the nearest that has one: the element, its series, all series, its object, the chart.
  void read(int16_t number, ChartElement, void* value) const;
  void write(int16_t number, ChartElement, const void* value);
  bool has(int16_t number, ChartElement) const;  // of its own

  std::map<chartEngine::AttributeKey, std::string> attributes;
  std::array<std::string, chartEngine::kTitles> titles;
  std::vector<std::string> seriesLabels, groupLabels;
  chartEngine::Values values;
  ChartDataInfo info{};
  std::array<int16_t, 4> dataRange{};  // first series, first group, last ones; all 0: everything

  // How it was drawn or laid out last: what FindDetNode searches. Not copied.
  std::shared_ptr<const chartEngine::Layout> layout;
};

}  // namespace vr
