// The types of charts, with the numbers by which reports store them, and what they are to the chart engine.
#pragma once
#include <span>

#include "charts/interface/chart_attributes_api.h"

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

// What a subtype has beside its code.
enum ChartTrait : uint8_t {
  DeepTrait = 1,              // the depth effect; a pie is seen at a slant
  SlantedTrait = 2,           // a pie that begins at a slant, and is of the same subtype without
  MarkedTrait = 4,            // lines with markers
  SeveralPiesTrait = 8,       // one for each series
  LegendOfSeveralTrait = 16,  // One series needs no legend.
};

struct ChartSubtypeRow {
  ChartType type;
  ChartSubtype subtype;
  ChartTypeCode code;
  uint32_t name;            // id of its text in the chart engine's dialogs
  uint8_t traits = 0;       // ChartTrait
  uint8_t pointValues = 0;  // how many values place one point; 0: each is a point of its own

  bool has(int anyOf) const { return traits & anyOf; }
  bool hidesMarkers() const { return code.kind == ChartKind::Line && !has(MarkedTrait); }
  int16_t extraValues() const { return int16_t(pointValues ? pointValues - 1 : 0); }
};
std::span<const ChartSubtypeRow> chartSubtypes();  // By type; a type has its own together.

}  // namespace vr
