#include "plugins/chart/qztsdk80/graph.h"

#include <algorithm>
#include <cmath>

#include "plugins/chart/qztsdk80/data.h"
#include "plugins/chart/qztsdk80/graph_file.h"
#include "plugins/chart/qztsdk80/looks.h"
#include "plugins/chart/qztsdk80/numbers.h"

namespace vr {
namespace chartEngine {
namespace {

namespace attribute = chartAttribute;

struct AttributeForm {
  int16_t number;
  uint16_t size;
  bool isIndexed;
};
constexpr AttributeForm kAttributeForms[] = {
#define VR_ATTRIBUTE_FORM(name, number, Type) {number, sizeof(Type), std::is_same_v<Type, ChartIndexedValue>},
    VR_CHART_ATTRIBUTES(VR_ATTRIBUTE_FORM)
#undef VR_ATTRIBUTE_FORM
};

AttributeForm formOf(int16_t number) {
  for (const AttributeForm& form : kAttributeForms)
    if (form.number == number) return form;
  return {number, sizeof(int16_t), false};
}

using Attributes = std::map<AttributeKey, std::string>;

// The values of attributes that nobody has set, as a graph file writes them (graph_file.h). All others are 0.
constexpr const char* kStandard = R"(chart 1
Type 2 8
IsVertical 1
Colouring 1
LegendOfSeries 1
BarGap 19
MarkerSize 750
LegendMarkerSize 750
MarkerSize3D 750
ShowLegend 1
LegendPlace 1
PieLegend 2
LegendNames 1
PieInsets 8 8 8 8
PiesInRow 3
PieTitles 1
ViewingAngle 1
ShowTitle 1
ShowSubtitle 1
ShowFootnote 1
ShowGroupsTitle 1
ShowGroupsTitle3D 1
ShowDataTitle 1
ShowDataTitle3D 1
ShowSecondDataTitle 1
ShowSeriesTitle3D 1
Font "Arial" 34 0 0
FontSize 280
FontSize.Title 560
FontSize.Subtitle 400
FontSize.Footnote 320
FontSize.GroupsTitle 320
FontSize.DataTitle 320
FontSize.SecondDataTitle 320
FontSize.PieTitle 320
FontSize.GroupsTitle3D 320
FontSize.SeriesTitle3D 320
FontSize.DataTitle3D 320
FontSize.RightDataTitle3D 320
FontStyle.Title 1
FontStyle.Footnote 3
FontStyle.GroupsTitle 1
FontStyle.DataTitle 1
FontStyle.SecondDataTitle 1
FontStyle.PieTitle 1
FontStyle.GroupsTitle3D 1
FontStyle.SeriesTitle3D 1
FontStyle.DataTitle3D 1
FontStyle.RightDataTitle3D 1
Colour 2500134
)";

const ChartGraph& standardGraph() {
  static const ChartGraph graph = [] {
    ChartGraph standard;
    readGraph(kStandard, standard);
    ChartNumberFormat format;
    initNumberFormat(format);
    for (auto which : {attribute::ValueFormat, attribute::SliceValueFormat, attribute::DataFormat,
                       attribute::SecondDataFormat})
      standard.set(which, format);
    return standard;
  }();
  return graph;
}

// The value of an attribute, from the nearest that has one: the element, its series, its object, the series
// of all objects, the chart.
const std::string* findNearest(const Attributes& attributes, int16_t number, ChartElement element) {
  const int16_t none = kNoChartElement;
  const ChartElement nearest[] = {element,
                                  {element.object, element.series, none},
                                  {element.object, none, none},
                                  {ChartObject::None, element.series, none},
                                  {}};
  for (const ChartElement& owner : nearest)
    if (auto found = attributes.find({number, owner}); found != attributes.end()) return &found->second;
  // The second axis has its numbers as the first one, unless it has a font of its own.
  if (element.object == ChartObject::SecondDataLabels)
    return findNearest(attributes, number, {ChartObject::DataLabels, element.series, element.group});
  return nullptr;
}

// Whether a value is written for all series, by the element or by the value's own index.
bool isForAllSeries(const ChartElement& element, const AttributeForm& form, const void* value) {
  ChartIndexedValue indexed{.index = 0};
  if (form.isIndexed) std::memcpy(&indexed, value, sizeof indexed);
  return element.series == kAllChartSeries ||
         (form.isIndexed && element.series == kNoChartElement && indexed.index == kAllChartSeries);
}

// The element for which a value is kept. An indexed value names its series itself, and all series are "none".
ChartElement ownerOf(ChartElement element, const AttributeForm& form, const void* value) {
  if (form.isIndexed) {
    ChartIndexedValue indexed;
    std::memcpy(&indexed, value, sizeof indexed);
    if (indexed.index != kAllChartSeries) element.series = indexed.index;
  }
  if (element.series == kAllChartSeries) element.series = kNoChartElement;
  if (element.group == kAllChartSeries) element.group = kNoChartElement;
  return element;
}

}  // namespace

std::optional<double> Values::at(int series, int group) const {
  if (series < 0 || series >= this->series() || group < 0) return {};
  const auto& row = rows_[size_t(series)];
  if (size_t(group) >= row.size() || !std::isfinite(row[size_t(group)])) return {};
  return row[size_t(group)];
}

bool Values::set(int series, int group, std::optional<double> value) {
  if (series < 0 || group < 0) return false;
  const int64_t seriesNeeded = std::max<int64_t>(series + 1, this->series()),
                groupsNeeded = std::max<int64_t>(group + 1, groups_);
  if (seriesNeeded > kMost / groupsNeeded) return false;
  if (series >= this->series()) rows_.resize(size_t(series) + 1);
  auto& row = rows_[size_t(series)];
  if (size_t(group) >= row.size()) row.resize(size_t(group) + 1, std::nan(""));
  row[size_t(group)] = value.value_or(std::nan(""));
  groups_ = int(groupsNeeded);
  return true;
}

void Values::keepFirst(int series, int groups) {
  rows_.resize(std::min(rows_.size(), size_t(std::max(series, 0))));
  groups_ = 0;
  for (auto& row : rows_) {
    row.resize(std::min(row.size(), size_t(std::max(groups, 0))));
    groups_ = std::max(groups_, int(row.size()));
  }
}

// Reads the colour, marker shape or data axis that a series or group has by its place in the chart, because
// nobody has chosen one. False: the attribute does not depend on the place.
static bool readByPlace(const ChartGraph& graph, int16_t number, ChartElement riser, void* value) {
  const int place = std::max(riser.series, riser.group);  // One of them is given, the other is negative.
  auto answer = [&](const auto& read) {
    std::memcpy(value, &read, sizeof read);
    return true;
  };
  if (place < 0) return false;
  const Look look = standardLook(place, graph.get(attribute::BlackAndWhite));
  if (number == attribute::Colour.number) return answer(look.area.colour);
  if (number == attribute::MarkerShape.number) {
    const ChartElement series{ChartObject::None, riser.series};
    const bool isGiven = graph.find(attribute::AllMarkerShapes.number, series);
    return answer(isGiven ? graph.get(attribute::AllMarkerShapes, series).value : int16_t(look.marker));
  }
  if (number == attribute::OnSecondAxis.number)
    return answer(int16_t(isSeriesOnSecondAxis(graph, ShownData(graph), place)));
  return false;
}

}  // namespace chartEngine

const std::string* ChartGraph::find(int16_t number, ChartElement element) const {
  return chartEngine::findNearest(attributes, number, element);
}

void ChartGraph::read(int16_t number, ChartElement element, void* value) const {
  const auto form = chartEngine::formOf(number);
  element = chartEngine::ownerOf(element, form, value);
  const std::string* found = find(number, element);
  if (!found && element.object == ChartObject::Riser &&
      chartEngine::readByPlace(*this, number, element, value))
    return;
  if (!found) found = chartEngine::standardGraph().find(number, element);
  const size_t asked = form.isIndexed ? sizeof(ChartIndexedValue::index) : 0;  // stays as it was given
  if (found)
    std::memcpy(static_cast<char*>(value) + asked, found->data() + asked, form.size - asked);
  else
    std::memset(static_cast<char*>(value) + asked, 0, form.size - asked);
}

void ChartGraph::write(int16_t number, ChartElement element, const void* value) {
  const auto form = chartEngine::formOf(number);
  if (chartEngine::isForAllSeries(element, form, value))
    std::erase_if(attributes, [&](const auto& entry) {
      return entry.first.number == number && entry.first.element.object == element.object;
    });
  attributes[{number, chartEngine::ownerOf(element, form, value)}] =
      std::string(static_cast<const char*>(value), form.size);
}

}  // namespace vr
