// What follows from the type of a chart: the options that it begins with, and the data that it can show.
#include <algorithm>
#include <span>

#include "charts/chart/chart_style_settings.h"
#include "platform/base/enum_size.h"

namespace vr {
namespace {

constexpr int32_t kBarPercentages[] = {11, 36, 51, 81, 99};  // by VRBarSize
static_assert(std::size(kBarPercentages) == enumSize<VRBarSize>());
constexpr int32_t kMarkerWidths[] = {250, 500, 750, 1000, 1250};  // by VRMarkerSize
static_assert(std::size(kMarkerWidths) == enumSize<VRMarkerSize>());

// A size that no table has counts as the middle one.
int32_t atSize(std::span<const int32_t> sizes, int32_t size) {
  return size_t(size) < sizes.size() ? sizes[size_t(size)] : sizes[2];
}

constexpr ChartTypes kBars{ChartType::Bar, ChartSubtype::Bars};

// How many values place a point; 0 if each is one. A type with a single subtype needs no listed one.
size_t pointValuesOf(ChartTypes types) {
  const auto rows = subtypesOf(types.type);
  const ChartSubtypeRow* row = rows.size() == 1 ? &rows[0] : findChartSubtype(types);
  return row ? row->pointValues : 0;
}

bool isOnePie(ChartTypes types) {
  return types.IsSinglePie() && findChartSubtype(types);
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
  if (types.type == ChartType::Unlisted) return;
  const ChartTypeRow* row = findChartType(types.type);
  const ChartSubtypeRow* subtype = findChartSubtype(types);
  showLegend = row && row->showLegend && !(subtype && subtype->has(LegendOfSeveralTrait));
  if (!row) return;
  groupGridlines = row->groupGridlines.value_or(groupGridlines);
  dataPoint = row->dataPoint;
  axis(StyleAxis::Data).gridlines = row->dataGridlines;
  ChartValueAxis& series = axis(StyleAxis::Series);
  series.gridlines = row->seriesGridlines.value_or(series.gridlines);
}

bool ChartStyleSettings::CheckDataFit(size_t conditions, size_t values, DataNeeds& needed) const {
  const ChartTypeRow* row = findChartType(types.type);
  if (!row) return true;
  const bool fits = conditions < 2 || values < 2;
  // The last member says that one condition with many values would do as well.
  needed = {conditions, fits ? values : 1, false};
  if (const size_t pointValues = pointValuesOf(types)) {
    if (conditions < 2 && values == pointValues) return true;
    needed = {1, pointValues, false};
    return false;
  }
  const bool oneByOne = conditions == 1 && values == 1;
  switch (row->body) {
    case ChartBody::Flat: needed.orOneConditionAndManyValues = row->points == ChartPoints::None; return fits;
    case ChartBody::Pie:
      if (types.IsMultiplePie()) {
        if (conditions && !oneByOne) return fits;
        needed = {2, 1, true};
        return false;
      }
      if (!isOnePie(types) || !conditions || (conditions == 1 && values < 2)) return fits;
      needed = {1, 1, false};
      return false;
    case ChartBody::ThreeD:
      if (!oneByOne) return fits;
      needed.conditions = 2;
      needed.orOneConditionAndManyValues = true;
      return false;
  }
  return fits;
}

void ChartStyleSettings::AdaptTypeToData(size_t conditions, size_t& values) {
  if (conditions > 1 && values > 1) values = 1;
  const bool several = conditions > 1 || values > 1, oneByOne = conditions == 1 && values == 1;
  if (const size_t pointValues = pointValuesOf(types)) {
    if (conditions < 2 && values == pointValues) return;
    // A stock chart becomes another stock chart, and a scatter chart a bubble chart.
    const ChartPoints points = findChartType(types.type)->points;
    types = kBars;
    for (const ChartSubtypeRow& other : chartSubtypes())
      if (conditions == 1 && values == other.pointValues && findChartType(other.type)->points == points)
        types = {other.type, other.subtype};
  } else if (types.IsPie()) {
    const ChartTypeRow& row = *findChartType(types.type);
    if (types.IsMultiplePie() && oneByOne)
      types.subtype = row.onePie;
    else if (isOnePie(types) && several)
      types.subtype = row.severalPies;
  } else if (types.IsThreeD() && oneByOne) {
    types = kBars;
  }
}

}  // namespace vr
