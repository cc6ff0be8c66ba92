// What differs between the types of charts: a row for each type and each subtype, in chart_types.cpp.
#pragma once
#include <optional>

#include "charts/chart/chart_types_api.h"
#include "model/enums.h"

namespace vr {

struct ChartTypes {
  ChartType type = ChartType::None;
  ChartSubtype subtype = ChartSubtype::Unlisted;
  bool operator==(const ChartTypes&) const = default;

  bool HasAxes() const;
  bool IsThreeD() const;
  bool IsPie() const;  // also a doughnut
  bool IsMultiplePie() const;
  bool IsSinglePie() const { return IsPie() && !IsMultiplePie(); }
  bool IsUnlistedBarOrLine() const;
  // Whether it has an axis of series, with a title of its own.
  bool IsThreeDLike() const { return IsThreeD() || IsUnlistedBarOrLine(); }
  // Whether it is a bar chart, or a listed riser chart. Colours play no part: the chart expert asks it where
  // to offer a size of bars.
  bool UsesRiserColors() const;
};

enum class ChartBody : uint8_t { Flat, Pie, ThreeD };
// What places a point of the chart by several values.
enum class ChartPoints : uint8_t { None, Measures, Prices };

struct ChartTypeRow {
  ChartBody body = ChartBody::Flat;
  ChartPoints points = ChartPoints::None;

  // The graphs that charts begin with (res/charts).
  const char *inColour, *blackAndWhite;

  // The options that they begin with. What is not set stays as it is.
  bool showLegend = true;
  std::optional<VRGridlineType> groupGridlines = vrNoGridlines;
  VRGridlineType dataGridlines = vrMajorGridlines;
  std::optional<VRGridlineType> seriesGridlines = {};
  VRGraphDataPoint dataPoint = vrNoDataPoint;

  bool hasRisers = false;          // bars, flat or not
  bool hasDirection = false;       // The user chooses whether it stands or lies.
  bool canShowValues = true;       // as labels
  bool coloursGroups = true;       // each in its own colour, if there is one series, and it is no pie
  bool isSolidIfUnlisted = false;  // What is none of its subtypes has an axis of series.
  // What a chart of pies becomes when its data have one series, and a single pie when they have several.
  ChartSubtype onePie = ChartSubtype::Unlisted, severalPies = ChartSubtype::Unlisted;

  uint32_t hints;         // the text that describes its first subtype; those of the others follow
  uint32_t title = 0;     // of a chart of records; 0: its data give it
  uint32_t footnote = 0;  // names the third value of a point
};
const ChartTypeRow* findChartType(ChartType);         // Null for Unlisted and None.
const ChartSubtypeRow* findChartSubtype(ChartTypes);  // Null for Unlisted.
std::span<const ChartSubtypeRow> subtypesOf(ChartType);

}  // namespace vr
