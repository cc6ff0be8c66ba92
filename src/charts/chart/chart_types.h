// The types of charts, with the numbers by which reports store them.
#pragma once
#include <cstdint>

namespace vr {

enum class ChartType : int32_t {
  Bar,
  Line,
  Area,
  Pie,
  Doughnut,
  Riser,  // This and Surface are three-dimensional.
  Surface,
  Scatter,
  Radar,
  Bubble,
  Stock,
  Unlisted = 50,  // The graph is one that no type stands for.
  None = 100,     // not chosen yet
};

// "Deep" ones are flat charts with a depth effect.
enum class ChartSubtype : int32_t {
  Bars = 0,
  StackedBars,
  PercentBars,
  DeepBars,
  DeepStackedBars,
  DeepPercentBars,
  Lines = 10,
  StackedLines,
  PercentLines,
  MarkedLines,
  MarkedStackedLines,
  MarkedPercentLines,
  StackedAreas = 20,
  PercentAreas,
  DeepStackedAreas,
  DeepPercentAreas,
  Pie = 30,
  DeepPie,
  Pies,              // one for each series
  ProportionalPies,  // each as large as its sum
  Doughnut = 40,
  Doughnuts,
  ProportionalDoughnuts,
  Risers = 50,
  Pyramids,
  Octagons,
  CutCorners,
  Surface = 60,
  SurfaceWithSides,
  HoneycombSurface,
  Scatter = 70,
  Radar = 80,
  StackedRadar,
  Bubbles = 90,
  HighLow = 100,
  HighLowOpenClose,
  Unlisted = 1000,  // The chart is of its type, but of no subtype above.
};

struct ChartTypes {
  ChartType type = ChartType::None;
  ChartSubtype subtype = ChartSubtype::Unlisted;
  bool operator==(const ChartTypes&) const = default;

  bool HasAxes() const {
    return (type >= ChartType::Bar && type <= ChartType::Area) ||
           (type >= ChartType::Scatter && type <= ChartType::Stock);
  }
  bool IsThreeD() const { return type == ChartType::Riser || type == ChartType::Surface; }
  bool IsPie() const { return type == ChartType::Pie || type == ChartType::Doughnut; }  // also a doughnut
  bool IsMultiplePie() const {
    return IsPie() && (subtype == ChartSubtype::Pies || subtype == ChartSubtype::ProportionalPies ||
                       subtype == ChartSubtype::Doughnuts || subtype == ChartSubtype::ProportionalDoughnuts);
  }
  bool IsSinglePie() const { return IsPie() && !IsMultiplePie(); }
  bool IsUnlistedBarOrLine() const {
    return subtype == ChartSubtype::Unlisted && (type == ChartType::Bar || type == ChartType::Line);
  }
  bool IsThreeDLike() const { return IsThreeD() || IsUnlistedBarOrLine(); }
  bool UsesRiserColors() const {
    return type == ChartType::Bar || (type == ChartType::Riser && subtype != ChartSubtype::Unlisted);
  }
};

}  // namespace vr
