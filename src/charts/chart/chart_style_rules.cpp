// What follows from the type of a chart: the options that it begins with, and the data that it can show.
#include <algorithm>
#include <optional>
#include <span>

#include "charts/chart/chart_style_settings.h"

namespace vr {
namespace {

constexpr int32_t kBarPercentages[] = {11, 36, 51, 81, 99};       // by VRBarSize
constexpr int32_t kMarkerWidths[] = {250, 500, 750, 1000, 1250};  // by VRMarkerSize

int32_t atSize(std::span<const int32_t> sizes, int32_t size) {
  return size_t(size) < sizes.size() ? sizes[size_t(size)] : sizes[2];
}

// How a chart of each type begins. What is not set stays as it is.
struct TypeDefaults {
  ChartType type;
  std::optional<bool> showLegend;
  std::optional<VRGridlineType> groupGridlines, dataGridlines, seriesGridlines;
  std::optional<VRGraphDataPoint> dataPoint;
  ChartSubtype withoutLegend[2] = {ChartSubtype::Unlisted, ChartSubtype::Unlisted};
};
constexpr std::nullopt_t kKeep = std::nullopt;
constexpr TypeDefaults kTypeDefaults[] = {
    {ChartType::Bar, true, vrNoGridlines, vrMajorGridlines, kKeep, vrNoDataPoint},
    {ChartType::Line,
     true,
     vrNoGridlines,
     vrMajorGridlines,
     kKeep,
     vrNoDataPoint,
     {ChartSubtype::Lines, ChartSubtype::MarkedLines}},
    {ChartType::Area, true, vrNoGridlines, vrMajorGridlines, kKeep, vrNoDataPoint},
    {ChartType::Pie, true, vrNoGridlines, vrNoGridlines, kKeep, vrShowLabel},
    {ChartType::Doughnut, true, vrNoGridlines, vrNoGridlines, kKeep, vrShowLabel},
    {ChartType::Riser, false, vrNoGridlines, vrMajorGridlines, vrNoGridlines, vrNoDataPoint},
    {ChartType::Surface, false, vrNoGridlines, vrMajorGridlines, vrNoGridlines, vrNoDataPoint},
    {ChartType::Scatter, true, vrNoGridlines, vrMajorGridlines, kKeep, vrNoDataPoint},
    {ChartType::Radar,
     true,
     kKeep,
     vrMajorGridlines,
     kKeep,
     vrNoDataPoint,
     {ChartSubtype::Radar, ChartSubtype::Radar}},
    {ChartType::Bubble, true, vrNoGridlines, vrMajorGridlines, kKeep, vrNoDataPoint},
    {ChartType::Stock, false, vrNoGridlines, vrMajorGridlines, kKeep, vrNoDataPoint},
    {ChartType::Unlisted, kKeep, kKeep, kKeep, kKeep, kKeep},
};

// Types that place each point by several values.
struct PointChart {
  ChartTypes types;
  size_t values;
};
constexpr PointChart kPointCharts[] = {
    {{ChartType::Scatter, ChartSubtype::Scatter}, 2},
    {{ChartType::Bubble, ChartSubtype::Bubbles}, 3},
    {{ChartType::Stock, ChartSubtype::HighLow}, 2},
    {{ChartType::Stock, ChartSubtype::HighLowOpenClose}, 4},
};

const PointChart* pointChart(ChartTypes types) {
  const auto found = std::ranges::find_if(kPointCharts, [&](const PointChart& row) {
    return row.types.type == types.type && (types.type != ChartType::Stock || row.types == types);
  });
  return found == std::end(kPointCharts) ? nullptr : found;
}

// A stock chart becomes another stock chart, and a scatter chart a bubble chart.
bool areExchanged(ChartType a, ChartType b) {
  return (a == ChartType::Stock) == (b == ChartType::Stock);
}

bool isOnePie(ChartTypes types) {
  return types == ChartTypes{ChartType::Pie, ChartSubtype::Pie} ||
         types == ChartTypes{ChartType::Pie, ChartSubtype::DeepPie} ||
         types == ChartTypes{ChartType::Doughnut, ChartSubtype::Doughnut};
}

}  // namespace

VRBarSize ChartLook::GetBarSize() const {
  int32_t size = vrMaximumBarSize;
  while (size > vrMinimumBarSize && barPercentage < kBarPercentages[size]) --size;
  return VRBarSize(size);
}
void ChartLook::SetBarSize(VRBarSize size) {
  barPercentage = atSize(kBarPercentages, size);
}

VRMarkerSize ChartLook::GetMarkerSize() const {
  const auto found = std::ranges::find(kMarkerWidths, markerWidth);
  return found == std::end(kMarkerWidths) ? vrMediumMarkers : VRMarkerSize(found - kMarkerWidths);
}
void ChartLook::SetMarkerSize(VRMarkerSize size) {
  markerWidth = atSize(kMarkerWidths, size);
}

void ChartStyleSettings::ResetAxisOptions() {
  if (!types.IsPie())
    for (ChartValueAxis& axis : axes) {
      axis.autoScale = false;
      axis.autoRange = true;
      axis.divisionMethod = vrAutomaticDivision;
    }
  const auto row = std::ranges::find(kTypeDefaults, types.type, &TypeDefaults::type);
  if (row == std::end(kTypeDefaults)) {
    showLegend = false;
    return;
  }
  if (row->showLegend) {
    const bool without =
        types.subtype != ChartSubtype::Unlisted && std::ranges::count(row->withoutLegend, types.subtype);
    showLegend = *row->showLegend && !without;
  }
  groupGridlines = row->groupGridlines.value_or(groupGridlines);
  dataPoint = row->dataPoint.value_or(dataPoint);
  ChartValueAxis &data = axis(StyleAxis::Data), &series = axis(StyleAxis::Series);
  data.gridlines = row->dataGridlines.value_or(data.gridlines);
  series.gridlines = row->seriesGridlines.value_or(series.gridlines);
}

bool ChartStyleSettings::CheckDataFit(size_t conditions, size_t values, DataNeeds& needed) const {
  if (types.type == ChartType::Unlisted || types.type == ChartType::None) return true;
  const bool fits = conditions < 2 || values < 2;
  needed = {conditions, fits ? values : 1, false};
  if (const PointChart* points = pointChart(types)) {
    if (conditions < 2 && values == points->values) return true;
    needed = {1, points->values, false};
    return false;
  }
  const bool oneByOne = conditions == 1 && values == 1;
  switch (types.type) {
    case ChartType::Bar:
    case ChartType::Line:
    case ChartType::Area:
    case ChartType::Radar: needed.orOneConditionAndManyValues = true; return fits;
    case ChartType::Pie:
    case ChartType::Doughnut:
      if (types.IsMultiplePie()) {
        if (conditions && !oneByOne) return fits;
        needed = {2, 1, true};
        return false;
      }
      if (!isOnePie(types) || !conditions || (conditions == 1 && values < 2)) return fits;
      needed = {1, 1, false};
      return false;
    case ChartType::Riser:
    case ChartType::Surface:
      if (!oneByOne) return fits;
      needed.conditions = 2;
      needed.orOneConditionAndManyValues = true;
      return false;
    default: return fits;
  }
}

void ChartStyleSettings::AdaptTypeToData(size_t conditions, size_t& values) {
  if (conditions > 1 && values > 1) values = 1;
  const bool several = conditions > 1 || values > 1, oneByOne = conditions == 1 && values == 1;
  constexpr ChartTypes kBars{ChartType::Bar, ChartSubtype::Bars};

  if (const PointChart* points = pointChart(types)) {
    if (conditions < 2 && values == points->values) return;
    const ChartType before = types.type;
    types = kBars;
    for (const PointChart& other : kPointCharts)
      if (conditions == 1 && values == other.values && areExchanged(before, other.types.type))
        types = other.types;
  } else if (types.IsPie()) {
    const bool doughnut = types.type == ChartType::Doughnut;
    if (types.IsMultiplePie() && oneByOne)
      types.subtype = doughnut ? ChartSubtype::Doughnut : ChartSubtype::Pie;
    else if (isOnePie(types) && several)
      types.subtype = doughnut ? ChartSubtype::Doughnuts : ChartSubtype::Pies;
  } else if (types.IsThreeD() && oneByOne) {
    types = kBars;
  }
}

}  // namespace vr
